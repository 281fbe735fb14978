/*
 * Shows one stored report and makes documents from it. `RoutedRecord` loads the report by the id
 * in the route, and the fact groups are computed from its head and the user's right to see costs.
 * The PDF and the CSV file both go through `withTemplate`, which lets one job run at a time and
 * fetches the rows. When the navigation asks for a preview, the PDF opens as soon as the report
 * has arrived.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  resource,
  signal,
  untracked,
} from '@angular/core';
import { Router } from '@angular/router';
import { addIcons } from 'ionicons';
import { documentOutline, printOutline } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import { DateTextPipe } from '../../core/ui';
import { PdfPreviewService, type PrintParty } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { StoredReports, type StoredReport } from '../../services/reports';
import { REPORT_FAMILIES, Requests, Rights } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RecordFacts, RoutedRecord, type Fact } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { figureText } from './cell-forms';
import {
  REPORT_DESCRIPTION,
  addressOf,
  textsOf,
  type FactForms,
  type FactGroup,
  type ReportFact,
} from './report-description';
import { ReportProgressBar } from './report-progress-bar';

addIcons({ documentOutline, printOutline });

const TONES = { primary: 'sv-accent', success: 'sv-good', warning: 'sv-tag sv-tag-warn', danger: 'sv-bad' };

/** The report that the address names: what its head says, its PDF, its CSV file, and its deletion. */
@Component({
  selector: 'sv-report-view',
  imports: [LoadState, PageBar, RecordFacts, ReportProgressBar, SharedCommonModule],
  templateUrl: './report-view.html',
  providers: [DateTextPipe],
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportView {
  private readonly description = inject(REPORT_DESCRIPTION);
  private readonly actions = REPORT_FAMILIES[this.description.kind].actions;
  private readonly alerts = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly dates = inject(DateTextPipe);
  private readonly i18n = inject(I18nService);
  private readonly owner = inject(DestroyRef);
  private readonly preview = inject(PdfPreviewService);
  private readonly reports = inject(StoredReports);
  private readonly requests = inject(Requests);
  private readonly rights = inject(Rights);
  private readonly router = inject(Router);
  private readonly toast = inject(ToastService);
  private readonly profile = resource({ loader: () => this.auth.getProfile() });

  protected readonly address = addressOf(this.description);
  protected readonly texts = `${textsOf(this.description)}.view.`;
  protected readonly viewed = new RoutedRecord(
    id => this.requests.ask(this.actions.request({ id }), this.actions.requested),
    ({ report }) => report,
  );
  /**
   * Cost facts go first and emptied groups after them, so a group made only of costs loses its
   * title too instead of leaving a bare heading.
   */
  protected readonly groups = computed(() => {
    const report = this.viewed.record();
    const seesCosts = this.rights.seesCosts(this.profile.value());
    const shown = (fact: ReportFact) => (seesCosts || !fact.isCost ? [this.shown(fact)] : []);
    return (report ? this.groupsOf(report) : [])
      .map(group => ({ ...group, facts: group.facts.flatMap(shown) }))
      .filter(({ facts }) => facts.length);
  });
  /** While a document is being prepared. */
  protected readonly work = signal<{ share?: number } | undefined>(undefined);
  /** Read once, for the first document. */
  private rows?: readonly unknown[];

  constructor() {
    // The current navigation is null once it has ended, so its info has to be read here and not in
    // a later callback.
    if (!(this.router.currentNavigation()?.extras.info as { showPreview?: boolean } | undefined)?.showPreview) return;
    const opening = effect(() => {
      const report = this.viewed.record();
      if (!report) return;
      // Destroyed at the first report, so that later changes of the record do not open the preview
      // again.
      opening.destroy();
      // Set before the preview is asked for: `withTemplate` reads the rows from storage only when
      // this field is still empty.
      this.rows = this.reports.takeMadeRows(report.entry._id);
      // `withTemplate` reads and sets `work` before its first await; untracked, that stays out of
      // the effect's dependencies.
      untracked(() => void this.openPreview(report));
    });
  }

  /**
   * The preview is not awaited, so `work` ends once the template is handed over. `exportCSV`
   * returns its promise and keeps `work` set until the file is done.
   */
  protected openPreview(report: StoredReport): Promise<void> {
    return this.withTemplate(
      report,
      pdfTemplate => void this.preview.present({ fileName: `${report.head.name}.pdf`, pdfTemplate }),
    );
  }

  protected exportCSV(report: StoredReport): Promise<void> {
    return this.withTemplate(report, template => template.csv());
  }

  protected async delete({ entry }: StoredReport): Promise<void> {
    if (this.app.appStage.stage !== 'online') return this.refuse('app.offline_mode');
    const [message, submit] = ['message', 'submit'].map(key => this.i18n.text(`${this.texts}confirm.${key}`));
    if (!(await this.alerts.ask({ message, submit, danger: true }))) return;
    const deleted = await this.requests.ask(this.actions.delete({ id: entry._id }), this.actions.deleted);
    if (!deleted.ok) return this.refuse('reports.not_deleted', deleted.code);
    // If the user has left meanwhile, they are not pulled back to the list's address, but the
    // toast still tells them of the deletion.
    if (!this.owner.destroyed) await this.router.navigateByUrl(this.address, { replaceUrl: true });
    void this.toast.success(this.i18n.text(`${textsOf(this.description)}.page.toast.cancelled_success`));
  }

  private async withTemplate(
    report: StoredReport,
    use: (template: InstanceType<typeof this.description.template>) => unknown,
  ): Promise<void> {
    // `work` is also the lock. No await lies between this check and the next line, so a second tap
    // cannot slip in between.
    if (this.work()) return;
    // An empty object means busy with no known share; the callback below fills the share in while
    // rows are read.
    this.work.set({});
    try {
      const shop = (await this.auth.getProfile()) as PrintParty;
      // Assigned only when the read succeeds, so a failed attempt leaves the field empty and the
      // next one reads again. A second document reuses the rows.
      this.rows ??= await this.reports.rows(this.description.kind, report, share => this.work.set({ share }));
      // Nothing opens over the page that the user has gone to meanwhile.
      if (this.owner.destroyed) return;
      // The last argument is `hidesCosts`, hence the negation. Awaiting `use` brings a failure
      // while the CSV file is written into the catch below.
      await use(new this.description.template(shop, report.head, this.rows, !this.rights.seesCosts(shop)));
    } catch (error) {
      Logger.warn('no document of the report', error);
      this.refuse('reports.no_document');
    } finally {
      // Also runs after the early return above, so the lock is released on each way out.
      this.work.set(undefined);
    }
  }

  private groupsOf({ head }: StoredReport): FactGroup[] {
    const forms: FactForms = {
      // A text of exactly "0.00" is emptied, while "0.0001" stays. The sign then goes before the
      // first digit: "1,234.50" becomes "฿1,234.50" and "-5.00" becomes "-฿5.00". An empty text
      // has no digit and stays empty.
      baht: value =>
        figureText(value, '.2-4')
          .replace(/^0\.00$/, '')
          .replace(/\d/, '฿$&'),
      count: value => figureText(value || undefined),
      date: (value, form) => this.dates.transform(value, form),
      text: (key, values) => this.i18n.text(key, values),
    };
    // `first` is undefined when the kind has no `facts` or returns none. Only its facts are used
    // below; a title or subtitle on it would not be shown.
    const [first, ...others] = this.description.facts?.(head, forms) ?? [];
    const named = [
      { label: 'report_name', value: head.name },
      { label: 'date', value: forms.date(head.requestedAt, 'd/M/yy, HH:mm') },
    ];
    const recorder: FactGroup = {
      title: 'user_title',
      subtitle: 'user_subtitle',
      facts: [
        { label: 'user_name', value: head.user?.name },
        { label: 'branch_name', value: head.branch?.name },
      ],
    };
    return [
      { facts: [...named, ...(first?.facts ?? [])] },
      ...others,
      ...(this.description.hidesRecorder ? [] : [recorder]),
    ];
  }

  private shown({ label, suffix, value, tone }: ReportFact): Fact {
    return { label: this.texts + label, suffix, value, tag: tone && TONES[tone] };
  }

  /**
   * Without a code the trim removes the space that would trail the text.
   */
  private refuse(key: string, code = ''): void {
    void this.toast.danger(`${this.i18n.text(key)} ${code}`.trim());
  }
}
