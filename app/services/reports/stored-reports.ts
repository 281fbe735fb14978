import { Injectable, inject } from '@angular/core';
import { MAIN_BRANCH, collectionOf, keyOf, type PersonLink } from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { fillModel } from '../../core/records';
import type { Period, ReportFields } from '../../core/reports';
import { chunkArray, eachPaced } from '../../core/utils';
import { report } from '../shared';
import {
  ReportRefusal,
  type ReportContent,
  type ReportGenerator,
  type ReportProgress,
  type ReportRequest,
} from './report-generator';
import { REPORT_KINDS, type ReportKind } from './report-kinds';

export const REPORTS_PER_PAGE = 16;
/** Asked for together, so that server, host and window work side by side. */
const PAGES_PER_READ = 6;
/** Milliseconds for which a new report's rows wait for their preview. None comes when the page was left meanwhile. */
const MADE_ROWS_KEPT = 30_000;

/** What a list shows of a report. */
export interface ReportEntry {
  _id: string;
  type: string;
  name: string;
  requestedAt: string;
  /** The ids of the head and of the pages, in order. */
  list: string[];
  branch: { _id: string };
  date?: Period;
}

/** The head is the kind's model, with the totals and the first rows. */
export interface StoredReport<Head extends ReportFields = ReportFields> {
  entry: ReportEntry;
  head: Head;
}

type Stored = { _id: string } & Record<string, unknown>;

const link = (person?: PersonLink) => ({ _id: person?._id ?? '', name: person?.name ?? '' });

/** The documents of one report. Its rows are cut into pages, of which the first lies in the head. */
function chainOf(kind: ReportKind, request: ReportRequest, requestedAt: string, content: ReportContent) {
  const { type, rowsField, rowsPerPage } = REPORT_KINDS[kind];
  const { fields, rows, name = request.name, period } = content;
  const chunks = rows.length ? chunkArray([...rows], rowsPerPage) : [[]];
  const list = chunks.map((_, page) => `${type}s:${requestedAt}${page ? `:${page}` : ''}`);
  const [first, ...pages] = chunks.map((chunk, page) => ({
    _id: list[page],
    [rowsField]: chunk,
    nextItemPageId: list[page + 1],
  }));
  const both = {
    name,
    requestedAt,
    ...(period && { date: { start: period.start.toJSON(), end: period.end.toJSON() } }),
  };
  const branch = link(request.branch);
  const head = { ...fields, ...both, ...first, type, options: {}, user: link(request.user), branch };
  const entry: ReportEntry = {
    ...both,
    _id: `${type}_list:${requestedAt}`,
    type: `${type}_list`,
    list,
    branch: { _id: branch._id || MAIN_BRANCH },
  };
  return { entry, head, pages };
}

/** The five kinds of report in the cloud. Each is a snapshot: made once, and never counted again. */
@Injectable({ providedIn: 'root' })
export class StoredReports {
  private readonly cloud = inject(CloudDatabase);
  private made?: { id: string; rows: readonly unknown[] };

  /** Undefined when there is nothing to report. */
  async create<Request extends ReportRequest>(
    generator: ReportGenerator<Request>,
    request: Request,
    onProgress: (progress: ReportProgress) => void = () => undefined,
  ): Promise<ReportEntry | undefined> {
    const { kind } = generator;
    const now = new Date();
    const branchId = request.branch?._id || MAIN_BRANCH;
    const content = await generator.generate(request, {
      branchId,
      now,
      reading: (done, all) => onProgress({ stage: 'reading', share: done / all }),
      each: (items, visit) =>
        eachPaced(items, visit, done => onProgress({ stage: 'counting', share: done / items.length })),
    });
    if (!content) return undefined;

    const { entry, head, pages } = chainOf(kind, request, now.toJSON(), content);
    const [pagesCode, headCode] = REPORT_KINDS[kind].codes;
    const context = { branchId, key: entry.requestedAt, numPages: entry.list.length, numRows: content.rows.length };
    // Packing two at a time would hold the window still, and a sale would wait behind them in the outbox.
    for (const [batchGroup, page] of pages.entries()) {
      onProgress({ stage: 'storing', share: batchGroup / entry.list.length });
      if (!(await this.write([page], pagesCode, { ...context, batchGroup, groupSize: 1 })))
        throw new ReportRefusal('line_broke');
    }
    onProgress({ stage: 'storing', share: pages.length / entry.list.length });
    // Last and together: whatever is listed can be opened, and has all its pages.
    if (!(await this.write([head, entry], headCode, context))) throw new ReportRefusal('waiting');
    this.made = { id: entry._id, rows: content.rows };
    setTimeout(() => {
      if (this.made?.id === entry._id) this.made = undefined;
    }, MADE_ROWS_KEPT);
    return entry;
  }

