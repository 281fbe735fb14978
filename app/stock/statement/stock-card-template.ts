/*
 * Lays out the landscape page that both kinds of stock card share. describe asks the subclass for
 * its rows and raw sums through render_tbody, numbers the rows, blanks the costs where they are
 * hidden, and adds the titles and four boxes above the table. Subclasses format their own cells
 * with figure and time, while the sums are formatted here.
 */
import { format } from 'date-fns';
import { amountOrNull, type UnitRecord } from '../../../contracts/rules';
import { readDate } from '../../core/utils';
import {
  A4_LANDSCAPE,
  GRID,
  PdfTemplate,
  addressLine,
  contactLine,
  taxIdLine,
  type Column,
  type Mark,
  type PdfTemplateOptions,
  type Row,
  type Section,
  type Table,
} from '../../documents';

export type ShopProfile = Partial<
  Record<'name' | 'address' | 'province' | 'postalCode' | 'phoneNumber' | 'email' | 'faxNumber' | 'taxId', string>
>;

/** Whose card it is, and for which days. */
export interface CardHeading {
  shop: ShopProfile;
  branchName: string;
  range: { start: Date; end: Date };
  productName?: string;
  unit: UnitRecord;
  /** For staff who may not see costs, nor the profit that would tell them. */
  hidesCosts?: boolean;
}

/**
 * Rows hold finished texts under the keys of COLUMNS. Sums stay numbers, since the profit is
 * worked out from them; a card that knows no costs or prices leaves those two out.
 */
export interface CardBody {
  rows: Row[];
  sumInQuantity: number;
  sumOutQuantity: number;
  sumCost?: number;
  sumPrice?: number;
}

/**
 * LEFT is where the titles and boxes begin, and also the margin at the top and bottom. The table
 * itself reaches out to EDGE.
 */
const [LEFT, EDGE] = [14, 4];
const MIDDLE = A4_LANDSCAPE.width / 2;
/**
 * Box number n, from 0, begins at LEFT + n × (width + gap). The bottom is where the lines between
 * the boxes end.
 */
const BOX = { top: 32, bottom: 48, width: A4_LANDSCAPE.width / 6, gap: 10 };

/**
 * A row's cell is found by its key, so a key renamed here must be renamed in both subclasses, and
 * in describe for the costs.
 */
const COLUMNS: (Column & { title: string })[] = [
  { key: 'no', title: 'ลำดับ', width: 12, styles: { align: 'center' } },
  { key: 'date', title: 'เวลา', width: 24, styles: { align: 'center' } },
  { key: 'type', title: 'ประเภท', styles: { align: 'center' } },
  { key: 'detail', title: 'รายละเอียด' },
  { key: 'employee', title: 'พนักงาน', styles: { align: 'center' } },
  ...(
    [
      ['inQuantity', 'รับเข้า', 'center'],
      ['outQuantity', 'จ่ายออก', 'center'],
      ['costPerUnit', 'ต้นทุนต่อหน่วย', 'right'],
      ['cost', 'ต้นทุนรวม', 'right'],
      ['price', 'ขายรวม', 'right'],
      ['amount', 'คงเหลือ', 'center'],
    ] as const
  ).map(([key, title, align]) => ({ key, title, minWidth: 14, styles: { align, overflow: 'shrink' as const } })),
];

/** The page of one unit of one product: the shop, four boxes of figures, and what has come and gone. */
export abstract class StockCardTemplate extends PdfTemplate {
  protected readonly afterRange: string = '';

  constructor(
    protected readonly heading: CardHeading,
    options?: PdfTemplateOptions,
  ) {
    super(options);
  }

  describe(): Section {
    const body = this.render_tbody();
    // False when costs may be seen, and spreading false adds nothing. Spread last over each row,
    // it replaces whatever costs the subclass has put in.
    const hidden = this.heading.hidesCosts && { costPerUnit: '', cost: '' };
    const boxes = this.boxes(body).map(createHeadTable);
    return {
      paper: A4_LANDSCAPE,
      margins: { top: LEFT, right: EDGE, bottom: LEFT, left: EDGE },
      opening: [BOX.top - LEFT, boxes, EDGE],
      table: {
        ...GRID,
        styles: { ...GRID.styles, padX: 1, padY: 1 },
        columns: COLUMNS,
        head: [Object.fromEntries(COLUMNS.map(({ key, title }) => [key, title]))],
        body: body.rows.map((row, index) => ({ no: index + 1, ...row, ...hidden })),
      },
      marks: [...this.titles(), ...boxes.slice(0, -1).map(lineBehind)],
      pageNumbers: true,
    };
  }

