import { STAND_INS, type Fonts } from '../../core/text';
import type { TextStyle } from './description';

/** Points in a millimetre. */
export const POINTS = 72 / 25.4;
export const DEFAULT_SIZE = 8;

export type { Fonts };

type Face = keyof Fonts;
type Run = { face: Face; text: string };

const words = new Intl.Segmenter('th', { granularity: 'word' });
const letters = new Intl.Segmenter('th');
const PLAIN = /^[ -~ก-ฺ฿-๛]*$/;
/** These stay with the word before them, and these with the one after. */
const CLOSING = /^[\s)\]}.,:;!?%/@ๆฯ-]/;
const OPENING = /([([{฿@]|\w-)$/;

/** Measures, breaks and writes the texts of one PDF. Lengths are millimetres. */
export class Typesetter {
  private readonly widths = { regular: new Map<string, number>(), bold: new Map<string, number>() };

  constructor(
    private readonly doc: PDFKit.PDFDocument,
    fonts: Fonts,
  ) {
    for (const [face, bytes] of Object.entries(fonts)) doc.registerFont(face, bytes);
    // A glyph stands for the letter it was first met in: were that ำ, every า would be searched and copied as one.
    for (const bold of [false, true]) this.width('า', { bold });
  }

  width(text: string, { bold, size = DEFAULT_SIZE }: TextStyle): number {
    const known = this.widths[bold ? 'bold' : 'regular'];
    let width = known.get(text);
    if (width === undefined) {
      width = this.runs(text, bold).reduce((sum, run) => sum + this.doc.font(run.face, 1).widthOfString(run.text), 0);
      known.set(text, width);
    }
    return (width * size) / POINTS;
  }

  /** Thai has no blanks, yet breaks between words only. A word wider than the room breaks between its letters. */
  wrap(text: string, room: number, style: TextStyle): string[] {
    if (this.width(text, style) <= room) return [text];
    const lines = [''];
    let used = 0;
    for (const word of wordsOf(text))
      for (const piece of this.width(word.trimEnd(), style) > room ? lettersOf(word) : [word]) {
        if (used > 0 && used + this.width(piece.trimEnd(), style) > room && piece.trim()) {
          lines.push('');
          used = 0;
        }
        lines[lines.length - 1] += piece;
        used += this.width(piece, style);
      }
    return lines.map(line => line.trimEnd());
  }

  /** One line, cut between whole letters: no tone mark loses its consonant. */
  cut(text: string, room: number, style: TextStyle): string {
    if (this.width(text, style) <= room) return text;
    let kept = '';
    let used = this.width('…', style);
    for (const letter of lettersOf(text)) {
      if ((used += this.width(letter, style)) > room) break;
      kept += letter;
    }
    return `${kept.trimEnd()}…`;
  }

  /** `x` is the text's left end, middle or right end, as it is aligned. */
  write(text: string, x: number, baseline: number, style: TextStyle): void {
    const { align = 'left', size = DEFAULT_SIZE, color = '#000000' } = style;
    let left = (align === 'left' ? x : x - this.width(text, style) / (align === 'center' ? 2 : 1)) * POINTS;
    this.doc.fillColor(color);
    const runs = this.runs(text, style.bold);
    for (const run of runs) {
      this.doc
        .font(run.face, size)
        .text(run.text, left, baseline * POINTS, { lineBreak: false, baseline: 'alphabetic' });
      if (runs.length > 1) left += this.doc.widthOfString(run.text);
    }
  }

  private runs(text: string, bold = false): Run[] {
    const main = bold ? 'bold' : 'regular';
    if (PLAIN.test(text)) return [{ face: main, text }];
    const runs: Run[] = [];
    for (const sign of text.replace(/\s/g, ' ').replace(/[\p{Cc}\p{Cf}]/gu, '')) {
      const face = ([main, 'signs'] as const).find(face => this.has(face, sign));
      const run: Run = face ? { face, text: sign } : { face: main, text: STAND_INS[sign] ?? '?' };
      const last = runs.at(-1);
      if (last?.face === run.face) last.text += run.text;
      else runs.push(run);
    }
    return runs;
  }

  private has(face: Face, sign: string): boolean {
    // The writer has no public way to ask for a glyph.
    const chosen = this.doc.font(face) as unknown as {
      _font: { font: { hasGlyphForCodePoint(code: number): boolean } };
    };
    return chosen._font.font.hasGlyphForCodePoint(sign.codePointAt(0)!);
  }
}

const lettersOf = (text: string) => Array.from(letters.segment(text), ({ segment }) => segment);

/** The pieces between which a line may break. */
export function wordsOf(text: string): string[] {
  const found: string[] = [];
  for (const { segment } of words.segment(text)) {
    const last = found.at(-1);
    if (last !== undefined && (CLOSING.test(segment) || OPENING.test(last))) found[found.length - 1] += segment;
    else found.push(segment);
  }
  return found;
}
