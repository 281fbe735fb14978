import type { BarcodePaper } from '../../printouts';

/** The sizes of type are those of the name, the unit, the price and the dates. */
const paper = (width: number, height: number, [name, unit, price, dates]: number[], barsHeight?: number) =>
  ({
    name: `บาร์โค้ด ${width}x${height}mm`,
    width: `${width}mm`,
    height: `${height}mm`,
    _width: width,
    _height: height,
    displayName: { fontSize: name },
    sku: { fontSize: unit },
    pricePerUnit: { fontSize: price },
    barcode: barsHeight ? { height: barsHeight } : {},
    footerFontSize: dates,
  }) satisfies BarcodePaper;

export const BarcodePapers = [
  paper(32, 25, [40, 40, 76, 32], 88),
  { ...paper(40, 30, [40, 32, 72, 32]), isDefault: true },
  paper(50, 25, [28, 28, 64, 24], 64),
  paper(60, 40, [32, 32, 72, 28]),
  paper(80, 50, [32, 32, 72, 28]),
];
