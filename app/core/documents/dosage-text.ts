import { toNumber, type ItemContent } from '../../../contracts/rules';

const sentence = (parts: (string | false)[]) => parts.filter(Boolean).join(' ');

/** A dose is a number above 0, or words such as "ครึ่ง" or "1/2". A dash says that there is none. */
export const isDose = (dose: unknown) =>
  toNumber(dose) > 0 || /[\p{L}\p{No}]|[1-9]\/[1-9]|[1-9]-[1-9]/u.test(String(dose ?? ''));

/** How much to take, and at which times of the day. */
export function doseAndTimes(content: ItemContent | null | undefined, dosageUnitName = ''): string {
  if (!content) return '';
  return sentence([
    toNumber(content.dosage) > 0 && `ทานครั้งละ ${content.dosage} ${dosageUnitName}`,
    content.beforeMeals === true && 'ก่อนอาหาร',
    content.afterMeals === true ? 'หลังอาหาร' : content.immediatelyAfterMeals === true && 'หลังอาหารทันที',
    isDose(content.numBreakfast) && 'เช้า',
    isDose(content.numLunch) && 'กลางวัน',
    isDose(content.numDinner) && 'เย็น',
    isDose(content.numBeforeBed) && 'ก่อนนอน',
    content.beforeBed === true && 'ก่อนนอน',
  ]);
}

/** How often to take it, and until when it keeps. */
export function frequencyAndExpiry(content: ItemContent | null | undefined): string {
  if (!content) return '';
  return sentence([
    toNumber(content.times) > 0 && `วันละ ${content.times} ครั้ง`,
    toNumber(content.hours) > 0 && `ทานทุกๆ ${content.hours} ชั่วโมง`,
    !!content.exp && `(หมดอายุ: ${content.exp})`,
  ]);
}
