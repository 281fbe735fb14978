/*
 * Gives each kind of document its title, its names for the parties, its subheads and, for kinds
 * that can list other documents, the function that reads such a line. The A4 classes answer
 * through `wording()`, partly from their print input, and the fanfold classes only fill in
 * `source`. The two helpers build subheads, and return undefined when the input has nothing that
 * calls for them.
 */
import { DocumentPdfTemplate, type Subhead, type Wording } from './document-pdf-template';
import { FanfoldPdfTemplate } from './fanfold-pdf-template';
import { day, nameLine, type DocumentPrintInput } from './print-input';
import { billedSource, paidSource } from './source-lines';

const CUSTOMER = 'ลูกค้า';

/**
 * One of the two dates, the credit days or the linked document is enough to bring out all six
 * subheads, with blanks where a value is missing. The names of the contact and the shipper do not
 * count: alone they give undefined.
 */
function deliverySet(input: DocumentPrintInput, from: 'purchaseOrder' | 'deliveryNote'): Subhead[] | undefined {
  const { dueDate, sentDate, creditSaleDays } = input;
  if (!dueDate && !sentDate && !creditSaleDays && !input[from]) return undefined;
  const link = from === 'purchaseOrder' ? { title: 'เลขที่ใบสั่งสินค้า', width: 26 } : { title: 'เลขที่ใบส่งสินค้า', width: 36 };
  // Where `day` gives an empty string, the due and sent dates fall back to the stored text. Credit
  // days of 30 print as "30 วัน", and 0 leaves the cell blank.
  return [
    { ...link, content: input[from]?.documentNo ?? '' },
    { title: 'เงื่อนไขการชำระ', content: creditSaleDays ? `${creditSaleDays} วัน` : '', width: 26 },
    { title: 'วันครบกำหนด', content: day(dueDate) || dueDate || '', width: 24 },
    { title: 'พนักงานขาย', content: nameLine(input.fromContact) },
    { title: 'จัดส่งโดย', content: nameLine(input.shipBy) },
    { title: 'วันที่จัดส่ง', content: day(sentDate) || sentDate || '', width: 24 },
  ];
}

/**
 * Meant for purchases, where `printInputOf` has already crossed the contacts: `toContact` is the
 * supplier's person and `fromContact` our own, shown under the title in `ours`.
 */
function contactPair({ toContact, fromContact }: DocumentPrintInput, ours: string): Subhead[] | undefined {
  const pair = [
    { title: 'พนักงานขาย', content: nameLine(toContact), width: 40 },
    { title: ours, content: nameLine(fromContact), width: 40 },
  ];
  // One name keeps both columns, the other one blank.
  return pair.some(({ content }) => content) ? pair : undefined;
}

export class QuotationPdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    return { title: 'ใบเสนอราคา', toPrefixText: CUSTOMER, toText: 'ผู้รับเอกสาร/ลูกค้า', fromText: 'ผู้เสนอราคา' };
  }
}

export class DeliveryNotePdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    return {
      title: this.input.hasVAT ? 'ใบส่งสินค้า/ใบกำกับภาษี' : 'ใบส่งสินค้า',
      toPrefixText: 'ผู้รับสินค้า/เรียกเก็บ',
      toText: 'ผู้รับสินค้า',
      fromText: 'ผู้ส่งสินค้า',
      subheads: deliverySet(this.input, 'purchaseOrder'),
    };
  }
}

export class BillingNotePdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    // `billedSource` also serves the fanfold class below, so both papers read a billed line in the
    // same way.
    return {
      title: 'ใบวางบิล/ใบแจ้งหนี้',
      toPrefixText: CUSTOMER,
      toText: CUSTOMER,
      fromText: 'ผู้ออกใบวางบิล',
      source: billedSource,
    };
  }
}

export class ReceiptPdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    return {
      title: this.input.hasVAT ? 'ใบเสร็จรับเงิน / ใบกำกับภาษี' : 'ใบเสร็จรับเงิน',
      toPrefixText: CUSTOMER,
      toText: CUSTOMER,
      fromText: 'ผู้ออกใบเสร็จรับเงิน',
      subheads: deliverySet(this.input, 'deliveryNote'),
      source: paidSource,
    };
  }
}

export class PurchaseOrderPdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    return {
      title: 'ใบสั่งซื้อสินค้า',
      toPrefixText: 'ผู้ขายสินค้า',
      toText: 'ผู้ซื้อสินค้า/รับสินค้า',
      fromText: 'ผู้ขายสินค้า',
      subheads: contactPair(this.input, 'ผู้จัดซื้อจัดจ้าง'),
    };
  }
}

export class PurchaseReturnOrderPdfTemplate extends PurchaseOrderPdfTemplate {
  protected override wording(): Wording {
    // The title has to follow the spread, or the purchase order's title would replace it.
    return { ...super.wording(), title: 'ใบคืนสินค้า' };
  }
}

export class GoodsReceiptPdfTemplate extends DocumentPdfTemplate {
  protected wording(): Wording {
    return {
      title: 'ใบรับสินค้า',
      toPrefixText: 'ผู้ขาย/ส่งสินค้า',
      toText: 'ผู้ขาย/ส่งสินค้า',
      fromText: 'ผู้ซื้อ/รับสินค้า',
      subheads: contactPair(this.input, 'ผู้รับสินค้า'),
    };
  }
}

export class BillingNoteFanfoldTemplate extends FanfoldPdfTemplate {
  protected override readonly source = billedSource;
}

/**
 * `paidSource` differs from `billedSource` in its fallbacks: it takes the note's number from
 * `deliveryNote` alone and does not fall back to the line's own number.
 */
export class ReceiptFanfoldPdfTemplate extends FanfoldPdfTemplate {
  protected override readonly source = paidSource;
}
