/*
 * Turns the stored label settings into complete measures, with a default for what is missing.
 */
import { type LabelPrintConfig, type Margin, marginOf } from '../printing/print-config';

export const DEFAULT_LABEL_MARGIN: Margin = { top: 2, right: 5, bottom: 2, left: 5 };
export const DEFAULT_LABEL_FONT_SIZE = 6;

/** Millimetres, but for the font size in points. */
export interface LabelPaperConfig {
  paperWidth: number;
  paperHeight: number;
  margin: Margin;
  fontSize: number;
}

/**
 * With `||`, a width, height or type size of 0 or of unreadable text also gives the default,
 * whereas `marginOf` keeps a margin of 0.
 */
export const labelPaperOf = ({ paper, margin, fontSize }: LabelPrintConfig): LabelPaperConfig => ({
  paperWidth: Number(paper?.width) || 80,
  paperHeight: Number(paper?.height) || 50,
  margin: marginOf(margin, DEFAULT_LABEL_MARGIN),
  fontSize: Number(fontSize) || DEFAULT_LABEL_FONT_SIZE,
});
