import { DestroyRef, Directive, ElementRef, computed, inject } from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { Store } from '@ngrx/store';
import { endOfDay, startOfDay } from 'date-fns';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import type { ReportGenerator, ReportPeriod, ReportRequest } from '../../services/reports';
import { REPORT_FAMILIES, Requests } from '../../store';
import type { Period } from '../../widgets/dates';
import { focusFault, showsFaults, textControl } from '../../widgets/text-fields';
import { REPORT_DESCRIPTION, textsOf } from './report-description';

/** The days that a report's period may lie between. */
export interface PeriodLimits {
  minDate?: Date;
  maxDate?: Date;
}

/** What a kind's form adds to the request. */
export type ReportChoices<Request> = Omit<Request, keyof ReportRequest>;

/**
 * Asks for a report and tells what came of it. Its template is `<sv-report-form [page]="this">` around the kind's own
 * sections. The work goes on when the page is left, and its outcome is told wherever the user then is.
 */
@Directive({ host: { style: 'display: contents' } })
export abstract class ReportCreateForm<Request extends ReportRequest = ReportRequest> {
  protected abstract readonly generator: ReportGenerator<Request>;
  /** A kind that reports on a period sets them, and gets the field. */
  readonly periodLimits?: PeriodLimits;
  /** For a form of which Enter in the name can't skip a choice. */
  readonly submitsOnEnter: boolean = false;

  private readonly description = inject(REPORT_DESCRIPTION);
  private readonly family = REPORT_FAMILIES[this.description.kind];
  private readonly alerts = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly i18n = inject(I18nService);
  private readonly owner = inject(DestroyRef);
  private readonly requests = inject(Requests);
  private readonly toast = inject(ToastService);
  private readonly state = inject(Store).selectSignal(this.family.selectState);

  readonly texts = textsOf(this.description);
  readonly formGroup = new FormGroup({
    name: textControl({ required: true, min: 4, max: 32 }),
    date: new FormControl<Period | null>(null, Validators.required),
  });
  readonly branchName = computed(() => this.app.branch?.name?.trim() || '-');
  readonly isOffline = computed(() => this.app.appStage.stage !== 'online');
  readonly progress = computed(() => this.state().progress);

  /** Called when name and period are in order. A text in their place is the key of what is wrong with the choices. */
  protected abstract choices(): ReportChoices<Request> | string;

  /** The chosen period, for `choices`. */
  protected get period(): ReportPeriod {
    const { startDate, endDate } = this.formGroup.controls.date.value!;
    return { start: startOfDay(startDate), end: endOfDay(endDate) };
  }

  async submit(): Promise<void> {
    const { formGroup, texts, generator } = this;
    if (this.progress()) return;
    if (this.isOffline()) return this.refuse(`${texts}.nothing.alert.offline_mode`);
    if (showsFaults(this.periodLimits ? formGroup : formGroup.controls.name)) {
      focusFault(this.element);
      return this.refuse(`${texts}.nothing.alert.invalid`);
    }
    const choices = this.choices();
    if (typeof choices === 'string') return this.refuse(choices);

    const { user, branch } = this.app;
    const request = { ...choices, user, branch, name: formGroup.controls.name.value.trim() };
    const { create, created } = this.family.actions;
    const made = await this.requests.ask(create({ generator, request }), created);
    if (!made.ok) return made.code ? this.refuse('reports.not_created', made.code) : undefined;
    const { entry, refusal } = made.answer;
    if (entry) void this.toast.success(this.i18n.text(`${texts}.page.toast.created_success`));
    else if (refusal) this.refuse(this.keyOf(refusal));
    else this.tellNothingFound();
  }

  private keyOf(refusal: string): string {
    const own = `${this.texts}.page.toast.${refusal}`;
    return this.i18n.text(own) === own ? `reports.refusal.${refusal}` : own;
  }

  private refuse(key: string, code = ''): void {
    void this.toast.danger(`${this.i18n.text(key)} ${code}`.trim());
  }

  private tellNothingFound(): void {
    const key = `${this.texts}.page.toast.not_found`;
    // An alert would take the keys from a sale that has begun meanwhile.
    if (this.owner.destroyed) this.refuse(key);
    else void this.alerts.danger(this.i18n.text(key));
  }
}
