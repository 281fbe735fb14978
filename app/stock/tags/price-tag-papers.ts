/** Millimetres. A stored size is found again by its name. */
export interface PriceTagSize {
  name: string;
  width: number;
  height: number;
  /** Its dates bear "EXP:" and "MFG:". */
  prefix: boolean;
  isDefault?: boolean;
}

/** Upright, in millimetres; -1 is the tag's own size. */
export interface SheetPaper {
  name: string;
  width: number;
  height: number;
  marginX?: number;
  marginY?: number;
  isDefault?: boolean;
}

export const PriceTagSizes: readonly PriceTagSize[] = [35, 40, 42].flatMap(height =>
  [50, 60, 70, 75, 80, 90, 100].map(width => {
    const name = `${width}x${height}mm`;
    // Narrower than its name says, and stored so in the shops' settings.
    const printedWidth = name === '75x40mm' ? 70 : width;
    return { name, width: printedWidth, height, prefix: name !== '50x35mm', isDefault: name === '80x35mm' };
  }),
);

const paper = (format: string, width: number, height: number, margin = 2): SheetPaper => ({
  name: `${format} (${width}×${height}mm)`,
  width,
  height,
  marginX: margin,
  marginY: margin,
  isDefault: format === 'A4',
});

export const SAME_AS_TAG: SheetPaper = { name: 'ขนาดเท่ากับป้ายราคาสินค้า', width: -1, height: -1 };

export const PriceTagSheetPapers: readonly SheetPaper[] = [
  paper('A0', 841, 1189, 0),
  paper('A1', 594, 841),
  paper('A2', 420, 594),
  paper('A3', 297, 420),
  paper('A4', 210, 297),
  paper('A5', 148.5, 210),
  paper('A6', 105, 148.5),
];

/** The paper lies on its side; the tags touch each other, in a grid in its middle. */
export function tagGrid(tag: PriceTagSize, { width, height, marginX = 0, marginY = 0 }: SheetPaper) {
  const cell = { width: tag.width, height: tag.height };
  const page = width < 0 ? cell : { width: height, height: width };
  const starts = (room: number, margin: number, size: number): number[] => {
    const count = Math.floor((room - 2 * margin) / size);
    return Array.from({ length: count }, (_, index) => (room - count * size) / 2 + index * size);
  };
  const columns = starts(page.width, marginX, cell.width);
  return { page, cell, places: starts(page.height, marginY, cell.height).flatMap(y => columns.map(x => ({ x, y }))) };
}
