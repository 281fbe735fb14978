import { appendFileSync, mkdirSync, statSync, truncateSync } from 'node:fs';
import path from 'node:path';

const MAX_SIZE = 2 * 1024 * 1024;

/** The host's log, which outlives the run it tells about. A log that can't be written never stops its caller. */
export class AppLogger {
  private readonly file: string;

  constructor(userData: string) {
    this.file = path.join(userData, 'logs', 'shutdown.log');
  }

  log(...values: unknown[]): void {
    try {
      mkdirSync(path.dirname(this.file), { recursive: true });
      if ((statSync(this.file, { throwIfNoEntry: false })?.size ?? 0) > MAX_SIZE) truncateSync(this.file);
      appendFileSync(this.file, `[${new Date().toISOString()}] ${values.map(asText).join(' ')}\n`);
    } catch (error) {
      console.warn('The log could not be written', error);
    }
  }
}

function asText(value: unknown): string {
  return typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
}
