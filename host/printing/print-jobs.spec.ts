/*
 * Runs PrintJobs with a stub press and stub printers, while the PDF files are really written to
 * the disk and removed. The stubs read each file inside their print call, because it is deleted as
 * soon as that call settles.
 */
import { existsSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import type { PrintRequest } from '../../contracts/channels';
import { PrintJobs, safeName } from './print-jobs';
import type { QueuedDocument } from './printers';

const press = { print: () => Promise.resolve({ pdf: Buffer.from('%PDF'), width: 80, height: 100 }) };
const job = (fields: Partial<PrintRequest>): PrintRequest => ({
  action: 'to-print',
  type: 'html',
  data: '<p>ยา</p>',
  printerName: 'receipts',
  ...fields,
});

// In the first row the run '../../' becomes one '_', which is then cut from the front. Losing the
// leading '-' keeps '-o raw' from looking like an option.
it.each([
  ['../../etc/passwd', 'etc_passwd'],
  ['drug_label_ยาน้ำ <5 มล.>', 'drug_label_ยาน้ำ_5_มล_'],
  ['-o raw', 'o_raw'],
  ['', 'cache_file'],
  ['x'.repeat(500), 'x'.repeat(60)],
])('the job name %j becomes %j on the disk', (given, name) => expect(safeName(given)).toBe(name));

it('prints in the order of arrival, goes on after a failure and leaves no file behind', async () => {
  const queued: (QueuedDocument & { content: string })[] = [];
  const printers = {
    list: () => Promise.resolve([]),
    print: async (document: QueuedDocument) => {
      queued.push({ ...document, content: readFileSync(document.file, 'utf8') });
      if (document.title === 'fails') throw new Error('No paper');
    },
  };
  const jobs = new PrintJobs(press, printers);
  await jobs.print(job({ fileName: 'first' }));
  // The first job only serves to find the folder, and pop() empties the list again for the four
  // jobs below.
  const left = path.join(path.dirname(queued.pop()!.file), 'left-by-a-crash.pdf');
  writeFileSync(left, 'A patient');
  // A time of 1970 is far beyond the ten minutes after which the next job clears a file away.
  utimesSync(left, 0, 0);
  const names = ['first', 'fails', 'same', 'same'];
  // The index serves as the number of copies, 0 to 3, and 0 is printed as 1. All four are handed
  // in at once, so their order comes from the queue in PrintJobs.
  const outcomes = await Promise.allSettled(names.map((fileName, copies) => jobs.print(job({ fileName, copies }))));
  expect(outcomes.map(outcome => outcome.status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled']);
  expect(queued.map(({ title, copies, content }) => [title, copies, content])).toEqual([
    ['first', 1, '%PDF'],
    ['fails', 1, '%PDF'],
    ['same', 2, '%PDF'],
    ['same', 3, '%PDF'],
  ]);
  expect([...queued.map(({ file }) => file), left].filter(file => existsSync(file))).toEqual([]);
});

it('queues a finished PDF as it is, a landscape A4 on upright paper, and nothing that is no PDF', async () => {
  const queued: unknown[] = [];
  const print = async ({ file, width, height }: QueuedDocument) =>
    void queued.push([readFileSync(file, 'utf8'), width, height]);
  const jobs = new PrintJobs(press, { list: () => Promise.resolve([]), print });
  const send = (text: string, width: number, height: number) =>
    jobs.print(job({ type: 'pdf', data: `data:application/pdf;base64,${btoa(text)}`, width, height }));
  // 297 wide and 210 high is A4 on its side, so the two are swapped; 80 by 35 is no cut sheet and
  // stays.
  await send('%PDF-report', 297, 210);
  await send('%PDF-tag', 80, 35);
  await expect(send('%!PS', 80, 35)).rejects.toBeDefined();
  expect(queued).toEqual([
    ['%PDF-report', 210, 297],
    ['%PDF-tag', 80, 35],
  ]);
});
