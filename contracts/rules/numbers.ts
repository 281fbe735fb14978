/** A quantity or amount as a number. Typed values arrive as text; what is no number counts 0. */
export function toNumber(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}

/** A given amount of 0 or more, else null. An empty text is no amount, though it compares as 0. */
export function amountOrNull(value: unknown): number | null {
  if (value === null || value === undefined || value === '' || typeof value === 'boolean') return null;
  const number = Number(value);
  return number >= 0 && Number.isFinite(number) ? number : null;
}

/** Takes the noise of binary fractions off an amount, so that 321.00000000000006 is 321. */
export const withoutNoise = (amount: number): number => Number(amount.toFixed(6));

/** An amount of baht in whole satang, halves upward. Money received is compared with a total in this unit. */
export const toSatang = (baht: number): number => Math.round(withoutNoise(baht * 100));
