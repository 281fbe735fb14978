import { toNumber, type ItemContent } from '../../../contracts/rules';

const sentence = (parts: (string | false)[]) => parts.filter(Boolean).join(' ');

/** How much to take, and at which times of the day. */
export function doseAndTimes(content: ItemContent | null | undefined, dosageUnitName = ''): string {
  if (!content) return '';
  return sentence([
    toNumber(content.dosage) > 0 && `ทานครั้งละ ${content.dosage} ${dosageUnitName}`,
    content.beforeMeals === true && 'ก่อนอาหาร',
    content.afterMeals === true ? 'หลังอาหาร' : content.immediatelyAfterMeals === true && 'หลังอาหารทันที',
    toNumber(content.numBreakfast) > 0 && 'เช้า',
    toNumber(content.numLunch) > 0 && 'กลางวัน',
    toNumber(content.numDinner) > 0 && 'เย็น',
    toNumber(content.numBeforeBed) > 0 && 'ก่อนนอน',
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
