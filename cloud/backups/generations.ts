import type { BackupOwner } from '../../contracts/cloud-api';

/** One backup of one till. */
export interface Generation extends BackupOwner {
  /** When it arrived, in milliseconds; later than all before it, whatever the clock says. */
  time: number;
  receipts: number;
  /** The same for an archive that was sent twice. */
  digest: string;
}

const KEPT = 5;
/** A till that has sent nothing for so long has been replaced. */
const RETIRED_AFTER = 90 * 24 * 60 * 60_000;

const newestFirst = (all: readonly Generation[]) => [...all].sort((one, other) => other.time - one.time);

/**
 * The order in which backups are offered. Receipts lie on the till that sold them, so its own come first, then those of
 * the same computer, then the newest of any till. One without receipts holds little that a pull doesn't bring.
 */
export function inOrderFor({ till, computer }: BackupOwner, all: readonly Generation[]): Generation[] {
  const rank = (one: Generation) =>
    (one.receipts ? 0 : 3) + (one.till === till ? 0 : one.computer === computer ? 1 : 2);
  return newestFirst(all).sort((one, other) => rank(one) - rank(other));
}

/**
 * Those that may go. Each till keeps its newest ones and, however old, the one with the most receipts: neither another
 * till nor a database that was begun anew pushes a good backup out.
 */
export function outdated(all: readonly Generation[], now: number): Generation[] {
  return [...new Set(all.map(({ till }) => till))].flatMap(till => {
    const own = newestFirst(all.filter(one => one.till === till));
    // An archive that arrived twice is one generation.
    const distinct = own.filter(one => one === own.find(({ digest }) => digest === one.digest));
    const fullest = distinct.reduce((best, one) => (one.receipts > best.receipts ? one : best));
    const kept = distinct.slice(0, now - own[0]!.time > RETIRED_AFTER ? 1 : KEPT);
    return own.filter(one => one !== fullest && !kept.includes(one));
  });
}
