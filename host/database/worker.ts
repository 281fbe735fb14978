/*
 * Runs the account databases in a worker thread, driven by messages from the thread that started
 * it. Each request is answered under its own id with a value or an error, while events go out
 * without an id.
 */
import { parentPort } from 'node:worker_threads';
import { Accounts } from './accounts';
import { DatabaseError } from './database-error';
import type { EngineAnswer, EngineRequest } from './engine';

const port = parentPort!;
const answer = (message: EngineAnswer) => port.postMessage(message);
const accounts = new Accounts({
  appended: folder => answer({ event: 'appended', folder, reason: '' }),
  damaged: (folder, reason) => answer({ event: 'damaged', folder, reason }),
});

port.on('message', (request: EngineRequest) => {
  try {
    // The value must be one that can be cloned: a promise can't be, and would end in the catch
    // below as a 500.
    answer({ id: request.id, value: work(request) });
  } catch (error) {
    const { message } = error as Error;
    // Sent as plain fields, since cloning an error would lose its `status` and `data`.
    const refusal = error instanceof DatabaseError ? { status: error.status, data: error.data } : { status: 500 };
    answer({ id: request.id, error: { ...refusal, message } });
  }
});

function work(request: EngineRequest): unknown {
  switch (request.kind) {
    case 'open':
      return accounts.openFolder(request.folder, request.syncs);
    case 'close':
      return accounts.closeFolder(request.folder);
    case 'destroy':
      return accounts.destroyFolder(request.folder);
    case 'call':
      return accounts.call(request.folder, request.method, request.args);
    case 'end':
      return accounts.closeAll();
  }
}
