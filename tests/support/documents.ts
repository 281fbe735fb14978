import { execFileSync, spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import Papa from 'papaparse';

const tool = (name: string, ...args: string[]) =>
  execFileSync(name, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });

/** A printed or saved PDF, read as a person or a scanner would. */
export class Pdf {
  readonly pages: number;
  /** Millimetres. */
  readonly width: number;
  readonly height: number;

  constructor(readonly file: string) {
    const about = tool('pdfinfo', file);
    const [, width, height] = /Page size: +([\d.]+) x ([\d.]+)/.exec(about) ?? [];
    this.pages = Number(/Pages: +(\d+)/.exec(about)?.[1]);
    this.width = (Number(width) / 72) * 25.4;
    this.height = (Number(height) / 72) * 25.4;
  }

  /** Line by line as on the paper. The reader gives ำ in two pieces; here it is one again. */
  text(): string {
    return tool('pdftotext', '-layout', this.file, '-').replace(/\u0e4d([\u0e48-\u0e4b]?)[\u0e32\u0e33]/g, '$1ำ');
  }

  /** Draws a page as a thermal printer of 203 dpi would, and gives the picture's path. */
  picture(page = 1, name = `${this.file}-${page}`): string {
    tool('pdftoppm', '-r', '203', '-png', '-singlefile', '-f', String(page), this.file, name);
    return `${name}.png`;
  }

  /** What the barcodes and QR codes of a page say. */
  codes(page = 1): string[] {
    const { stdout } = spawnSync('zbarimg', ['--quiet', '--raw', '--nodbus', this.picture(page)], { encoding: 'utf8' });
    return stdout.split('\n').filter(Boolean);
  }
}

/** The rows of a saved CSV file, its heading first. */
export function readCsv(file: string): string[][] {
  return Papa.parse<string[]>(readFileSync(file, 'utf8'), { skipEmptyLines: true }).data;
}
