import { drawFirstPage, drawPdf } from './draw-pdf';
import type { WorkerJob, WorkerReport } from './render-pdf';
import type { Fonts } from './typesetter';

/** From this many rows on, the whole takes long enough for a first page to be worth showing. */
const MANY_ROWS = 500;

let fonts: Fonts | undefined;

const report = (message: WorkerReport) =>
  postMessage(message, { transfer: 'bytes' in message ? [message.bytes.buffer] : [] });

async function load(name: string): Promise<Uint8Array> {
  const response = await fetch(`/assets/fonts/${name}.ttf`);
  if (!response.ok) throw new Error(`The typeface ${name} could not be loaded.`);
  return new Uint8Array(await response.arrayBuffer());
}

async function loadFonts(): Promise<Fonts> {
  const names = ['NotoSansThaiLooped_400Regular', 'NotoSansThaiLooped_700Bold', 'NotoSans_400Regular'];
  const [regular, bold, signs] = await Promise.all(names.map(load));
  return { regular, bold, signs };
}

async function work({ sections, wantsFirstPage }: WorkerJob): Promise<void> {
  fonts ??= await loadFonts();
  const rows = sections.reduce((sum, { table }) => sum + (table?.body.length ?? 0), 0);
  if (wantsFirstPage && rows > MANY_ROWS) report({ kind: 'firstPage', bytes: await drawFirstPage(sections[0], fonts) });
  report({ kind: 'done', bytes: await drawPdf(sections, fonts, progress => report({ kind: 'progress', progress })) });
}

addEventListener('message', ({ data }: MessageEvent<WorkerJob>) => {
  work(data).catch((error: unknown) => report({ kind: 'failed', reason: String(error) }));
});
