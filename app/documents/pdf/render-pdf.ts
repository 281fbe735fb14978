import { eachPaced } from '../../core/utils';
import type { Row, Section } from './description';
import type { PdfBytes, Progress } from './draw-pdf';

/** Rows that are copied to the worker at a time. All those of a long report at once would hold the window still. */
const SLICE = 500;

/** A section comes without the body of its table, which follows it in slices. */
export type WorkerJob =
  { kind: 'section'; section: Section } | { kind: 'rows'; rows: Row[] } | { kind: 'draw'; wantsFirstPage: boolean };

export type WorkerReport =
  | { kind: 'firstPage' | 'done'; bytes: PdfBytes }
  | { kind: 'progress'; progress: Progress }
  | { kind: 'failed'; reason: string };

interface RenderWatch {
  /** Called for long documents only. */
  onFirstPage?: (bytes: PdfBytes) => void;
  onProgress?: (progress: Progress) => void;
  signal?: AbortSignal;
}

/** It has the library and the typefaces at hand for the next document. */
let idle: Worker | undefined;

function* jobsOf(sections: Section[], wantsFirstPage: boolean): Generator<WorkerJob> {
  for (const { table, ...section } of sections) {
    yield { kind: 'section', section: { ...section, table: table && { ...table, body: [] } } };
    const body = table?.body ?? [];
    for (let start = 0; start < body.length; start += SLICE)
      yield { kind: 'rows', rows: body.slice(start, start + SLICE) };
  }
  yield { kind: 'draw', wantsFirstPage };
}

/** Draws the sections into one PDF, in a worker, which starts while they are described: the window goes on answering. */
export function renderPdf(
  sections: Promise<Section[]>,
  { onFirstPage, onProgress, signal }: RenderWatch = {},
): Promise<PdfBytes> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const worker = idle ?? new Worker(new URL('./pdf-worker', import.meta.url), { type: 'module' });
    idle = undefined;
    const fail = (reason: unknown) => {
      worker.terminate();
      reject(reason);
    };
    const abort = () => fail(signal?.reason);
    signal?.addEventListener('abort', abort);
    worker.onerror = event => fail(new Error(event.message || 'The PDF writer could not be started.'));
    worker.onmessage = ({ data }: MessageEvent<WorkerReport>) => {
      if (data.kind === 'progress') return onProgress?.(data.progress);
      if (data.kind === 'failed') return fail(new Error(data.reason));
      if (data.kind === 'firstPage') return onFirstPage?.(data.bytes);
      signal?.removeEventListener('abort', abort);
      worker.onmessage = worker.onerror = null;
      idle?.terminate();
      idle = worker;
      resolve(data.bytes);
    };
    sections.then(all => eachPaced(jobsOf(all, !!onFirstPage), job => worker.postMessage(job))).catch(fail);
  });
}
