import type { Section } from './description';
import type { PdfBytes, Progress } from './draw-pdf';

export interface WorkerJob {
  sections: Section[];
  wantsFirstPage: boolean;
}

export type WorkerReport =
  | { kind: 'firstPage' | 'done'; bytes: PdfBytes }
  | { kind: 'progress'; progress: Progress }
  | { kind: 'failed'; reason: string };

export interface RenderWatch {
  /** Called for long documents only. */
  onFirstPage?: (bytes: PdfBytes) => void;
  onProgress?: (progress: Progress) => void;
  signal?: AbortSignal;
}

/** It has the library and the typefaces at hand for the next document. */
let idle: Worker | undefined;

/** Draws the sections into one PDF, in a worker: the window goes on answering. */
export function renderPdf(
  sections: Section[],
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
    worker.postMessage({ sections, wantsFirstPage: !!onFirstPage } satisfies WorkerJob);
  });
}
