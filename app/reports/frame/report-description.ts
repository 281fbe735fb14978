import { InjectionToken, type Type } from '@angular/core';
import type { ReportFields } from '../../core/reports';
import type { PrintParty } from '../../documents';
import { REPORT_KINDS, type ReportKind } from '../../services/reports';
import type { Figure } from './cell-forms';
import type { ReportTemplate } from './report-template';

export interface ReportFact {
  /** A key below `view` of the kind's texts. */
  label: string;
  /** Follows the label as it stands, such as a percentage. */
  suffix?: string;
  /** Shown as "-" when it is empty. */
  value: string | null | undefined;
  tone?: 'primary' | 'success' | 'warning' | 'danger';
  /** Left out for staff who may not see costs. */
  isCost?: boolean;
}

export interface FactGroup {
  /** Keys below `view` of the kind's texts. */
  title?: string;
  subtitle?: string;
  facts: ReportFact[];
}

/** Values in the language of the pages. A figure that is missing or 0 gives an empty text. */
export interface FactForms {
  /** ฿1,234.50, with up to four decimals. */
  baht(value: Figure): string;
  count(value: Figure): string;
  /** In a form of the `dateText` pipe. */
  date(value: unknown, form?: string): string;
  /** By its whole key. */
  text(key: string, values?: Record<string, unknown>): string;
}

/** What a kind of report is to the pages. */
export interface ReportDescription<Head extends ReportFields = ReportFields, Stored = unknown> {
  kind: ReportKind;
  /** A `ReportCreateForm`. */
  form: Type<unknown>;
  template: new (
    shop: PrintParty | undefined,
    report: Head,
    rows: readonly Stored[],
    hidesCosts: boolean,
  ) => Pick<ReportTemplate<Head, Stored>, 'describe' | 'csv'>;
  /** What the view shows of the head. The first group goes on below the report's name and date. */
  facts?(report: Head, forms: FactForms): FactGroup[];
  /** Leaves out who made the report. */
  hidesRecorder?: boolean;
}

export const REPORT_DESCRIPTION = new InjectionToken<ReportDescription>('REPORT_DESCRIPTION');

const ADDRESSES: Record<ReportKind, string> = {
  daily: '/sale_report/daily',
  product: '/product_report',
  inventoryDaily: '/inventory_report/daily',
  goodsReceiptDaily: '/goods_receipt_report/daily',
  salePrice: '/sale_report/sale_price',
};

export const addressOf = ({ kind }: ReportDescription): string => ADDRESSES[kind];

/** The group of the kind's texts. */
export const textsOf = ({ kind }: ReportDescription): string => `${REPORT_KINDS[kind].type}s`;
