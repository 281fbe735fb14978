/*
 * Shows one sample price tag beside its settings and prints the tags of the picked products, or of
 * the whole product list, as PDF sheets. The base class holds the form, the picked units and the
 * submit flow: it calls printPicked when there are picked units, and printAll when there are none
 * and the user agrees. Both end in print, which turns units into tag items, the items into drawing
 * functions, and these into one sheet for the preview. printAll works through the list in parts,
 * each with a sheet of its own, and carries its position in the list from one part to the next.
 */
import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { Logger } from '../../core/logger';
import { barsOf, type Measure } from '../../printouts';
import type { Place } from '../../services/products';
import { PriceTag } from './price-tag';
import { priceTagDrawing } from './price-tag-drawing';
import { PriceTagSheetPapers, PriceTagSizes, SAME_AS_TAG, tagGrid } from './price-tag-papers';
import { SheetFrame } from './sheet-frame';
import { SheetPage, type SheetSettings, type SheetSwitch } from './sheet-page';
import { priceTagItems, shortDate, type PriceTagItem, type ShelfUnit } from './shelf-goods';

/**
 * The form's options and the lookup in print share this list, so a paper that can be chosen is
 * also found again.
 */
const PAPERS = [SAME_AS_TAG, ...PriceTagSheetPapers];
/**
 * Counts products, not tags: each unit gets a tag, so 100 products with three units each make a
 * part of 300 tags.
 */
const PRODUCTS_PER_PART = 100;

/**
 * The label also gives the key of the note: 'sku' leads to 'sku_note'. A start of true or false
 * yields to a stored value, while 'always' is on and can't be switched off.
 */
const box = (name: string, label: string, start: SheetSwitch['start'] = false): SheetSwitch => ({
  name,
  label,
  note: `${label}_note`,
  start,
});

/**
 * priceTagPaper, paper and quantity are read again by these names further down, and the settings
 * are stored under them, so a renamed one must change there too and loses its stored value.
 */
const SETTINGS: SheetSettings = {
  kind: 'priceTag',
  texts: 'inventory.price_tag_setting',
  heading: { title: 'title', subtitle: 'subtitle' },
  choices: [
    { name: 'priceTagPaper', label: 'price_tag_size', fault: 'required_price_tag_size', options: PriceTagSizes },
    { name: 'paper', label: 'paper_size', fault: 'required_paper_size', options: PAPERS },
  ],
  numbers: [{ name: 'quantity', label: 'quantity', min: 1, max: 5, start: 3 }],
  sections: [
    {
      title: 'info_title',
      subtitle: 'info_subtitle',
      switches: [
        box('displayName', 'product_name', 'always'),
        box('unitName', 'unit_name', 'always'),
        box('pricePerUnit', 'price_per_unit', 'always'),
        box('barcode', 'barcode', 'always'),
        box('sku', 'sku'),
        box('weight', 'weight'),
        box('manufactured_date', 'mfd'),
        box('expired_date', 'exp'),
        box('lot_no', 'lot_no'),
        box('shelf', 'shelf'),
        box('rows', 'rows'),
        box('printed_date', 'date'),
        box('border', 'border', true),
        box('background', 'bg', true),
      ],
    },
  ],
};

/**
 * Fills the sample while nothing is picked. Its Thai texts say what stands in each place, so that
 * a switch has something to show or hide.
 */
const sampleTag = (today: Date): PriceTagItem => ({
  name: 'ชื่อสินค้า จะแสดงไม่เกิน 2 บรรทัด',
  unitName: 'หน่วยนับ',
  unit: { name: 'หน่วยนับ', contains: 1 },
  smallestUnit: { weight: 'ปริมาณ' },
  sku: 'SKU-รหัสสินค้า',
  lotNo: 'ล็อตผลิต',
  manufacturedDate: '05/01/2534',
  expiredDate: '25/07/2613',
  shelf: 'รหัสชั้นวาง',
  rows: 'แถว',
  barcode: '8888888888888',
  pricePerUnit: 88.88,
  printedDate: shortDate(today),
});

