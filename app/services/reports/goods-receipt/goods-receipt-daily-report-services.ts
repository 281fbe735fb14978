/*
 * Builds the report of a branch's goods receipts in a period. The query narrows by branch and
 * date, each document found is then checked for deletion and for the chosen parties, and the
 * entries that remain supply both the rows and the totals.
 */
import { Injectable, inject } from '@angular/core';
import type { Condition } from '../../../../contracts/cloud';
import { CloudDatabase } from '../../../core/cloud';
import { CONTACT_FIELDS, partyRecord } from '../../../core/documents';
import { DOCUMENT_KINDS } from '../../documents';
import { readWindow } from '../../shared';
import type { ReportContent, ReportGenerator, ReportPeriod, ReportRequest, ReportWork } from '../report-generator';
import {
  goodsReceiptEntry,
  goodsReceiptTotals,
  isBetween,
  type GoodsReceiptEntry,
  type PartyChoice,
  type StoredGoodsReceipt,
} from './received-goods';

export interface GoodsReceiptReportRequest extends ReportRequest, PartyChoice {
  date: ReportPeriod;
}

/** The report keeps what it prints of a contact, not its picture or the notes about it. */
const kept = (party: PartyChoice['from']) => (party && party._id ? partyRecord(party, CONTACT_FIELDS) : '');

/** Sums what a branch has received within a period, added to the stock or not, in the order of the documents' dates. */
@Injectable({ providedIn: 'root' })
export class GoodsReceiptDailyReportServices implements ReportGenerator<GoodsReceiptReportRequest> {
  readonly kind = 'goodsReceiptDaily';

  private readonly cloud = inject(CloudDatabase);

  async generate(request: GoodsReceiptReportRequest, work: ReportWork): Promise<ReportContent | undefined> {
    // Written by toISOString, dates sort as text in the order of time, so the query can compare
    // them as strings. Both ends belong to the period.
    const date = { start: request.date.start.toISOString(), end: request.date.end.toISOString() };
    const [from, to] = [kept(request.from), kept(request.to)] as const;
    const conditions: Condition[] = [
      ['branch._id', '==', work.branchId],
      ['date', '>=', date.start],
      ['date', '<=', date.end],
    ];
    const { collection } = DOCUMENT_KINDS.goodsReceipt;
    const found = await readWindow<StoredGoodsReceipt>(this.cloud, collection, conditions, 'date');
    const rows: GoodsReceiptEntry[] = [];
    await work.each(found, snapshot => {
      const stored = snapshot.data();
      // The query doesn't ask about deletion or parties, so documents that fail on either are
      // dropped here, before they can reach the totals.
      if (stored && !stored._deleted && isBetween(stored, request)) rows.push(goodsReceiptEntry(stored));
    });
    // The totals come from the rows themselves and can't differ from what is listed. Without rows
    // there is no report.
    return rows.length ? { rows, fields: { date, from, to, ...goodsReceiptTotals(rows) } } : undefined;
  }
}
