import { parentPort, workerData } from 'node:worker_threads';
import { doCopyWork, type CopyWork } from './copy-work';

try {
  parentPort!.postMessage(doCopyWork(workerData as CopyWork));
} catch (error) {
  // The engine's errors lose their message on the way between threads.
  parentPort!.postMessage((error as Error).message);
}
