import type { PrinterEntry } from '../../../contracts/channels';
import { A4, type Paper } from './description';

/** Wider than this, paper fits no printer of slips or labels. */
const WIDEST_ROLL = A4.width / 2;

/**
 * The printers to offer, the likeliest first, given the names of those that are set up for slips and labels.
 * Only a computer's sole printer is taken unasked, and not one of those: a report would run through its whole roll.
 */
export function printerChoice<Printer extends Pick<PrinterEntry, 'name' | 'isDefault'>>(
  printers: readonly Printer[],
  rollPrinters: readonly (string | undefined)[],
  paper: Paper,
): { offered: Printer[]; asks: boolean } {
  const takesRolls = ({ name }: Printer) => rollPrinters.includes(name);
  const fits = (printer: Printer) => takesRolls(printer) === paper.width <= WIDEST_ROLL;
  const offered = [...printers].sort((a, b) => +fits(b) - +fits(a) || +b.isDefault - +a.isDefault);
  return { offered, asks: printers.length > 1 || printers.some(takesRolls) };
}
