import { Injectable, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import type { Party } from '../../../contracts/rules';
import { CacheStore } from '../../core/database';
import { type DocumentLine, type DrugAllergy, type Receipt, isAllergicTo } from '../../core/documents';
import { AlertServices } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { CustomerServices } from '../../services/people';
import { CustomerActions } from '../../store';
import { OpenReceipts } from './open-receipts';
import { SaleNotes } from './sale-notes';
import { Turns } from './turns';

/** The row that shows the buyer of the receipt on the counter. */
export interface BuyerPanel {
  selectContact(party: Party | undefined): Promise<unknown>;
  openDrugAllergyModel(hideSubmit: boolean): Promise<boolean>;
}

/** Who buys: a buyer belongs to one receipt, and brings prices, a note and allergies to it. */
@Injectable()
export class Buyer {
  panel: BuyerPanel | undefined;

  private readonly open = inject(OpenReceipts);
  private readonly turns = inject(Turns);
  private readonly notes = inject(SaleNotes);
  private readonly customers = inject(CustomerServices);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly store = inject(Store);
  private asking: Receipt | undefined;

  /** The picker is being opened: its answer is for this receipt, whichever is on the counter by then. */
  beginChoice(): void {
    this.asking = this.open.current();
  }

  /** The cashier has chosen a buyer, or with none taken the buyer away. */
  choose(party: Party | undefined): Promise<void> {
    const receipt = this.asking ?? this.open.current();
    this.asking = undefined;
    return this.turns.take(async () => {
      const isTaken = this.open.isOpen(receipt) && !this.open.isLocked(receipt);
      if (isTaken) {
        receipt.setTo(party);
        receipt.setDrugAllergies([]);
        this.open.changed(receipt);
      }
      if (!isTaken || receipt !== this.open.current()) return this.panel?.selectContact(this.open.current().to);
      void this.notes.showCustomerNote(receipt.to?.remark);
      await this.warnOfLines(receipt);
      return this.offerPrices(receipt);
    });
  }

  /** A receipt has come onto the counter: with its buyer come the note and the warnings again. */
  show(receipt: Receipt): Promise<void> {
    void this.panel?.selectContact(receipt.to);
    void this.notes.showCustomerNote(receipt.to?.remark);
    return this.turns.take(() => this.warnOfLines(receipt));
  }

  /** Whether the product may go onto the receipt: one that the buyer doesn't tolerate only when that is acknowledged. */
  async tolerates(receipt: Receipt, item: DocumentLine): Promise<boolean> {
    if (!item.commonName) return true;
    const isKnown = await this.readAllergies(receipt);
    if (isKnown && !receipt.findDrugAllergy(item)) return true;
    await this.turns.noAlertOpen();
    const values = { drug: item.name, customer: receipt.to?.name };
    const cancel = this.i18n.text('pos.drug_allergy_confirm.close');
    if (!isKnown) {
      const message = this.i18n.text('pos.drug_allergy_confirm.unknown', values);
      const submit = this.i18n.text('pos.drug_allergy_confirm.unknown_submit');
      return this.alerts.ask({ message, submit, cancel, danger: true });
    }
    const message = this.i18n.text('pos.drug_allergy_confirm.message', values);
    const submit = this.i18n.text('pos.drug_allergy_confirm.submit');
    if (!(await this.alerts.ask({ message, submit, cancel, danger: true }))) return false;
    // The dialog shows the allergies of the buyer on the counter.
    this.open.select(receipt.index ?? -1);
    return receipt === this.open.current() && !!(await this.panel?.openDrugAllergyModel(false));
  }

  /** Allergies have come from another till after the buyer was chosen. They interrupt a payment, too. */
  warnOfNews(allergies: readonly DrugAllergy[]): void {
    const receipt = this.open.current();
    const isNews = ({ commonName }: DocumentLine) => isAllergicTo(commonName, allergies);
    void this.turns.take(() => this.warnOfLines(receipt, isNews));
  }

  /** The standing note about the buyer, which stays with the customer after this sale. */
  updateCustomerRemark(receipt: Receipt, customerRemark: string | null): void {
    const customerId = receipt.to?._id;
    if (!customerId || (receipt.to?.remark || null) === customerRemark) return;
    for (const other of this.open.receipts()) {
      if (other.to?._id !== customerId) continue;
      other.to.remark = customerRemark;
      this.open.changed(other);
    }
    this.store.dispatch(CustomerActions.updateCustomerRemark({ customerId, customerRemark }));
    for (const key of ['customer_name_index', 'find_customers']) void CacheStore.clearCacheDataByStartkey(key);
    void this.notes.showCustomerNote(customerRemark);
  }

  /** Read anew for every check, since another till may have noted one meanwhile. False when they can't be read. */
  private async readAllergies(receipt: Receipt): Promise<boolean> {
    const id = receipt.to?._id;
    if (!id?.startsWith('customers:')) return true;
    try {
      receipt.setDrugAllergies(await this.customers.getDrugAllergies(id));
      this.open.redraw();
      return true;
    } catch {
      // The service has reported it; the callers tell the cashier.
      return false;
    }
  }

  private async warnOfLines(receipt: Receipt, among: (line: DocumentLine) => boolean = () => true): Promise<void> {
    const isKnown = await this.readAllergies(receipt);
    const line = receipt.items.filter(among).find(line => (isKnown ? line.foundDrugAllergy : line.commonName));
    if (!line) return;
    await this.turns.noAlertOpen();
    // It warns when it comes back.
    if (receipt !== this.open.current()) return;
    const values = { drug: line.name, customer: receipt.to?.name };
    if (!isKnown) return void (await this.alerts.error(this.i18n.text('pos.drug_allergy_confirm.unknown', values)));
    const message = this.i18n.text('pos.drug_allergy_confirm.message', values);
    await this.alerts.danger(message, this.i18n.text('pos.drug_allergy_confirm.submit'));
    await this.turns.noAlertOpen();
    await this.panel?.openDrugAllergyModel(true);
  }

  private async offerPrices(receipt: Receipt): Promise<void> {
    if (!receipt.isNotMatchItemPricesAndCustomerType()) return;
    await this.turns.noAlertOpen();
    const agreed = await this.alerts.ask({
      message: this.i18n.text(receipt.to?._id ? 'pos.reprice.customer' : 'pos.reprice.walk_in'),
      submit: this.i18n.text('pos.reprice.submit'),
      cancel: this.i18n.text('pos.reprice.cancel'),
    });
    if (!agreed) return;
    receipt.updateSelectedItemPricesByCustomerType(receipt.to?.customerType ?? '');
    this.open.changed(receipt);
  }
}
