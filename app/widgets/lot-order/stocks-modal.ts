/*
 * Lets the user drag the lots of an item into a new order and stores it. The opener's lots are
 * filtered and copied into a local signal, and each drag replaces that list with a renumbered one.
 * Submitting sends the list to the stock service, then clears the cached lots, then closes the
 * dialog with the same list. While a save runs, the loading flag blocks a second submit.
 */
import { DecimalPipe, formatCurrency } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  LOCALE_ID,
  ViewEncapsulation,
  computed,
  inject,
  input,
  linkedSignal,
  resource,
  signal,
} from '@angular/core';
import {
  IonButton,
  IonIcon,
  IonReorder,
  IonReorderGroup,
  IonSpinner,
  type ReorderEndCustomEvent,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowDown, arrowUp, checkmark, chevronBack, cubeOutline, swapVertical } from 'ionicons/icons';
import type { BehaviorSubject } from 'rxjs';
import { type StockLot, amountOrNull } from '../../../contracts/rules';
import { CacheStore } from '../../core/database';
import { Logger } from '../../core/logger';
import { DateTextPipe } from '../../core/ui';
import { dateInWords } from '../../core/utils';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { AuthServices } from '../../platform/auth';
import { StockInventoryServices } from '../../services/stock';
import { Rights } from '../../store/shop';
import { liveLots, movedLot } from './lot-order';

addIcons({ arrowDown, arrowUp, checkmark, chevronBack, cubeOutline, swapVertical });

/**
 * Key prefixes of the cached lots; entries under both go after a save, because they may still hold
 * the old order.
 */
const CACHED_LOTS = ['inventory_stocks:items:', 'inventory_stocks:pending:'];

/** Puts the lots of one unit into the order in which they are sold. Closes with the saved `stocks`. */
@Component({
  selector: 'sv-stocks-modal',
  imports: [DateTextPipe, DecimalPipe, IonButton, IonIcon, IonReorder, IonReorderGroup, IonSpinner, TranslatePipe],
  templateUrl: './stocks-modal.html',
  styleUrl: './stocks-modal.css',
  // The styles also size the dialog around it.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StocksModal {
  readonly item = input.required<{ stocks?: readonly StockLot[] }>();
  readonly unit = input<{ name?: string }>();
  readonly canDismissSubject = input<BehaviorSubject<boolean>>();

  /**
   * Recomputed when the opener passes another item, which discards any drags not yet saved.
   */
  protected readonly stocks = linkedSignal(() => liveLots(this.item().stocks ?? []));
  protected readonly isLoading = signal(false);
  private readonly stockServices = inject(StockInventoryServices);
  private readonly app = inject(AppServices);
  private readonly modals = inject(ModalService);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly locale = inject(LOCALE_ID);
  private readonly auth = inject(AuthServices);
  private readonly rights = inject(Rights);
  /**
   * Loads asynchronously: the value is undefined at first, and the decision about costs is made
   * again once the profile arrives.
   */
  private readonly profile = resource({ loader: () => this.auth.getProfile() });
  /** Staff come here from the sale screen, also in a shop that keeps its costs from them. */
  private readonly showsCost = computed(() => this.rights.seesCosts(this.profile.value()));

  protected move({ detail }: ReorderEndCustomEvent): void {
    // The rows are put in their places by the template, not by the kit.
    detail.complete(false);
    // A row dropped where it started changes nothing, so the lots keep their stored numbers; a
    // real move renumbers all of them from 0.
    if (detail.from !== detail.to) this.stocks.update(lots => movedLot(lots, detail.from, detail.to));
  }

  protected async submit(): Promise<void> {
    if (this.isLoading()) return;
    // Checked before the loading flag is set, so a refusal here leaves the dialog ready for
    // another try.
    if (this.app.appStage.stage !== 'online') return this.refuse('online');
    // Read once, so that the list sent and the list handed to the opener are the same even if the
    // signal changes during the save.
    const stocks = this.stocks();
    this.setLoading(true);
    try {
      await this.stockServices.updateStocksOrderIndex(stocks);
      await Promise.all(CACHED_LOTS.map(prefix => CacheStore.clearCacheDataByStartkey(prefix)));
    } catch (error) {
      Logger.error('order of lots not saved', error);
      // Unlocks the dialog again; the dragged order is still in the signal and can be submitted
      // once more.
      this.setLoading(false);
      return this.refuse('unknown');
    }
    await this.modals.modalSubmit({ stocks }).catch(notClosed);
  }

  protected close(): void {
    this.modals.modalEscape().catch(notClosed);
  }

  /** Expiry, cost and price, as far as the lot has them. */
  protected facts({ expiredDate, costPerUnit, pricePerUnit }: StockLot): string {
    const money = (label: string, value: unknown) => {
      const amount = amountOrNull(value);
      // An amount of 0 is falsy and is left out like a missing one. The format shows two to four
      // decimals, so 12.5 reads 12.50.
      return amount && `${label}: ${formatCurrency(amount, this.locale, '฿', 'THB', '1.2-4')}`;
    };
    const expiry = expiredDate && `EXP: ${dateInWords(expiredDate, 'd/M/yy', '-')}`;
    // Missing facts and a hidden cost are falsy here, and filtering them before the join avoids
    // stray commas.
    return [expiry, this.showsCost() && money('COST', costPerUnit), money('PRICE', pricePerUnit)]
      .filter(Boolean)
      .join(', ');
  }

  /** The dialog stays while it saves: its opener must learn the order that was stored. */
  private setLoading(isLoading: boolean): void {
    this.isLoading.set(isLoading);
    this.canDismissSubject()?.next(!isLoading);
  }

  private refuse(reason: 'online' | 'unknown'): void {
    void this.toast.danger(this.i18n.text(`inventory.item_stock.toast.${reason}`));
  }
}

function notClosed(error: unknown): void {
  Logger.warn('dialog not closed', error);
}
