/*
 * Checks that a drawer pulse is given up after a while on a port that never finishes writing, and
 * that the port is closed then.
 */
import { expect, it, vi } from 'vitest';
import { CashDrawer } from './cash-drawer';

let isClosed = false;

/** A port that takes bytes and never gets rid of them. */
vi.mock('serialport', () => ({
  SerialPort: class {
    isOpen = true;
    on = () => this;
    open = (done: () => void) => done();
    /**
     * Accepts the bytes but never calls back, so only a time limit can end the wait.
     */
    write = () => true;
    close = (done: () => void) => {
      isClosed = true;
      done();
    };
  },
}));

it('gives up on a port that does not take the pulse, and frees it', async () => {
  vi.useFakeTimers();
  const drawer = new CashDrawer();
  await drawer.init('/dev/ttyUSB0');
  // The expectation is attached before the clock moves, so the rejection finds a handler when it
  // comes.
  const opened = expect(drawer.openCashDrawer([], true)).rejects.toThrow('does not take the pulse');
  await vi.advanceTimersByTimeAsync(5_000);
  await opened;
  vi.useRealTimers();
  expect(isClosed).toBe(true);
});
