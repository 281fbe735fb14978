/*
 * Builds the markup of one receipt slip from the receipt, the shop's choices and the bill's
 * prices. `receiptPrintout` turns the print settings into a layout and wraps the result as a print
 * job, while the receipt on screen calls `slipMarkup` itself, so both show the same slip.
 * `slipMarkup` works out metrics and rows first and hands them to the helpers for header, lines,
 * sums and payment code, which leave out what has no value. Row texts and the rounding of amounts
 * come from `slip-content`, and no state is kept between calls.
 */
import type { Party } from '../../../contracts/rules';
import { dateInWords } from '../../core/utils';
import { barsOf, barsPath } from '../codes/bars';
import { qrPicture } from '../codes/qr-picture';
import { type Content, type Markup, markup, words } from '../printing/markup';
import type { ReceiptPrintConfig } from '../printing/print-config';
import { PIXELS_PER_MM, type Printout } from '../printing/printout';
import {
  type ReceiptSlipLine,
  type ReceiptSlipShop,
  type SlipBillPrice,
  type SlipReceipt,
  type SlipRow,
  amount,
  billPriceRows,
  paymentRows,
  quantity,
  signedAmount,
  slipLines,
  slipQRText,
  unitPrice,
} from './slip-content';
import { type ReceiptSlipMetrics, type SlipLayout, slipLayout, slipMetrics } from './slip-metrics';
import { SLIP_PRINT_STYLES } from './slip-styles';

/** Everything that stands on one slip. */
export interface ReceiptSlip {
  receipt: SlipReceipt;
  shop: ReceiptSlipShop;
  billPrices?: readonly SlipBillPrice[] | null;
  /** The address of the shop's picture. */
  logo?: string | null;
  receiptMessage?: string | null;
  /** Looks up the names of the bill's discount and VAT, and the word for a line's discount. */
  translate(key: string): string;
}

const CANCELED = 2;
const BARCODE_HEIGHT = 40;
const RULE = markup`<p class="rule">${'_'.repeat(16)}</p>`;

/** The address comes from a stored record: only pictures that the program itself holds are loaded. */
const OWN_PICTURE = /^(data:image\/|blob:|(\.?\/)?(assets|files)\/)/;

/** The slip laid out for the paper of the print settings. */
export function receiptPrintout(slip: ReceiptSlip, config: ReceiptPrintConfig): Printout {
  // One layout gives both the job's paper width and the measures in the markup, so the two can't
  // disagree.
  const layout = slipLayout(config);
  return {
    name: slip.receipt.documentNo || 'receipt',
    styles: SLIP_PRINT_STYLES,
    markup: slipMarkup(slip, layout).text,
    width: layout.paperWidth,
    height: -1,
  };
}

export function slipMarkup(slip: ReceiptSlip, layout: SlipLayout): Markup {
  const { receipt, shop, receiptMessage } = slip;
  const metrics = slipMetrics(layout);
  const lines = slipLines(receipt, slip.translate('receipt.component.discount_prefix'));
  // `--number` measures the room for the row numbers: the digits of the highest one and half a
  // character more, so 9 rows give 1.5ch and 10 rows 2.5ch. Discount rows count too, since they
  // are numbered.
  const measures = [
    `width:${metrics.contentWidth.toFixed(3)}px`,
    `padding:0 ${metrics.contentMarginLeft.toFixed(3)}px`,
    `font-size:${metrics.defaultFontSize}pt`,
    `--top:${metrics.contentMarginTop.toFixed(3)}px`,
    `--bottom:${metrics.contentMarginBottom.toFixed(3)}px`,
    `--number:${String(lines.length).length + 0.5}ch`,
  ];
  // A shop without `displayQRCode` can still get a payment code, as only an exact false turns it
  // off; the VAT message needs `hasVAT` to be exactly true.
  return markup`<div class="receipt-content" style="${measures.join(';')}">
    ${header(slip, metrics)}
    <div class="document-body">
      ${lines.map(line => order(line, shop))}
      ${totals(slip)}
      ${receipt.hasVAT === true && paragraph('(ราคารวมภาษีมูลค่าเพิ่มแล้ว)', 'receipt-vat-message')}
      ${paragraph(receipt.documentRemark, 'receipt-remark')}
    </div>
    ${shop.displayQRCode !== false && paymentCode(receipt, shop)}
    ${receiptMessage && markup`<div class="receipt-message">${RULE}${receiptMessage}</div>`}
    <div class="footer-end">${RULE}</div>
  </div>`;
}

