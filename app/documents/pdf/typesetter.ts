import { STAND_INS, type Fonts } from '../../core/text';
import type { TextStyle } from './description';

/** Points in a millimetre. */
export const POINTS = 72 / 25.4;
export const DEFAULT_SIZE = 8;

export type { Fonts };

type Face = keyof Fonts;
type Run = { face: Face; text: string };

/** The writer has no public way to ask for glyphs. Its lengths are thousandths of the size of type. */
interface WriterFont {
  id: string;
  font: { hasGlyphForCodePoint(code: number): boolean };
  ref(): unknown;
  encode(text: string): [string[], Record<'xOffset' | 'yOffset' | 'xAdvance' | 'advanceWidth', number>[]];
}

/** A text at the size of one point, with the operators that show it from where it begins. */
interface Shaped {
  width: number;
  fonts: WriterFont[];
  operators: string;
}

/** `x` is the text's left end, middle or right end, as it is aligned. */
export interface PlacedText {
  text: string;
  x: number;
  baseline: number;
  style: TextStyle;
}

/** Millimetres as the file has them: points, to a hundredth. */
export const inPoints = (length: number): number => Math.round(length * POINTS * 100) / 100;

/** How much of a text lies left of its `x`. */
const BEFORE_ANCHOR = { left: 0, center: 0.5, right: 1 };

const words = new Intl.Segmenter('th', { granularity: 'word' });
const letters = new Intl.Segmenter('th');
const PLAIN = /^[ -~ก-ฺ฿-๛]*$/;
const FIGURES = /^[\d ,./:-]+$/;
/** These stay with the word before them, and these with the one after. */
const CLOSING = /^[\s)\]}.,:;!?%/@ๆฯ-]/;
const OPENING = /([([{฿@]|\w-)$/;

/**
 * Measures, breaks and writes the texts of one PDF. Lengths are millimetres. A text is shaped once: the writer's own
 * `text` does that anew for every cell, in a dozen operators, and a long report has 300,000 cells.
 */
export class Typesetter {
  private readonly known = { regular: new Map<string, Shaped>(), bold: new Map<string, Shaped>() };

  constructor(
    private readonly doc: PDFKit.PDFDocument,
    fonts: Fonts,
  ) {
    for (const [face, bytes] of Object.entries(fonts)) doc.registerFont(face, bytes);
    // A glyph stands for the letter it was first met in: were that ำ, every า would be searched and copied as one.
    for (const bold of [false, true]) this.width('า', { bold });
  }

  width(text: string, { bold, size = DEFAULT_SIZE }: TextStyle): number {
    return (this.shaped(text, bold).width * size) / POINTS;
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

  write(texts: readonly PlacedText[]): void {
    const { doc } = this;
    let ink: string | undefined;
    let content = '';
    for (const { text, x, baseline, style } of texts) {
      const { align = 'left', size = DEFAULT_SIZE, color = '#000000' } = style;
      if (color !== ink) {
        if (content) doc.addContent(content);
        content = '';
        doc.fillColor((ink = color));
      }
      const { width, fonts, operators } = this.shaped(text, style.bold);
      for (const font of fonts) doc.page.fonts[font.id] ??= font.ref();
      const left = x - (width * size * BEFORE_ANCHOR[align]) / POINTS;
      // The writer's pages count downwards, and glyphs upwards.
      content += `BT ${size} 0 0 ${-size} ${inPoints(left)} ${inPoints(baseline)} Tm ${operators}ET\n`;
    }
    if (content) doc.addContent(content);
  }

  private shaped(text: string, bold = false): Shaped {
    const known = this.known[bold ? 'bold' : 'regular'];
    let shaped = known.get(text);
    if (!shaped) known.set(text, (shaped = this.shape(this.runs(text, bold))));
    return shaped;
  }

  private shape(runs: Run[]): Shaped {
    const fonts = runs.map(({ face }) => this.fontOf(face));
    const operators: string[] = [];
    let pen = 0;
    let origin = { x: 0, y: 0 };
    fonts.forEach((font, run) => {
      const [glyphs, places] = glyphsOf(runs[run].text, font);
      operators.push(`/${font.id} 1 Tf [<`);
      let wasOffset = false;
      places.forEach(({ xOffset, yOffset, xAdvance, advanceWidth }, index) => {
        // Vowels and tone marks are set off from the line of the letters, to which the next letter returns.
        const isOffset = !!(xOffset || yOffset);
        if (isOffset || wasOffset || (run && !index)) {
          const to = { x: Math.round(pen + xOffset), y: Math.round(yOffset) };
          operators.push(`>] TJ ${(to.x - origin.x) / 1000} ${(to.y - origin.y) / 1000} Td [<`);
          origin = to;
        }
        const kerning = Math.round(advanceWidth - xAdvance);
        operators.push(glyphs[index], kerning ? `> ${kerning} <` : '');
        wasOffset = isOffset;
        pen += xAdvance;
      });
      operators.push('>] TJ ');
    });
    return { width: pen / 1000, fonts, operators: operators.join('').replaceAll('[<>] TJ ', '') };
  }

  private runs(text: string, bold = false): Run[] {
    const main = bold ? 'bold' : 'regular';
    if (PLAIN.test(text)) return [{ face: main, text }];
    const runs: Run[] = [];
    for (const sign of text.replace(/\s/g, ' ').replace(/[\p{Cc}\p{Cf}]/gu, '')) {
      const face = ([main, 'signs'] as const).find(face =>
        this.fontOf(face).font.hasGlyphForCodePoint(sign.codePointAt(0)!),
      );
      const run: Run = face ? { face, text: sign } : { face: main, text: STAND_INS[sign] ?? '?' };
      const last = runs.at(-1);
      if (last?.face === run.face) last.text += run.text;
      else runs.push(run);
    }
    return runs;
  }

  private fontOf(face: Face): WriterFont {
    return (this.doc.font(face) as unknown as { _font: WriterFont })._font;
  }
}

/**
 * Amounts, dates and codes are seldom the same twice, and shaping each would take longer than all the drawing. Their
 * signs only mind the one that follows, so they are put together from pairs, which the writer remembers.
 */
function glyphsOf(text: string, font: WriterFont): ReturnType<WriterFont['encode']> {
  if (!FIGURES.test(text)) return font.encode(text);
  const pairs = Array.from(text, (_, index) => font.encode(text.slice(index, index + 2)));
  return [pairs.map(([[glyph]]) => glyph), pairs.map(([, [place]]) => place)];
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
