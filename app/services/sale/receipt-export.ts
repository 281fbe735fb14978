import { Injectable, inject } from '@angular/core';
import { endOfDay, format, startOfDay } from 'date-fns';
import { firstValueFrom } from 'rxjs';
import type { StoredReceipt } from '../../../contracts/rules';
import { saveFile } from '../shared';
import { receiptsCSV, type ExportedReceipt } from './receipt-csv';
import { ReceiptReads } from './receipt-reads';

export interface ExportRange {
  start: Date;
  end: Date;
}

const PAGE = 24;

/** Brings receipts to the accountant: the income report as a file. Each operation answers the file's text. */
@Injectable({ providedIn: 'root' })
export class ReceiptExport {
  private readonly reads = inject(ReceiptReads);

  /** Today's receipts of this computer. Rejects with an empty list when there are none. */
  async exportTodayReceipts(branch?: { _id?: string } | null): Promise<string> {
    const today = new Date();
    const range = { start: startOfDay(today), end: endOfDay(today) };
    const receipts = await firstValueFrom(this.reads.getReceipts(branch?._id, null, range));
    if (!receipts.length) throw [];
    return this.exportReceipts(receipts, range, branch, true);
  }

  exportReceipts(
    receipts: readonly ExportedReceipt[],
    { start, end }: ExportRange,
    _branch?: unknown,
    withTime = false,
  ): string {
    const days = new Set([start, end].map(day => format(day, 'yyyy-MM-dd')));
    const time = withTime ? [format(new Date(), 'HHmmss')] : [];
    const text = receiptsCSV(receipts);
    const file = new Blob([decodeURIComponent(text)], { type: 'text/csv;charset=utf-8' });
    saveFile(`${['รายงานรายรับ', ...days, ...time].join('_')}.csv`, file);
    return text;
  }

  /** Receipts of all tills, read page by page. Rejects with an empty list when there are none. */
  async exportReceiptsByDate(
    range: ExportRange,
    branch?: { _id?: string } | null,
    withTime = false,
    progress?: { next(read: { receipts: StoredReceipt[] }): void } | null,
  ): Promise<string> {
    const receipts: StoredReceipt[] = [];
    for (;;) {
      const options = { limit: PAGE, startkey: receipts.at(-1)?._id };
      const { data } = await firstValueFrom(this.reads.getReceiptsByOnline(branch?._id, null, range, options));
      if (!data.length) break;
      receipts.push(...data);
      progress?.next({ receipts });
    }
    if (!receipts.length) throw [];
    return this.exportReceipts(receipts, range, branch, withTime);
  }
}
