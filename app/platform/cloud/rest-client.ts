import { Injectable, inject } from '@angular/core';
import type { RestApi } from '../../../contracts/cloud-api';
import { CloudLink } from '../../core/cloud';
import { toFields } from '../../core/cloud/cloud-values';

export type RestAnswer<Path extends string> = Path extends keyof RestApi ? RestApi[Path]['answer'] : unknown;

export interface RestOptions {
  /** Wait until everything written before has reached the server: its answer depends on those records. */
  behindOutbox?: boolean;
}

/** The product's REST API. The host knows its address and puts the account's token on each call. */
@Injectable({ providedIn: 'root' })
export class RestClient {
  private readonly link = inject(CloudLink);

  /** Rejects with the HTTP `status`, 0 when the server gave no answer. A 403 is passed on: callers renew the token and try once more. */
  async post<Path extends string>(path: Path, body: object = {}, options: RestOptions = {}): Promise<RestAnswer<Path>> {
    const request = { method: 'POST' as const, path, body: toFields(body), ...options };
    return (await this.link.call('request', this.link.account, request)) as RestAnswer<Path>;
  }

  async get<Answer = unknown>(path: string, options: RestOptions = {}): Promise<Answer> {
    return (await this.link.call('request', this.link.account, { method: 'GET', path, ...options })) as Answer;
  }
}
