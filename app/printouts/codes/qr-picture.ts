import QRCode from 'qrcode';
import { Logger } from '../../core/logger';
import { type Markup, markup } from '../printing/markup';

/** The white border that a reader needs, in squares. */
const QUIET = 4;

/** The text as an SVG that fills its box; nothing for an empty text, or one too long for a code. */
export function qrPicture(text: string): Markup | undefined {
  if (!text) return undefined;
  try {
    const { size, data } = QRCode.create(text).modules;
    const side = size + 2 * QUIET;
    const rows = Array.from({ length: size }, (_, y) => {
      const runs = data.slice(y * size, (y + 1) * size).join('');
      return [...runs.matchAll(/1+/g)].map(
        run => `M${run.index + QUIET} ${y + QUIET}h${run[0].length}v1h-${run[0].length}z`,
      );
    });
    return markup`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" shape-rendering="crispEdges" role="img" aria-label="QR" style="display:block;width:100%"><rect width="${side}" height="${side}" fill="#fff"/><path d="${rows}"/></svg>`;
  } catch (error) {
    Logger.warn('QR code not drawn', error);
    return undefined;
  }
}
