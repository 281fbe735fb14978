import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import {
  MAIN_BRANCH,
  PURCHASE_REGISTER,
  keyOf,
  type Party,
  type RegisterMonth,
  type RegisterRecord,
} from '../../../contracts/rules';
import { CloudDatabase } from '../../core/cloud';
import { LocalDatabase } from '../../core/database';
import { AuthServices } from '../../platform/auth';
import { ContactServices } from '../people';
import { demoReceipts } from '../sale';
import { DEMO, demoRegisters } from './demo-registers';

const LISTS = 'report_list';
const REPORTS = 'reports';

/** A month's register with all its lines. */
export interface DrugRegisterReport extends RegisterRecord {
  /** The branch's contact, for the head of the paper. */
  place: Party;
}

/** Reads the drug registers, which the server keeps. */
@Injectable({ providedIn: 'root' })
export class ReportServices {
  private readonly auth = inject(AuthServices);
  private readonly contacts = inject(ContactServices);
  private readonly db = inject(LocalDatabase);
  private readonly dbCloud = inject(CloudDatabase);

  /** The latest month first. The year is the shop's, whatever time zone this computer is set to. */
  async getReportsByYear(branch: { _id?: string } | undefined, slug: string, year: string): Promise<RegisterMonth[]> {
    const months = await this.monthsOf(branch?._id || MAIN_BRANCH, slug, year);
    return months.sort((one, other) => other.timeFormat.localeCompare(one.timeFormat));
  }

  /**
   * The register of a month, by the id of its entry in the list. That entry is read anew, for it names a further record
   * with every day. Rejects unless all of them are there: a register with a gap must not reach paper.
   */
  async getReport(id: string, slug: string): Promise<DrugRegisterReport> {
    const records = await (id.startsWith(DEMO) ? this.demoRecords(id) : this.storedRecords(id));
    const [head] = records;
    if (!head || records.some(({ type }) => type !== slug)) throw new Error(`"${id}" is no register of ${slug}.`);
    const place = await firstValueFrom(this.contacts.getContact(head.branch?._id ?? ''));
    return { ...head, items: records.flatMap(({ items }) => items ?? []).filter(Boolean), place: place || {} };
  }

  private async monthsOf(branchId: string, slug: string, year: string): Promise<RegisterMonth[]> {
    // The demo's sales stay on its computer; its goods receipts don't.
    if (this.auth.user?.isAnonymous && slug !== PURCHASE_REGISTER)
      return demoRegisters(await demoReceipts(this.db)).filter(
        ({ branch, reportType, timeFormat }) =>
          branch._id === branchId && reportType === slug && timeFormat.startsWith(year),
      );
    const { data } = await this.dbCloud.getDataListOnCloud<RegisterMonth>(LISTS, [
      ['branch._id', '==', branchId],
      ['reportType', '==', slug],
      ['timeFormat', '>=', `${year}01`],
      ['timeFormat', '<=', `${year}12`],
    ]);
    return data;
  }

  private async storedRecords(id: string): Promise<RegisterRecord[]> {
    const { list } = await this.require<RegisterMonth>(LISTS, id);
    return Promise.all(list.map(recordId => this.require<RegisterRecord>(REPORTS, recordId)));
  }

  private async demoRecords(id: string): Promise<RegisterRecord[]> {
    return demoRegisters(await demoReceipts(this.db)).filter(({ _id }) => _id === id);
  }

  private async require<Stored>(collection: string, id: string): Promise<Stored> {
    const record = await this.dbCloud.getDataOnCloud<Stored>(collection, keyOf(id));
    if (!record) throw new Error(`"${id}" is missing.`);
    return record;
  }
}
