/*
 * Edits a copy of one sale line and answers the caller with the result, leaving the line
 * untouched. The copy lives in `edit`; each choice or keypad entry replaces it through the pure
 * functions of line-edit. Meanwhile `read` fetches the product's record, prices and lots, and once
 * they are there the offered units, prices, balance and lot are computed from them together with
 * `edit`. Until then, or if reading fails, the dialog works with what the line itself holds. It
 * ends once, through `submit` or `close`, which share the flag `isClosing`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { chevronBack, chevronDown } from 'ionicons/icons';
import {
  MAIN_BRANCH,
  sumQuantity,
  toNumber,
  type PriceRecord,
  type StockLot,
  type UnitRecord,
} from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import { Logger } from '../../core/logger';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { KeypressService, type KeyItem } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { InventoryServices } from '../../services/products';
import { StockInventoryServices } from '../../services/stock';
import { NumpadPopover, type NumpadQuestion } from '../../widgets/keypad';
import { StocksModal } from '../../widgets/lot-order';
import { SharedCommonModule } from '../../widgets/shared';
import { lotsOfUnit } from '../grid/sale-item';
import {
  editOf,
  isSamePrice,
  isSameUnit,
  lotsToSell,
  priceChoices,
  withBahtOff,
  withPercentOff,
  withPrice,
  withUnit,
  type LineEdit,
  type Product,
} from './line-edit';

addIcons({ chevronBack, chevronDown });

/** With `submit` the new values; with `cancel` the line is to go. */
export type ItemDetailAnswer = LineEdit & { cancel?: boolean };

/**
 * The limit is inclusive: 100,000 is taken, 100,001 brings a toast and leaves the old quantity.
 */
const MOST_PIECES = 100_000;

/** Edits one line of the open sale: quantity, unit, lot, price and discount. The line itself is left to the cart. */
@Component({
  selector: 'sv-item-detail-popover',
  imports: [SharedCommonModule],
  templateUrl: './item-detail-popover.html',
  styleUrl: './item-detail-popover.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
})
export class ItemDetailPopover implements OnInit {
  readonly item = input.required<DocumentLine>();
  readonly pictureURL = input<string>();
  /** Answering false keeps the dialog open. */
  readonly beforeSubmit = input<(line: DocumentLine, answer: ItemDetailAnswer) => boolean | Promise<boolean>>();

  private readonly app = inject(AppServices);
  private readonly inventory = inject(InventoryServices);
  private readonly stocks = inject(StockInventoryServices);
  private readonly modals = inject(ModalService);
  private readonly keypad = inject(NumpadPopover);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly submitButton = viewChild.required('submitButton', { read: ElementRef<HTMLElement> });
  /**
   * Set by whichever of `submit` and `close` gets there first and not reset, so the dialog gives
   * one answer.
   */
  private isClosing = false;

  /**
   * The line as it came. `prices` needs it beside `edit` to keep the line's first price on offer.
   */
  private readonly original = computed(() => editOf(this.item()));
  /**
   * Undefined until all three reads have succeeded; what is computed from it needs a fallback for
   * that time.
   */
  private readonly product = signal<Product | undefined>(undefined);
  /**
   * Writable, but begins anew from the line when `item` changes.
   */
  protected readonly edit = linkedSignal(() => this.original());
  protected readonly hasFailed = signal(false);
  /**
   * Templates reach only members of the class, so the imported functions are passed on here.
   */
  protected readonly isSameUnit = isSameUnit;
  protected readonly isSamePrice = isSamePrice;

  protected readonly picture = computed(() => (this.pictureURL() === PLACEHOLDER_PICTURE ? '' : this.pictureURL()));
  protected readonly hasPromotion = computed(() => !!this.item().promotion?._id);
  protected readonly units = computed(() => this.product()?.record.units ?? [this.original().unit]);
  /** Of the smallest unit. */
  protected readonly contains = computed(() => toNumber(this.edit().unit.contains));
  /**
   * Compares with `original`, not `edit`: after another price was chosen, the one the line came
   * with can still be chosen again.
   */
  protected readonly prices = computed(() => {
    const product = this.product();
    return product ? priceChoices(product, this.edit().unit, this.original()) : [this.edit().price];
  });
  /**
   * Undefined while the product is unread, which differs from a balance of 0. It sums what
   * `lotsOfUnit` gives, without the `sellableLots` step that `lots` goes through.
   */
  protected readonly balance = computed(() => {
    const product = this.product();
    return product && sumQuantity(lotsOfUnit(product.lots, this.edit().unit, product.branchId));
  });
  private readonly lots = computed(() => {
    const product = this.product();
    return product ? lotsToSell(product, this.edit().unit) : [];
  });
  /**
   * Before the product is read, the line's own lot counts if it has an id and isn't negative.
   * Afterwards the fresh copy with the same id is taken, or the first in selling order when that
   * id is no longer sellable: a line on lot C, with A and B left, gets A.
   */
  protected readonly lot = computed<StockLot | undefined>(() => {
    const { stock } = this.edit();
    if (!this.product()) return stock?._id && !stock.negative ? stock : undefined;
    return this.lots().find(({ _id }) => _id === stock?._id) ?? this.lots()[0];
  });

