import { Injectable, InjectionToken, inject } from '@angular/core';
import type { ServiceCaller } from '../../../contracts/bridge';
import type { CloudEvents, CloudService, CloudSession } from '../../../contracts/gateway';

/** The host's service `cloud`, as this page reaches it. The root module provides it from the host bridge. */
export const CLOUD_SERVICE = new InjectionToken<ServiceCaller>('the host service "cloud"');

/** The same service with its methods and events typed. */
@Injectable({ providedIn: 'root' })
export class CloudLink {
  /** The account that this window knows to be signed in; the host refuses calls for any other. */
  account: string | undefined;

  private readonly service = inject(CLOUD_SERVICE);

  constructor() {
    this.on('session', session => this.follow(session));
  }

  async session(): Promise<CloudSession> {
    const session = await this.call('session');
    this.follow(session);
    return session;
  }

  call<Method extends keyof CloudService>(
    method: Method,
    ...args: Parameters<CloudService[Method]>
  ): Promise<ReturnType<CloudService[Method]>> {
    return this.service.call(method, ...args);
  }

  /** Listens until the returned function is called. */
  on<Event extends keyof CloudEvents>(event: Event, listener: (data: CloudEvents[Event]) => void): () => void {
    return this.service.on(event, listener);
  }

  private follow({ user }: CloudSession): void {
    this.account = user?.uid;
  }
}
