export interface ErrorRecord {
  /** Three digits, a point and three or four digits in square brackets. */
  code: string;
  error?: unknown;
  [context: string]: unknown;
}

type Sender = (record: ErrorRecord) => void;

/**
 * The way of every failure to the people who mend it. Until the root module names a receiver, and wherever a
 * deployment has none, nothing leaves the computer. What is sent is decided there: codes and counts only.
 */
export class ErrorReporter {
  private static sender: Sender | undefined;

  static use(sender: Sender | undefined): void {
    this.sender = sender;
  }

  static report(record: ErrorRecord): void {
    this.sender?.(record);
  }
}
