/*
 * Gives the holder of one open account a typed, asynchronous way to its database. The methods that
 * reach the database pass a method name and arguments to the private call, which adds the folder
 * and hands them to the engine; the answer comes back typed by that name. The object itself holds
 * only the listeners for additions to the outbox and whether the account has ended. Once it has
 * ended, further database calls are refused with 410.
 */
import type { CloudCommitAnswer, CloudDocument, CloudWrite } from '../../contracts/cloud';
import type { RangeOptions, Rows } from '../../contracts/database';
import type { AccountStore, KeptHistory, Outbox } from './account-store';
import type { AccountMethod, Answer, Arguments } from './accounts';
import { DatabaseError } from './database-error';
import type { Engine } from './engine';

/** An open account for the host's cloud service. */
export class EngineStore implements AccountStore, Outbox {
  /**
   * Arrow functions keep this, so the history can be handed on by itself.
   */
  readonly history: KeptHistory = {
    state: () => this.call('historyState'),
    change: changes => this.call('changeHistory', changes),
    keep: (mark, entries) => this.call('keepConfirmed', mark, entries),
    marks: (after, limit) => this.call('confirmedMarks', after, limit),
    entries: places => this.call('confirmedEntries', places),
    confirmAgain: (places, mark) => this.call('confirmAgain', places, mark),
    held: (since, after) => this.call('held', since, after),
    caughtUp: (mark, since, untold) => this.call('caughtUp', mark, since, untold),
  };
  private readonly listeners = new Set<() => void>();
  private ended = false;

  constructor(
    private readonly engine: Engine,
    readonly folder: string,
    readonly account: string,
    readonly syncs: boolean,
    private readonly uploaded: (file: { id: string; name: string }) => void,
  ) {}

  get outbox(): Outbox {
    return this;
  }

  get isOpen(): boolean {
    return !this.ended;
  }

  async read<Doc>(range: RangeOptions): Promise<Doc[]> {
    // The answer is JSON text, parsed here on the caller's side. include_docs comes after the
    // spread, so a range can't switch it off.
    const { rows } = JSON.parse(await this.call('allDocs', { ...range, include_docs: true })) as Rows<Doc>;
    return rows.map(({ doc }) => doc!);
  }

  writePulled(collection: string, records: CloudDocument[]) {
    return this.call('writePulled', collection, records);
  }

  keepFile(id: string, name: string, contentType: string, data: Uint8Array) {
    return this.call('keepFile', id, name, contentType, data);
  }

  markNoFile(id: string, name: string) {
    return this.call('markNoFile', id, name);
  }

  append(writes: CloudWrite[]) {
    return this.call('appendWrites', writes);
  }

  next(limit: number) {
    return this.call('next', limit);
  }

  done(id: string, stamps?: CloudCommitAnswer['stamps']) {
    return this.call('done', id, stamps);
  }

  setAside(id: string, reason: string) {
    return this.call('setAside', id, reason);
  }

  remove(id: string) {
    return this.call('removeEntry', id);
  }

  refused() {
    return this.call('refused');
  }

  waiting(collection: string) {
    return this.call('waiting', collection);
  }

  removeCloudFile(id: string, name: string) {
    return this.call('removeCloudFile', id, name);
  }

  nextFile(after: number) {
    return this.call('nextFile', after);
  }

  /**
   * Reports the upload only after the database has answered, and only if that answer is a file.
   */
  async fileDone(place: number, isRefused?: boolean): Promise<void> {
    const file = await this.call('fileDone', place, isRefused);
    if (file) this.uploaded(file);
  }

  size() {
    return this.call('outboxSize');
  }

  /**
   * A set holds a listener once, however often it is added, so a single removal ends it.
   */
  onAppended(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  wasAppended(): void {
    for (const listener of this.listeners) listener();
  }

  /**
   * Ends this store only: nothing here closes the folder in the engine, and calls already handed
   * over run on.
   */
  end(): void {
    this.ended = true;
    this.listeners.clear();
  }

  /**
   * Async, so that a call after the end becomes a rejected promise and not an exception at the
   * place of the call.
   */
  private async call<Method extends AccountMethod>(
    method: Method,
    ...args: Arguments<Method>
  ): Promise<Answer<Method>> {
    if (this.ended) throw new DatabaseError(410, 'The account’s database is closed.');
    return (await this.engine.call(this.folder, method, args)) as Answer<Method>;
  }
}
