import type { ChosenPrinter } from '../../printouts';

/** Outside the host the browser's print dialog chooses the printer. */
export const SYSTEM_DEFAULT: ChosenPrinter = { printerName: 'ค่าเริ่มต้นจากระบบ (DEFAULT)', isDefault: true };

export interface Port {
  path: string;
  isNotFound?: boolean;
}

/**
 * The printers to choose from. A stored one stays among them when it is unplugged, so that saving doesn't lose it;
 * while the list is not known yet, nothing can be said of it.
 */
export function printersWith(listed: readonly ChosenPrinter[] | undefined, stored?: ChosenPrinter): ChosenPrinter[] {
  const printers = [...(listed ?? [])];
  if (!stored?.name || printers.some(({ name }) => name === stored.name)) return printers;
  const { isNotFound: _was, ...printer } = stored;
  return [...printers, listed ? { ...printer, isNotFound: true } : printer];
}

/** The same for the drawer's port. */
export function portsWith(listed: readonly Port[] | undefined, stored?: string): Port[] {
  const ports = [...(listed ?? [])];
  if (!stored || ports.some(({ path }) => path === stored)) return ports;
  return [...ports, { path: stored, isNotFound: !!listed }];
}

/** The printer of that name, else the system's default, else the first. */
export function selectedPrinter(printers: readonly ChosenPrinter[], wanted: string): ChosenPrinter | undefined {
  return printers.find(({ name }) => name === wanted) ?? printers.find(({ isDefault }) => isDefault) ?? printers[0];
}
