/**
 * Puts the tag and the UTC time first and spreads the values, so objects reach the console
 * unconverted.
 */
const line = (tag: string, values: unknown[]) => [tag, new Date().toISOString(), ...values];

/** The console lines of the pages. */
export class Logger {
  static warn(...values: unknown[]): void {
    console.warn(...line('[WARN]', values));
  }

  static error(...values: unknown[]): void {
    console.error(...line('[ERROR]', values));
  }
}
