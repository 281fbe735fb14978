/** A refused call, as the page hears of it: 404 missing, 409 changed since it was read, 410 closed. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';

  constructor(
    readonly status: number,
    message: string,
    readonly data?: unknown,
  ) {
    super(message);
  }
}