  /** The rows of the report that was made last, once: its preview need not read back what was just written. */
  takeMadeRows(id: string): readonly unknown[] | undefined {
    const { made } = this;
    this.made = undefined;
    return made?.id === id ? made.rows : undefined;
  }

  /** The newest first, from behind the entry with this id. */
  async list(kind: ReportKind, branchId?: string, startkey?: string): Promise<ReportEntry[]> {
    const { data } = await this.cloud.getDataListOnCloud<ReportEntry>(
      `${REPORT_KINDS[kind].type}_list`,
      [['branch._id', '==', branchId || MAIN_BRANCH]],
      selection => {
        const page = selection.orderBy('_id', 'desc').limit(REPORTS_PER_PAGE);
        return startkey ? page.startAfter(startkey) : page;
      },
    );
    return data;
  }

  /** By the id of its entry. Undefined for a report that has been deleted. */
  async get<Head extends ReportFields>(kind: ReportKind, id: string): Promise<StoredReport<Head> | undefined> {
    const { type, model } = REPORT_KINDS[kind];
    const entry = await this.cloud.getDataOnCloud<ReportEntry>(`${type}_list`, keyOf(id));
    return entry && { entry, head: fillModel(new model(), await this.page(kind, entry.list[0])) as Head };
  }

  /** All rows, or a rejection: the totals of the head count those of every page. */
  async rows<Row>(
    kind: ReportKind,
    { entry, head }: StoredReport,
    onProgress?: (share: number) => void,
  ): Promise<Row[]> {
    const pages = [head as Stored];
    for (const ids of chunkArray(entry.list.slice(1), PAGES_PER_READ)) {
      onProgress?.(pages.length / entry.list.length);
      pages.push(...(await Promise.all(ids.map(id => this.page(kind, id)))));
    }
    return pages.flatMap(page => (page[REPORT_KINDS[kind].rowsField] ?? []) as Row[]);
  }

  /** Takes the report off its list. Head and pages stay, for whoever is printing it at another till. */
  async delete(kind: ReportKind, id: string): Promise<void> {
    await this.cloud.deleteDocs([this.cloud.getDocRef(`${REPORT_KINDS[kind].type}_list`, keyOf(id))]);
  }

  private async page(kind: ReportKind, id: string): Promise<Stored> {
    const page = await this.cloud.getDataOnCloud<Stored>(`${REPORT_KINDS[kind].type}s`, keyOf(id));
    if (!page) throw new Error(`The page ${id} is missing.`);
    return page;
  }

  /** False when the line broke first: the documents then wait in the outbox. */
  private async write(documents: { _id: string }[], code: string, context: Record<string, unknown>): Promise<boolean> {
    const batch = this.cloud.batch();
    for (const document of documents)
      batch.set(this.cloud.getDocRef(collectionOf(document._id), keyOf(document._id)), document);
    try {
      return await this.cloud.commitConfirmed(batch.writes);
    } catch (error) {
      report(code, error, context);
      throw String((error as Error)?.message).includes('exceeds the maximum allowed size')
        ? new ReportRefusal('max_size')
        : error;
    }
  }
}
