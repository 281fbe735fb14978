import { eachPaced } from '../../core/utils';
import type { Row, Section } from './description';
import type { PdfBytes, Progress } from './draw-pdf';

/** Rows that are copied to the worker at a time. All those of a long report at once would hold the window still. */
const SLICE = 500;
/** With more rows than these, the whole takes long enough for a first page to be worth showing. */
export const MANY_ROWS = 500;

/** A section of the whole comes without the body of its table, which follows it in slices. */
export type WorkerJob =
  { kind: 'firstPage' | 'section'; section: Section } | { kind: 'rows'; rows: Row[] } | { kind: 'draw' };

export type WorkerReport =
  | { kind: 'firstPage' | 'done'; bytes: PdfBytes }
  | { kind: 'progress'; progress: Progress }
  | { kind: 'failed'; reason: string };

interface RenderWatch {
  /** Called for long documents only. */
  onFirstPage: (bytes: PdfBytes) => void;
  onProgress: (progress: Progress) => void;
  signal: AbortSignal;
}

/** Takes a long section as soon as its table holds `MANY_ROWS`: its first page is drawn while the rest is described. */
export type OnBegun = (section: Section) => void;

/** It has the library and the typefaces at hand for the next document. */
let idle: Worker | undefined;

function startWorker(): Worker {
  const worker = new Worker(new URL('./pdf-worker', import.meta.url), { type: 'module' });
  worker.onerror = () => (idle = undefined);
  return worker;
}

/** For a page that is about to need a PDF. */
export function warmUp(): void {
  idle ??= startWorker();
}

const withRows = ({ table, ...section }: Section, count: number): Section => ({
  ...section,
  table: table && { ...table, body: table.body.slice(0, count) },
});

function* jobsOf(sections: Section[]): Generator<WorkerJob> {
  for (const section of sections) {
    yield { kind: 'section', section: withRows(section, 0) };
    const body = section.table?.body ?? [];
    for (let start = 0; start < body.length; start += SLICE)
      yield { kind: 'rows', rows: body.slice(start, start + SLICE) };
  }
  yield { kind: 'draw' };
}

async function handOver(
  describe: (onBegun: OnBegun) => Promise<Section[]>,
  send: (job: WorkerJob) => void,
): Promise<void> {
  let hasBegun = false;
  const begin: OnBegun = section => {
    if (!hasBegun) send({ kind: 'firstPage', section: withRows(section, MANY_ROWS) });
    hasBegun = true;
  };
  const sections = await describe(begin);
  if (sections.reduce((sum, { table }) => sum + (table?.body.length ?? 0), 0) > MANY_ROWS) begin(sections[0]);
  await eachPaced(jobsOf(sections), send);
}

/** Draws the sections into one PDF, in a worker: the window goes on answering. */
export function renderPdf(
  describe: (onBegun: OnBegun) => Promise<Section[]>,
  { onFirstPage, onProgress, signal }: RenderWatch,
): Promise<PdfBytes> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const worker = idle ?? startWorker();
    idle = undefined;
    const fail = (reason: unknown) => {
      worker.terminate();
      reject(reason);
    };
    const abort = () => fail(signal.reason);
    signal.addEventListener('abort', abort);
    worker.onerror = event => fail(new Error(event.message || 'The PDF writer could not be started.'));
    worker.onmessage = ({ data }: MessageEvent<WorkerReport>) => {
      if (data.kind === 'progress') return onProgress(data.progress);
      if (data.kind === 'failed') return fail(new Error(data.reason));
      if (data.kind === 'firstPage') return onFirstPage(data.bytes);
      signal.removeEventListener('abort', abort);
      worker.onmessage = worker.onerror = null;
      idle?.terminate();
      idle = worker;
      resolve(data.bytes);
    };
    handOver(describe, job => {
      signal.throwIfAborted();
      worker.postMessage(job);
    }).catch(fail);
  });
}
