// The sale screen as the cashier sees it: in a real window, with a full shop, from the key to the painted result.
// `SAVANTO_BENCH_SALES=100` shortens the longest part, the day of sales.
import { openCounter, rowsWithin } from './lib/window.mjs';

const SALES = Number(process.env.SAVANTO_BENCH_SALES ?? 500);
const STEADY_SCANS = 180;

/** What is typed, and what the first tile then says: beginnings of names, several words, and the middle of names. */
const SEARCHES = [
  ['para', 'Paracetamol'],
  ['อะม็อก', 'อะม็อกซีซิลลิน'],
  ['ibuprofen 400', 'Ibuprofen 400'],
  ['ฟ้าทะลาย', 'ฟ้าทะลายโจร'],
  ['z', 'Zinc'],
  ['metformin chao phraya', 'Metformin'],
  ['วิตามินซี 100', 'วิตามินซี 100'],
  ['amlo', 'Amlodipine'],
  ['ล้านนา', 'ล้านนาเวชภัณฑ์'],
  ['simva andaman', 'Simvastatin'],
];

export default async function measure(row) {
  const bench = await openCounter();
  const within = rowsWithin(row);

  try {
    within('scan to visible line, 30 lines in the cart', 50, await bench.scans(1));
    within('the same with the processor slowed four times', 150, await bench.scans(4));
    const { lost, extra } = await bench.steadyScans(STEADY_SCANS);
    row(
      'three scans a second for a minute',
      'none lost, merged or doubled',
      `${lost} lost, ${extra} too many`,
      !lost && !extra,
    );
    within('search, after the typing pause', 50, await bench.searches([1, 2, 3, 4].flatMap(() => SEARCHES)));
    within('next page of the tiles', 50, await bench.pages(40));

    const early = Math.round(SALES / 10);
    const payments = await bench.sales(early);
    const before = await bench.memory();
    payments.push(...(await bench.sales(SALES - early)));
    const after = await bench.memory();
    within(
      'F4 to the payment dialog',
      200,
      payments.map(({ dialog }) => dialog),
    );
    within(
      'Enter to the change on screen',
      200,
      payments.map(({ change }) => change),
    );
    const megabytes = bytes => `${(bytes / 1e6).toFixed(1)} MB`;
    const grown = `${(after / before).toFixed(2)} × (${megabytes(before)} to ${megabytes(after)})`;
    row(`the page's memory after ${SALES} sales`, `at most 1.3 × that after ${early}`, grown, after <= 1.3 * before);
  } finally {
    await bench.close();
  }
}
