/*
 * Feeds three failures to `ErrorReports` on a fake clock and compares the one report that leaves.
 */
import { expect, it, vi } from 'vitest';
import { ErrorReports } from './error-reports';

it('sends codes and counts, and nothing else', () => {
  vi.useFakeTimers();
  const sent: unknown[] = [];
  const reports = new ErrorReports('savanto@1.0.0', report => sent.push(report));
  const error = new Error('Somsri, 081-234-5678');
  reports.add({ code: '[113.015]', error, token: 'secret' });
  reports.add({ code: '[113.015]', error });
  reports.add({ code: 'Somsri', error });
  // The report waits on a timer, so `sent` stays empty until this runs it.
  vi.runAllTimers();
  vi.useRealTimers();
  expect(sent).toEqual([{ release: 'savanto@1.0.0', codes: { '[113.015]': 2 } }]);
});
