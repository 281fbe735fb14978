// From the command to the sale page, in a real window, with a full shop on the computer.
import { load, ms } from './lib/tools.mjs';
import { buildProgram, filling } from './lib/window.mjs';

const STARTS = 5;

export default async function measure(row) {
  await buildProgram();
  const { measureStarts } = await load('tests/support/start-bench.ts');
  const times = await measureStarts(STARTS, await filling());
  const middle = times[Math.floor(STARTS / 2)];
  row('start to a usable sale screen with its tiles', '2 s', `${ms(middle)} (${STARTS} starts)`, middle <= 2000);
}
