/*
 * Shows a product's lots by unit and runs the dialogs that change them. Reading goes one way:
 * refresh puts prices into a signal and stocks into the store, and dataSourceList derives the
 * tables from both and from the current branch. Each change checks the right to write, opens a
 * dialog, popover or question, and on success ends in changed, which reads the lots again.
 * Sorting, editing, adjusting and transferring also stop while a lot is pending, and tell the
 * parent afterwards through onFormSubmit.
 */
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  type Type,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { add, cubeOutline, swapVertical } from 'ionicons/icons';
import { switchMap, type Observable } from 'rxjs';
import {
  amountOrNull,
  sumQuantity,
  withoutNoise,
  type BranchLink,
  type ItemRecord,
  type PriceRecord,
} from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService, PopoverServices } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { TradeDocumentServices } from '../../services/documents';
import { InventoryServices } from '../../services/products';
import { Settlement } from '../../services/sale';
import { StockInventoryServices, StockOperations, type Lot } from '../../services/stock';
import { InventoryActions, selectInventorySlice, selectUnitStocks } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { StocksModal } from '../../widgets/lot-order';
import { SharedCommonModule } from '../../widgets/shared';
import { AdjustStockModal } from '../dialogs/adjust-stock-modal';
import { ItemStockCreateModal } from '../dialogs/item-stock-create-modal';
import { ItemStockEditModal } from '../dialogs/item-stock-edit-modal';
import type { LotDialogResult } from '../dialogs/lot-dialog';
import { TransferStockModal } from '../dialogs/transfer-stock-modal';
import { getPricePerUnitPlaceholder } from '../lot-rules';
import { AdjustOrTransferPopover, ClearOrUnpackPopover, type Choice } from './choice-popovers';
import { LotTable, type LotPress } from './lot-table';
import type { UnitLots } from './unit-lots';

addIcons({ add, cubeOutline, swapVertical });

