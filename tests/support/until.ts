/** Waits until the condition gives something, and fails with what was awaited. */
export async function until<Result>(
  condition: () => Result | Promise<Result>,
  what: string,
  patience = 30_000,
): Promise<NonNullable<Result>> {
  const end = Date.now() + patience;
  for (;;) {
    const result = await condition();
    if (result) return result as NonNullable<Result>;
    if (Date.now() > end) throw new Error(`Waited in vain for ${what}.`);
    await new Promise(done => setTimeout(done, 50));
  }
}