/**
 * Empty text is handed back as it is, not wrapped in an empty paragraph, so callers can pass
 * optional fields unchecked.
 */
const paragraph = (text: string | false | null | undefined, style = ''): Content =>
  text && markup`<p class="${style}">${text}</p>`;
const titled = (title: string, value: string | null | undefined, style = ''): Content =>
  value && markup`<p class="${style}">${title} <span class="whole">${value}</span></p>`;
/**
 * The check comes first because the title alone would make the joined words non-empty: it would
 * print without a contact, and `customer` would never reach its notice.
 */
const contactLine = ({ phoneNumber, email }: Party): Content =>
  paragraph((phoneNumber || email) && words('ติดต่อ', phoneNumber, email));

function header({ receipt, shop, logo }: ReceiptSlip, metrics: ReceiptSlipMetrics): Markup {
  // The document number also stands as text below the barcode, so it can be read when there are no
  // bars. The customer's block depends on a name, even where the shop keeps that name off the
  // slip.
  return markup`<div class="document-header">
    ${logo && OWN_PICTURE.test(logo) && markup`<div class="user-avatar"><img alt="" src="${logo}"></div>`}
    <h1 class="title">${receipt.hasVAT === true ? 'ใบเสร็จรับเงิน/ใบกำกับภาษีอย่างย่อ' : 'ใบเสร็จรับเงิน / RECEIPT'}</h1>
    <h2 class="shop-name">${shop.name}</h2>
    ${paragraph(words(shop.address, shop.postalCode, shop.province))}
    ${contactLine(shop)}
    ${titled('TAX ID:', shop.taxId)}
    ${paragraph(words(shop.branchName, shop.branchCode && `(${shop.branchCode})`))}
    ${titled('ชำระเมื่อ:', receipt.paidAt && dateInWords(receipt.paidAt, 'd/M/yy, HH:mm', 'INVALID DATE'), 'paid-at')}
    ${titled('ออกโดย:', receipt.user?.name)}
    ${titled('POS ID:', shop.posId)}
    ${barcode(receipt.documentNo ?? '', metrics)}
    ${paragraph(receipt.documentNo, 'receipt-document-no')}
    ${[receipt.refNo, receipt.refNo2].map(refNo => titled('REF NO:', refNo, 'receipt-ref-no'))}
    ${receipt.to?.name && customer(receipt.to, shop)}
  </div>`;
}

/** On narrow paper the bars reach into the margins: squeezed to the width of the text, no scanner would read them. */
function barcode(documentNo: string, { contentWidth, printableWidth }: ReceiptSlipMetrics): Content {
  // The metrics are in pixels, `barsOf` is given millimetres: with empty print settings the text
  // is 219.211 / 3.7795 = 58 mm wide.
  const bars = barsOf(documentNo, contentWidth / PIXELS_PER_MM, printableWidth / PIXELS_PER_MM);
  if (!bars) return undefined;
  // Scaled inside the picture: its own box is rounded to whole pixels, which would take the bars off the dots.
  const path = markup`<path transform="scale(${PIXELS_PER_MM} 1)" d="${barsPath(bars, 0, 0, BARCODE_HEIGHT)}"/>`;
  // The box is rounded up so that it doesn't cut the last bar: bars 40 mm wide take 151.18 pixels
  // and get 152.
  return markup`<div class="code receipt-barcode"><svg xmlns="http://www.w3.org/2000/svg" width="${Math.ceil(bars.width * PIXELS_PER_MM)}" height="${BARCODE_HEIGHT}">${path}</svg></div>`;
}

