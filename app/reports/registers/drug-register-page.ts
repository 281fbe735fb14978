/*
 * Keeps the list of months in step with the current branch and the chosen year, and opens a month
 * in the router outlet beside it. An effect starts each load, the months arrive through the store,
 * and only a failure is held here. Coming back online repeats a load that failed. Choosing a year
 * changes a signal and leaves the reloading to the effect.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { ActivatedRoute, Router, RouterOutlet } from '@angular/router';
import { Store, type Action } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { chevronDown, cloudOfflineOutline } from 'ionicons/icons';
import { PopoverServices } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { ReportActions, Requests, selectIsRegisterListLoading, selectRegisterMonths } from '../../store';
import { ReportTextPipe } from '../../widgets/label-papers';
import { LoadState } from '../../widgets/load-state';
import { PageBar, openRecordId } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { DrugRegisterListComponent } from './drug-register-list-component';
import { DrugRegisterYearPopover, type YearAnswer } from './drug-register-year-popover';

addIcons({ chevronDown, cloudOfflineOutline });

/** One drug register of the current branch: the months of a year, beside the one that is open. */
@Component({
  selector: 'sv-report-page',
  imports: [PageBar, DrugRegisterListComponent, LoadState, ReportTextPipe, RouterOutlet, SharedCommonModule],
  templateUrl: './drug-register-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  host: { class: 'sv-columns' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterPage {
  protected readonly app = inject(AppServices);
  private readonly popovers = inject(PopoverServices);
  private readonly requests = inject(Requests);
  private readonly router = inject(Router);
  private readonly store = inject(Store);

  protected readonly reportSlug: string = inject(ActivatedRoute).snapshot.params['reportSlug'] ?? '';
  protected readonly currentYear = signal(String(new Date().getFullYear()));
  protected readonly reports = this.store.selectSignal(selectRegisterMonths);
  protected readonly isLoading = this.store.selectSignal(selectIsRegisterListLoading);
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly isOffline = computed(() => this.app.appStage.stage !== 'online');
  protected readonly openId = openRecordId();
  /**
   * The newest request, against which `getReports` checks late answers.
   */
  private latest?: Action;

  constructor() {
    this.app.view = 'report';
    // Narrowed to the id, so that a new branch object with the same id doesn't reload the list.
    const branchId = computed(() => this.app.branch?._id);
    let listedBranch = branchId();
    // Its first run does the initial load. At that point the branch equals `listedBranch`, so a
    // month opened by its address stays open.
    effect(() => {
      // The open month is the former branch's.
      if (listedBranch !== branchId()) untracked(() => this.open());
      listedBranch = branchId();
      // Read only to make the effect depend on the year; the read inside `getReports` is
      // untracked.
      this.currentYear();
      untracked(() => void this.getReports());
    });
    effect(() => {
      // The failure is read untracked, so only a change of connection triggers this. Were it
      // tracked, a load failing while online would start the next one without end.
      if (!this.isOffline()) untracked(() => this.failure() !== undefined && void this.getReports());
    });
  }

  protected async getReports(): Promise<void> {
    this.failure.set(undefined);
    // Empties the list first, so the months of the former year or branch don't stand under the new
    // one.
    this.store.dispatch(ReportActions.resetReports());
    const request = ReportActions.requestReports({
      slug: this.reportSlug,
      year: this.currentYear(),
      branch: this.app.branch,
    });
    this.latest = request;
    const read = await this.requests.ask(request, ReportActions.requestedReports);
    // If 2025 is asked for and then 2024, a late failure of 2025 is ignored, as its request is no
    // longer the latest.
    if (!read.ok && request === this.latest) this.failure.set(read.code);
  }

  protected async chooseYear(event: Event): Promise<void> {
    const options = { component: DrugRegisterYearPopover, event, showBackdrop: false };
    const year = (await this.popovers.create<YearAnswer>(options, 'year-selector-popover'))?.year;
    // Closing the popover without a choice leaves year and open month alone.
    if (!year) return;
    this.currentYear.set(year);
    this.open();
  }

  /** The view of a month, or none. */
  protected open(id?: string): void {
    // With an id the path ends in 'view' and that id; without one it stops at the slug. Replacing
    // the address keeps the months out of the browser's history.
    void this.router.navigate(['/database/report', this.reportSlug, ...(id ? ['view', id] : [])], { replaceUrl: true });
  }

  protected navBack(): void {
    void this.router.navigateByUrl('/database', { replaceUrl: true });
  }
}
