import { randomUUID } from 'node:crypto';
import { lstatSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { PrintRequest } from '../../contracts/channels';
import type { PrintedSheet, PrintSheet } from '../shell';
import type { Printers } from './printers';

export interface Press {
  print(sheet: PrintSheet): Promise<PrintedSheet>;
}

const LONGEST_JOB = 10 * 60_000;

/** Prints one job after the other, in the order they came. Each ends in a time of its own, however it ends. */
export class PrintJobs {
  private turn: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly press: Press,
    private readonly printers: Printers,
  ) {}

  /** Rejects with what the page is to hear. */
  print(request: PrintRequest): Promise<void> {
    const job = this.turn.then(() => this.printNow(request));
    this.turn = job.catch(() => undefined);
    return job;
  }

  async finished(): Promise<void> {
    await this.turn;
  }

  private async printNow(request: PrintRequest): Promise<void> {
    const { printerName, type } = request;
    const copies = request.copies && request.copies > 0 ? Math.trunc(request.copies) : 1;
    if (!printerName) throw optionsOf(request, copies);
    const sheet =
      type === 'pdf'
        ? finishedSheet(request)
        : await this.press.print({
            markup: type === 'html' ? request.data : pictureMarkup(request.data),
            width: request.width && request.width > 0 ? request.width : undefined,
            height: request.height && request.height > 0 ? request.height : undefined,
          });
    const title = safeName(request.fileName);
    // Each job has a file of its own: two receipts of one number may wait at the same time.
    const file = path.join(privateFolder(), `${title}-${randomUUID()}.pdf`);
    try {
      await writeFile(file, sheet.pdf, { mode: 0o600 });
      await this.printers.print({
        file,
        title,
        printerName,
        copies,
        width: sheet.width,
        height: sheet.height,
        ...(type === 'pdf' && { inColor: true }),
      });
    } finally {
      // It can hold a patient's name.
      await rm(file, { force: true });
    }
  }
}

/** Names of jobs come from stored records, such as a product's name: only harmless characters reach the disk. */
export function safeName(name: string | undefined): string {
  const safe = (name ?? '').replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_').slice(0, 60);
  return safe.replace(/^[-_]+/, '') || 'cache_file';
}

/** A folder that no other user of the computer can read or has laid out for us. */
function privateFolder(): string {
  const folder = path.join(tmpdir(), 'cache_print');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  const isOurs = found.isDirectory() && (process.getuid === undefined || found.uid === process.getuid());
  if (!isOurs || (found.mode & 0o077) !== 0) return mkdtempSync(`${folder}-`);
  removeLeftovers(folder);
  return folder;
}

/** A program that was killed while it printed could not clear up after itself. */
function removeLeftovers(folder: string): void {
  for (const name of readdirSync(folder)) {
    const file = path.join(folder, name);
    const writtenAt = statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Infinity;
    if (Date.now() - writtenAt > LONGEST_JOB) rmSync(file, { recursive: true, force: true });
  }
}

/** Short and long side of A3, A4 and A5. */
const CUT_SHEETS = [
  [297, 420],
  [210, 297],
  [148, 210],
];

/** A PDF goes to the queue as it is. A cut sheet lies upright in its tray, and the queue turns a landscape page. */
function finishedSheet({ data, width = 0, height = 0 }: PrintRequest): PrintedSheet {
  const pdf = Buffer.from(data.split(';base64,').at(-1) ?? '', 'base64');
  if (pdf.toString('latin1', 0, 5) !== '%PDF-' || !(width > 0 && height > 0))
    throw { message: 'The job holds no PDF of a known size.' };
  const isTurned = CUT_SHEETS.some(([short, long]) => Math.round(height) === short && Math.round(width) === long);
  return isTurned ? { pdf, width: height, height: width } : { pdf, width, height };
}

/** Anything but a text document is a picture, as a data address or its Base64 text alone. */
function pictureMarkup(data: string): string {
  const base64 = data.split(';base64,').at(-1) ?? '';
  if (!/^[\w+/=\s]+$/.test(base64)) throw { message: 'The job holds neither a text document nor a picture.' };
  return `<style>@page{margin:0}body{margin:0}img{display:block;max-width:100%}</style><img src="data:;base64,${base64}">`;
}

/** What a job without a printer is answered with. */
function optionsOf({ printerName = '', silent }: PrintRequest, copies: number): object {
  const margins = { marginType: 'none' };
  const device = { deviceName: printerName, copies, margins };
  return { silent: silent === true, printBackground: false, color: false, landscape: false, ...device };
}
