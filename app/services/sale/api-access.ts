import { Injectable, inject } from '@angular/core';
import { AuthServices } from '../../platform/auth';
import { DesktopBridge } from '../../platform/host';

/** What comes before every call of the REST API: a valid token, held by the host. */
@Injectable({ providedIn: 'root' })
export class ApiAccess {
  private readonly auth = inject(AuthServices);
  private readonly bridge = inject(DesktopBridge);

  /** False when there is nobody to ask for: signed out, or the demo account, which never reaches the API. */
  async forShop(isForced = false): Promise<boolean> {
    const { user } = this.auth;
    return !!user && !user.isAnonymous && this.forAnybody(isForced);
  }

  /** False without a token; rejects when the request for one fails, or when nobody is signed in. */
  async forAnybody(isForced = false): Promise<boolean> {
    const { user } = this.auth;
    if (!user) throw new Error('Nobody is signed in.');
    const apiToken = await user.getIdToken(isForced);
    if (!apiToken) return false;
    localStorage.setItem('inventory_token', apiToken);
    const token = localStorage.getItem('token');
    if (isForced && token) this.bridge.hostChannel?.send('main-init-api', { apiToken, token });
    return true;
  }
}
