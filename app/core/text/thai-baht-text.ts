/*
 * Writes money the way Thai documents spell it. The amount becomes whole satang first, is split as
 * text into baht and satang, and each part is then read digit by digit with its place.
 */
import { toSatang } from '../../../contracts/rules';

const DIGITS = ['ศูนย์', 'หนึ่ง', 'สอง', 'สาม', 'สี่', 'ห้า', 'หก', 'เจ็ด', 'แปด', 'เก้า'];
const PLACES = ['', 'สิบ', 'ร้อย', 'พัน', 'หมื่น', 'แสน', 'ล้าน'];

/** An amount of money in Thai words, up to one million baht. */
export class ThaiBahtText {
  static convertFullMoney(amount: number): string {
    // Put as a negation so that NaN, too, gives an empty text.
    if (!(amount <= 1_000_000)) return '';
    // Tested in satang, so an amount that comes to zero gets no minus.
    if (toSatang(amount) < 0) return `ลบ${this.convertFullMoney(-amount)}`;
    const [baht, satang] = this.splitDigits(amount);
    const words = this.chunkSubstr(baht, 7).map(group => this.convert(group));
    return `${words.join('')}บาท${Number(satang) > 0 ? ` ${this.convert(satang)}สตางค์` : 'ถ้วน'}`;
  }

  /** The digits of the baht and the two digits of the satang. */
  static splitDigits(amount: number): [baht: string, satang: string] {
    // Padding leaves a digit for the baht: 0.05 is 5 satang, '005', split into '0' and '05'.
    const digits = String(Math.abs(toSatang(amount))).padStart(3, '0');
    return [digits.slice(0, -2), digits.slice(-2)];
  }

  static chunkSubstr(text: string, size: number): string[] {
    const pieces: string[] = [];
    for (let start = 0; start < text.length; start += size) pieces.push(text.slice(start, start + size));
    return pieces;
  }

  /** The words of at most seven digits. */
  static convert(digits: string): string {
    return [...digits]
      .map((digit, index) => {
        const place = digits.length - 1 - index;
        // Ten is said without its one, and twenty has a word of its own for two.
        if (place === 1 && digit === '1') return PLACES[1];
        if (place === 1 && digit === '2') return `ยี่${PLACES[1]}`;
        // Zeros are silent except when '0' is the whole number.
        if (digits.length > 1 && digit === '0') return '';
        // A final one changes its word after a tens digit other than 0: in 21 and 111, but not in
        // 101.
        if (place === 0 && digit === '1' && index > 0 && digits[index - 1] !== '0') return 'เอ็ด';
        return DIGITS[Number(digit)] + PLACES[place];
      })
      .join('');
  }
}
