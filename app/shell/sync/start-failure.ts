/** Why a start can't go on, and what the user is told. */
export class StartFailure extends Error {
  constructor(
    readonly code: string,
    /** The name that the common message gives to what failed, or a message of its own. */
    readonly text: string,
    readonly isOwnMessage = false,
    override readonly cause?: unknown,
  ) {
    super(code);
  }
}

/** The start ends: the user has chosen to close the program, or the account has to sign in again. */
export class StartGivenUp extends Error {
  constructor(readonly way: 'close' | 'logout') {
    super(way);
  }
}
