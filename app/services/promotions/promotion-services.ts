import { Injectable, inject } from '@angular/core';
import { sameValue } from '../../../contracts/record-changes';
import type { BranchLink, PersonLink } from '../../../contracts/rules';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { fillModel, Promotion } from '../../core/records';
import { readDate } from '../../core/utils';
import { againOnConflict, editRecord, readRecord, report, timeStamp, type Stored } from '../shared';
import { statusOn, type PromotionStatus } from './promotion-status';

export const PROMOTIONS = 'promotions';

export type PromotionRecord = {
  _id: string;
  type: 'promotion';
  name?: string;
  branchId: string;
  startDate: string;
  endDate: string;
  items: Record<string, unknown>[];
  /** What an add-on offers with its main products. */
  secondaryItems: Record<string, unknown>[] | null;
  customerTypes?: string[];
  promotionType: string;
  status: string;
  /** The kind's own settings. */
  data: unknown;
  date: string;
  user?: PersonLink;
  branch?: BranchLink;
  orderIndex?: number;
  $deletedAt?: string | null;
};

export interface PromotionForm extends Partial<
  Pick<PromotionRecord, '_id' | 'branchId' | 'promotionType' | 'items' | 'name' | 'customerTypes' | 'secondaryItems'>
> {
  date?: { startDate?: Date | null; endDate?: Date | null };
  data?: unknown;
}

export interface PromotionWindow {
  start?: Date | string | null;
  end?: Date | string | null;
}

/** The shop's promotions. */
@Injectable({ providedIn: 'root' })
export class PromotionServices {
  private readonly db = inject(LocalDatabase);

  /** False when a required field is missing. */
  async createPromotion(form: PromotionForm, user?: PersonLink, branch?: BranchLink): Promise<Promotion | false> {
    const { branchId, promotionType, items, name, customerTypes, data, secondaryItems } = form;
    const dates = datesOf(form);
    if (!dates || !branchId || !promotionType || !items?.length) return false;
    const now = timeStamp();
    const record: PromotionRecord = {
      _id: `${PROMOTIONS}:${dates.endDate}:${dates.startDate}:${promotionType}:${now}`,
      type: 'promotion',
      name,
      branchId,
      ...dates,
      items,
      secondaryItems: secondaryItems ?? null,
      customerTypes,
      promotionType,
      status: 'pending',
      data: data ?? null,
      date: now,
      user: user && { ...user },
      branch: branch && { ...branch },
    };
    await this.db.add(PROMOTIONS, record);
    return promotionModel(record);
  }

  /** False when dates or items are missing, or the promotion itself is gone. */
  async updatePromotion(form: PromotionForm): Promise<Promotion | false> {
    const { items, name, customerTypes, data, secondaryItems } = form;
    const dates = datesOf(form);
    if (!dates || !items?.length || !(await this.read(form._id))) return false;
    const changes = { ...dates, items, name, customerTypes, data: data ?? null };
    const { record } = await editRecord<PromotionRecord>(
      this.db,
      () => this.db.one(form._id!),
      stored => ({ record: { ...stored, ...changes, secondaryItems: secondaryItems ?? stored.secondaryItems } }),
    );
    return promotionModel(record);
  }

  async getPromotion(id: string): Promise<Promotion | false> {
    try {
      return promotionModel(await this.db.one<Stored<PromotionRecord>>(id));
    } catch (error) {
      report('[157.001]', error, { id });
      return false;
    }
  }

  /**
   * Promotions of all branches in the shop's order. A window is compared with their dates as they are now: the date
   * inside an id is the one that a promotion was created with.
   */
  async getPromotions(
    _branchId?: string | null,
    find?: string | null,
    window?: PromotionWindow | Date | null,
    status?: PromotionStatus | string | null,
    { startkey }: { startkey?: string | null; [option: string]: unknown } = {},
  ): Promise<Promotion[]> {
    const promotions = (await this.records(find))
      .filter(record => !record.$deletedAt && (find || (isIn(record, window) && record._id >= (startkey ?? ''))))
      .map(promotionModel);
    return promotions.filter(promotion => !status || promotion.status === status).sort(byShopOrder);
  }

  /** False when the promotion can't be read. */
  async deletePromotion(id: string): Promise<{ promotion: Promotion } | false> {
    const stored = await this.read(id);
    if (!stored) {
      Logger.warn('no promotion to delete', id);
      return false;
    }
    await this.db.deleteById(id);
    return { promotion: promotionModel(stored) };
  }

  /** Stores the statuses for those who go by the word. A promotion that is gone meanwhile needs none. */
  async updateStatus(promotions: readonly { _id: string; status?: string }[]): Promise<true> {
    await this.change(promotions.map(({ _id, status }) => ({ _id, status })));
    return true;
  }

  /** False when the promotions can't be read. */
  async updatePromotionsOrderIndex(promotions: readonly { _id: string; orderIndex?: number }[]): Promise<boolean> {
    try {
      // Nothing but the order: the rest of a list may be older than what is stored.
      await this.change(promotions.map(({ _id, orderIndex }) => ({ _id, orderIndex })));
      return true;
    } catch (error) {
      Logger.warn('order of promotions not stored', error);
      return false;
    }
  }

  /** Writes what differs from the stored promotions, all of it or nothing. */
  private change(changes: readonly Partial<PromotionRecord>[]): Promise<unknown> {
    return againOnConflict(async () => {
      const stored = new Map((await this.records()).map(record => [record._id, record]));
      const changed = changes.flatMap(change => {
        const record = stored.get(change._id ?? '');
        const after = record && { ...record, ...change };
        return after && !sameValue(record, after) ? [after] : [];
      });
      return changed.length ? this.db.commit(changed) : undefined;
    });
  }

  private async records(find?: string | null): Promise<Stored<PromotionRecord>[]> {
    if (find)
      return (await this.db.find<Stored<PromotionRecord>>(['name', 'keywords'], find, PROMOTIONS, `find_${PROMOTIONS}`))
        .docs;
    const { rows } = await this.db.get<Stored<PromotionRecord>>(PROMOTIONS);
    return rows.flatMap(({ doc }) => doc ?? []);
  }

  private read(id: string | undefined): Promise<Stored<PromotionRecord> | undefined> {
    return readRecord<PromotionRecord>(this.db, id);
  }
}

/** One that was never given a place comes last, the older before the newer. */
function byShopOrder(a: Promotion, b: Promotion): number {
  const place = ({ orderIndex }: Promotion) => orderIndex ?? Number.MAX_SAFE_INTEGER;
  return place(a) - place(b) || (a.date ?? '').localeCompare(b.date ?? '');
}

/** The status is that of today, whatever word was stored when a list was last opened. */
function promotionModel(record: PromotionRecord): Promotion {
  return fillModel(new Promotion(), { ...record, status: statusOn(new Date(), record) ?? record.status });
}

function datesOf({ date }: PromotionForm): Pick<PromotionRecord, 'startDate' | 'endDate'> | undefined {
  const startDate = readDate(date?.startDate)?.toISOString();
  const endDate = readDate(date?.endDate)?.toISOString();
  return startDate && endDate ? { startDate, endDate } : undefined;
}

/** Whether a promotion ends within the window; a single date begins one without an end. */
function isIn({ endDate }: PromotionRecord, window: PromotionWindow | Date | null | undefined): boolean {
  const { start, end }: PromotionWindow = window instanceof Date ? { start: window } : (window ?? {});
  const [ends, from, to] = [endDate, start, end].map(readDate);
  return !ends || ((!from || ends >= from) && (!to || ends <= to));
}
