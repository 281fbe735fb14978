/*
 * Translates between the stored print settings and the flat values of one form for labels and
 * receipts. On loading, printValuesOf replaces what is missing by defaults and reduces printers
 * and papers to their names. On saving, labelConfigOf and receiptConfigOf look those names up
 * again and store the whole entries. The names are thus the link between both directions, and the
 * list of printers has to come from the caller.
 */
import { FormControl, FormGroup } from '@angular/forms';
import {
  type ChosenPrinter,
  DEFAULT_FONT_SCALE,
  DEFAULT_LABEL_FONT_SIZE,
  DEFAULT_LABEL_MARGIN,
  DEFAULT_RECEIPT_MARGIN,
  type LabelPrintConfig,
  type Margin,
  type Paper,
  ReceiptPaperSizes,
  type ReceiptPrintConfig,
  marginOf,
  receiptCopies,
} from '../../printouts';
import { LabelPaperSizes } from '../../widgets/label-papers';
import { selectedPrinter } from './device-lists';

/**
 * Being non-nullable, such a control goes back to its first value on a bare reset, and its type
 * stays free of null.
 */
const control = <Value>(value: Value) => new FormControl(value, { nonNullable: true });
/**
 * Null is allowed here because a number box that has been emptied holds no number; typedMargin
 * settles it when saving.
 */
const side = (disabled = false) => new FormControl<number | null>({ value: null, disabled });
/**
 * The right side can't be typed in, as it follows the left. A disabled control is missing from the
 * group's value, so the margins have to be read with getRawValue.
 */
const margins = () => new FormGroup({ top: side(), right: side(true), bottom: side(), left: side() });

/** Printers and papers are held by their names; no printer's name stands for the system's default. */
export const createFormGroup = () =>
  new FormGroup({
    labelPrinter: control(''),
    labelPaper: control(''),
    labelFontSize: control<number>(DEFAULT_LABEL_FONT_SIZE),
    labelMargin: margins(),
    isPrintLabelAfterPaid: control<boolean>(false),
    receiptPrinter: control(''),
    receiptPaper: control(''),
    receiptFontScale: control<number>(DEFAULT_FONT_SCALE),
    receiptMargin: margins(),
    isPrintReceiptAfterPaid: control<boolean>(false),
    numReceipts: control<number>(1),
    cashDrawerByUSB: control<boolean>(false),
    cashDrawerPortName: control(''),
    cashDrawerCommand: control(''),
  });

export type MarginControls = ReturnType<typeof margins>;
/**
 * Derived from getRawValue, hence with the disabled controls and without optional fields.
 */
export type PrintValues = ReturnType<ReturnType<typeof createFormGroup>['getRawValue']>;

/**
 * A stored font size or scale of 0 counts as missing and gives the default, and a switch is on for
 * a literal true alone. A margin is different: a stored 0 is kept, and just the sides that are
 * absent take their defaults.
 */
export function printValuesOf(label: LabelPrintConfig, receipt: ReceiptPrintConfig): PrintValues {
  return {
    labelPrinter: label.printer?.name ?? '',
    labelPaper: paperName(LabelPaperSizes, label.paper),
    labelFontSize: label.fontSize || DEFAULT_LABEL_FONT_SIZE,
    labelMargin: marginOf(label.margin, DEFAULT_LABEL_MARGIN),
    isPrintLabelAfterPaid: label.isPrintAfterPaid === true,
    receiptPrinter: receipt.printer?.name ?? '',
    receiptPaper: paperName(ReceiptPaperSizes, receipt.paper),
    receiptFontScale: receipt.fontScale || DEFAULT_FONT_SCALE,
    receiptMargin: marginOf(receipt.margin, DEFAULT_RECEIPT_MARGIN),
    isPrintReceiptAfterPaid: receipt.isPrintAfterPaid === true,
    numReceipts: receiptCopies(receipt.numReceipts),
    cashDrawerByUSB: receipt.cashDrawerByUSB === true,
    cashDrawerPortName: receipt.cashDrawerPortName ?? '',
    cashDrawerCommand: receipt.cashDrawerCommand ?? '',
  };
}

/**
 * The printers should include the stored one even when it is unplugged, as printersWith arranges.
 * Otherwise its name finds nothing and the default printer would be saved in its place. A printer
 * or paper that can't be found is saved as an empty object.
 */
export function labelConfigOf(values: PrintValues, printers: readonly ChosenPrinter[]): LabelPrintConfig {
  return {
    printer: selectedPrinter(printers, values.labelPrinter) ?? {},
    paper: LabelPaperSizes.find(({ name }) => name === values.labelPaper) ?? {},
    fontSize: values.labelFontSize,
    margin: typedMargin(values.labelMargin),
    isPrintAfterPaid: values.isPrintLabelAfterPaid,
  };
}

/**
 * Follows the same lookups as the label. Spaces around the drawer command are cut off here, so the
 * form may still hold them.
 */
export function receiptConfigOf(values: PrintValues, printers: readonly ChosenPrinter[]): ReceiptPrintConfig {
  return {
    printer: selectedPrinter(printers, values.receiptPrinter) ?? {},
    paper: ReceiptPaperSizes.find(({ name }) => name === values.receiptPaper) ?? {},
    fontScale: values.receiptFontScale,
    margin: typedMargin(values.receiptMargin),
    isPrintAfterPaid: values.isPrintReceiptAfterPaid,
    numReceipts: values.numReceipts,
    cashDrawerByUSB: values.cashDrawerByUSB,
    cashDrawerPortName: values.cashDrawerPortName,
    cashDrawerCommand: values.cashDrawerCommand.trim(),
  };
}

/** Empty for a stored paper that is no longer in the table: the user has to choose. */
function paperName(papers: readonly Paper[], stored: Partial<Paper> | undefined): string {
  // A stored name has to match exactly and never falls back to the default: 'A9' gives an empty
  // name, which is saved as no paper. With no name stored, the default paper is chosen.
  return papers.find(({ name, isDefault }) => (stored?.name ? name === stored.name : isDefault))?.name ?? '';
}

/**
 * An emptied side is printed without a margin instead of with its default: a null top and a left
 * of 30 become 0 and 30.
 */
function typedMargin({ top, right, bottom, left }: PrintValues['labelMargin']): Margin {
  return { top: top ?? 0, right: right ?? 0, bottom: bottom ?? 0, left: left ?? 0 };
}
