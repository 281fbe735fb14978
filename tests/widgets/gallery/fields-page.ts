/*
 * Puts the form widgets on one page and plays the two services they lean on, so that a browser
 * test can work them and read what they hand over. The form's values flow into the `values`
 * signal, while the handlers for ticked categories and for lots put their results into `answer`.
 * The played services are not used by the page itself: `main.ts` provides them in place of the
 * real ones, and the widgets reach them by injection.
 */
import { JsonPipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, Injectable, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { Store } from '@ngrx/store';
import type { StockLot } from '../../../contracts/rules';
import { Category, fillModel } from '../../../app/core/records';
import { ModalService } from '../../../app/platform/dialogs';
import { AppServices } from '../../../app/platform/host';
import { CategoryActions } from '../../../app/store/categories';
import { DatepickerInput, DaterangePickerInput } from '../../../app/widgets/dates';
import { StocksModal } from '../../../app/widgets/lot-order';
import { InputNumber, ItemQuantity } from '../../../app/widgets/number-input';
import { MultipleCategorySelector, MultipleItemTypeSelector } from '../../../app/widgets/selectors';

/**
 * The lot with nothing left is there to be passed over: the order that comes back from the dialog
 * names `a`, `b` and `c`. The markup in a remark has to appear as plain text.
 */
const LOTS: StockLot[] = [
  { _id: 'a', quantity: 6, orderIndex: 0, date: '2025-08-04', expiredDate: '2026-06-01', costPerUnit: 28.5 },
  { _id: 'sold out', quantity: 0, orderIndex: 1 },
  { _id: 'b', quantity: 1200, orderIndex: 2, date: '2025-11-17', addedQuantity: 1500, unitName: 'แผง' },
  { _id: 'c', quantity: 50, orderIndex: 3, date: '2026-02-23', remark: '<b>ของแถม</b>', pricePerUnit: 45 },
];

/**
 * A count for the first category alone, which its label then shows as "(1,250)".
 */
export const playedCategories = {
  getNumProductsCategory: () => Promise.resolve([{ key: 'item:public:categories:1', value: 1250 }]),
};

/** Its first write fails. */
@Injectable({ providedIn: 'root' })
export class PlayedStock {
  private writes = 0;

  /**
   * The counter is read before it is raised: the first call finds 0 and rejects, the second finds
   * 1 and resolves. The instance lives as long as the loaded page, so loading anew brings the
   * failure back.
   */
  updateStocksOrderIndex(): Promise<true> {
    return this.writes++ ? Promise.resolve(true) : Promise.reject(new Error('disk full'));
  }
}

@Component({
  selector: 'sv-fields-page',
  imports: [
    DatepickerInput,
    DaterangePickerInput,
    InputNumber,
    ItemQuantity,
    JsonPipe,
    MultipleCategorySelector,
    MultipleItemTypeSelector,
    ReactiveFormsModule,
  ],
  templateUrl: './fields-page.html',
  host: { class: 'sv-scroll sv-body' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FieldsPage {
  /**
   * A number field that has been emptied holds '' and not null, hence the union types.
   */
  protected readonly form = new FormGroup({
    price: new FormControl<number | ''>(120),
    cost: new FormControl<number | ''>(2_000_000),
    day: new FormControl('2026-03-02T03:00:00.000Z'),
    period: new FormControl({ startDate: new Date(2026, 0, 5), endDate: new Date(2026, 0, 9) }),
  });
  /**
   * `valueChanges` emits nothing until the first change, so the signal has to start from the
   * form's present value.
   */
  protected readonly values = toSignal(this.form.valueChanges, { initialValue: this.form.value });
  protected readonly line = { quantity: 1 };
  protected readonly ticks = new FormGroup({});
  protected readonly answer = signal<unknown>(null);
  protected readonly app = inject(AppServices);
  private readonly modals = inject(ModalService);
  private readonly store = inject(Store);

  /**
   * Run from a button, after the selector has been drawn. Two categories share a name and differ
   * in `_id`, which counts from 1.
   */
  protected loadCategories(): void {
    const names = ['ยาปฏิชีวนะ', 'วิตามิน', 'วิตามิน'];
    const categories = names.map((name, index) => fillModel(new Category(), { _id: `categories:${index + 1}`, name }));
    this.store.dispatch(CategoryActions.requestedCategories({ categories }));
  }

  protected showTicked(categories: MultipleCategorySelector, types: MultipleItemTypeSelector): void {
    this.answer.set([
      categories.getSelectedData().map(({ _id }) => _id),
      types.getSelectedData().map(({ value }) => value),
    ]);
  }

  /**
   * Waits for the dialog to close. If it hands back no stocks, `answer` becomes undefined;
   * otherwise it holds pairs such as ['c', 0].
   */
  protected async orderLots(): Promise<void> {
    const options = { component: StocksModal, componentProps: { item: { stocks: LOTS }, unit: { name: 'แผง' } } };
    const { stocks } = await this.modals.create<{ stocks: StockLot[] }>(options, 'stocks-modal');
    this.answer.set(stocks?.map(({ _id, orderIndex }) => [_id, orderIndex]));
  }
}
