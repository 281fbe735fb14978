import { loadFonts } from '../../core/text';
import type { Section } from './description';
import { drawFirstPage, drawPdf, type Progress } from './draw-pdf';
import type { WorkerJob, WorkerReport } from './render-pdf';

/** Fetched before the first document comes. A failure is told with that one, and ends this worker. */
const typefaces = loadFonts();
typefaces.catch(() => undefined);

const arrived: Section[] = [];
/** One job after the other: the first page must be out before the whole is begun. */
let queue = Promise.resolve();

const report = (message: WorkerReport) =>
  postMessage(message, { transfer: 'bytes' in message ? [message.bytes.buffer] : [] });

/** Milliseconds between two counts of pages: each has the window painted, beside the drawing. */
const COUNT_EVERY = 250;
let countedAt = -Infinity;

function count(progress: Progress): void {
  if (performance.now() - countedAt < COUNT_EVERY) return;
  countedAt = performance.now();
  report({ kind: 'progress', progress });
}

async function work(job: WorkerJob): Promise<void> {
  const fonts = await typefaces;
  if (job.kind === 'firstPage') report({ kind: 'firstPage', bytes: await drawFirstPage(job.section, fonts) });
  if (job.kind === 'section') arrived.push(job.section);
  if (job.kind === 'rows') arrived.at(-1)!.table!.body.push(...job.rows);
  if (job.kind === 'draw') report({ kind: 'done', bytes: await drawPdf(arrived.splice(0), fonts, count) });
}

addEventListener('message', ({ data }: MessageEvent<WorkerJob>) => {
  queue = queue.then(() => work(data)).catch((error: unknown) => report({ kind: 'failed', reason: String(error) }));
});
