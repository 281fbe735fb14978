/*
 * Checks the reckoning of a payment without the dialog. `entered` replays a cashier's steps from
 * `NEW_PAYMENT`, and the result goes through `paymentSums` and `refusalOf`.
 */
import { expect, it } from 'vitest';
import { channelAfter, groupedText, NEW_PAYMENT, paymentSums, refusalOf, typed } from './payment';

/** "up" and "down" change the channel; anything else is the keypad's text. */
const entered = (steps: string[]) =>
  steps.reduce(
    (payment, step) =>
      step === 'up' || step === 'down'
        ? { ...payment, channel: channelAfter(payment.channel, step === 'up' ? -1 : 1) }
        : typed(payment, step),
    NEW_PAYMENT,
  );

// Each row gives the total, the steps, the channels that aren't 0 and the change.
it.each<[string, number, string[], object, number]>([
  ['untouched', 320, [], { cash: 320 }, 0],
  ['untouched, by PromptPay', 320, ['down', '0', 'down', '0'], { qrcode: 320 }, 0],
  ['up from the first channel', 320, ['up'], { halfHalf: 320 }, 0],
  ['down from the last', 320, ['up', 'down'], { cash: 320 }, 0],
  ['with change', 433.25, ['0', '500'], { cash: 500 }, 66.75],
  ['split', 320, ['100', 'down', 'down', '220.'], { cash: 100, qrcode: 220 }, 0],
  ['binary fractions', 0.8, ['0.7', 'down', '0.1'], { cash: 0.7, credit: 0.1 }, 0],
  ['a total finer than the satang, typed', 99.5149, ['99.51'], { cash: 99.51 }, 0],
  ['a total finer than the satang, untouched', 1.005, ['down', 'down'], { qrcode: 1.01 }, 0],
  ['just below the ceiling', 1, ['9999999.99'], { cash: 9_999_999.99 }, 9_999_998.99],
])('accepts a payment: %s', (_, total, steps, split, change) => {
  const sums = paymentSums(entered(steps), total);
  // Channels not named in the row must be 0.
  expect(sums).toMatchObject({ payVia: { cash: 0, credit: 0, qrcode: 0, halfHalf: 0, ...split }, change });
  expect(refusalOf(sums)).toBeUndefined();
});

// A text typed and cleared again no longer counts as untouched, so nothing is received against
// 320. 9,999,999 and 1 together reach the ceiling, which is itself refused. 0.004 rounds to no
// satang at all, hence "required".
it.each([
  [320, ['319.99'], 'min'],
  [320, ['5', ''], 'min'],
  [320, ['9999999', 'down', '1'], 'max'],
  [10_000_000, [], 'max'],
  [0.004, [], 'required'],
])('refuses %d paid with %j: %s', (total, steps, refusal) =>
  expect(refusalOf(paymentSums(entered(steps), total))).toBe(refusal),
);

it('shows what was typed', () => {
  expect(['', '0.', '1250.50', '1000000'].map(groupedText)).toEqual(['', '0.', '1,250.50', '1,000,000']);
});
