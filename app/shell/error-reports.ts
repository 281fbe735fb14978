import { ErrorHandler } from '@angular/core';
import { ErrorReporter, type ErrorRecord, Logger } from '../core/logger';
import { siteAddress } from '../platform/host';

const CODE = /^\[\d{3}\.\d{3,4}\]$/;
const EVERY = 60_000;
const UNCAUGHT = '[101.9999]';

/** Counts failures by code. Messages, records and tokens never enter a report: they could name a patient. */
export class ErrorReports {
  private counts: Record<string, number> = {};
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly release: string,
    private readonly send: (report: { release: string; codes: Record<string, number> }) => void,
  ) {}

  add({ code }: ErrorRecord): void {
    if (!CODE.test(code)) return;
    this.counts[code] = (this.counts[code] ?? 0) + 1;
    this.timer ??= setTimeout(() => {
      const codes = this.counts;
      this.counts = {};
      this.timer = undefined;
      this.send({ release: this.release, codes });
    }, EVERY);
  }
}

/** Without an address nothing is sent. */
export function startErrorReports(release: string): void {
  const address = siteAddress('errorReports');
  if (!address) return;
  const reports = new ErrorReports(release, report => void navigator.sendBeacon(address, JSON.stringify(report)));
  ErrorReporter.use(record => reports.add(record));
}

/** Errors that nobody caught: logged for the technician, counted for the makers; the page stays usable. */
export class UncaughtErrors implements ErrorHandler {
  handleError(error: unknown): void {
    Logger.error('uncaught', error);
    ErrorReporter.report({ code: UNCAUGHT, error });
  }
}
