import { shopDay } from './shop-day';
import { isSoldOut, type StockAlert, type StockCheck } from './stock-alerts';

export const NOTIFICATIONS = 'notifications';

/** Of one list at one time: nobody reads more. */
export const MOST_NOTIFICATIONS = 100;

/** A branch is examined, and the bell repeats itself, only after more whole hours than these. */
export const QUIET_HOURS = 12;
const HOUR = 60 * 60 * 1000;

/** Whole hours, before or after; not a number without a time. */
export const hoursBetween = (time: string | null, now: Date): number =>
  Math.trunc(Math.abs(now.getTime() - Date.parse(time ?? '')) / HOUR);

/** The record whose `size` the bell shows. */
export const unreadCounter = (branchId: string) => ({ collection: 'watch_list', key: `${branchId}_notification` });

/** What the bell says of these entries, as records that were all made at one time. */
export function createNotifications(entries: readonly StockAlert[], check: StockCheck, userUID: string) {
  const { branchId, now, utcOffsetMinutes } = check;
  const date = now.toISOString();
  return entries.map((entry, place) => {
    const key = `${branchId}:${date}:${place}`;
    return {
      _id: `${NOTIFICATIONS}:${key}`,
      key,
      type: 'notification',
      branch: { _id: branchId, branchId },
      $createdAt: date,
      $updatedAt: date,
      date,
      ...wording(entry, utcOffsetMinutes),
      link: `/inventory/view/${entry.itemId}/stocks`,
      readAt: '',
      attachments: { id: entry.itemId, key: 'pictureURL.jpg' },
      userUID,
    };
  });
}

function wording(entry: StockAlert, offset: number | undefined) {
  const name = `**${entry.itemName} (${entry.unitName})**`;
  if (entry.type === 'expired_date_stock') {
    const expiry = dayText(entry.expiredDate, offset);
    const detail = expiry && `(EXP: ${expiry}) ${getStockDetail(entry, offset)}`;
    const message = `${name} ใกล้หมดอายุแล้ว ${detail}`;
    return { title: 'สินค้าใกล้หมดอายุ', message, notificationType: 'item_expired_date' };
  }
  return isSoldOut(entry)
    ? { title: 'สินค้าหมด', message: `${name} หมดแล้ว เติมสต๊อกเพิ่มมั้ย?`, notificationType: 'item_out_of_stock' }
    : {
        title: 'สินค้าใกล้หมด',
        message: `${name} ใกล้หมดแล้ว เติมสต๊อกเพิ่มมั้ย?`,
        notificationType: 'item_min_in_stock',
      };
}

function getStockDetail({ stockDate, lotNo }: StockAlert, offset: number | undefined): string {
  const stocked = dayText(stockDate, offset);
  return [stocked && `นำเข้าเมื่อ ${stocked}`, lotNo && `ล็อตผลิต ${lotNo}`].filter(Boolean).join(' ');
}

/** DD/MM/YYYY; empty for what is no date. */
function dayText(time: string | undefined, offset: number | undefined): string {
  const date = new Date(time || NaN);
  return Number.isNaN(date.getTime()) ? '' : shopDay(date, offset).name.split('-').reverse().join('/');
}
