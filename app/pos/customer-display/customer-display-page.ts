/*
 * Holds one `DisplayState` in a signal and folds each message from the desktop host into it with
 * `afterMessage`. The payment code and the change are computed from that signal, so a message is
 * the only thing that alters them. Without a host channel the page stays at `NO_SALE`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  signal,
} from '@angular/core';
import type { RelayMessage } from '../../../contracts/channels';
import { toSatang } from '../../../contracts/rules';
import { DesktopBridge } from '../../platform/host';
import { QrCode, paymentQRText } from '../../printouts';
import { SharedCommonModule } from '../../widgets/shared';
import type { CustomerDisplayMessage } from './customer-display-message';
import { afterMessage, lineAmount, lineKey, NO_SALE } from './display-state';

const CHANNEL = 'ipc-customer_display-request';

/** The screen that faces the customer. It shows what the sale screen tells it, and takes no input. */
@Component({
  selector: 'sv-customer-display',
  imports: [QrCode, SharedCommonModule],
  templateUrl: './customer-display-page.html',
  styleUrl: './customer-display-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerDisplayPage {
  protected readonly state = signal(NO_SALE);
  protected readonly lineKey = lineKey;
  protected readonly lineAmount = lineAmount;

  protected readonly hasChange = computed(() => toSatang(this.state().thanks?.change ?? 0) > 0);
  protected readonly code = computed(() => {
    const { payment } = this.state();
    // A bank's ready-made code can't carry the amount.
    const hasAmount = !!payment?.autoAmount && !payment.rawQRCode;
    // An amount of 0 stands for a code without one; `hasAmount` tells the two kinds apart.
    return { text: paymentQRText(payment, hasAmount ? payment.amount : 0), hasAmount };
  });

  constructor() {
    const channel = inject(DesktopBridge).hostChannel;
    const hear = (_: unknown, message: RelayMessage) =>
      this.state.update(state => afterMessage(state, message as CustomerDisplayMessage));
    // Listening comes before the request for the cart, so that the answer can't arrive unheard.
    // `off` needs this same function to remove it.
    channel?.on(CHANNEL, hear);
    inject(DestroyRef).onDestroy(() => channel?.off(CHANNEL, hear));
    channel?.send(CHANNEL, { subWindow: 'main_app', action: 'cart' });

    const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Runs after rendering, when the newest line is already in the page and can be scrolled to.
    afterRenderEffect(() => {
      if (this.state().newest) page.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' });
    });
  }
}
