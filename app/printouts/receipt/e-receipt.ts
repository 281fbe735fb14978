import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  ViewEncapsulation,
  effect,
  inject,
  input,
  linkedSignal,
} from '@angular/core';
import { I18nService } from '../../platform/texts';
import { MarkupView } from '../printing/markup';
import { type Margin, marginOf } from '../printing/print-config';
import { slipMarkup } from './receipt-slip';
import type { ReceiptSlipShop, SlipBillPrice, SlipReceipt } from './slip-content';
import { DEFAULT_FONT_SCALE, DEFAULT_RECEIPT_MARGIN } from './slip-metrics';
import { SLIP_PRINT_STYLES, SLIP_STYLES } from './slip-styles';

const ON_SCREEN = `
sv-e-receipt { display: block; width: fit-content; margin: 0 auto; background: #fff; }
sv-e-receipt .order-canceled { text-decoration: line-through; }
`;

/** A receipt as it prints. It follows its inputs; a host that changes a bound record in place calls `update`. */
@Component({
  selector: 'sv-e-receipt',
  template: '',
  styles: [SLIP_STYLES, ON_SCREEN],
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EReceipt {
  readonly receipt = input<SlipReceipt | null>();
  readonly shop = input<ReceiptSlipShop | null>();
  readonly billPrices = input<readonly SlipBillPrice[] | null>();
  readonly logo = input<string | null>();
  readonly receiptMessage = input<string | null>();
  readonly paperWidth = input(57);
  readonly fontScale = input(DEFAULT_FONT_SCALE);
  readonly margin = input<Margin>();
  /** The texts of `receipt.component`; those of the pages' language when not given. */
  readonly translateMessage = input<{ discount_prefix?: unknown }>();
  /** The slip is the same whatever these two say. */
  readonly forPrint = input(false);
  readonly hideCredit = input(false);

  private readonly i18n = inject(I18nService);
  private readonly view = new MarkupView(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  private readonly shownReceipt = linkedSignal(this.receipt);
  private readonly shownShop = linkedSignal(this.shop);
  private readonly width = linkedSignal(this.paperWidth);
  private readonly scale = linkedSignal(this.fontScale);
  private readonly margins = linkedSignal(this.margin);

  constructor() {
    effect(() => void this.draw());
  }

  /** The slip, up to date with everything that has been set. */
  get element(): HTMLElement | undefined {
    return this.draw();
  }

  getStyles(): string {
    return SLIP_PRINT_STYLES;
  }

  /** Draws anew, with the given receipt when it has an id. The payment code is always that of the receipt drawn. */
  update(receipt?: SlipReceipt | null, _forceQR?: boolean): void {
    if (receipt?._id) this.shownReceipt.set(receipt);
    this.draw();
  }

  updateShop(shop: ReceiptSlipShop): void {
    this.shownShop.set({ ...shop });
  }

  setWidth(paperWidth: number): void {
    this.width.set(paperWidth);
  }

  setMargin(margin?: Partial<Margin> | null): void {
    this.margins.set(marginOf(margin, DEFAULT_RECEIPT_MARGIN));
  }

  setFontScale(fontScale: number): void {
    this.scale.set(fontScale);
  }

  private draw(): HTMLElement | undefined {
    const [receipt, shop] = [this.shownReceipt(), this.shownShop()];
    if (!receipt || !shop) return this.view.show(undefined);
    const prefix = this.translateMessage()?.discount_prefix;
    const translate = (key: string) =>
      key === 'receipt.component.discount_prefix' && typeof prefix === 'string' ? prefix : this.i18n.text(key);
    const extras = { billPrices: this.billPrices(), logo: this.logo(), receiptMessage: this.receiptMessage() };
    const layout = { paperWidth: this.width() || 57, fontScale: this.scale(), margin: this.margins() };
    return this.view.show(slipMarkup({ receipt, shop, ...extras, translate }, layout));
  }
}
