/*
 * Reads a customer's purchases for one branch or all of them within a period, and keeps them as
 * rows to display. Customer, branch and period meet in one computed request; an effect asks the
 * server whenever that request changes or the connection returns. The answer ends up in either
 * `rows` or `failure`, and while both are undefined no answer has been taken in yet. An answer is
 * kept only if its request is still the current one.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { endOfWeek, startOfWeek } from 'date-fns';
import { addIcons } from 'ionicons';
import { chevronDown, cloudOfflineOutline, timeOutline } from 'ionicons/icons';
import { AlertServices } from '../../platform/alerts';
import { AppServices, type Branch } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { CustomerActions, Requests, ShopActions, selectBranches } from '../../store';
import { DaterangePickerInput, type Period } from '../../widgets/dates';
import { LoadState } from '../../widgets/load-state';
import { historyRows, type HistoryRow, type LineRow } from '../../widgets/purchase-history';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import type { Person } from '../party-kinds';

addIcons({ chevronDown, cloudOfflineOutline, timeOutline });

/** What a customer has bought at one branch, over some days. */
@Component({
  selector: 'sv-customer-histories',
  imports: [SharedCommonModule, SharedFormsModule, DaterangePickerInput, LoadState],
  templateUrl: './customer-histories.html',
  styleUrls: ['./tab.css', './customer-histories.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerHistories {
  readonly customer = input.required<Person>();
  /** Shown first. Without one the purchases at every branch are. */
  readonly branch = input<Branch>();

  private readonly alerts = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);
  private readonly branches = this.store.selectSignal(selectBranches);
  /**
   * The user's choice overwrites this, but a new value of the `branch` input discards the choice
   * and starts from that branch again.
   */
  private readonly branchId = linkedSignal(() => this.branch()?._id);

  protected readonly maxDate = new Date();
  /**
   * Weeks run from Monday to Sunday: opened on a Wednesday, the period starts two days earlier at
   * midnight and ends with the coming Sunday, later than `maxDate`.
   */
  protected readonly date = signal<Period>({
    startDate: startOfWeek(this.maxDate, { weekStartsOn: 1 }),
    endDate: endOfWeek(this.maxDate, { weekStartsOn: 1 }),
  });
  /**
   * Undefined when no branch is chosen, and also as long as the branches haven't arrived in the
   * store.
   */
  protected readonly branchInstance = computed(() => this.branches()?.find(({ _id }) => _id === this.branchId()));
  protected readonly rows = signal<HistoryRow[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  /** Histories are kept by the server alone; they come by themselves when it answers again. */
  protected readonly isOffline = computed(() => this.app.appStage.stage !== 'online');

  /**
   * The computed hands out the same object until a signal it reads changes. `getCustomerHistories`
   * relies on that identity to recognise an outdated answer, so this must not become a plain
   * method that builds a new object per call.
   */
  private readonly request = computed(() => ({
    customerId: this.customer()._id,
    branchId: this.branchId() ?? null,
    date: { start: this.date().startDate, end: this.date().endDate },
  }));

  constructor() {
    this.store.dispatch(ShopActions.requestBranches());
    effect(() => {
      // Read before the offline check so that the effect depends on it in either case. The call
      // below is untracked, which keeps signals read inside it from triggering further requests.
      this.request();
      if (!this.isOffline()) untracked(() => void this.getCustomerHistories());
    });
  }

  protected async getCustomerHistories(): Promise<void> {
    const request = this.request();
    this.rows.set(undefined);
    this.failure.set(undefined);
    const read = await this.requests.ask(
      CustomerActions.requestCustomerHistories(request),
      CustomerActions.requestedCustomerHistories,
    );
    // If branch A is asked for and then B, a late answer for A finds B's request here and is
    // dropped, failure or not. Without this it would replace B's rows.
    if (request !== this.request()) return;
    if (read.ok) this.rows.set(historyRows(read.answer.histories));
    else this.failure.set(read.code);
  }

  /**
   * A subtotal of 0 counts as valid, so 0 with a total of 50 gives 0, whereas a missing or
   * negative subtotal gives 50.
   */
  protected amountOf({ subtotal, total }: LineRow): number | null | undefined {
    return typeof subtotal === 'number' && subtotal >= 0 ? subtotal : total;
  }

  protected chooseBranch(): void {
    // Setting `branchId` is all the handler has to do: the request changes with it and the effect
    // reads anew.
    void this.alerts.present({
      header: this.i18n.text('branch_selector.title'),
      inputs: (this.branches() ?? []).map(({ _id, name, branchName }) => ({
        type: 'radio',
        label: `${name ?? ''}${branchName ? ` (${branchName})` : ''}`,
        value: _id,
        checked: _id === this.branchId(),
      })),
      buttons: [
        { text: 'ok', handler: (id: string) => this.branchId.set(id) },
        { text: 'close', role: 'cancel' },
      ],
    });
  }
}
