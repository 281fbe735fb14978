// What a renderer hands to the drawer. It is plain data, so that it can pass to a worker.
// Lengths are millimetres from the page's top left corner; sizes of type are points.

export interface Paper {
  width: number;
  height: number;
}

export const A4: Paper = { width: 210, height: 297 };
export const A4_LANDSCAPE: Paper = { width: 297, height: 210 };

export interface TextStyle {
  size?: number;
  bold?: boolean;
  color?: string;
  align?: 'left' | 'center' | 'right';
}

/** A cell's own style lies over its column's, that over the head's or foot's, and that over the table's. */
export interface CellStyle extends TextStyle {
  valign?: 'top' | 'middle' | 'bottom';
  /** What is done with a line that is too long. Unless it is given, a number shrinks and any other text wraps. */
  overflow?: 'wrap' | 'ellipsis' | 'shrink';
  padX?: number;
  padY?: number;
  minHeight?: number;
  /** In multiples of the size of type. */
  lineHeight?: number;
  fill?: string;
  /** The colour of a hairline around the cell, and of one below it. */
  border?: string;
  rule?: string;
}

export type CellValue = string | number | null | undefined | false;

export interface StyledCell {
  content?: CellValue;
  colSpan?: number;
  styles?: CellStyle;
}

export type Cell = CellValue | StyledCell;

/** Cells by the keys of their columns. */
export type Row = Record<string, Cell>;

export interface Column {
  key: string;
  /** Columns without a width share what the others leave, each by the length of its texts. */
  width?: number;
  minWidth?: number;
  styles?: CellStyle;
}

export interface Table {
  columns: Column[];
  /** Head and foot stand on every page that the table runs over. */
  head?: Row[];
  body: Row[];
  foot?: Row[];
  styles?: CellStyle;
  headStyles?: CellStyle;
  footStyles?: CellStyle;
  /** The fill of every second row of the body. */
  stripe?: string;
  /** From margin to margin unless they are given. */
  x?: number;
  width?: number;
}

/** One storey of a page, as high as its content: a table, tables side by side, or a gap. */
export type Block = Table | Table[] | number;

/** Something at a fixed place. */
export type Mark = (
  | ({
      kind: 'text';
      text: string;
      x: number;
      /** The baseline. */ y: number;
      maxWidth?: number;
      angle?: number;
      opacity?: number;
    } & TextStyle)
  | { kind: 'line'; x: number; y: number; toX: number; toY: number; color?: string; thickness?: number }
  | { kind: 'box'; x: number; y: number; width: number; height: number; fill?: string; border?: string }
  | { kind: 'table'; y: number; table: Table }
) & { /** Every page unless it is given. */ on?: 'first' | 'last' | 'beforeLast' };

/** Pages that are numbered together, from 1. A file holds one section or several. */
export interface Section {
  paper: Paper;
  margins: { top: number; right: number; bottom: number; left: number };
  /** On every page, from the top margin down. */
  header?: Block[];
  /** On the first page only, below the header. */
  opening?: Block[];
  /** Runs over as many pages as it needs. Only a row that is taller than a page is split. */
  table?: Table;
  /** On every page, ending at the bottom margin. */
  footer?: Block[];
  /** Takes the footer's place on the last page. */
  lastFooter?: Block[];
  marks?: Mark[];
  /** "Page 1 of 3" at the foot; a sample says that it is one in place of the count. */
  pageNumbers?: boolean | 'sample';
}

export const isStyled = (cell: Cell): cell is StyledCell => typeof cell === 'object' && cell !== null;

export const contentOf = (cell: Cell): CellValue => (isStyled(cell) ? cell.content : cell);
