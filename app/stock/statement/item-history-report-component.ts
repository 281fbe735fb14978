/*
 * Takes a period and the picked products, has StockStatements gather their cards, and opens the
 * result as one PDF preview. submit checks the period and the number of products before it hands
 * over to print. A failure while gathering ends in a toast, and no preview follows.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { Store } from '@ngrx/store';
import { differenceInCalendarDays, format } from 'date-fns';
import { Logger } from '../../core/logger';
import { PdfPreviewService } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { selectSelectedItems } from '../../store';
import { DaterangePickerInput, type Period } from '../../widgets/dates';
import { FormEnter, PageBar } from '../../widgets/page-parts';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { StockStatements } from './stock-statements';

const MOST_PRODUCTS = 20;
/**
 * Counts both the first and the last day.
 */
const MOST_DAYS = 31;

/** Prints the stock cards of the products that are picked in the list. */
@Component({
  selector: 'sv-item-history-report-component',
  imports: [SharedCommonModule, SharedFormsModule, PageBar, FormEnter, DaterangePickerInput],
  templateUrl: './item-history-report-component.html',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemHistoryReportComponent {
  protected readonly maxDate = new Date();
  protected readonly date = new FormControl<Period | null>(null);
  protected readonly isPrinting = signal(false);
  /**
   * A card belongs to a unit, so products without units are left out and don't count towards the
   * limit.
   */
  protected readonly products = computed(() => this.picked().filter(({ units }) => units?.length));
  protected readonly branchName = computed(() => this.app.branch?.name?.trim());

  private readonly picked = inject(Store).selectSignal(selectSelectedItems);
  private readonly app = inject(AppServices);
  private readonly statements = inject(StockStatements);
  private readonly preview = inject(PdfPreviewService);
  private readonly spinner = inject(SpinnerService);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly life = inject(DestroyRef);

  protected async submit(): Promise<void> {
    const period = this.date.value;
    const count = this.products().length;
    this.date.markAsTouched();
    // The difference is one less than the days covered: 1 to 31 July gives 30 and passes, 1 July
    // to 1 August gives 31 and is refused. A missing period gets the same message.
    if (!period || differenceInCalendarDays(period.endDate, period.startDate) >= MOST_DAYS)
      await this.alerts.danger(this.say('max_31_days'));
    else if (!count) await this.toast.danger(this.say('min'));
    else if (count > MOST_PRODUCTS) await this.toast.danger(this.say('max', { value: MOST_PRODUCTS }));
    else if (!this.isPrinting()) await this.print(period);
  }

  private async print(period: Period): Promise<void> {
    const pdfTemplate = await this.gather(period);
    // Gathering can outlast the page; a preview must not open over whatever the user has gone to
    // since.
    if (pdfTemplate && !this.life.destroyed)
      await this.preview.present({ fileName: `${this.getFileName(period)}.pdf`, pdfTemplate });
  }

  /**
   * Gives undefined after a failure, which print takes as the sign to stop.
   */
  private async gather({ startDate: start, endDate: end }: Period) {
    // Read once, so that the total shown with the progress stays that of the list being gathered,
    // even if the picks change meanwhile.
    const products = this.products();
    this.isPrinting.set(true);
    try {
      // Awaited here, so that a rejection reaches the catch below and isPrinting stays set until
      // the cards are ready.
      return await this.spinner.during(tell =>
        this.statements.getStatements(products, { start, end }, this.branchName() || '-', place =>
          tell(this.say('gathering', { value: place, value2: products.length })),
        ),
      );
    } catch (error) {
      Logger.warn('stock statement not read', error);
      return void this.toast.danger(this.say('not_read'));
    } finally {
      this.isPrinting.set(false);
    }
  }

  /**
   * A branch 'A' from 1 to 31 July 2026 gives 'A_20260701_20260731'; print adds the extension.
   */
  private getFileName({ startDate, endDate }: Period): string {
    return [this.branchName() || 'ไม่ระบุสาขา', format(startDate, 'yyyyMMdd'), format(endDate, 'yyyyMMdd')].join('_');
  }

  private say(key: string, values?: Record<string, unknown>): string {
    return this.i18n.text(`inventory.item_history_report.toast.${key}`, values);
  }
}