function customer(to: Party, shop: ReceiptSlipShop): Markup {
  // When the shop hides its customers, phone and email are still printed, and the notice appears
  // if both are missing. Otherwise a branch code is printed only beside a branch name.
  const details =
    shop.displayCustomerInfo === false
      ? contactLine(to) || paragraph('ไม่พบข้อมูลที่จะแสดง')
      : [
          paragraph(to.name),
          paragraph(words(to.address, to.province, to.postalCode)),
          contactLine(to),
          titled('TAX ID:', to.taxId),
          paragraph(to.branchName && words(to.branchName, to.branchCode && `(${to.branchCode})`)),
        ];
  return markup`<div class="receipt-to"><b>ข้อมูลลูกค้า</b>${details}</div>`;
}

/** The name has the whole width, and the amount stands at the end of the last line. */
function order(line: ReceiptSlipLine, shop: ReceiptSlipShop): Markup {
  // On narrow paper each date stays with its title: "EXP:" must not stand beside the day of manufacture alone.
  const dates = [line.mfd && `MFD: ${line.mfd}${line.exp ? ',' : ''}`, line.exp && `EXP: ${line.exp}`].map(
    date => date && markup`<span class="whole">${date}</span> `,
  );
  const lot = shop.displayStockInfo === true && [titled('ล็อตผลิต', line.lotNo), markup`<p>${dates}</p>`];
  // The no-break space keeps the sign and the quantity on one line.
  const times = markup`${unitPrice(line.pricePerUnit)} <small>×</small>&nbsp;${quantity(line.quantity)} <span class="whole">${line.unitName}</span>`;
  const style = words('price', line.status === CANCELED && 'order-canceled');
  // `amount` would stop at 0, so the sum uses `signedAmount`: 5 off on 2 pieces must read -10.00.
  // A promotion's row has no detail: its name takes the place of price and quantity, and the lot
  // is skipped.
  return markup`<div class="order">
    <span class="order-no">${line.no}.</span>
    <div class="item-name">
      ${line.detail && [paragraph(line.name), lot]}
      <div class="order-sum"><span>${line.detail ? times : line.name}</span> <span class="${style}">${signedAmount(line.pricePerUnit * line.quantity)}</span></div>
    </div>
  </div>`;
}

/** Rows, not a table: in large type on narrow paper an amount goes under its title, and never past the edge. */
function totals({ receipt, billPrices, translate }: ReceiptSlip): Markup {
  const row = (style: string, [title, value]: SlipRow) =>
    markup`<div class="sum ${style}"><span>${title}</span> <span class="price">${value}</span></div>`;
  // The count comes from the receipt's items, not from the printed rows: an item with a discount
  // takes two rows and counts once.
  return markup`<div class="sums">
    ${row('subtotal', ['จำนวนสินค้า', `${quantity(receipt.items?.length ?? 0)} รายการ`])}
    ${billPriceRows(receipt, billPrices ?? [], translate).map(price => row('other-prices', price))}
    ${row('total', ['ยอดสุทธิ', amount(receipt.grandTotal)])}
    ${paymentRows(receipt).map(payment => row('payment-channel', payment))}
    ${row('cash', ['รับเงิน', amount(receipt.cash)])}
    ${row('change', ['เงินทอน', amount(receipt.change)])}
  </div>`;
}

function paymentCode(receipt: SlipReceipt, shop: ReceiptSlipShop): Content {
  const text = slipQRText(receipt, shop);
  // Without a text there is nothing to encode, so the title and the account name go as well.
  if (!text) return undefined;
  // Title, note, caption and value are chosen together, so that a raw code is never labelled with
  // the PromptPay number.
  const [title, note, caption, value] = shop.rawQRCode
    ? ['คิวอาร์โค้ดสำหรับการชำระ', 'โปรดตรวจสอบชื่อเจ้าของบัญชีก่อนยืนยันชำระ', 'เลขที่อ้างอิง:', shop.refQRCode]
    : ['ข้อมูลพร้อมเพย์', markup`<span class="promptpay-mark">PromptPay</span>`, 'พร้อมเพย์:', shop.qrCode];
  return markup`<div class="document-footer">
    <div class="qrcode-title">${title}<br>${note}</div>
    <div class="code qrcode-container"><div class="qrcode-content">${qrPicture(text)}</div></div>
    ${value && markup`<p>${caption} <b class="whole">${value}</b></p>`}
    ${titled('ชื่อบัญชี:', shop.qrName)}
  </div>`;
}