  constructor() {
    // `takeUntilDestroyed` without an argument needs the injection context, so this has to stay in
    // the constructor.
    inject(KeypressService)
      .watch('item-detail-component')
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.press(key));
  }

  ngOnInit(): void {
    // A failed read is logged and flagged, not thrown; the line can still be edited with its own
    // values.
    this.read().catch((error: unknown) => {
      Logger.warn('product of the line not read', this.item()._id, error);
      this.hasFailed.set(true);
    });
  }

  protected chooseUnit(unit: UnitRecord): void {
    const product = this.product();
    // Without the product there are no prices or lots to change to. The same unit is skipped too,
    // since `withUnit` would reset a price and lot already chosen.
    if (product && !isSameUnit(unit, this.edit().unit)) this.edit.update(edit => withUnit(edit, unit, product));
    this.focusSubmit();
  }

  protected choosePrice(price: PriceRecord): void {
    this.edit.update(edit => withPrice(edit, price));
    this.focusSubmit();
  }

  protected async askQuantity(event: Event): Promise<void> {
    const quantity = await this.askNumber(event, { title: 'pos.item_detail.quantity', decimal: false });
    if (quantity === undefined) return;
    // An entry of 0, or an empty one, means that the line is to go.
    if (!quantity) return this.close({ cancel: true });
    if (quantity <= MOST_PIECES) return this.edit.update(edit => ({ ...edit, quantity }));
    await this.toast.danger(this.i18n.text('item_quantity.invalid_form.max', { max: MOST_PIECES }));
  }

  protected askPercentOff(event: Event): Promise<void> {
    return this.askDiscount(event, 'pos.item_detail.discount_percentage', 100, withPercentOff);
  }

  protected askBahtOff(event: Event): Promise<void> {
    // At most the whole price chosen now: with a price of 25, 25 is accepted and 26 refused.
    return this.askDiscount(
      event,
      'pos.item_detail.discount_baht',
      toNumber(this.edit().price.pricePerUnit),
      withBahtOff,
    );
  }

  protected async orderLots(): Promise<void> {
    const componentProps = { unit: this.edit().unit, item: { stocks: this.lots() } };
    const { submit, stocks = [] } = await this.modals.create<{ stocks: StockLot[] }>(
      { component: StocksModal, componentProps },
      'stocks-modal',
    );
    // Before the check of `submit`, so that the focus comes back after cancelling as well.
    this.focusSubmit();
    if (!submit) return;
    // Swaps in the returned copy of a lot at its old place. Lots that weren't in the dialog, such
    // as those of other units, stay as they are.
    const placed = (lot: StockLot) => stocks.find(({ _id }) => _id === lot._id) ?? lot;
    this.product.update(product => product && { ...product, lots: product.lots.map(placed) });
    // The first lot in the new order becomes the line's. With none returned it is null, and `lot`
    // falls back to the first sellable one.
    this.edit.update(edit => ({ ...edit, stock: stocks[0] ?? null }));
  }

  protected async submit(): Promise<void> {
    // `lot` may have moved on to another lot than `edit` holds, and the one shown is the one to
    // answer with. If there is none, the line's own stock goes back unchanged.
    const answer = { ...this.edit(), stock: this.lot() ?? this.edit().stock };
    // `isClosing` is checked after the wait, because the dialog may have been closed while
    // `beforeSubmit` was running. Without a `beforeSubmit` the result is undefined, which isn't
    // false, so the answer goes out.
    if ((await this.beforeSubmit()?.(this.item(), answer)) === false || this.isClosing) return;
    this.isClosing = true;
    await this.modals.modalSubmit(answer);
  }

  protected async close(answer?: { cancel: true }): Promise<void> {
    if (this.isClosing) return;
    this.isClosing = true;
    await this.modals.modalEscape(answer);
  }

  private async read(): Promise<void> {
    const id = this.item()._id ?? '';
    // All or nothing: if one read fails, `product` stays unset and no half-read product is shown.
    const [record, prices, lots] = await Promise.all([
      this.inventory.getItem(id, false),
      this.inventory.getItemPrices(id),
      this.stocks.getItemStocks(id),
    ]);
    this.product.set({ record, prices, lots, branchId: this.app.branch?._id || MAIN_BRANCH });
  }

  private async askDiscount(event: Event, title: string, max: number, apply: typeof withBahtOff): Promise<void> {
    const value = await this.askNumber(event, { title });
    if (value === undefined) return;
    // The limit itself is allowed. A higher value changes nothing and brings the toast.
    if (value <= max) return this.edit.update(edit => apply(edit, value));
    await this.toast.danger(this.i18n.text('pos.item_detail.toast.discount_price_min_max'));
  }

  /** Nothing when the keypad was closed; an empty entry is 0. */
  private async askNumber(event: Event, question: NumpadQuestion): Promise<number | undefined> {
    const answer = await this.keypad.ask(question, { event });
    this.focusSubmit();
    return answer && toNumber(answer.value);
  }

  private focusSubmit(): void {
    const button: HTMLElement = this.submitButton().nativeElement;
    // The focus goes to the inner button in the shadow root; while that isn't there, nothing
    // happens.
    button.shadowRoot?.querySelector('button')?.focus();
  }

  /** Enter confirms, unless the Tab key has led to another button: then it presses that. */
  private press(event: KeyItem): void {
    if (!event || event.key !== 'Enter') return;
    const button =
      event.target instanceof Element && event.target.closest('sv-item-detail-popover :is(button, .remove)');
    // Returning without `preventDefault` lets the browser press that button itself.
    if (button && !event.repeat) return;
    event.preventDefault();
    event.stopPropagation();
    // A held Enter is swallowed but doesn't submit, so the press that opened the dialog can't also
    // confirm it.
    if (!event.repeat) void this.submit();
  }
}
