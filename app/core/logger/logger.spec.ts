/*
 * Pins the shape of one console line: tag, time, then the values.
 */
import { expect, it, vi } from 'vitest';
import { Logger } from '.';

it('marks each line with its kind and the time, and leaves the values as they are', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  // With the clock frozen, the time in the expected line can be exact.
  vi.useFakeTimers({ now: new Date('2026-01-05T03:04:05.678Z') });
  const context = { code: '[101.001]' };
  Logger.error('not saved', context);
  expect(error).toHaveBeenCalledExactlyOnceWith('[ERROR]', '2026-01-05T03:04:05.678Z', 'not saved', context);
  vi.useRealTimers();
  error.mockRestore();
});
