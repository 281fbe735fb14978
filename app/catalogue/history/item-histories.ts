/*
 * Loads a branch's stock history for a span of days and shows it as rows. Branch and dates form
 * one computed request, and an effect asks the server again when that request changes or the
 * connection returns. The answer lands in `histories` or `failure`, and the rows are derived from
 * the former.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkmark, cloudOfflineOutline, timeOutline } from 'ionicons/icons';
import type { BranchLink } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { DayBound } from '../../core/utils';
import { ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import type { ItemHistory } from '../../services/products';
import { InventoryActions, Requests } from '../../store';
import { DaterangePickerInput } from '../../widgets/dates';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { historyRows } from './history-rows';

addIcons({ checkmark, cloudOfflineOutline, timeOutline });

/** What has happened to the product in view at one branch, over some days. */
@Component({
  selector: 'sv-item-histories',
  imports: [SharedCommonModule, SharedFormsModule, DaterangePickerInput, LoadState],
  templateUrl: './item-histories.html',
  styleUrls: ['../shared/tab.css', './item-histories.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemHistories {
  readonly branch = input.required<BranchLink>();
  readonly displayCost = input(false);

  protected readonly maxDate = new Date();
  protected readonly date = signal({
    startDate: DayBound.help(this.maxDate, 'start'),
    endDate: DayBound.help(this.maxDate, 'end'),
  });
  /**
   * Undefined means that no answer is there, while an empty list means the server answered with no
   * records.
   */
  protected readonly histories = signal<ItemHistory[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  /** Histories are kept by the server alone; they come by themselves when it answers again. */
  protected readonly isOffline = computed(() => this.app.appStage.stage !== 'online');
  /**
   * Computed from both signals, so a change of `displayCost` words the rows again without another
   * question to the server.
   */
  protected readonly rows = computed(() => historyRows(this.histories() ?? [], this.displayCost()));

  private readonly requests = inject(Requests);
  private readonly app = inject(AppServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  /**
   * Gives the same object until the branch or the dates change, then a new one. `getItemHistories`
   * relies on that to recognise its own request.
   */
  private readonly request = computed(() => ({
    branchId: this.branch()._id,
    date: { start: this.date().startDate, end: this.date().endDate },
  }));

  constructor() {
    effect(() => {
      // Read here only to make the effect follow it. The load below is untracked, so without this
      // line new dates would not start one.
      this.request();
      if (!this.isOffline()) untracked(() => void this.getItemHistories());
    });
  }

  protected async getItemHistories(): Promise<void> {
    const request = this.request();
    // The old rows go before the question is sent, so they don't stand under a newly chosen branch
    // or date.
    this.histories.set(undefined);
    this.failure.set(undefined);
    const read = await this.requests.ask(
      InventoryActions.requestItemHistories(request),
      InventoryActions.requestedItemHistories,
    );
    // Drops an answer that comes too late. If the user asks for the 12th and picks the 13th before
    // the answer, `request` is no longer the current object, and the rows of the 12th must not
    // appear under the 13th.
    if (request !== this.request()) return;
    if (read.ok) this.histories.set(read.answer.histories);
    else this.failure.set(read.code);
  }

  protected async copy(value: string): Promise<void> {
    try {
      // Fails when the browser refuses access to the clipboard or offers none; the user then gets
      // the general error message.
      await navigator.clipboard.writeText(value);
      void this.toast.success(this.i18n.text('inventory.item_histories.copied', { value }));
    } catch (error) {
      Logger.warn('receipt number not copied', error);
      void this.toast.danger(this.i18n.text('app.something_wrong'));
    }
  }
}
