/*
 * Holds the form's rows in one signal, from which the priced document, the subtotals and the data
 * handed out are derived. The rows begin with the items of a stored document; edits, lots,
 * removals and picked goods then replace the array through one method that also tells the parent.
 * Picking is a round trip: the rows go to the store, the picker opens, and the selection is read
 * back, priced and merged with the rows. Because that takes time, a parent that needs complete
 * data has to await settled before it calls getData.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  viewChildren,
  type OnInit,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { medkitOutline, swapVertical, warning } from 'ionicons/icons';
import { PriceType, TradeDocument, type BillPrice, type PosItem } from '../../core/documents';
import { AlertServices } from '../../platform/alerts';
import { PopoverServices } from '../../platform/dialogs';
import { ItemSelectorActions, selectPickedItems } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { ItemPicker, LinePictures, sortedLines, type LineSort } from '../picker';
import { DocumentFormLine, lotDateLimits } from './document-form-line';
import { ItemFormOptionPopover } from './item-form-option-popover';
import { LineGoods } from './line-goods';
import { itemLine, linesFor, withLot, withoutLine, type DocumentItemLine, type FormLine } from './line-rules';
import { priceDocument } from './price-document';

addIcons({ medkitOutline, swapVertical, warning });

/** So many rows on either side of the cursor have their fields, in sight or not: Tab always finds the next one. */
const ROWS_AT_HAND = 12;

const SORT_TEXTS: Record<LineSort, string> = {
  '': 'จัดเรียงรายการสินค้า',
  name: 'จัดเรียงตามชื่อสินค้า',
  barcode: 'จัดเรียงตามบาร์โค้ด',
  category: 'จัดเรียงตามหมวดหมู่สินค้า',
};

