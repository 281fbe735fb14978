import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { PrinterEntry } from '../../contracts/channels';
import { withinTime } from '../within-time';

const run = promisify(execFile);

const PATIENCE = 10_000;

// The tools' answers are read, so they must come in one language.
const ENGLISH = { env: { ...process.env, LC_ALL: 'C' }, timeout: PATIENCE };

/** What the system's queue is given: a document that already has its size. */
export interface QueuedDocument {
  file: string;
  title: string;
  printerName: string;
  copies: number;
  /** Millimetres. */
  width: number;
  height: number;
  /** Slips and labels are black; a document keeps its colours where the printer has them. */
  inColor?: boolean;
}

/** The computer's print queues. */
export interface Printers {
  list(): Promise<PrinterEntry[]>;
  /** Done when the queue has taken the document. */
  print(document: QueuedDocument): Promise<void>;
}

export function systemPrinters(): Printers {
  return process.platform === 'win32' ? WINDOWS : CUPS;
}

/** Linux and macOS. */
const CUPS: Printers = {
  async list() {
    const [names, details, chosen] = await Promise.all([lpstat('-e'), lpstat('-l', '-p'), lpstat('-d')]);
    const defaultName = /: (.+)/.exec(chosen)?.[1];
    return names
      .split('\n')
      .filter(Boolean)
      .map(name => {
        const about = details.split(/^printer /m).find(part => part.startsWith(`${name} `)) ?? '';
        const description = /^\s*Description: (.*)$/m.exec(about)?.[1] ?? '';
        return {
          name,
          displayName: description || name,
          description,
          // The states of the printing protocol: idle, printing, stopped.
          status: / disabled/.test(about) ? 5 : / now printing /.test(about) ? 4 : 3,
          isDefault: name === defaultName,
          options: {},
        };
      });
  },

  async print({ file, title, printerName, copies, width, height, inColor }) {
    const media = `Custom.${width.toFixed(1)}x${height.toFixed(1)}mm`;
    const options = [
      `media=${media}`,
      'print-scaling=none',
      ...(inColor ? [] : ['print-color-mode=monochrome']),
    ].flatMap(option => ['-o', option]);
    const args = ['-d', printerName, '-t', title, ...options, '--', file];
    // Many drivers of receipt printers pass over the number of copies, so every copy is a job of its own.
    for (let copy = 0; copy < copies; copy++) await tool('lp', ...args);
  },
};

/** Answers nothing when the system has no queue at all, which the tool calls a failure. */
async function lpstat(...args: string[]): Promise<string> {
  try {
    return await tool('lpstat', ...args);
  } catch (error) {
    if (/No destinations added/i.test(String(error))) return '';
    throw error;
  }
}

/** Rejects with the tool's own complaint: the command line before it means nothing to the user. */
async function tool(program: string, ...args: string[]): Promise<string> {
  try {
    return (await run(program, args, ENGLISH)).stdout;
  } catch (error) {
    const complaint = String((error as { stderr?: unknown }).stderr ?? '').trim();
    throw complaint ? new Error(complaint) : error;
  }
}

const WINDOWS: Printers = {
  async list() {
    const { getDefaultPrinter, getPrinters } = await import('pdf-to-printer');
    const [printers, chosen] = await Promise.all([getPrinters(), getDefaultPrinter().catch(() => null)]);
    return printers.map(({ deviceId, name }) => ({
      name,
      displayName: name,
      description: deviceId,
      status: 3,
      isDefault: name === chosen?.name,
      options: {},
    }));
  },

  async print({ file, printerName, copies, inColor }) {
    const { print } = await import('pdf-to-printer');
    const options = { printer: printerName, copies, monochrome: !inColor, scale: 'noscale', silent: true } as const;
    await withinTime(print(file, options), PATIENCE * copies, 'The printer does not answer.');
  },
};
