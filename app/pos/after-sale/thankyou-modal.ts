/*
 * Hands the paid receipt to its own `SalePapers`, which reads the settings, publishes the papers
 * and prints by itself what the settings ask for. The buttons and the print shortcut work from
 * those published papers, and do nothing for receipt or labels until they are there. The cash
 * drawer doesn't wait for them. Enter closes the dialog.
 */
import { ChangeDetectionStrategy, Component, ElementRef, type OnInit, computed, inject, input } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { CurrencyPipe } from '@angular/common';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmarkCircle, fileTrayOutline, printOutline, receiptOutline } from 'ionicons/icons';
import { toNumber, toSatang } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { PopoverServices } from '../../platform/dialogs';
import { DesktopBridge } from '../../platform/host';
import { type KeyItem, KeypressService } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { CashDrawer, EReceipt, pickLabels } from '../../printouts';
import { SalePapers } from './sale-papers';

addIcons({ checkmarkCircle, fileTrayOutline, printOutline, receiptOutline });

/**
 * The number that the "check settings" text receives as `value` for each of these outcomes:
 * 'no-port' fills in 4.
 */
const DRAWER_FAULTS = { 'no-port': 4, 'not-usb': 5, 'outside-host': 6 };

/** After a sale: what was received, the change, the receipt as it prints, and the papers and the drawer. */
@Component({
  selector: 'sv-thankyou-modal',
  imports: [CurrencyPipe, IonButton, IonIcon, IonSpinner, TranslatePipe, EReceipt],
  providers: [SalePapers],
  templateUrl: './thankyou-modal.html',
  styleUrl: './thankyou-modal.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ThankyouModal implements OnInit {
  readonly receipt = input.required<Receipt>();

  protected readonly sale = inject(SalePapers);
  protected readonly drawer = inject(CashDrawer);
  protected readonly isDesktopHost = inject(DesktopBridge).isDesktopHost;
  /**
   * Amounts pass through satang, hundredths of a baht, and come back as baht for display: 20.25
   * becomes 2025 and then 20.25 again.
   */
  protected readonly cash = computed(() => toSatang(toNumber(this.receipt().cash)) / 100);
  protected readonly change = computed(() => toSatang(toNumber(this.receipt().change)) / 100);

  private readonly alerts = inject(AlertServices);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly i18n = inject(I18nService);
  private readonly popovers = inject(PopoverServices);
  private readonly toast = inject(ToastService);

  constructor() {
    // `takeUntilDestroyed` without an argument works only in an injection context, hence the
    // constructor. It ends the watch with the dialog, so later keys don't reach a closed one.
    inject(KeypressService)
      .watch('thankyou-modal')
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.onKeypressEvent(key));
  }

  ngOnInit(): void {
    // Not awaited, so the dialog shows at once. The one `catch` covers the reading as well as the
    // automatic printing that follows it.
    this.sale.open(this.receipt()).catch((error: unknown) => {
      Logger.error('papers of the sale not made', error);
      void this.toast.danger(this.i18n.text('pos.thankyou.receipt.failed'));
    });
  }

  protected dismiss(): void {
    // Closes the `ion-modal` around this component, and does nothing if there is none.
    void this.host.closest('ion-modal')?.dismiss({ submit: false });
  }

  protected async printReceiptByClick(): Promise<void> {
    const papers = this.sale.papers();
    // No number of copies is passed here; only the automatic print uses `numReceipts`.
    if (papers && (await this.isWanted('receipt', papers.receiptConfig))) await this.sale.printReceipt();
  }

  protected async printLabelByClick(button: EventTarget | null): Promise<void> {
    const papers = this.sale.papers();
    if (!papers || !(await this.isWanted('label', papers.labelConfig))) return;
    // The choice is offered from all labels of the sale, also those that the automatic print
    // leaves out.
    await this.sale.printLabel(await pickLabels(this.popovers, papers.labels, button));
  }

  protected async openCashDrawer(): Promise<void> {
    // Before the papers have been read the drawer is tried with empty settings.
    const outcome = await this.drawer.open(this.sale.papers()?.receiptConfig ?? {});
    if (outcome === 'opened' || outcome === 'busy') return;
    const key = outcome === 'failed' ? 'pos.thankyou.drawer.failed' : 'pos.thankyou.drawer.check_settings';
    // The comparison also narrows the type: 'failed' has no entry in `DRAWER_FAULTS`.
    void this.toast.danger(this.i18n.text(key, { value: outcome !== 'failed' && DRAWER_FAULTS[outcome] }));
  }

  /** What has been printed by itself is printed again only after a question. */
  private async isWanted(paper: 'receipt' | 'label', config: { isPrintAfterPaid?: boolean }): Promise<boolean> {
    // Outside the desktop host nothing prints by itself, so there is no question there, whatever
    // the settings say.
    if (!this.sale.printsByItself(config)) return true;
    const [message, submit] = ['again', 'print'].map(text => this.i18n.text(`pos.thankyou.${paper}.${text}`));
    return this.alerts.ask({ message, submit });
  }

  private onKeypressEvent(key: KeyItem): void {
    if (!key || !key.key) return;
    // By its place: with the Thai layout the same key types another letter.
    const isPrint = key.code === 'KeyP' && (key.ctrlKey || key.metaKey);
    if (!isPrint && key.key !== 'Enter') return;
    // Held back even for repeats, so a held Enter can't press a focused button and a held Ctrl+P
    // can't open the browser's own print dialog. Other keys have already been let through
    // untouched.
    key.preventDefault();
    key.stopPropagation();
    // The Enter that paid may still be held down, and the change hasn't been read yet.
    if (key.repeat) return;
    if (isPrint) void this.printReceiptByClick();
    else this.dismiss();
  }
}