/** Sheets of shelf labels. */
@Component({
  selector: 'sv-price-tag-setting-component',
  imports: [PriceTag, SheetFrame],
  template: `
    <sv-sheet-frame [page]="this">
      @if (size(); as size) {
        <sv-price-tag
          [item]="sample()"
          [priceTagPaper]="size"
          [itemContents]="itemContents()"
          [style.opacity]="selectedItems().length ? 1 : 0.5"
        />
      }
    </sv-sheet-frame>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PriceTagSettingComponent extends SheetPage {
  readonly settings = SETTINGS;

  /**
   * Undefined until the stored settings are read, or while no size is chosen; the template then
   * draws no tag.
   */
  protected readonly size = computed(() => this.chosen('priceTagPaper', PriceTagSizes));
  /**
   * The items come sorted by name, so the sample is the first by Thai order and not the first
   * picked.
   */
  protected readonly sample = computed(
    () => priceTagItems(this.selectedItems(), new Date())[0] ?? sampleTag(new Date()),
  );

  /**
   * submit has just read these units, so there is nothing left to fetch.
   */
  protected printPicked(units: ShelfUnit[]): Promise<void> {
    return this.print(() => Promise.resolve(units));
  }

  /** Each part is read when its turn comes. */
  protected async printAll(): Promise<void> {
    // 250 products make 3 parts. An empty list still makes 1, so that print runs once and can say
    // that there are no items.
    const parts = Math.ceil((await this.products.countItems()) / PRODUCTS_PER_PART) || 1;
    let place: Place = {};
    // Each call moves place on to the next page, so it must run once per part and in order. Prices
    // and lots are fetched for that page alone.
    const readOn = async () => {
      const range = { startkey: place.startkey, skip: place.skip, limit: PRODUCTS_PER_PART };
      const page = await this.products.getItems_parseValidReturnObject([], null, null, 'name', null, null, range, true);
      place = page;
      return this.unitsOf(page.items);
    };
    for (let value = 1; value <= parts; value++) {
      const part = { value, of: parts };
      // A large shop has a hundred parts: nobody must sit through them all.
      const goOn = this.i18n.text('inventory.price_tag_setting.alert.next_part', part);
      // The first part needs no question, as submit has asked already. A no ends the whole run,
      // and so does a page that has been left.
      if (value > 1 && !(await this.ask(goOn, this.i18n.text('button.ok')))) return;
      // Waits until the preview is closed, so the question for the next part doesn't cover it. A
      // single part goes without a number.
      await this.print(readOn, parts > 1 ? part : undefined);
    }
  }

  private async print(read: () => Promise<ShelfUnit[]>, part?: { value: number; of: number }): Promise<void> {
    // Both choices are required and submit checks the form first, hence the assertions. They are
    // read before the first wait, so a later change in the form doesn't reach this sheet.
    const [size, paper, shown] = [this.size()!, this.chosen('paper', PAPERS)!, this.itemContents()];
    const sheet = await this.whileBusy(async tell => {
      const tags = priceTagItems(await read(), new Date());
      // A code that yields no bars is only logged; its tag is still printed.
      for (const { barcode } of tags)
        if (barcode && !barsOf(barcode, 1)) Logger.warn('price tag without bars', barcode);
      // Nothing is drawn yet: the printing service supplies the measure. The sample uses the same
      // drawing function, so both follow one layout.
      const labels = tags.map(tag => (measure: Measure) => priceTagDrawing(tag, size, shown, measure));
      // Reads like "30/120 (2/3)": 30 of 120 tags done, in part 2 of 3.
      const progress = (done: number) => tell(`${done}/${tags.length}${part ? ` (${part.value}/${part.of})` : ''}`);
      const copies = Number(this.values()?.['quantity']);
      return tags.length ? this.printing.sheet({ ...tagGrid(size, paper), copies, labels }, progress) : undefined;
    });
    // The part's number ends the file name, which tells the PDFs of one run apart.
    if (sheet) await this.present(sheet, 'ป้ายราคาสินค้า', ...(part ? [String(part.value)] : []));
    else void this.toast.warning(this.i18n.text('inventory.item_list.no_item_yet'));
  }
}
