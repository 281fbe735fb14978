/** Gives up waiting, with a reason that a page can show. What was waited for goes on by itself. */
export async function withinTime<Result>(work: Promise<Result>, limit: number, reason: string): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const end = new Promise<never>((_, refuse) => {
    timer = setTimeout(() => refuse(new Error(reason)), limit);
  });
  try {
    return await Promise.race([work, end]);
  } finally {
    clearTimeout(timer);
  }
}
