const SARA_AM = 0x0e33;
const MAI_HAN_AKAT = 0x0e31;

/**
 * Lowers Thai tone marks to the glyphs that some PDF fonts keep in their private-use area, except where a vowel
 * above the letter needs the room. Writers that set tone marks by themselves switch it off.
 */
export class ThaiGlyphFix {
  /** The distance from a tone mark to its lowered glyph. */
  static readonly tone = 59586;

  static fix<Value>(text: Value, enabled = true): Value {
    if (enabled === false || typeof text !== 'string') return text;
    const codes = Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
    const lowered = codes.map((code, index) => this.toBottom(code, codes[index - 1], codes[index + 1]));
    return lowered.map(code => String.fromCharCode(code)).join('') as Value & string;
  }

  static toBottom(code: number, previous?: number, next?: number): number {
    if (code < 0x0e48 || code > 0x0e4c) return code;
    const upperVowel = previous !== undefined && previous >= 0x0e34 && previous <= 0x0e37;
    const stays = upperVowel || previous === MAI_HAN_AKAT || previous === SARA_AM || next === SARA_AM;
    return stays ? code : code + this.tone;
  }
}
