import { loadFonts } from '../../core/text';
import type { Section } from './description';
import { drawFirstPage, drawPdf } from './draw-pdf';
import type { WorkerJob, WorkerReport } from './render-pdf';

/** From this many rows on, the whole takes long enough for a first page to be worth showing. */
const MANY_ROWS = 500;

/** Fetched while the rows arrive. A failure is told with the first document, and ends this worker. */
const typefaces = loadFonts();
typefaces.catch(() => undefined);

const arrived: Section[] = [];

const report = (message: WorkerReport) =>
  postMessage(message, { transfer: 'bytes' in message ? [message.bytes.buffer] : [] });

async function work(sections: Section[], wantsFirstPage: boolean): Promise<void> {
  const fonts = await typefaces;
  const rows = sections.reduce((sum, { table }) => sum + (table?.body.length ?? 0), 0);
  if (wantsFirstPage && rows > MANY_ROWS) report({ kind: 'firstPage', bytes: await drawFirstPage(sections[0], fonts) });
  report({ kind: 'done', bytes: await drawPdf(sections, fonts, progress => report({ kind: 'progress', progress })) });
}

addEventListener('message', ({ data }: MessageEvent<WorkerJob>) => {
  if (data.kind === 'section') arrived.push(data.section);
  else if (data.kind === 'rows') arrived.at(-1)!.table!.body.push(...data.rows);
  else
    work(arrived.splice(0), data.wantsFirstPage).catch((error: unknown) =>
      report({ kind: 'failed', reason: String(error) }),
    );
});
