import { Injectable, inject, signal } from '@angular/core';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { ContactServices } from '../../services/people';
import type { ShownParty } from './parties';

const PICTURED = /^(contacts|customers):/;

/** The window's pictures of customers and contacts, for views that are drawn anew when one arrives. */
@Injectable({ providedIn: 'root' })
export class PartyAvatars {
  private readonly contacts = inject(ContactServices);
  private readonly arrivals = signal(0);
  private readonly reading = new Map<string, Promise<void>>();

  /** Empty when there is none, or none yet. */
  of(id: string | undefined): string {
    this.arrivals();
    const picture = (id && PictureCache.ContactAvatars[id]) || '';
    return picture === PLACEHOLDER_PICTURE ? '' : picture;
  }

  put(id: string, picture: string): void {
    PictureCache.ContactAvatars[id] = picture;
    this.arrivals.update(count => count + 1);
  }

  /** Resolves when this computer has been searched. The cloud is asked afterwards: nobody waits for the network. */
  load({ _id, _rev }: ShownParty): Promise<void> {
    if (!_id || !PICTURED.test(_id)) return Promise.resolve();
    if (!this.reading.has(_id) && !(_id in PictureCache.ContactAvatars))
      this.reading.set(
        _id,
        this.read({ _id, _rev }).finally(() => this.reading.delete(_id)),
      );
    return this.reading.get(_id) ?? Promise.resolve();
  }

  private async read(record: { _id: string; _rev?: string }): Promise<void> {
    try {
      await this.contacts.loadAvatars([record], undefined, false);
    } catch (error) {
      return Logger.warn('picture not read', error);
    }
    if (this.of(record._id)) return this.arrivals.update(count => count + 1);
    void this.contacts.loadAvatar(record).then(picture => picture && this.put(record._id, picture));
  }
}