  /**
   * Called anew by each describe, so it should build its result without changing the card.
   */
  protected abstract render_tbody(): CardBody;

  /** Empty for 0. */
  protected figure(value: number | null | undefined, digits = '.0-4'): string {
    // For columns where a zero would only be noise. Where 0 has a meaning, as in a balance, the
    // subclasses call decimal instead.
    return value ? this.decimal(value, digits) : '';
  }

  protected time(value: unknown): string {
    const date = readDate(value);
    return date ? format(date, 'dd/MM/yy HH:mm') : '';
  }

  private titles(): Mark[] {
    const { shop, range, productName } = this.heading;
    const days = [range.start, range.end].map(day => format(day, 'd/MM/yy')).join(' - ');
    // Lines stand 4 apart from 14 down, so the shop's four end at 26, above the boxes at 32. A
    // fifth would still fit at 30, a sixth would not.
    const block = (x: number, maxWidth: number, lines: string[]) =>
      lines.map((text, index): Mark => ({ kind: 'text', text, x, y: 14 + 4 * index, maxWidth, on: 'first' }));
    // Without a name the whole block is left out, address and tax number included.
    const shopLines = shop.name ? [shop.name, addressLine(shop), contactLine(shop), taxIdLine(shop)] : [];
    return [
      ...block(LEFT, MIDDLE - LEFT - EDGE, shopLines),
      ...block(MIDDLE, MIDDLE - EDGE, [productName || 'UNKNOWN', days + this.afterRange]),
    ];
  }

  /**
   * The keys are the titles as printed. Sales of 40 at a cost of 26 show a profit of 14.00.
   */
  private boxes({ sumInQuantity, sumOutQuantity, sumCost = 0, sumPrice = 0 }: CardBody): Record<string, unknown>[] {
    const { branchName, unit, hidesCosts } = this.heading;
    // The profit has to go along with the cost, because the sales stay visible and the difference
    // would give the cost away.
    const secret = (text: string) => (hidesCosts ? '' : text);
    const money = (amount: number) => this.figure(amount, '.2-4');
    return [
      { สาขา: branchName || 'สาขาหลัก', หน่วยนับ: unit.name, ขนาดบรรจุ: unit.contains },
      {
        จุดสั่งซื้อ: unit.min,
        ต้นทุน: secret(this.decimal(amountOrNull(unit.costPerUnit), '.2-4')),
        คงเหลือ: this.figure(unit.sumQuantity, '.0-3'),
      },
      { รับเข้า: this.figure(sumInQuantity, '.0-2'), จ่ายออก: this.figure(sumOutQuantity, '.0-2') },
      { ต้นทุนรวม: secret(money(sumCost)), ยอดขาย: money(sumPrice), 'กำไร/ขาดทุน': secret(money(sumPrice - sumCost)) },
    ];
  }
}

/**
 * Called through map, so place is the box's index. An empty text, a 0 or a missing value is
 * printed as '-'.
 */
function createHeadTable(values: Record<string, unknown>, place: number): Table {
  return {
    x: LEFT + place * (BOX.width + BOX.gap),
    width: BOX.width,
    styles: { padX: 0, padY: 1 },
    columns: [
      { key: 'title', width: 18 },
      { key: 'value', styles: { align: 'right' } },
    ],
    body: Object.entries(values).map(([title, value]) => ({ title, value: String(value || '-') })),
  };
}

/**
 * Stands 6 into the gap of 10 to the right of a box. describe leaves out the last box, which has
 * no neighbour.
 */
function lineBehind({ x = 0 }: Table): Mark {
  const at = x + BOX.width + 6;
  return { kind: 'line', x: at, y: BOX.top, toX: at, toY: BOX.bottom, on: 'first' };
}
