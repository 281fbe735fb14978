import type { Party } from '../../../contracts/rules';
import type { DocumentLine, TradeDocument } from '../../core/documents';
import { documentModel } from '../../services/documents';
import { priceDocument, type DocumentFooterData, type DocumentHeaderData } from '../form';
import type { DocumentDescription } from './document-description';

export interface FormValues {
  header: DocumentHeaderData;
  lines: readonly DocumentLine[];
  footer: DocumentFooterData;
}

/** Its lines are whole billing notes; they, and with them its sums, are not the form's to change. */
export const isMerged = (document: TradeDocument | undefined): boolean => document?.itemType === 'document';

/** A new, calculated model of what the form holds, without id and number. `stored` is the document that is edited. */
export function writtenDocument(
  { kind, ownParty, isDelivery }: Pick<DocumentDescription, 'kind' | 'ownParty' | 'isDelivery'>,
  { header, lines, footer }: FormValues,
  branch: Party | null | undefined,
  stored?: TradeDocument,
): TradeDocument {
  const { date, refNo, refNo2, sentDate, dueDate, creditSaleDays } = header;
  const { documentRemark, remark } = footer;
  const delivery = isDelivery && { sentDate, dueDate, creditSaleDays };
  const document: TradeDocument = documentModel(kind, { date, refNo, refNo2, documentRemark, remark, ...delivery });
  document.setFrom(ownParty === 'branchIssues' ? branch : header.from);
  document.setTo(ownParty === 'branchReceives' ? branch : header.to);
  document.setFromContact(header.fromContact);
  document.setToContact(header.toContact);
  document.setShipTo(header.shipTo);
  document.setShipBy(header.shipBy);
  if (!stored || !isMerged(stored)) return priceDocument(document, lines, footer);

  document.itemType = stored.itemType;
  document.documents = structuredClone(stored.documents);
  document.setVAT(stored.hasVAT, stored.includeVAT);
  document.setBillPrices(stored.billPrices);
  document.calculate();
  return document;
}