/** The lines of a document's form with their foot. It reads its document once. */
@Component({
  selector: 'sv-document-form-items',
  imports: [DocumentFormLine, SharedCommonModule],
  providers: [LineGoods, LinePictures],
  templateUrl: './document-form-items.html',
  styleUrl: './document-form-items.css',
  host: { class: 'sv-section' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentFormItems implements OnInit {
  readonly documentModel = input<TradeDocument | null>();
  /** The kind of document: it decides the price of what is picked. */
  readonly documentName = input('');
  readonly editable = input(true);
  /** Discount and VAT, as the form's footer has them. */
  readonly billPrices = input.required<Partial<BillPrice>[]>();
  /** The user has changed something. */
  readonly onChange = output();

  protected readonly pictures = inject(LinePictures);
  private readonly goods = inject(LineGoods);
  private readonly alert = inject(AlertServices);
  private readonly picker = inject(ItemPicker);
  private readonly popovers = inject(PopoverServices);
  private readonly store = inject(Store);
  private readonly picked = this.store.selectSignal(selectPickedItems);
  private readonly rows = viewChildren(DocumentFormLine);
  private readonly sort = signal<LineSort>('');
  /**
   * Set while a pick is under way, so that a second call joins it instead of opening another
   * picker.
   */
  private picking: Promise<void> | undefined;

  protected readonly texts = 'database.document_form.items.';
  protected readonly percentage = PriceType.PERCENTAGE;
  protected readonly limits = lotDateLimits(new Date());
  protected readonly lines = signal<readonly FormLine[]>([]);
  protected readonly cursorRow = signal(0);
  protected readonly sortText = computed(() => SORT_TEXTS[this.sort()]);
  /**
   * Computed again when the rows or the bill prices change, into a new document each time, so
   * nothing of the last pricing is carried over.
   */
  protected readonly priced = computed(() =>
    priceDocument(new TradeDocument(), this.lines().map(itemLine), { billPrices: this.billPrices() }),
  );
  protected readonly subtotals = computed(() => {
    // Rows at 0 are skipped because the index must match the priced items, which are taken to hold
    // just the counted rows in the same order. With quantities 2, 0 and 3, the third row reads
    // item 1, and the second has no entry in the map.
    const counted = this.lines().filter(({ quantity }) => quantity > 0);
    return new Map(counted.map(({ key }, index) => [key, this.priced().items[index].subtotal]));
  });

  ngOnInit(): void {
    const document = this.documentModel();
    // A document without an _id starts with no rows, whatever items it carries.
    const stored = document?._id ? document.items : [];
    // The stored items go in twice, as what is picked and as the earlier rows. linesFor takes each
    // product and unit from the first list once, and finds its further lots in the second; with an
    // empty second list, two stored lots of a product would become one row.
    this.lines.set(linesFor(stored, stored as Partial<FormLine>[]));
    void this.pictures.load(this.lines());
  }

  /** Opens the item picker, and resolves when what was picked stands in the form. */
  addNewItem(): Promise<void> {
    // Cleared in finally, so a pick that fails doesn't block the next one.
    if (this.editable()) this.picking ??= this.pick().finally(() => (this.picking = undefined));
    return this.settled();
  }

  /** Resolves when no picked line is on its way into the form. */
  async settled(): Promise<void> {
    await this.picking;
  }

  getData(): { items: DocumentItemLine[] } {
    return { items: this.lines().map(itemLine) };
  }

  /** Puts the cursor into the first date that is refused. */
  invalid(): boolean {
    const refused = this.rows().flatMap(row => row.refusedDates());
    refused[0]?.focus();
    return refused.length > 0;
  }

  /**
   * With the cursor in row 20, rows 8 to 32 are at hand, and the last row is too, however far
   * away.
   */
  protected isAtHand(row: number): boolean {
    return Math.abs(row - this.cursorRow()) <= ROWS_AT_HAND || row === this.lines().length - 1;
  }

  protected async edit({ key, displayName }: FormLine, change: Partial<FormLine>): Promise<void> {
    const apply = (fields: Partial<FormLine>) =>
      this.change(this.lines().map(line => (line.key === key ? { ...line, ...fields } : line)));
    // The change is applied before the question is asked, so a row set to 0 stands at 0 meanwhile.
    // A refusal puts it at 1, not at its former quantity. Both answers look the row up by key in
    // the lines of that moment, not in a copy from before the wait.
    apply(change);
    if (change.quantity !== 0) return;
    const message = `ยืนยันการยกเลิกสินค้า "${displayName}" ใช่หรือไม่?`;
    if (await this.alert.ask({ message, submit: 'ยกเลิกสินค้า', danger: true }))
      this.change(withoutLine(this.lines(), key));
    else apply({ quantity: 1 });
  }

  protected addLot({ key }: FormLine): void {
    this.change(withLot(this.lines(), key));
  }

  protected async removeLot({ key, displayName, lotNo }: FormLine): Promise<void> {
    const message = `ยืนยันการยกเลิกรายการสินค้า ${displayName} (ล็อตผลิต${lotNo ? ` ${lotNo}` : 'ย่อย'}) ใช่หรือไม่?`;
    if (await this.alert.ask({ message, submit: 'ยกเลิกรายการสินค้า' })) this.change(withoutLine(this.lines(), key));
  }

  protected async openOptions(event: Event): Promise<void> {
    const options = { component: ItemFormOptionPopover, event };
    const { sort } = (await this.popovers.create<{ sort?: LineSort }>(options, 'item-form-option-popover')) ?? {};
    if (!sort) return;
    this.sort.set(sort);
    // Doesn't go through change, so a new order alone is not announced to the parent.
    this.lines.update(lines => sortedLines(lines, sort));
  }

  /** The store holds the lines only while the picker is open, so no other page can empty a form by resetting it. */
  private async pick(): Promise<void> {
    // Read once before the wait, so the goods are priced for the same kind of document that the
    // picker was opened for.
    const documentName = this.documentName();
    this.store.dispatch(ItemSelectorActions.setItemComponent({ documentName }));
    this.store.dispatch(ItemSelectorActions.selectedItems({ items: this.getData().items as PosItem[] }));
    const isConfirmed = await this.picker.open({ sort: this.sort() });
    // Has to be read before the reset below, because this signal follows the store.
    const picked = this.picked();
    this.store.dispatch(ItemSelectorActions.resetItems());
    if (!isConfirmed) return;
    const priced = await this.goods.priced(documentName, picked);
    // The rows are read here, after both waits, so what was typed in the meantime is merged too.
    this.change(linesFor(priced, this.lines()));
    void this.pictures.load(this.lines());
  }

  private change(lines: readonly FormLine[]): void {
    this.lines.set(lines);
    this.onChange.emit();
  }
}