/** The stock tab of the product view: a branch's lots, unit by unit, and the way to every change of them. */
@Component({
  selector: 'sv-item-stocks',
  imports: [SharedCommonModule, LoadState, LotTable],
  templateUrl: './item-stocks.html',
  styles: ':host { display: contents; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemStocks {
  /** The product that the store holds. */
  readonly item = input.required<ItemRecord>();
  readonly branchSubject = input.required<Observable<BranchLink | null | undefined>>();
  readonly canWrite = input(false);
  readonly displayCost = input(false);
  readonly toggleCost = input(false);
  /** Lots have changed that an open sale may hold. */
  readonly onFormSubmit = output<true>();

  private readonly store = inject(Store);
  private readonly settlement = inject(Settlement);
  private readonly injector = inject(Injector);
  private readonly documents = inject(TradeDocumentServices);
  private readonly app = inject(AppServices);
  private readonly inventory = inject(InventoryServices);
  private readonly stock = inject(StockInventoryServices);
  private readonly operations = inject(StockOperations);
  private readonly modals = inject(ModalService);
  private readonly popovers = inject(PopoverServices);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);

  protected readonly state = signal<'loading' | 'failed' | 'shown'>('loading');
  /**
   * Undefined until the first branch arrives. If the parent passes another observable, switchMap
   * drops the old one and follows the new.
   */
  protected readonly branchInstance = toSignal(toObservable(this.branchSubject).pipe(switchMap(branches => branches)));
  protected readonly isRemoved = computed(() => !!this.item().$deletedAt);
  private readonly slice = this.store.selectSignal(selectInventorySlice);
  private readonly allItemPrices = signal<PriceRecord[]>([]);
  /**
   * A computed string, so a new item record with the same _id does not wake the effect that
   * reloads the lots.
   */
  private readonly itemId = computed(() => this.item()._id ?? '');
  /**
   * Number of the newest refresh; an older one that ends late compares its own number with this
   * and gives way.
   */
  private refreshes = 0;
  private isWorking = false;

  protected readonly dataSourceList = computed((): UnitLots[] => {
    const branch = this.branchInstance();
    // Units without a name get no table, and of several with one name the first stays: in box,
    // strip, box the third finds index 0 instead of 2 and drops out.
    const units = (this.item().units ?? []).filter(({ name }) => name);
    // Lots go by the name of their unit too: two tables of one name would show them twice.
    const distinct = units.filter((unit, place) => units.findIndex(({ name }) => name === unit.name) === place);
    return distinct.map(unit => {
      // The projector runs the selector's last step directly on the stocks given. Reading them
      // through the slice signal is what makes this list follow the store.
      const lots = selectUnitStocks({ unit, branch }).projector(this.slice().stocks);
      return {
        unit,
        lots,
        sum: withoutNoise(sumQuantity(lots)),
        pricePerUnitPlaceholder: getPricePerUnitPlaceholder(this.allItemPrices(), unit, branch?._id),
        costPerUnitPlaceholder: amountOrNull(unit.costPerUnit),
      };
    });
  });

  constructor() {
    // Only the product's id is tracked. Without untracked, signals that refresh reads before its
    // first await, such as those behind its services, could become dependencies and start needless
    // reloads. A new branch needs no reload here: it recomputes dataSourceList.
    effect(() => {
      this.itemId();
      untracked(() => void this.refresh(true));
    });
  }

  /** Shows what this computer has at once; the server then settles what is open, and corrects what it knows better. */
  async refresh(showLoading = false): Promise<void> {
    // If product A starts turn 1 and product B turn 2 before A's reads end, A finds 1 against 2
    // and leaves without touching prices, store or state.
    const turn = ++this.refreshes;
    const itemId = this.itemId();
    if (showLoading) this.state.set('loading');
    try {
      const [prices, stocks] = await Promise.all([
        this.inventory.getItemPrices(itemId),
        this.stock.getItemStocks(itemId),
      ]);
      // The second test guards the store: stocks are handed over only while it holds the product
      // they were read for.
      if (turn !== this.refreshes || itemId !== this.slice().itemId) return;
      this.allItemPrices.set(prices);
      this.store.dispatch(InventoryActions.requestedItemStocks({ stocks, rawStocks: [] }));
      this.state.set('shown');
      // Dispatching does not wait for the server's answer, so a request that fails later does not
      // reach the catch below, and the lots already shown stay.
      this.store.dispatch(InventoryActions.requestItemStocks({ force: true, branchId: this.branchInstance()?._id }));
    } catch (error) {
      Logger.error('The stock lots could not be read', itemId, error);
      // An overtaken read that fails is only logged. The newest one replaces the tables with the
      // failed state, even if it ran without the loading state.
      if (turn === this.refreshes) this.state.set('failed');
    }
  }

  /**
   * Neither held up by pending lots nor announced to open sales, unlike the sort and edit below.
   */
  protected async gotoCreateStock(entry?: UnitLots): Promise<void> {
    if (!this.mayChange()) return;
    if (!entry) return void this.toast.danger(this.i18n.text('inventory.item_stock.toast.not_found_unit'));
    const { submit } = await this.open(ItemStockCreateModal, 'item-stock-create-modal', formProps(entry));
    if (submit) await this.changed('created_success');
  }

  protected async gotoSortStock({ unit, lots }: UnitLots): Promise<void> {
    if (!this.mayChange() || this.refuseWhilePending()) return;
    // The modal receives a bare object with stocks in place of the whole item, so it sees just the
    // lots of this unit in the shown branch.
    const componentProps = { unit, item: { stocks: lots } };
    const { submit } = await this.modals.create({ component: StocksModal, componentProps }, 'stocks-modal');
    if (submit) await this.changed('sorting_completed', true);
  }

  protected async gotoEditStock(entry: UnitLots, stock: Lot): Promise<void> {
    if (!this.mayChange() || this.refuseWhilePending()) return;
    const result = await this.open(ItemStockEditModal, 'item-stock-edit-modal', { ...formProps(entry), stock });
    if (!result.submit) return;
    // A submitted result with an error still reloads the lots and informs open sales; it only goes
    // without the success toast.
    await this.changed(result.error ? undefined : result.deleted ? 'cancelled_success' : 'updated_success', true);
  }

  protected async openAdjustOrTransfer({ unit }: UnitLots, { lot, event }: LotPress): Promise<void> {
    if (!this.mayChange() || this.refuseWhilePending()) return;
    // Undefined when the popover closes without a choice; then neither branch runs and nothing
    // changes.
    const type = await this.choose(AdjustOrTransferPopover, 'adjust-or-transfer-popover', event);
    const props = { itemUnit: unit, stock: lot };
    if (type === 'adjust') {
      const { submit, deleted } = await this.open(AdjustStockModal, 'adjust-stock-modal', props);
      if (submit) await this.changed(deleted ? 'cancelled_success' : 'adjust_completed', true);
    } else if (type === 'transfer') {
      const { submit } = await this.open(TransferStockModal, 'transfer-stock-modal', props);
      if (submit) await this.changed('transfer_completed', true);
    }
  }

  protected async openClearStockOrUnpack(entry: UnitLots, { lot, event }: LotPress): Promise<void> {
    if (!this.mayChange() || this.isWorking) return;
    const type = await this.choose(ClearOrUnpackPopover, 'clear-or-unpack-popover', event);
    // Only a lot marked negative may be cleared or unpacked; for another lot the choice is dropped
    // without a message.
    if (!type || !lot.negative) return;
    // Raised once a choice is made and lowered in finally, so a declined question, an early return
    // or an error also frees the buttons. While it is up, a further press is ignored.
    this.isWorking = true;
    try {
      // The await is needed: without it a rejection would slip past this catch, and finally would
      // lower isWorking while the operation still ran.
      await (type === 'clear' ? this.clearStock(entry, lot) : this.unpackStock(entry, lot));
    } catch (error) {
      Logger.error('The lot below zero could not be put right', lot._id, error);
      void this.toast.danger(this.i18n.text('inventory.item_stock.toast.unknown'));
    } finally {
      this.isWorking = false;
    }
  }

  /** Goods receipts lie in the cloud alone. */
  protected async viewGoodsReceipt({ goodsReceipt }: Lot): Promise<void> {
    if (this.app.appStage.stage !== 'online') return void this.toast.warning(this.i18n.text('app.only_online_mode'));
    try {
      // The documents' pages and papers are loaded only for whoever asks for one.
      const [{ DocumentPrinting }, stored] = await Promise.all([
        import('../../documents'),
        this.documents.get('goodsReceipt', goodsReceipt?._id ?? ''),
      ]);
      // The class arrives with the import above, so it can't be injected as a field; after an
      // await, inject() would have no injection context either, hence the stored injector.
      if (stored._id) await this.injector.get(DocumentPrinting).preview('goodsReceipt', stored);
      else void this.toast.danger(this.i18n.text('document.not_found'));
    } catch (error) {
      Logger.error('goods receipt not shown', error);
      void this.toast.danger(this.i18n.text('app.something_wrong'));
    }
  }

  private async clearStock({ unit }: UnitLots, lot: Lot): Promise<void> {
    // The lot's own unit name goes before that of the table it stands in, for both the name and
    // the quantity in the question.
    const name = lot.unitName ?? unit.name;
    const message = this.i18n.text('inventory.item_stock.alert.clear.message', {
      value: name,
      value2: `${lot.quantity} ${name}`,
    });
    if (
      !(await this.alerts.ask({
        message,
        submit: this.i18n.text('inventory.item_stock.alert.clear.submit'),
        danger: true,
      }))
    )
      return;
    await this.operations.clear(this.item(), unit, lot);
    await this.changed('clear_completed');
  }

  private async unpackStock({ unit }: UnitLots, lot: Lot): Promise<void> {
    // Unpacking needs goods in at least one unit of the branch: sums of 0 and -2 are refused, 0
    // and 5 go on. The test uses the lots at hand, so it comes before the one for being online.
    if (!this.dataSourceList().some(({ sum }) => sum > 0))
      return void this.alerts.danger(this.i18n.text('inventory.item_stock.alert.unpack.not_found_unit'));
    if (this.app.appStage.stage !== 'online') return void this.toast.warning(this.i18n.text('app.only_online_mode'));
    const data = await this.operations.unpack(this.item(), unit, lot);
    // An empty answer means nothing to hand on: the user is warned, and neither the settlement nor
    // the lots are touched.
    if (!data.length) return void this.toast.warning(this.i18n.text('inventory.item_stock.toast.unknown'));
    // A rejection here goes to openClearStockOrUnpack, which logs it and shows a toast; changed is
    // then not reached.
    await this.settlement.take(data);
    await this.changed('unpack_completed');
  }

  private mayChange(): boolean {
    return this.canWrite() && !this.isRemoved();
  }

  /** The server is about to take goods from these lots, in their present order. */
  private refuseWhilePending(): boolean {
    // Looks through every table, not just the pressed one: a pending lot in one unit also blocks
    // changes to the others.
    const isPending = this.dataSourceList().some(({ lots }) => lots.some(lot => lot.stockType === 'pending'));
    if (isPending) void this.alerts.danger(this.i18n.text('inventory.item_stock.alert.pending_stock'));
    return isPending;
  }

  private async choose(component: Type<unknown>, name: string, event: Event): Promise<string | undefined> {
    return (await this.popovers.create<Choice>({ component, event, size: 'auto' }, name))?.type;
  }

  private open(component: Type<unknown>, name: string, props: object) {
    // Item and branch are read once, at opening, so the dialog keeps them if the signals change
    // meanwhile. The props come last and would win over both names.
    const componentProps = { item: this.item(), branch: this.branchInstance(), ...props };
    return this.modals.create<LotDialogResult>({ component, componentProps, cssClass: 'dialog-form' }, name);
  }

  private async changed(toast: string | undefined, touchesOpenSales = false): Promise<void> {
    this.store.dispatch(InventoryActions.updatedStockItem());
    // refresh catches its own read errors, so the toast and the event below follow even if the
    // lots could not be read again. Awaiting it lets them come after the new lots are in the
    // store.
    await this.refresh();
    if (toast) void this.toast.success(this.i18n.text(`inventory.item_stock.toast.${toast}`));
    if (touchesOpenSales) this.onFormSubmit.emit(true);
  }
}

/**
 * Passes on what a form needs and leaves out lots and sum. It may stand below the class because it
 * is called only when a method runs, after the module has loaded.
 */
const formProps = ({ unit, pricePerUnitPlaceholder, costPerUnitPlaceholder }: UnitLots) => ({
  unit,
  pricePerUnitPlaceholder,
  costPerUnitPlaceholder,
});
