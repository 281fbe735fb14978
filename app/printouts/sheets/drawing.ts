import type { Bars } from '../codes/bars';

export interface DrawnText {
  text: string;
  /** Where its middle stands, unless it is anchored otherwise. */
  x: number;
  /** The baseline. */
  y: number;
  size: number;
  anchor?: 'start' | 'end';
  isBold?: boolean;
  isItalic?: boolean;
}

/** A label as plain data, the same on screen and on its sheet. Millimetres from its top left corner. */
export interface Drawing {
  /** A coloured band from the top edge down. */
  band?: { height: number; color: string };
  /** A dashed line to cut along. */
  hasBorder?: boolean;
  code?: Bars & { left: number; top: number; height: number };
  texts: DrawnText[];
}

/** The width of a text in type of size 1. */
export type Measure = (text: string, isBold?: boolean) => number;

export const BORDER = { color: '#666', width: 0.26, dash: 0.8 };

/** Equal labels on equal pages; millimetres. */
export interface Sheet {
  page: { width: number; height: number };
  cell: { width: number; height: number };
  /** The cells of one page, in the order in which they are filled. */
  places: { x: number; y: number }[];
  /** Of each label, side by side. */
  copies: number;
  labels: readonly ((measure: Measure) => Drawing)[];
}
