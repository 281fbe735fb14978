import {
  type ItemPromotion,
  type Party,
  type PaymentSplit,
  type StockLot,
  toNumber,
  toSatang,
} from '../../../contracts/rules';
import { PriceType, printedLot } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import { type PaymentQRAccount, paymentQRText } from '../codes/prompt-pay';

type Amount = number | null;

/** The branch's own record, with its choices for the receipt. */
export interface ReceiptSlipShop extends Omit<Party, 'remark'>, PaymentQRAccount {
  posId?: string;
  displayCustomerInfo?: boolean;
  displayStockInfo?: boolean;
  displayQRCode?: boolean;
  displayQRCodeWhenQRCodePaymentChannel?: boolean;
  refQRCode?: string;
  qrName?: string;
}

export interface SoldLine extends Pick<StockLot, 'lotNo' | 'manufacturedDate' | 'expiredDate'> {
  name?: string;
  displayName?: string;
  product?: { name?: string };
  documentNo?: string;
  unit?: { name?: string } | null;
  pricePerUnit?: Amount;
  quantity?: Amount;
  status?: string | number;
  discountPrice?: Amount;
  promotion?: ItemPromotion | null;
  useStocks?: StockLot[];
  stocks?: StockLot[];
  stock?: StockLot | null;
}

export interface SlipBillPrice {
  slug?: string;
  name?: string | null;
  value?: Amount;
  price?: Amount;
  priceType?: number | null;
  enabled?: boolean;
}

/** What the slip reads of a receipt: the one just paid, or a stored one. */
export interface SlipReceipt {
  _id?: string;
  items?: readonly (SoldLine | null | undefined)[];
  itemType?: string;
  documentNo?: string | null;
  paidAt?: string | Date | null;
  user?: { name?: string } | null;
  refNo?: string | null;
  refNo2?: string | null;
  to?: Party | null;
  hasVAT?: boolean | null;
  includeVAT?: boolean | null;
  totalBeforeDiscount?: Amount;
  totalAfterDiscount?: Amount;
  nonTaxableValue?: Amount;
  taxableValue?: Amount;
  grandTotal?: Amount;
  paymentChannel?: Partial<PaymentSplit> | number | '' | null;
  cash?: Amount;
  change?: Amount;
  documentRemark?: string | null;
  isPromptpayQRWithGrandTotal?: boolean;
}

export interface ReceiptSlipLine {
  no: number;
  name: string;
  /** Below 0 on a discount row. */
  pricePerUnit: number;
  quantity: number;
  /** In parentheses. */
  unitName: string;
  status?: string | number;
  lotNo?: string;
  mfd?: string;
  exp?: string;
  /** False on a promotion's row, which shows no price and quantity. */
  detail: boolean;
}

export type SlipRow = [title: string, value: string];

const AMOUNT = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
const UNIT_PRICE = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 4 });
const QUANTITY = new Intl.NumberFormat('en-US', { maximumFractionDigits: 3 });

/** Halves go upward as in the payment, also below 0: 12.50 less 5% reads -0.62, which leaves the 11.88 that is paid. */
export const signedAmount = (baht: unknown): string => AMOUNT.format(toSatang(toNumber(baht)) / 100 || 0);
export const amount = (baht: unknown): string => signedAmount(Math.max(0, toNumber(baht)));
export const unitPrice = (baht: number): string => `${baht < 0 ? '-' : ''}฿${UNIT_PRICE.format(Math.abs(baht))}`;
export const quantity = (count: number): string => QUANTITY.format(Math.max(0, count));

/** A row for each line of the receipt, followed by one for its discount. */
export function slipLines(receipt: SlipReceipt, discountPrefix?: string): ReceiptSlipLine[] {
  const rows = (receipt.items ?? []).flatMap((line): Omit<ReceiptSlipLine, 'no'>[] => {
    if (!line) return [];
    const ownName = line.name || line.displayName || line.product?.name || 'UNKNOWN';
    const unitName = line.unit?.name ? `(${line.unit.name})` : '';
    const name = (receipt.itemType === 'document' ? (line.documentNo ?? '') : ownName) + unitName;
    const shared = { quantity: toNumber(line.quantity), unitName, status: line.status };
    const sold = { ...shared, ...lotOf(line), name, pricePerUnit: toNumber(line.pricePerUnit), detail: true };
    const discount = toNumber(line.discountPrice);
    if (!discount) return [sold];
    const { _id, promotionType, name: promotionName = '' } = line.promotion ?? {};
    const isPromotion = !!_id && (promotionType === 'discount' || promotionType === 'bundle');
    const title = isPromotion ? promotionName : `${discountPrefix || 'ส่วนลด'} ${name}`;
    return [sold, { ...shared, name: title, pricePerUnit: -discount, detail: !isPromotion }];
  });
  return rows.map((row, index) => ({ no: index + 1, ...row }));
}

