import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** Writes a small file whole: a power cut or a full disk leaves the old text or the new one, never half of it. */
export function replaceFile(file: string, text: string, mode = 0o600): void {
  const next = `${file}.new`;
  mkdirSync(path.dirname(file), { recursive: true });
  try {
    writeFileSync(next, text, { mode, flush: true });
    renameSync(next, file);
  } catch (error) {
    rmSync(next, { force: true });
    throw error;
  }
}
