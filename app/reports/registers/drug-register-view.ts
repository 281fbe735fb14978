/*
 * Shows the facts of one month of a register and offers it for printing or as CSV. The record is
 * loaded by the id in the route, and until it is there the load state takes the place of the
 * facts. Printing goes from the popover's answer to a template and on to the preview. Both ways
 * out first pass through `wholeRegister`, which stops them when there are no lines.
 */
import { DecimalPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { addIcons } from 'ionicons';
import { documentOutline, printOutline } from 'ionicons/icons';
import { DateTextPipe } from '../../core/ui';
import { PdfPreviewService } from '../../documents';
import { ToastService } from '../../platform/alerts';
import { PopoverServices } from '../../platform/dialogs';
import type { DrugRegisterReport } from '../../services/registers';
import { ReportActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RecordFacts, RoutedRecord, type Fact } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { DrugRegisterByDateTemplate } from './drug-register-by-date-template';
import { DrugRegisterByProductTemplate } from './drug-register-by-product-template';
import { DrugRegisterPrintOptions, type PrintAnswer, type RegisterLayout } from './drug-register-print-options';
import { REGISTER_FORMS } from './register-forms';

addIcons({ documentOutline, printOutline });

/** One month of a drug register, to be printed or exported. */
@Component({
  selector: 'sv-report-view',
  imports: [LoadState, PageBar, RecordFacts, SharedCommonModule],
  providers: [DateTextPipe, DecimalPipe],
  template: `
    <sv-page-bar [back]="'/database/report/' + reportSlug">
      <h1 class="sv-title">{{ month.record()?.name || ('database.report.view.page_title' | translate) }}</h1>
      <ion-button fill="clear" (click)="openReportPrintOptions($event)">
        <ion-icon slot="start" name="print-outline" aria-hidden="true" />
        {{ 'database.report.view.button.print' | translate }}
      </ion-button>
      <ion-button fill="clear" (click)="exportCSV()">
        <ion-icon slot="start" name="document-outline" aria-hidden="true" />
        {{ 'database.report.view.button.export_csv' | translate }}
      </ion-button>
    </sv-page-bar>
    @if (facts(); as facts) {
      <div class="sv-scroll sv-body"><sv-record-facts [facts]="facts" /></div>
    } @else {
      <sv-load-state [failure]="month.failure()" (retry)="month.load()" />
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterView {
  /**
   * This pipe and the next are used as services, which needs them in the component's own
   * providers.
   */
  private readonly dates = inject(DateTextPipe);
  private readonly numbers = inject(DecimalPipe);
  private readonly popovers = inject(PopoverServices);
  private readonly preview = inject(PdfPreviewService);
  private readonly requests = inject(Requests);
  private readonly toast = inject(ToastService);

  /**
   * The slug belongs to the parent route, whose outlet holds this view, so it is read from there.
   */
  protected readonly reportSlug: string = inject(ActivatedRoute).parent?.snapshot.params['reportSlug'] ?? '';
  /**
   * The first function asks for the month with a given id, the second takes the report out of the
   * answer.
   */
  protected readonly month = new RoutedRecord(
    id => this.requests.ask(ReportActions.requestReport({ id, slug: this.reportSlug }), ReportActions.requestedReport),
    ({ report }) => report,
  );

  /**
   * Undefined until the record is there, which is what makes the template show the load state.
   * Being computed, the facts follow when the record is loaded again.
   */
  protected readonly facts = computed((): Fact[] | undefined => {
    const register = this.month.record();
    return (
      register && [
        { label: 'database.report.view.report_name', value: register.name },
        { label: 'database.report.view.updated_at', value: this.dates.transform(register.$updatedAt, 'medium') },
        { label: 'database.report.view.num_items', value: `${this.numbers.transform(register.items.length)} รายการ` },
        { label: 'database.report.view.branch', value: register.branch?.name },
      ]
    );
  });

  protected async openReportPrintOptions(event: Event): Promise<void> {
    // A slug without a form gives false too, which leaves only the layout by time.
    const componentProps = { product: !!REGISTER_FORMS[this.reportSlug]?.product };
    const options = { component: DrugRegisterPrintOptions, componentProps, event };
    const answer = await this.popovers.create<PrintAnswer>(options, 'report-print-options-popover');
    // Closing the popover without choosing gives no answer, and nothing is opened.
    if (answer?.submit) await this.openPreview(answer.type);
  }

  protected exportCSV(): void {
    const register = this.wholeRegister();
    // The export uses the layout by time whatever the register offers for printing. A month that
    // isn't ready has already brought a message, so there is nothing more to do here.
    if (register) void new DrugRegisterByDateTemplate(register).csv();
  }

  private async openPreview(type: RegisterLayout): Promise<void> {
    const register = this.wholeRegister();
    if (!register) return;
    // The layout by product gives an array, one template for each product and receipt; the layout
    // by time gives a single one. Either goes to the preview as one file named after the month.
    const pdfTemplate =
      type === 'product'
        ? DrugRegisterByProductTemplate.forEachProduct(register)
        : new DrugRegisterByDateTemplate(register);
    await this.preview.present({ fileName: `${register.name}.pdf`, pdfTemplate });
  }

  /** Nothing, and a message, while its lines aren't all there. */
  private wholeRegister(): DrugRegisterReport | undefined {
    const register = this.month.record();
    // An empty list counts as not loaded, just like a missing record. A template made from it
    // would have no rows at all, as 0 lines are filled up to 0.
    if (register?.items.length) return register;
    // `void` turns the toast's result into undefined, so callers need only test for a register.
    return void this.toast.danger('เกิดข้อผิดพลาด กรุณาลองใหม่อีกครั้ง');
  }
}