function lotOf(line: SoldLine): Pick<ReceiptSlipLine, 'lotNo' | 'mfd' | 'exp'> {
  const { lotNo, manufacturedDate, expiredDate } = printedLot(line);
  return {
    lotNo: lotNo ?? undefined,
    mfd: dateInWords(manufacturedDate, 'dd/MM/yy', ''),
    exp: dateInWords(expiredDate, 'dd/MM/yy', ''),
  };
}

/** The bill's discount and VAT, each with the sums that it is worked out from. */
export function billPriceRows(
  receipt: SlipReceipt,
  billPrices: readonly SlipBillPrice[],
  translate: (key: string) => string,
): SlipRow[] {
  const before = toNumber(receipt.totalBeforeDiscount);
  const after = toNumber(receipt.totalAfterDiscount);
  return billPrices.flatMap(({ slug, name, value, price, priceType, enabled }) => {
    const rate = priceType === PriceType.PERCENTAGE ? `(${value || ''}%)` : '(฿)';
    const isDiscount = slug === 'discount' && before !== after;
    const isVAT = slug === 'vat7' && receipt.hasVAT === true;
    const rows: (SlipRow | false)[] = [
      isDiscount && before !== 0 && ['มูลค่าก่อนหักส่วนลด', amount(before)],
      isVAT && !!receipt.nonTaxableValue && ['มูลค่าไม่มีหรือยกเว้นภาษี', amount(receipt.nonTaxableValue)],
      isVAT && !!receipt.taxableValue && [`มูลค่าที่คำนวณภาษี ${rate}`, amount(taxedValue(receipt, toNumber(price)))],
      !!enabled && [`${name ? translate(name) : ''} ${rate}`, price ? signedAmount(price) : ' - '],
      isDiscount && after > 0 && ['มูลค่าหลังหักส่วนลด', amount(after)],
    ];
    return rows.filter(row => row !== false);
  });
}

/** Of prices that include the VAT it is what the printed tax leaves: rounded each by itself, the rows may miss a satang. */
function taxedValue({ includeVAT, taxableValue, nonTaxableValue }: SlipReceipt, vat: number): number {
  const [taxed, exempt] = [toNumber(taxableValue), toNumber(nonTaxableValue)];
  return includeVAT === true ? (toSatang(taxed + vat + exempt) - toSatang(vat) - toSatang(exempt)) / 100 : taxed;
}

/** In the order of the channels' numbers, from 1. */
const CHANNELS = [
  ['cash', 'เงินสด'],
  ['credit', 'บัตรเครดิต'],
  ['qrcode', 'พร้อมเพย์'],
  ['halfHalf', 'คนละครึ่ง'],
] as const;

const paidBy = ({ paymentChannel }: SlipReceipt, channel: keyof PaymentSplit): number =>
  typeof paymentChannel === 'object' ? toNumber(paymentChannel?.[channel]) : 0;

/** The shares of a split payment, or else the name of the one channel. */
export function paymentRows(receipt: SlipReceipt): SlipRow[] {
  const used = CHANNELS.filter(([channel]) => paidBy(receipt, channel) !== 0);
  if (used.length > 1) return used.map(([channel, name]) => [`โดย${name}`, amount(paidBy(receipt, channel))]);
  const [, name] = used[0] ?? CHANNELS[toNumber(receipt.paymentChannel) - 1] ?? CHANNELS[0];
  return [['ช่องทางการชำระ', name]];
}

/** What the slip's payment code says: empty when the slip has none. It asks for the QR share, not for what was paid otherwise. */
export function slipQRText(receipt: SlipReceipt, shop: ReceiptSlipShop): string {
  const share = paidBy(receipt, 'qrcode');
  if (shop.displayQRCodeWhenQRCodePaymentChannel === true && !share) return '';
  return paymentQRText(shop, receipt.isPromptpayQRWithGrandTotal === true ? share || toNumber(receipt.grandTotal) : 0);
}
