import type { PrinterEntry } from '../../../contracts/channels';

/** Millimetres. */
export type Margin = { top: number; right: number; bottom: number; left: number };

/** Millimetres; a roll has the height -1. */
export type Paper = { name: string; width: number; height: number; isDefault?: boolean };

/** A printer as the host listed it when it was chosen. */
export type ChosenPrinter = Partial<PrinterEntry> & { printerName?: string; isNotFound?: boolean };

export type DrawerConfig = {
  /** The drawer hangs on a serial port of its own, not behind the receipt printer. */
  cashDrawerByUSB?: boolean;
  cashDrawerPortName?: string;
  /** Byte values in decimal, separated by commas. */
  cashDrawerCommand?: string;
};

export type ReceiptPrintConfig = DrawerConfig & {
  printer?: ChosenPrinter;
  paper?: Partial<Paper>;
  fontScale?: number;
  margin?: Partial<Margin>;
  isPrintAfterPaid?: boolean;
  numReceipts?: number;
};

export type LabelPrintConfig = {
  printer?: ChosenPrinter;
  paper?: Partial<Paper>;
  /** Points. */
  fontSize?: number;
  margin?: Partial<Margin>;
  isPrintAfterPaid?: boolean;
  /** The pharmacist's name. */
  content_from?: string;
  content_license_no?: string;
};

/** A number of a form that is stored whole: an empty field is the empty text. */
type TypedNumber = number | '';
type ContentSwitches = { [content: `content_${string}`]: boolean | undefined };

export type PriceTagPrintConfig = ContentSwitches & {
  priceTagPaper?: Partial<Paper>;
  paper?: Partial<Paper> & { marginX?: number; marginY?: number };
  quantity?: TypedNumber;
};

export type BarcodePrintConfig = ContentSwitches & {
  paper?: { name?: string };
  marginX?: TypedNumber;
  marginY?: TypedNumber;
  column?: TypedNumber;
  quantity?: TypedNumber;
};

export interface PrintConfigs {
  receipt: ReceiptPrintConfig;
  label: LabelPrintConfig;
  priceTag: PriceTagPrintConfig;
  barcode: BarcodePrintConfig;
}

export type PrintKind = keyof PrintConfigs;

/** `name` is a translation key. */
export const ReceiptPaperSizes: readonly Paper[] = [
  { name: 'receipt.paper.57_size', width: 57, height: -1 },
  { name: 'receipt.paper.80_size', width: 80, height: -1, isDefault: true },
];

/** Each side as given, 0 included, else its default. */
export function marginOf(given: Partial<Margin> | null | undefined, defaults: Margin): Margin {
  const side = (name: keyof Margin) => {
    const value = parseFloat(String(given?.[name]));
    return Number.isFinite(value) ? Math.max(0, value) : defaults[name];
  };
  return { top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') };
}

/** One to three copies; anything else is a slip of the finger and gives one. */
export const receiptCopies = (wanted: number | undefined): number => (wanted === 2 || wanted === 3 ? wanted : 1);
