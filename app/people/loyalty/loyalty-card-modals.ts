/*
 * Provides two dialogs over one template: a list of loyalty cards and the view of one card. The
 * base class loads on init through the abstract read, which each dialog answers with its own
 * request to the store, and puts the result in cards or failure. Both hold their cards as an
 * array, so the view is a list of one.
 */
import {
  ChangeDetectionStrategy,
  Component,
  Directive,
  computed,
  inject,
  input,
  signal,
  type OnInit,
} from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronForward, trophyOutline } from 'ionicons/icons';
import { AlertServices } from '../../platform/alerts';
import { DesktopBridge, siteAddress } from '../../platform/host';
import type { LoyaltyCard } from '../../services/people';
import { LoyaltyCardActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { DialogFrame, dialogCloser } from '../../widgets/party-parts';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ chevronForward, trophyOutline });

/** Cards are only read here; where there is none, the way leads to the site that manages them. */
@Directive({ host: { class: 'sv-outlet' } })
abstract class LoyaltyCardModal implements OnInit {
  /**
   * Undefined means that nothing has been read yet, as distinct from an empty array, which means
   * that there are no cards.
   */
  protected readonly cards = signal<LoyaltyCard[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly site = siteAddress('loyalty');
  protected readonly close = dialogCloser<{ loyaltyCard: LoyaltyCard }>();
  protected readonly requests = inject(Requests);
  private readonly alerts = inject(AlertServices);
  private readonly bridge = inject(DesktopBridge);

  ngOnInit(): void {
    void this.load();
  }

  /** The cards, or the code of the failure. */
  protected abstract read(): Promise<LoyaltyCard[] | string>;

  protected async load(): Promise<void> {
    // Clears the last failure first, so that a repeated load doesn't show it while waiting.
    this.failure.set(undefined);
    const read = await this.read();
    // The type of the result tells the outcome: a string is a failure code, an array is the cards.
    // A read must therefore not return a message as its answer.
    if (typeof read === 'string') this.failure.set(read);
    else this.cards.set(read);
  }

  protected async gotoLoyaltyCard(url: string): Promise<void> {
    const message = 'ระบบซาวันโตจะนำคุณไปยังการจัดการบัตรสะสมแต้ม โดยการเปิดใช้งานผ่านเว็บไซต์';
    // Nothing is opened unless the user agrees.
    if (!(await this.alerts.ask({ header: 'บัตรสะสมแต้ม', message, submit: 'การจัดการบัตรสะสมแต้ม' }))) return;
    // With a host channel the host is asked to open the address; in a plain browser it opens in a
    // new tab, where noopener keeps the new page from reaching this window.
    if (this.bridge.hostChannel) this.bridge.hostChannel.send('app-external-window', { url });
    else window.open(url, '_blank', 'noopener');
  }
}

@Component({
  selector: 'sv-loyalty-cards-modal',
  imports: [SharedCommonModule, DialogFrame, LoadState],
  templateUrl: './loyalty-card-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoyaltyCardsModal extends LoyaltyCardModal {
  protected readonly isList = true;
  /**
   * A signal although it doesn't change, so that the shared template can call heading the same way
   * in both dialogs.
   */
  protected readonly heading = signal('บัตรสะสมแต้ม');

  protected async read(): Promise<LoyaltyCard[] | string> {
    // Sends the first action and waits for an answer of the second one's type.
    const read = await this.requests.ask(
      LoyaltyCardActions.requestLoyaltyCards(),
      LoyaltyCardActions.requestedLoyaltyCards,
    );
    return read.ok ? read.answer.loyaltyCards : read.code;
  }
}

@Component({
  selector: 'sv-loyalty-card-view-modal',
  imports: [SharedCommonModule, DialogFrame, LoadState],
  templateUrl: './loyalty-card-modal.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LoyaltyCardViewModal extends LoyaltyCardModal {
  /**
   * A required input has no value yet in the constructor; read uses it from ngOnInit on, when it
   * is set.
   */
  readonly id = input.required<string>();

  protected readonly isList = false;
  /**
   * The general heading stands until the card has been read, and stays if its name is empty.
   */
  protected readonly heading = computed(() => this.cards()?.[0]?.name || 'รายละเอียดบัตรสะสมแต้ม');

  protected async read(): Promise<LoyaltyCard[] | string> {
    const request = LoyaltyCardActions.requestLoyaltyCard({ id: this.id() });
    const read = await this.requests.ask(request, LoyaltyCardActions.requestedLoyaltyCard);
    // Wrapping and flattening turns a single card and an array of cards alike into a flat array: a
    // card A gives [A], and [A] gives [A] too.
    return read.ok ? [read.answer.loyaltyCard].flat() : read.code;
  }
}
