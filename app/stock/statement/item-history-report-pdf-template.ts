/*
 * Turns a product's history entries into the card of one unit. The base class calls render_tbody
 * for the rows and sums, and describe then lays a large faint stamp over what the base has drawn.
 * Each card receives the entries of the whole product and picks out those of its own unit.
 */
import { amountOrNull, toNumber, withoutNoise } from '../../../contracts/rules';
import { A4_LANDSCAPE, ACCENT, type Mark, type PdfTemplateOptions, type Section } from '../../documents';
import type { ItemHistory } from '../../services/products';
import { StockCardTemplate, type CardBody, type CardHeading } from './stock-card-template';

/** An entry of a product's history. Older ones name their unit in other ways. */
export type OldHistory = Partial<Omit<ItemHistory, 'unit'>> & {
  unit?: { unitId?: string; _id?: string; unitName?: string };
};

/**
 * An entry whose type is in neither list, such as 'stock:update', keeps its row and its cost but
 * counts as neither come nor gone.
 */
const INWARD = [
  ...['stock:adjust_stock:increment', 'stock:unpack', 'stock:transfer_stock_in'],
  ...['stock:receipt_canceled_and_return', 'stock:goods_receipt', 'stock:create'],
];
const OUTWARD = [
  ...['stock:clear', 'stock:adjust_stock:decrement', 'stock:delete', 'stock:receipt_restore_and_cut_stock'],
  ...['stock:transfer_stock_out', 'pos:sell', 'delivery_note:delivery'],
];

/** Tells these pages from the statement that follows them. */
const STAMP: Mark = {
  kind: 'text',
  text: 'ข้อมูลจากระบบเดิม',
  x: A4_LANDSCAPE.width / 2,
  y: A4_LANDSCAPE.height / 2,
  ...{ align: 'center', size: 48, bold: true, color: ACCENT, opacity: 0.15, angle: 16, on: 'last' },
};

/** A unit's card for the days before movements were kept, made from the product's history. */
export class ItemHistoryReportPdfTemplate extends StockCardTemplate {
  protected override readonly afterRange = ' ()';

  constructor(
    heading: CardHeading,
    private readonly oldHistories: readonly OldHistory[],
    options?: PdfTemplateOptions,
  ) {
    super(heading, options);
  }

  override describe(): Section {
    const section = super.describe();
    // Added after the base's marks, so the titles and the lines between the boxes stay.
    return { ...section, marks: [...(section.marks ?? []), STAMP] };
  }

  protected render_tbody(): CardBody {
    const { _id, name } = this.heading.unit;
    // An entry belongs to the unit if either of its ids or its name matches. The checks for an
    // empty _id and name keep a unit that lacks one from matching entries that lack it too.
    const lines = this.oldHistories
      .filter(({ unit }) => (_id && (unit?.unitId === _id || unit?._id === _id)) || (name && unit?.unitName === name))
      .map(history => {
        const [quantity, type] = [toNumber(history.quantity), history.historyType ?? ''];
        // Numbers first, texts later, so that the sums aren't made from rounded figures. Cost and
        // price are per unit times quantity, whichever way the goods went: 10 at 2.5 costs 25.
        return {
          history,
          came: INWARD.includes(type) ? quantity : 0,
          went: OUTWARD.includes(type) ? quantity : 0,
          cost: (amountOrNull(history.costPerUnit) ?? 0) * quantity,
          price: (amountOrNull(history.pricePerUnit) ?? 0) * quantity,
        };
      });
    const sum = (field: 'came' | 'went' | 'cost' | 'price') =>
      withoutNoise(lines.reduce((sum, line) => sum + line[field], 0));
    // Zeros in the other columns are left blank, but a stock of 0 is printed as '0', since it says
    // that the shelf was empty.
    return {
      rows: lines.map(({ history, came, went, cost, price }) => ({
        date: this.time(history.createdAt),
        type: history.title,
        detail: history.remark,
        employee: history.user?.name,
        inQuantity: this.figure(came),
        outQuantity: this.figure(went),
        costPerUnit: this.figure(amountOrNull(history.costPerUnit)),
        cost: this.figure(cost),
        price: this.figure(price),
        // An entry that says nothing of the stock holds an empty text.
        amount: typeof history.sumInStock === 'number' ? this.decimal(history.sumInStock, '.0-2') : '',
      })),
      sumInQuantity: sum('came'),
      sumOutQuantity: sum('went'),
      sumCost: sum('cost'),
      sumPrice: sum('price'),
    };
  }
}
