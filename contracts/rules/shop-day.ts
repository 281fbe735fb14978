const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/** Thai time, which knows no summer time. */
const SHOP_UTC_OFFSET = 7 * 60;

export interface ShopDay {
  /** "YYYY-MM-DD" on the shop's calendar. */
  name: string;
  start: Date;
  end: Date;
}

/** The shop's calendar day that holds a moment, wherever the computer that asks stands. */
export function shopDay(moment: Date, offsetMinutes = SHOP_UTC_OFFSET): ShopDay {
  const offset = offsetMinutes * MINUTE;
  const start = Math.floor((moment.getTime() + offset) / DAY) * DAY;
  return {
    name: new Date(start).toISOString().slice(0, 10),
    start: new Date(start - offset),
    end: new Date(start - offset + DAY - 1),
  };
}

/** The day of a name "YYYY-MM-DD". */
export function shopDayOf(name: string, offsetMinutes = SHOP_UTC_OFFSET): ShopDay {
  return shopDay(new Date(Date.parse(`${name}T00:00:00.000Z`) - offsetMinutes * MINUTE), offsetMinutes);
}
