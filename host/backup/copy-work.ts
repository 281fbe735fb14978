import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { copyFile, prepareCopy, type Finding } from '../database/copies';

export interface CopyWork {
  copy: string;
  /** The file from which the copy is still to be made. */
  original?: string;
}

export function doCopyWork({ copy, original }: CopyWork): Finding {
  if (original) copyFile(original, copy);
  return prepareCopy(copy);
}

/** Takes many seconds for a large shop: in a thread of its own when the program runs as built. */
export async function runCopyWork(work: CopyWork): Promise<Finding> {
  const program = fileURLToPath(new URL('./backup/worker.js', import.meta.url));
  if (!existsSync(program)) return doCopyWork(work);
  const [answer] = (await once(new Worker(program, { workerData: work }), 'message')) as [Finding | string];
  if (typeof answer === 'string') throw new Error(answer);
  return answer;
}
