/*
 * Plays a busy day from each seed, one step after another, then brings the tills together and
 * expects their books to show no differences.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { BusyShop } from '../../testing/busy-shop';
import { compareBooks } from '../../testing/shop-books';

/** Others with `SAVANTO_HISTORIES=100-200`, longer ones with `SAVANTO_STEPS`. */
const [first = 1, last = first] = (process.env['SAVANTO_HISTORIES'] ?? '1-2').split('-').map(Number);
const STEPS = Number(process.env['SAVANTO_STEPS'] ?? 25);
/**
 * Both ends count: "100-200" gives 101 seeds, and a single "7" gives just that one, as `last`
 * falls back to `first`.
 */
const seeds = Array.from({ length: last - first + 1 }, (_, place) => first + place);

// Lost networks are part of it, and logged.
beforeAll(() => {
  for (const kind of ['warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => undefined);
});
afterAll(() => vi.restoreAllMocks());

it.each(seeds)(
  'three tills, the cloud and the people agree after a busy day (%i)',
  { timeout: 180_000 },
  async seed => {
    const busy = await BusyShop.open(seed);
    try {
      for (let step = 0; step < STEPS; step++) await busy.step();
      await busy.comeTogether();
      const differences = await compareBooks(busy);
      // The story of the day is the failure message, joined only when there are differences.
      expect(differences, differences.length ? busy.story.join('\n') : '').toEqual([]);
    } finally {
      await busy.close();
    }
  },
);
