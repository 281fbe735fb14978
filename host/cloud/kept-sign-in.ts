import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { chmodSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import type { CloudAccount } from '../../contracts/cloud-api';

export interface SignIn {
  /** The server that gave the token; it is shown to no other. */
  server: string;
  account: CloudAccount;
  refreshToken: string;
  /** The server has ended the session: the next start asks for the password. */
  ended?: boolean;
}

const CIPHER = 'aes-256-gcm';

/**
 * The sign-in that outlives a restart. Both files are readable by their owner only (on Windows the user's own
 * folders are), so another user of this computer can't read them. The key lies apart from the data folder: whoever
 * gets a copy of that folder, from a backup or a shared disk, gets no sign-in with it. Neither protects
 * from an administrator or from a program that runs as the same user.
 */
export class KeptSignIn {
  private readonly file: string;

  constructor(
    dataFolder: string,
    private readonly keyFolder = userFolder(),
  ) {
    this.file = path.join(dataFolder, 'sign-in');
  }

  read(): SignIn | undefined {
    try {
      const [nonce, tag, text] = readFileSync(this.file, 'utf8')
        .split('.')
        .map(part => Buffer.from(part, 'base64'));
      const cipher = createDecipheriv(CIPHER, this.key(), nonce!).setAuthTag(tag!);
      return JSON.parse(Buffer.concat([cipher.update(text!), cipher.final()]).toString()) as SignIn;
    } catch (error) {
      // Without its key, or damaged, it is no sign-in: somebody types the password again. A file that can't be read
      // just now, because another program holds it, is left for the next start.
      if (!(error as NodeJS.ErrnoException).syscall) this.forget();
      return undefined;
    }
  }

  write(signIn: SignIn): void {
    const nonce = randomBytes(12);
    const cipher = createCipheriv(CIPHER, this.key(), nonce);
    const text = Buffer.concat([cipher.update(JSON.stringify(signIn)), cipher.final()]);
    writePrivately(this.file, [nonce, cipher.getAuthTag(), text].map(part => part.toString('base64')).join('.'));
  }

  forget(): void {
    rmSync(this.file, { force: true });
  }

  private key(): Buffer {
    const file = path.join(this.keyFolder, 'sign-in-key');
    try {
      const key = Buffer.from(readFileSync(file, 'utf8'), 'base64');
      if (key.length === 32) return key;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
    const key = randomBytes(32);
    writePrivately(file, key.toString('base64'));
    return key;
  }
}

/** Written beside its place first: a power cut leaves the old file or the new one. */
function writePrivately(file: string, text: string): void {
  mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  const draft = `${file}.new`;
  writeFileSync(draft, text, { mode: 0o600, flush: true });
  // The mode counts only for a file that is made: an older draft keeps its own.
  chmodSync(draft, 0o600);
  renameSync(draft, file);
}

/** Where programs keep what belongs to the user, apart from this program's data. */
function userFolder(): string {
  const { XDG_CONFIG_HOME: config, LOCALAPPDATA: local } = process.env;
  if (process.platform === 'win32') return path.join(local ?? homedir(), 'SavantoKeys');
  if (process.platform === 'darwin') return path.join(homedir(), 'Library', 'Preferences', 'SavantoKeys');
  return path.join(config ?? path.join(homedir(), '.config'), 'savanto-keys');
}
