import { isFinalRefusal } from '../../contracts/cloud-api';
import type { AccountStore, WaitingFile } from '../database';
import { Rounds } from './rounds';
import { CloudError } from './server-client';

export interface FileDelivery {
  send(file: WaitingFile): Promise<void>;
  isReached(): boolean;
  refused(file: WaitingFile, error: CloudError): void;
  log(message: string, error?: unknown): void;
}

/** Brings the cloud's files in line with the attachments here, each by itself: a large one holds up nothing else. */
export class FileSender {
  private readonly rounds = new Rounds(
    () => this.sendAll(),
    () => this.delivery.isReached(),
  );
  private readonly unlisten: () => void;

  constructor(
    private readonly store: AccountStore,
    private readonly delivery: FileDelivery,
  ) {
    // A sale is no reason to send a large picture again that has just failed.
    this.unlisten = store.outbox.onAppended(() => this.rounds.ask());
    this.rounds.wake();
  }

  wake(): void {
    this.rounds.wake();
  }

  flush(patience: number): Promise<void> {
    return this.rounds.flush(patience);
  }

  close(): void {
    this.unlisten();
    this.rounds.close();
  }

  /** False when something is left that can't be sent now. */
  private async sendAll(): Promise<boolean> {
    let isAllSent = true;
    try {
      for (let place = 0; !this.rounds.isClosed;) {
        if (!this.delivery.isReached()) return false;
        const file = await this.store.outbox.nextFile(place);
        if (!file) return isAllSent;
        isAllSent = (await this.sendOne(file)) && isAllSent;
        place = file.place;
      }
    } catch (error) {
      if (!this.store.isOpen) this.close();
      else this.delivery.log('The waiting pictures could not be read.', error);
    }
    return false;
  }

  private async sendOne(file: WaitingFile): Promise<boolean> {
    try {
      await this.delivery.send(file);
      await this.store.outbox.fileDone(file.place);
    } catch (error) {
      if (!(error instanceof CloudError)) throw error;
      if (!isFinalRefusal(error.status)) return false;
      await this.store.outbox.fileDone(file.place, true);
      this.delivery.refused(file, error);
    }
    return true;
  }
}
