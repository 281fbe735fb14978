import { readFileSync } from 'node:fs';
import path from 'node:path';
import { replaceFile } from './replace-file';

type Members = Record<string, unknown>;

/** The host's settings: one JSON object in the file `config.json`, whose keys carry the store's name. */
export class AppStore {
  readonly storePathName: string;
  private readonly file: string;

  constructor(prefix: string, storeName: string, userData: string) {
    this.storePathName = `${prefix}_${storeName}_`;
    this.file = path.join(userData, 'config.json');
  }

  get(key: string): unknown {
    return this.read()[this.storePathName + key];
  }

  set(key: string, value: unknown): void {
    this.write({ ...this.read(), [this.storePathName + key]: value });
  }

  delete(key: string): void {
    const { [this.storePathName + key]: _, ...others } = this.read();
    this.write(others);
  }

  private read(): Members {
    try {
      const members: unknown = JSON.parse(readFileSync(this.file, 'utf8'));
      return typeof members === 'object' && members !== null ? (members as Members) : {};
    } catch {
      // No file yet, or one that a crash has cut: the settings start anew, the program starts all the same.
      return {};
    }
  }

  private write(members: Members): void {
    try {
      replaceFile(this.file, JSON.stringify(members, null, 2));
    } catch (error) {
      console.warn('The settings could not be saved', error);
    }
  }
}
