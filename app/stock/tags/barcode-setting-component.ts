/*
 * Lets the user set up barcode labels, previews one, and prints labels for the picked products or
 * for all of them. SETTINGS describes the form that SheetPage and the frame work with; the
 * computed values here turn its answers into paper, sample and layout. Both ways of printing end
 * in printPicked, which checks the barcodes before it draws. Preview and print build their labels
 * with the same labelOf, so they share paper and contents.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DesktopBridge } from '../../platform/host';
import { Barcode, LABEL_GAP, barsOf, type BarcodeLabel } from '../../printouts';
import { BarcodePapers } from './barcode-papers';
import { SheetFrame } from './sheet-frame';
import { SheetPage, type SheetSettings, type SheetSwitch } from './sheet-page';
import { barcodeItems, type BarcodeLabelItem, type ShelfUnit } from './shelf-goods';

/**
 * The note's key follows the label: box('sku') gets 'sku_description'. The product name overrides
 * it below, as its key is 'product_description'.
 */
const box = (name: string, label = name, start: SheetSwitch['start'] = true): SheetSwitch => ({
  name,
  label,
  note: `${label}_description`,
  start,
});

/**
 * The names are keys that the class reads by string: 'paper', 'column', 'marginY' and 'quantity'.
 * A rename here must be made there too.
 */
const SETTINGS: SheetSettings = {
  kind: 'barcode',
  texts: 'inventory.barcode_setting',
  heading: { title: 'form_title', subtitle: 'form_subtitle' },
  choices: [{ name: 'paper', label: 'paper_size', fault: 'required_paper', options: BarcodePapers }],
  numbers: [
    { name: 'quantity', label: 'quantity', min: 1, max: 3, start: 3 },
    { name: 'column', label: 'columns', min: 1, max: 12, start: 3 },
    { name: 'marginX', min: 0, max: 16, start: 2 },
    { name: 'marginY', min: 0, max: 16, start: 2 },
  ],
  sections: [
    {
      title: 'barcode_title',
      subtitle: 'barcode_subtitle',
      switches: [
        { ...box('displayName', 'product_name'), note: 'product_description' },
        box('pricePerUnit', 'price_per_unit'),
        box('barcode', 'barcode', 'always'),
      ],
    },
    { subtitle: 'secondary_content', switches: [box('unitName', 'unit'), box('sku'), box('weight')] },
    { switches: [box('manufactured_date'), box('expired_date'), box('lot_no')] },
  ],
};

const SAMPLE: BarcodeLabelItem = {
  displayName: 'ชื่อสินค้า',
  unitName: 'หน่วยนับ',
  unit: { contains: 12 },
  pricePerUnit: 88.88,
  barcode: '8888888888888',
  sku: 'SKU-รหัสสินค้า',
  weight: 'ปริมาณ',
  weightUnit: 'กรัม',
  manufacturedDate: '5/1/34',
  expiredDate: '25/7/34',
  lotNo: 'ล็อตผลิต',
};

/** Rows of barcode labels for a roll of label paper. */
@Component({
  selector: 'sv-barcode-setting-component',
  imports: [Barcode, SheetFrame, TranslatePipe],
  template: `
    <sv-sheet-frame [page]="this">
      @if (paper()) {
        <sv-barcode [label]="sample()" [style.opacity]="selectedItems().length ? 1 : 0.75" />
        @if (layout().column > 0) {
          <span
            >{{ 'inventory.barcode_setting.paper_width' | translate }} <b>{{ layout().width }}</b> mm</span
          >
        }
      }
    </sv-sheet-frame>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BarcodeSettingComponent extends SheetPage {
  readonly settings = SETTINGS;

  protected readonly paper = computed(() => this.chosen('paper', BarcodePapers));
  /**
   * The first label of the selection, or SAMPLE when the selection yields none.
   */
  protected readonly sample = computed(() => this.labelOf(barcodeItems(this.selectedItems())[0] ?? SAMPLE));
  protected readonly layout = computed(() => {
    const { _width = 0, _height = 0 } = this.paper() ?? {};
    // Before the form has values both become NaN; the template's test for column > 0 then fails
    // and hides the width.
    const [column, marginY] = ['column', 'marginY'].map(name => Number(this.values()?.[name]));
    // Gaps lie only between labels: three columns of 40x30 paper with marginY 2 are 120 mm plus
    // two gaps wide and 34 mm high.
    return { column, width: _width * column + LABEL_GAP * (column - 1), height: _height + 2 * marginY };
  });
  private readonly bridge = inject(DesktopBridge);

  /**
   * Printing starts after the first busy phase has ended, since printPicked opens one of its own.
   */
  protected async printAll(): Promise<void> {
    const units = await this.whileBusy(async () => {
      const { items } = await this.products.getItems([], null, null, 'displayName', null, null, {}, true);
      return this.unitsOf(items);
    });
    await this.printPicked(units);
  }

  protected async printPicked(units: ShelfUnit[]): Promise<void> {
    const items = barcodeItems(units);
    if (!items.length) return void this.toast.warning(this.i18n.text('inventory.item_list.no_item_yet'));
    // A label without a barcode passes. One with a barcode that yields no bars stops the whole run
    // before anything is drawn, and the toast names its product.
    const unfit = items.find(({ barcode }) => barcode && !barsOf(barcode, 1));
    if (unfit) return void this.toast.danger(`โปรดตรวจสอบบาร์โค้ดของสินค้า "${unfit.displayName}" พบรูปแบบบาร์โค้ดที่ไม่รองรับ`);
    const { isDesktopHost } = this.bridge;
    const labels = items.map(item => this.labelOf(item));
    const copies = Number(this.values()?.['quantity']);
    // Progress counts labels, not copies: 12/40 means twelve of forty labels, however many copies
    // are set.
    const sheet = await this.whileBusy(tell =>
      this.printing.barcode(!isDesktopHost, labels, copies, this.layout(), done => tell(`${done}/${labels.length}`)),
    );
    // Only the desktop host gets the sheet presented from here; elsewhere the flag passed to
    // printing.barcode is true and nothing follows.
    if (isDesktopHost) await this.present(sheet, 'บาร์โค้ด');
  }

  private labelOf(item: BarcodeLabelItem): BarcodeLabel {
    return { barcode: item.barcode, paper: this.paper(), item, itemContents: this.itemContents() };
  }
}
