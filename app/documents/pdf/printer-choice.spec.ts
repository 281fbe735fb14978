/*
 * Checks the order in which printers are offered and when the user is asked.
 */
import { expect, it } from 'vitest';
import { printerChoice } from './printer-choice';

// In each case "slips" is the default printer, and "slips" and "labels" are the roll printers.
// Paper 32 wide suits both, so the default decides between them.
it.each<[string, string[], number, string[], boolean]>([
  ['takes a sole office printer unasked', ['office'], 210, ['office'], false],
  ['asks before a document goes to a sole slip printer', ['slips'], 210, ['slips'], true],
  ['offers a document the office printer first', ['slips', 'office'], 210, ['office', 'slips'], true],
  ['offers a label the roll printers first', ['office', 'labels', 'slips'], 32, ['slips', 'labels', 'office'], true],
])('%s', (_, names, width, offered, asks) => {
  const printers = names.map(name => ({ name, isDefault: name === 'slips' }));
  const choice = printerChoice(printers, ['slips', 'labels'], { width, height: 100 });
  expect([choice.offered.map(({ name }) => name), choice.asks]).toEqual([offered, asks]);
});
