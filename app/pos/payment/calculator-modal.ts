/*
 * Collects the amounts received for a sale and answers with the split over the channels, the total
 * and the change. Keypad text and channel keys alter the `payment` signal, from which `sums` is
 * computed by the functions of payment.ts. `pay` asks `refusalOf` about these sums: a refusal
 * brings a toast and keeps the dialog open, otherwise the answer is sent. From then on `isPaying`
 * blocks further typing, channel changes, paying and closing.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonToggle } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { cardOutline, checkmarkCircle, chevronBack, contrast, qrCodeOutline, walletOutline } from 'ionicons/icons';
import { BehaviorSubject } from 'rxjs';
import type { PaymentSplit } from '../../../contracts/rules';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { KeypressService, type KeyItem } from '../../platform/keyboard';
import { ScannerService } from '../../platform/scanner';
import { I18nService } from '../../platform/texts';
import { NumpadComponent, keypadKey } from '../../widgets/keypad';
import { SharedCommonModule } from '../../widgets/shared';
import {
  CEILING,
  channelAfter,
  groupedText,
  NEW_PAYMENT,
  paymentSums,
  refusalOf,
  typed,
  type Channel,
  type Payment,
} from './payment';

addIcons({ cardOutline, checkmarkCircle, chevronBack, contrast, qrCodeOutline, walletOutline });

/** Amounts are in whole satang. */
export type PaymentAnswer = {
  payVia: PaymentSplit;
  /** All that was received, through every channel. */
  cash: number;
  /**
   * Not below 0 in an answer, as `pay` refuses while money is missing.
   */
  change: number;
  isPromptpayQRWithGrandTotal: boolean;
};

const QR_WITH_AMOUNT = 'isPromptpayQRWithGrandTotal';

/** Takes the money: through one channel or several, by keypad or keys. */
@Component({
  selector: 'sv-calculator-modal',
  imports: [IonToggle, NumpadComponent, SharedCommonModule],
  templateUrl: './calculator-modal.html',
  styleUrl: './calculator-modal.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  // A touched button must not keep the focus: Enter is for paying.
  host: { class: 'sv-page', '(mousedown)': '$event.preventDefault()' },
})
export class CalculatorModal {
  readonly grandTotal = input.required<number>();

  /**
   * The ids must be keys of `PaymentSplit`, as the title is looked up by them. The order is that
   * of `CHANNELS` in payment.ts, so that the arrow keys move through the list as it is given here.
   */
  protected readonly channels = [
    { id: 'cash', name: 'payment_channels.cash', icon: 'wallet-outline' },
    { id: 'credit', name: 'payment_channels.credit', icon: 'card-outline' },
    { id: 'qrcode', name: 'payment_channels.qrcode', icon: 'qr-code-outline' },
    { id: 'halfHalf', name: 'payment_channels.half_half', icon: 'contrast' },
  ] as const;
  protected readonly valueSubject = new BehaviorSubject<number | ''>(0);
  protected readonly payment = signal(NEW_PAYMENT);
  /**
   * Anything but the stored text "true", a missing entry included, counts as off.
   */
  protected readonly isPromptpayQRWithGrandTotal = signal(localStorage.getItem(QR_WITH_AMOUNT) === 'true');
  protected readonly sums = computed(() => paymentSums(this.payment(), this.grandTotal()));
  protected readonly cashText = computed(() => groupedText(this.payment().texts[this.payment().channel]));
  protected readonly paymentChannelTitle = computed(
    () => this.channels.find(({ id }) => id === this.payment().channel)!.name,
  );

  private readonly modals = inject(ModalService);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly scanner = inject(ScannerService);
  private readonly keypad = viewChild.required(NumpadComponent);
  /**
   * Not reset: after an accepted payment this dialog is finished.
   */
  private isPaying = false;

  constructor() {
    inject(KeypressService)
      .watch('calculator-modal')
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.onKeypressEvent(key));
    // A scanner is known only when it has finished: by then its digits stand as the amount received.
    const undoing = this.scanner.undoScans(() => {
      // Keeps the payment as it is now and returns the way back to it. `show` is used because the
      // keypad's own text has to go back as well.
      const before = this.payment();
      return () => this.show(before);
    });
    // The scanner service isn't part of this dialog, so its callback must be withdrawn with it.
    inject(DestroyRef).onDestroy(() => undoing.unsubscribe());
  }

  protected onNumpadChange(text: string): void {
    if (!this.isPaying) this.payment.update(payment => typed(payment, text));
  }

  protected changePaymentChannel(channel: Channel): void {
    // The texts of all channels are kept. While nothing has been typed, the whole amount due moves
    // along: 320 in cash becomes 320 by credit.
    this.show({ ...this.payment(), channel });
  }

  protected onPromptpayQRWithGrandTotalChange(isOn: boolean): void {
    this.isPromptpayQRWithGrandTotal.set(isOn);
    localStorage.setItem(QR_WITH_AMOUNT, String(isOn));
  }

  protected pay(): void {
    if (this.isPaying) return;
    // With 320 due, 319.99 leaves a change of -0.01 and is refused as "min". An untouched payment
    // already counts as the full amount, so Enter alone pays it exactly.
    const refusal = refusalOf(this.sums());
    if (refusal)
      return void this.toast.danger(this.i18n.text(`calculator.toast.${refusal}`, { max: groupedText(`${CEILING}`) }));
    // Set before the answer is sent, so a second Enter can't send another.
    this.isPaying = true;
    const { payVia, received: cash, change } = this.sums();
    const isPromptpayQRWithGrandTotal = this.isPromptpayQRWithGrandTotal();
    void this.modals.modalSubmit({ payVia, cash, change, isPromptpayQRWithGrandTotal } satisfies PaymentAnswer);
  }

  protected close(): void {
    if (!this.isPaying) void this.modals.modalEscape();
  }

  private show(payment: Payment): void {
    if (this.isPaying) return;
    this.payment.set(payment);
    // After the signal is set, so that a text reported back by the keypad lands in the new
    // channel. A 0 reported back does no harm: `typed` keeps `initial` true for it.
    this.keypad().setValue(payment.texts[payment.channel] || 0);
  }

  private onKeypressEvent(event: KeyItem): void {
    // With the Thai layout the digit 3 types a minus.
    if (!event || !event.key || keypadKey(event)) return;
    // Returns the action instead of running it, so that a repeated key can be swallowed without
    // effect while a key without an action passes on untouched.
    const action = this.actionOf(event);
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    // The key that has opened this dialog, or answered the question before it, may still be held down.
    if (!event.repeat) action();
  }

  private actionOf({ key, target }: KeyboardEvent): (() => void) | undefined {
    // Wraps around at both ends: up from cash leads to halfHalf.
    const step = (by: 1 | -1) => () => this.changePaymentChannel(channelAfter(this.payment().channel, by));
    if (key === 'ArrowUp' || key === '-') return step(-1);
    if (key === 'ArrowDown' || key === '+') return step(1);
    if (key === 'F4') return () => this.close();
    // Enter on the toggle is left to the toggle and doesn't pay.
    if (key !== 'Enter' || (target instanceof Element && target.closest('ion-toggle'))) return undefined;
    return () => this.pay();
  }
}
