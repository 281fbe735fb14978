import { loadFonts } from '../../core/text';
import { drawFirstPage, drawPdf } from './draw-pdf';
import type { WorkerJob, WorkerReport } from './render-pdf';

/** From this many rows on, the whole takes long enough for a first page to be worth showing. */
const MANY_ROWS = 500;

const report = (message: WorkerReport) =>
  postMessage(message, { transfer: 'bytes' in message ? [message.bytes.buffer] : [] });

async function work({ sections, wantsFirstPage }: WorkerJob): Promise<void> {
  const fonts = await loadFonts();
  const rows = sections.reduce((sum, { table }) => sum + (table?.body.length ?? 0), 0);
  if (wantsFirstPage && rows > MANY_ROWS) report({ kind: 'firstPage', bytes: await drawFirstPage(sections[0], fonts) });
  report({ kind: 'done', bytes: await drawPdf(sections, fonts, progress => report({ kind: 'progress', progress })) });
}

addEventListener('message', ({ data }: MessageEvent<WorkerJob>) => {
  work(data).catch((error: unknown) => report({ kind: 'failed', reason: String(error) }));
});
