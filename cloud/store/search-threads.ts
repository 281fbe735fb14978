/*
 * Runs searches in worker threads, each with account files of its own, while the calling side only
 * exchanges messages. `SearchThreads` queues by account and picks a thread; `SearchThread` posts
 * the question under a number and keeps its promise until an answer with that number comes back.
 * In the worker, `answerSearches` sends the found bytes, a refusal or a fault.
 */
import { availableParallelism } from 'node:os';
import { Worker, isMainThread, parentPort, workerData } from 'node:worker_threads';
import type { CloudQuery } from '../../contracts/cloud';
import { Refusal } from '../refusal';
import { AccountFiles } from './account-files';
import type { ListAnswer } from './document-store';

/**
 * One core is left to the main thread: 2 cores give 1 thread, 8 give 4, and a single core still
 * gets 1.
 */
const MOST_THREADS = Math.max(1, Math.min(4, availableParallelism() - 1));

interface Search {
  account: string;
  query: CloudQuery;
  answer: ListAnswer;
}

type Question = Search & { id: number };
type Answer = { id: number } & (
  | { found: Uint8Array<ArrayBuffer> }
  | { refusal: Pick<Refusal, 'status' | 'code' | 'message'> }
  | { fault: string; code?: string }
);

/** Searches beside the server's own thread: a long one, or a computer's first pull, holds up no other shop's sale. */
export class SearchThreads {
  private readonly threads = new Set<SearchThread>();
  private readonly turns = new Map<string, Promise<unknown>>();

  constructor(
    /** The server's program, which answers as `answerSearches` when it runs in a thread. */
    private readonly program: string,
    private readonly folder: string,
  ) {
    // One is ready before anybody asks; a shop's own server needs no other.
    this.leastBusy();
  }

  /** An account's searches are done one after the other, so that no shop has all threads to itself. */
  search(search: Search): Promise<Buffer> {
    const { account } = search;
    // The thread is chosen when the turn comes, not when the search is asked for, so the choice
    // goes by the load of that moment.
    const found = (this.turns.get(account) ?? Promise.resolve()).then(() => this.leastBusy().ask(search));
    // The failure is swallowed for the queue alone: the caller still gets it through `found`, and
    // the account's next search goes ahead.
    const turn = found
      .catch(() => undefined)
      .then(() => {
        // A later search may have put its own turn here, which must stay for others to wait on.
        if (this.turns.get(account) === turn) this.turns.delete(account);
      });
    this.turns.set(account, turn);
    return found;
  }

  async close(): Promise<void> {
    await Promise.all([...this.threads].map(thread => thread.end()));
  }

  private leastBusy(): SearchThread {
    const [first] = [...this.threads].sort((one, other) => one.waiting - other.waiting);
    // A new thread is started only when all are busy and there is room for one more.
    if (first && (!first.waiting || this.threads.size >= MOST_THREADS)) return first;
    const thread = new SearchThread(this.program, this.folder, () => this.threads.delete(thread));
    this.threads.add(thread);
    return thread;
  }
}

class SearchThread {
  private readonly worker: Worker;
  private readonly asked = new Map<number, { done: (found: Buffer) => void; failed: (error: unknown) => void }>();
  private last = 0;

  constructor(program: string, folder: string, ended: () => void) {
    this.worker = new Worker(program, { workerData: { searches: folder } });
    // Stands when the thread is terminated; an uncaught error in the worker replaces it before
    // "exit" comes.
    let reason: unknown = new Refusal(503, 'server/ending', 'The server is ending.');
    this.worker.on('message', (answer: Answer) => this.answered(answer));
    this.worker.on('error', error => (reason = error));
    this.worker.on('exit', () => {
      // Leaves the set first, so that no new search is given to a thread that has ended.
      ended();
      for (const { failed } of this.asked.values()) failed(reason);
    });
  }

  get waiting(): number {
    return this.asked.size;
  }

  ask(search: Search): Promise<Buffer> {
    const id = ++this.last;
    return new Promise((done, failed) => {
      this.asked.set(id, { done, failed });
      this.worker.postMessage({ ...search, id } satisfies Question);
    });
  }

  async end(): Promise<void> {
    await this.worker.terminate();
  }

  private answered(answer: Answer): void {
    const asked = this.asked.get(answer.id);
    this.asked.delete(answer.id);
    // Takes the buffer from its beginning, so the array sent must fill its whole buffer.
    if ('found' in answer) return asked?.done(Buffer.from(answer.found.buffer));
    if ('fault' in answer) return asked?.failed(Object.assign(new Error(answer.fault), { code: answer.code }));
    const { status, code, message } = answer.refusal;
    asked?.failed(new Refusal(status, code, message));
  }
}

const given = workerData as { searches?: string } | null;

export const isSearchThread = !isMainThread && typeof given?.searches === 'string';

/** The thread's side. */
export function answerSearches(): void {
  const files = new AccountFiles(given?.searches ?? '');
  const send = (message: Answer, transferred: ArrayBuffer[] = []) => parentPort?.postMessage(message, transferred);
  parentPort?.on('message', ({ id, account, query, answer }: Question) => {
    try {
      const found = files.of(account).list(query, answer);
      // The buffer is moved, not copied, and can't be used here afterwards.
      send({ id, found }, [found.buffer]);
    } catch (error) {
      // A class is lost on the way between threads, so errors travel as plain fields and
      // `answered` builds them anew.
      if (!(error instanceof Refusal)) {
        const { stack, code } = error as NodeJS.ErrnoException;
        return send({ id, fault: String(stack), code });
      }
      const { status, code, message } = error;
      send({ id, refusal: { status, code, message } });
    }
  });
}
