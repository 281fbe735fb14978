import { isServiceFailure, report, statusOf } from '../shared';
import { DocumentRefusal } from './document-deed';

/** Reports a deed that went wrong. A refusal is no fault, nor is a line that is down. */
export function reportDeedFault(code: string, error: unknown, context: Record<string, unknown>): void {
  const isExpected = error instanceof DocumentRefusal || isServiceFailure(error) || statusOf(error) === 0;
  if (!isExpected) report(code, error, context);
}
