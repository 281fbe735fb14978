import { Injectable, inject } from '@angular/core';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { ItemServices } from '../../services/sale';

/** A line that is rung up already keeps the product as it was: whoever changes the product is told so. */
@Injectable({ providedIn: 'root' })
export class OpenSales {
  private readonly app = inject(AppServices);
  private readonly sales = inject(ItemServices);

  warnAbout(product: { _id?: string }): void {
    const { branch, user } = this.app;
    if (!branch || !user) return;
    this.sales
      .getItemInPOSSelectedItems(branch._id, user._id, product, true)
      .catch((error: unknown) => Logger.warn('open sales not looked through', error));
  }
}
