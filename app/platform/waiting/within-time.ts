export class TimeLimitError extends Error {
  constructor(what: string) {
    super(`No answer in time: ${what}`);
    this.name = 'TimeLimitError';
  }
}

/** The answer, or a rejection after `ms`: the start-up never hangs on a step that stays unanswered. */
export function withinTime<Answer>(what: string, ms: number, answer: Promise<Answer>): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout>;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimeLimitError(what)), ms);
  });
  return Promise.race([answer, limit]).finally(() => clearTimeout(timer));
}
