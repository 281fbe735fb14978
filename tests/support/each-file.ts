// What a test opens ends with the test, what `beforeAll` opens with the file. An error in a page's console fails the test.
import { afterAll, afterEach, beforeEach, expect } from 'vitest';
import { openDesktop } from './desktop';
import { closeOpened, opened } from './opened';

await openDesktop();

let kept = 0;

beforeEach(() => void (kept = opened.length));

afterEach(async () => {
  const errors = opened.flatMap(thing => thing.takeErrors?.() ?? []);
  await closeOpened(kept);
  expect(errors, 'errors in the console of a page').toEqual([]);
});

afterAll(() => closeOpened());
