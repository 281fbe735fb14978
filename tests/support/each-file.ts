// What a test opens ends with the test, what `beforeAll` opens with the file. An error in a page's console fails the test.
import { afterAll, afterEach, beforeEach, expect } from 'vitest';
import { openDesktop } from './desktop';
import { closeOpened, opened } from './opened';

await openDesktop();

let kept = 0;

/** Tests look for their sales in today's list: none begins in the last moments of a day. */
const CLOSING_TIME = 150_000;

beforeEach(async () => {
  kept = opened.length;
  const leftOfDay = new Date().setHours(24, 0, 0, 0) - Date.now();
  if (leftOfDay < CLOSING_TIME) await new Promise(tomorrow => setTimeout(tomorrow, leftOfDay + 1000));
});

afterEach(async () => {
  const errors = opened.flatMap(thing => thing.takeErrors?.() ?? []);
  await closeOpened(kept);
  expect(errors, 'errors in the console of a page').toEqual([]);
});

afterAll(() => closeOpened());
