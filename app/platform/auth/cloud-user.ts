import type { CloudAccount } from '../../../contracts/cloud-api';
import type { CloudLink } from '../../core/cloud';

/** The signed-in account. */
export class CloudUser implements CloudAccount {
  readonly uid: string;
  isAnonymous!: boolean;
  email!: string | null;
  displayName!: string;
  photoURL!: string;

  constructor(
    private readonly link: CloudLink,
    account: CloudAccount,
  ) {
    this.uid = account.uid;
    this.update(account);
  }

  /**
   * Resolves to a marker: the token itself never leaves the host. When forced the host renews it first. Rejects when
   * no valid token can be had.
   */
  getIdToken(force = false): Promise<string> {
    return this.link.call('idToken', this.uid, force);
  }

  update({ isAnonymous, email, displayName, photoURL }: CloudAccount): void {
    Object.assign(this, { isAnonymous, email, displayName, photoURL });
  }
}
