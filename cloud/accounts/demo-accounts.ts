import type { Accounts } from './accounts';

const DAY = 24 * 60 * 60_000;

/** Bytes. A demo's records stay on its computer: only histories and movements come here, some tens of thousands fit. */
export const DEMO_ROOM = 20 * 1024 * 1024;

/** Without a sign of life for so long, a demo account is abandoned. */
export const DEMO_LIFE = 30 * DAY;

/** Removes abandoned demo accounts now and once a day, until the returned function is called. */
export function sweepDemoAccounts(accounts: Accounts): () => Promise<void> {
  const sweep = () =>
    accounts
      .removeAbandoned()
      .catch((error: unknown) => console.error('Abandoned demo accounts could not be removed.', error));
  let sweeping = sweep();
  const daily = setInterval(() => (sweeping = sweeping.then(sweep)), DAY).unref();
  return () => {
    clearInterval(daily);
    return sweeping;
  };
}
