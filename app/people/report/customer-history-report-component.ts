/*
 * Builds a PDF of purchase histories for the customers ticked in the list beside it. The component
 * keeps CustomerPicking in select mode for as long as it lives. Submitting checks the input, reads
 * the shop and every history, makes one template per customer and hands them together to the
 * preview.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, type OnDestroy } from '@angular/core';
import { format } from 'date-fns';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CustomerTypeTextPipe } from '../../core/ui';
import { PdfPreviewService, type PrintParty } from '../../documents';
import { ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { CustomerServices } from '../../services/people';
import { DaterangePickerInput, type Period } from '../../widgets/dates';
import { FormEnter, PageBar, Saving } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CustomerPicking } from '../list/customer-picking';
import { CUSTOMERS } from '../party-kinds';
import { CustomerHistoryReportTemplate } from './customer-history-report-template';

/**
 * The limit is inclusive: ten customers pass, eleven are refused.
 */
const MOST_CUSTOMERS = 10;

/** What the customers who are ticked in the list have bought at this branch, as one PDF. */
@Component({
  selector: 'sv-customer-history-report-component',
  imports: [SharedCommonModule, DaterangePickerInput, FormEnter, PageBar],
  templateUrl: './customer-history-report-component.html',
  styles: 'footer > p { margin: 0 } footer > ion-button { flex: none }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerHistoryReportComponent implements OnDestroy {
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly preview = inject(PdfPreviewService);
  private readonly toast = inject(ToastService);

  protected readonly back = CUSTOMERS.address;
  protected readonly maxDate = new Date();
  /**
   * The instance of the customer page, so ticks made in the list arrive here.
   */
  protected readonly picking = inject(CustomerPicking);
  protected readonly saving = new Saving();
  protected readonly date = signal<Period | undefined>(undefined);
  protected readonly hasTried = signal(false);
  protected readonly branchName = computed(() => this.app.branch?.name?.trim());
  /** A search may have taken their rows out of sight. */
  protected readonly names = computed(() =>
    this.picking
      .selectedCustomers()
      .map(({ name }) => name)
      .join(', '),
  );
  /**
   * Remembers that the component is gone, as a running submit is not stopped by that.
   */
  private isLeft = false;

  constructor() {
    // Also clears earlier ticks, so the report starts with nobody chosen.
    this.picking.selectMode(true);
  }

  ngOnDestroy(): void {
    this.isLeft = true;
    // Gives the list back its normal clicks and drops the ticks.
    this.picking.selectMode(false);
  }

  /** Histories that can't be read end the run: the page of a customer who has bought nothing would be untrue. */
  protected submit(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      // Taken together at the start, so that changing the period or the ticks during the reading
      // doesn't mix two reports.
      const [date, picked] = [this.date(), this.picking.selectedCustomers()];
      // Set before the checks, so that it is also true when one of them refuses.
      this.hasTried.set(true);
      if (!date) return void this.toast.danger('โปรดตรวจสอบข้อมูลให้ถูกต้อง');
      if (!picked.length) return void this.toast.danger('โปรดเลือกลูกค้าอย่างน้อย 1 รายการ');
      if (picked.length > MOST_CUSTOMERS)
        return void this.toast.danger(`สามารถเลือกลูกค้าได้สูงสุด ${MOST_CUSTOMERS} รายการ`);
      // Histories are read online, so this is settled before any request is made.
      if (this.app.appStage.stage !== 'online') return this.saving.refuse('app.only_online_mode');

      const range = { start: date.startDate, end: date.endDate };
      // Without a current branch the histories of the main branch are asked for.
      const branchId = this.app.branch?._id ?? MAIN_BRANCH;
      // Read once and shared by all the templates.
      const shop = (await this.auth.getProfile()) as PrintParty;
      // The histories are requested at the same time, yet the pages keep the order of ticking. One
      // rejected request rejects the whole, so no partial report is shown.
      const pdfTemplate = await Promise.all(
        picked.map(async customer => {
          const histories = await this.customers.getCustomerHistoriesByOnline(customer._id, branchId, range);
          const type = new CustomerTypeTextPipe().transform(customer.customerType);
          return new CustomerHistoryReportTemplate(
            shop,
            range,
            { ...customer, histories },
            type && this.i18n.text(type),
          );
        }),
      );
      // Two days of eight digits each, so a branch called North gives North, the start and the
      // end, joined by underscores.
      const days = [range.start, range.end].map(day => format(day, 'yyyyMMdd'));
      // Uses || because a name of spaces is trimmed to an empty string, which ?? would let
      // through.
      const fileName = `${[this.branchName() || 'ไม่ระบุสาขา', ...days].join('_')}.pdf`;
      // The user may have left during the reading; the preview must not open over another page
      // then.
      if (!this.isLeft) void this.preview.present({ fileName, pdfTemplate });
    });
  }
}
