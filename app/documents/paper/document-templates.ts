/*
 * Turns a stored document into the templates that print it. `KINDS` gives each printed kind its A4
 * class and a few flags; `documentTemplates` reads that entry, makes one print input from the
 * document, adjusts it to the kind and to the caller's choice, and passes it to the chosen class.
 * The result is an array because some kinds print twice on A4, with inputs that differ in their
 * title prefix.
 */
import { DecimalPipe } from '@angular/common';
import type { TradeDocument } from '../../core/documents';
import type { DocumentKind } from '../../services/documents';
import type { PdfTemplate, PdfTemplateOptions } from '../pdf';
import { COPY, ORIGINAL } from './document-pdf-template';
import { FanfoldPdfTemplate } from './fanfold-pdf-template';
import * as kinds from './kind-templates';
import { printInputOf, type DocumentPrintInput, type PrintParty } from './print-input';

export type PrintedKind = DocumentKind | 'receipt';

export interface TemplateChoice {
  /** A4 unless it is given. */
  paper?: { type: 'fanfold' } | { type: 'a4'; date?: boolean };
  /** The issuer in place of the document's own branch. */
  shop?: PrintParty & { displayStockInfo?: boolean };
  /** Only a receipt can go without its lots. */
  displayStockInfo?: boolean;
}

type Template = new (input: DocumentPrintInput, options: PdfTemplateOptions) => PdfTemplate;

/**
 * A kind without `fanfold` gets the plain fanfold template, which has no `source` and so prints
 * its lines as goods.
 */
const KINDS: Record<
  PrintedKind,
  { a4: Template; fanfold?: Template; hasCopy?: true; hasTerms?: true; isPurchase?: true }
> = {
  quotation: { a4: kinds.QuotationPdfTemplate },
  deliveryNote: { a4: kinds.DeliveryNotePdfTemplate, hasCopy: true, hasTerms: true },
  billingNote: { a4: kinds.BillingNotePdfTemplate, fanfold: kinds.BillingNoteFanfoldTemplate },
  receipt: { a4: kinds.ReceiptPdfTemplate, fanfold: kinds.ReceiptFanfoldPdfTemplate, hasCopy: true, hasTerms: true },
  purchaseOrder: { a4: kinds.PurchaseOrderPdfTemplate, isPurchase: true },
  purchaseReturnOrder: { a4: kinds.PurchaseReturnOrderPdfTemplate, isPurchase: true },
  goodsReceipt: { a4: kinds.GoodsReceiptPdfTemplate, isPurchase: true },
};

/** What is printed of a stored document: one template, or an original and its copy. */
export function documentTemplates(
  kind: PrintedKind,
  document: TradeDocument,
  choice: TemplateChoice = {},
): PdfTemplate[] {
  const { a4, fanfold = FanfoldPdfTemplate, hasCopy, hasTerms, isPurchase } = KINDS[kind];
  const { paper = { type: 'a4' }, shop } = choice;
  const input = printInputOf(document, isPurchase);
  // The input is a new object, so these assignments leave the stored document as it was.
  if (shop) input.branch = shop;
  if (!hasTerms) input.creditSaleDays = undefined;
  // Purchases lose the credit days but keep `shipTo`; a quotation or billing note loses both.
  if (!hasTerms && !isPurchase) input.shipTo = undefined;
  const options: PdfTemplateOptions = { decimalPipe: new DecimalPipe('en-US') };
  // Returns before any copy is made: a delivery note gives one template here and two on A4.
  if (paper.type === 'fanfold') return [new fanfold(input, options)];
  if (kind === 'receipt') {
    options.displayStockInfo = choice.displayStockInfo ?? shop?.displayStockInfo;
    if (paper.date === false) input.date = '';
  }
  return (hasCopy ? [ORIGINAL, COPY] : ['']).map(prefixTitle => new a4({ ...input, prefixTitle }, options));
}
