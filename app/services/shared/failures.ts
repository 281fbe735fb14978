import { ErrorReporter, Logger } from '../../core/logger';

/** An expected refusal: the pages have words for its code. */
export interface ServiceFailure {
  code: string;
  /** The operation that refused. */
  name: string;
  message: Record<string, unknown>;
}

export const failure = (code: string, name: string, message: Record<string, unknown>): ServiceFailure => ({
  code,
  name,
  message,
});

/** Logs an unexpected failure and sends its code to the people who mend it. */
export function report(code: string, error: unknown, context: Record<string, unknown> = {}): void {
  Logger.error(code, context, error);
  ErrorReporter.report({ ...context, error, code });
}

/** Passes an outcome on. An unexpected failure is reported on the way; a refusal that callers expect is not. */
export async function reported<Result>(
  code: string,
  context: Record<string, unknown>,
  work: Promise<Result>,
): Promise<Result> {
  try {
    return await work;
  } catch (error) {
    if (!isServiceFailure(error)) report(code, error, context);
    throw error;
  }
}

export const isServiceFailure = (error: unknown): error is ServiceFailure =>
  typeof error === 'object' && error !== null && typeof (error as ServiceFailure).message === 'object';

/** The HTTP status or the database's status of a rejection. */
export const statusOf = (error: unknown): number | undefined =>
  typeof error === 'object' && error !== null ? (error as { status?: number }).status : undefined;
