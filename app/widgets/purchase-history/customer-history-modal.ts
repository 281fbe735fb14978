/*
 * Shows the last few purchases of one customer in a dialog. On start it asks the requests service
 * for the histories of that customer at the current branch, turns the answer into rows with
 * `historyRows`, and keeps either those rows or the key of a failure text. The loading flag is up
 * only while the question is out.
 */
import { ChangeDetectionStrategy, Component, type OnInit, inject, input, signal } from '@angular/core';
import { addIcons } from 'ionicons';
import { cloudOfflineOutline, timeOutline } from 'ionicons/icons';
import { AppServices } from '../../platform/host';
import { CustomerActions, Requests } from '../../store';
import { Loading } from '../loading';
import { DialogFrame, type ShownParty, dialogCloser } from '../party-parts';
import { SharedCommonModule } from '../shared';
import { type HistoryRow, historyRows } from './history-rows';

addIcons({ cloudOfflineOutline, timeOutline });

const PURCHASES = 5;

/** What a customer has bought last at this branch. With `submit` it hands the customer back, to be chosen. */
@Component({
  selector: 'sv-customer-history-modal',
  imports: [DialogFrame, Loading, SharedCommonModule],
  templateUrl: './customer-history-modal.html',
  styleUrl: './customer-history-modal.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerHistoryModal implements OnInit {
  readonly customer = input.required<ShownParty>();
  readonly hideSubmit = input(false);

  protected readonly isLoading = signal(false);
  protected readonly rows = signal<HistoryRow[]>([]);
  /** The key of what to say when the purchases couldn't be read. */
  protected readonly failure = signal('');
  protected readonly app = inject(AppServices);
  protected readonly close = dialogCloser<{ customer: ShownParty }>();
  private readonly requests = inject(Requests);

  ngOnInit(): void {
    void this.refresh();
  }

  protected async refresh(): Promise<void> {
    const customerId = this.customer()._id;
    // Without an id nothing is asked: the rows stay empty, with neither a loading sign nor a
    // failure.
    if (!customerId) return;
    this.isLoading.set(true);
    const branchId = this.app.branch?._id;
    const read = await this.requests.ask(
      CustomerActions.requestCustomerHistories({ customerId, branchId, limit: PURCHASES, sort: 'desc' }),
      CustomerActions.requestedCustomerHistories,
    );
    // Judged after the answer is in, so the text fits the stage the app is in by then, not the one
    // at the time of asking.
    const failure = this.app.appStage.stage === 'online' ? 'app.something_wrong' : 'app.only_online_mode';
    // A failed read also clears the rows, so old purchases never stand beside a failure text.
    this.rows.set(read.ok ? historyRows(read.answer.histories) : []);
    this.failure.set(read.ok ? '' : failure);
    this.isLoading.set(false);
  }
}
