import { format } from 'date-fns';
import {
  amountOrNull,
  toNumber,
  toSatang,
  withoutNoise,
  type DocumentLink,
  type DocumentSummary,
  type ItemContent,
  type Party,
  type StoredBillPrice,
  type UnitRecord,
} from '../../../contracts/rules';
import { BaseModel, fillModel } from '../records';
import { randomCode, readDate } from '../utils';
import { BillPrice } from './bill-price';
import type { DocumentSums } from './document-mode';
import { documentTotal } from './document-total';
import { newLine, storedLine, type DocumentLine, type NewLineOptions, type StoredLine } from './document-line';
import { isAllergicTo, type DrugAllergy } from './drug-allergy';
import { BUYER_FIELDS, CONTACT_FIELDS, PARTY_FIELDS, fullAddress, partyRecord, storedParty } from './parties';
import { PosItem } from './pos-item';

/** How a grand total is rounded: to quarters of a baht, up, down, or not at all. */
export type Rounding = 'satang' | 'roundUp' | 'roundDown' | '';

/** The same as a setting, where quarters of a baht may also be called `true`. */
export type ThaiBahtCalculation = Rounding | boolean | null;

const ROUNDINGS: readonly Rounding[] = ['satang', 'roundUp', 'roundDown'];

export const roundingOf = (setting: ThaiBahtCalculation | undefined): Rounding =>
  setting === true ? 'satang' : (ROUNDINGS.find(known => known === setting) ?? '');

/** What every priced document is: parties, lines, the foot of the bill, and the sums of all that. */
export class TradeDocument extends BaseModel {
  type?: string;
  keywords: string | string[] = [];
  items: DocumentLine[] = [];
  billPrices: BillPrice[] = [];
  hasVAT = false;
  includeVAT = true;
  to?: Party;
  from?: Party;
  toContact?: Party;
  fromContact?: Party;
  shipTo?: Party;
  shipBy?: Party;
  user?: Party;
  branch?: Party;
  info: Record<string, unknown> | null = null;
  drugAllergies: DrugAllergy[] = [];
  documentNo?: string;
  status?: string;
  thaiBahtCalculation?: ThaiBahtCalculation;
  /** True while a service stores the document: its lines are closed. */
  isSyncing = false;

  itemType?: string;
  refNo?: string | null;
  refNo2?: string | null;
  documentRemark?: string | null;
  remark?: string | null;
  date?: string;
  dueDate?: string;
  sentDate?: string;
  creditSaleDays?: number;
  canceledAt?: string | null;
  quotation?: DocumentLink | null;
  deliveryNote?: DocumentLink | null;
  billingNote?: DocumentLink | null;

  /** The price of the goods before and after the bill's discount. */
  totalBeforeDiscount?: number | null;
  totalAfterDiscount?: number | null;
  taxableValue?: number | null;
  nonTaxableValue?: number | null;
  protected _materialTotal?: number | null;
  protected _subtotal?: number | null;
  protected _grandTotal?: number | null;
  protected _vat?: number | null;
  private _foundMultipleVATTypeItems = false;

  _rev?: string;
  _key?: string;
  $createdAt?: string | null;
  $updatedAt?: string | null;
  $syncedAt?: string | null;

  get materialTotal(): number | null | undefined {
    return this._materialTotal;
  }

  set materialTotal(amount: number | null | undefined) {
    this._materialTotal = amount;
  }

  get subtotal(): number | null | undefined {
    return this._subtotal;
  }

  set subtotal(amount: number | null | undefined) {
    this._subtotal = amount;
  }

  get grandTotal(): number | null | undefined {
    return this._grandTotal;
  }

  set grandTotal(amount: number | null | undefined) {
    this._grandTotal = amount;
  }

  get vat(): number | null | undefined {
    return this._vat;
  }

  /** VAT is on and the lines are of several VAT types: a discount of the whole bill can't be split over them. */
  get foundMultipleVATTypeItems(): boolean {
    return this._foundMultipleVATTypeItems;
  }

  /** The lines of a document over other documents. */
  get documents(): DocumentSummary[] {
    return this.items as unknown as DocumentSummary[];
  }

  set documents(documents: DocumentSummary[]) {
    this.items = documents as unknown as DocumentLine[];
  }

  get hasItems(): boolean {
    return this.items.length > 0;
  }

  get numItems(): number {
    return this.items.length;
  }

  get toFullAddress(): string {
    return fullAddress(this.to);
  }

  get fromFullAddress(): string {
    return fullAddress(this.from);
  }

  get toContactFullAddress(): string {
    return fullAddress(this.toContact);
  }

  get fromContactFullAddress(): string {
    return fullAddress(this.fromContact);
  }

  get shipToFullAddress(): string {
    return fullAddress(this.shipTo);
  }

  get shipByFullAddress(): string {
    return fullAddress(this.shipBy);
  }

  setTo(party?: Party | null): void {
    this.to = partyRecord(party, BUYER_FIELDS);
  }

  setFrom(party?: Party | null): void {
    this.from = partyRecord(party, PARTY_FIELDS);
  }

  setUser(party?: Party | null): void {
    this.user = partyRecord(party, PARTY_FIELDS);
  }

  setBranch(branch?: Party | null): void {
    this.branch = partyRecord(branch, CONTACT_FIELDS);
  }

  setToContact(contact?: Party | null): void {
    this.toContact = partyRecord(contact, CONTACT_FIELDS);
  }

  setFromContact(contact?: Party | null): void {
    this.fromContact = partyRecord(contact, CONTACT_FIELDS);
  }

  setShipTo(contact?: Party | null): void {
    this.shipTo = partyRecord(contact, CONTACT_FIELDS);
  }

  setShipBy(contact?: Party | null): void {
    this.shipBy = partyRecord(contact, CONTACT_FIELDS);
  }

  getTo(): Party {
    return storedParty(this.to, BUYER_FIELDS);
  }

  getFrom(): Party {
    return storedParty(this.from, CONTACT_FIELDS);
  }

  getToContact(): Party {
    return storedParty(this.toContact, CONTACT_FIELDS);
  }

  getFromContact(): Party {
    return storedParty(this.fromContact, CONTACT_FIELDS);
  }

  getShipTo(): Party {
    return storedParty(this.shipTo, CONTACT_FIELDS);
  }

  getShipBy(): Party {
    return storedParty(this.shipBy, CONTACT_FIELDS);
  }

  setVAT(hasVAT?: boolean | null, includeVAT?: boolean | null): void {
    this.hasVAT = hasVAT === true;
    this.includeVAT = includeVAT !== false;
  }

  setBillPrices(
    entries: readonly (Partial<BillPrice> | StoredBillPrice | null | undefined)[] | null | undefined,
    useDefaults = false,
  ): BillPrice[] {
    this.billPrices = (entries ?? [])
      .filter(entry => !!entry)
      .map(entry => {
        const billPrice = fillModel(new BillPrice(), entry);
        if (useDefaults) billPrice.value = amountOrNull(billPrice.defaultValue);
        return billPrice;
      });
    return this.billPrices;
  }

  setInfo(info: object | null | undefined, deviceId?: string | null): void {
    this.info = info ? { ...info, deviceId } : null;
  }

  setDrugAllergies(allergies?: DrugAllergy[] | null): void {
    this.drugAllergies = allergies ?? [];
    for (const line of this.items) line.foundDrugAllergy = this.findDrugAllergy(line);
  }

  findDrugAllergy(item: { commonName?: string | null }): boolean {
    return !!this.to?._id && isAllergicTo(item.commonName, this.drugAllergies);
  }

  /** The line that more of the same product and unit is added to, or −1. */
  findItem(item: { _id?: string }, options?: { unit?: UnitRecord | null }): number {
    const unit = options?.unit;
    return this.items.findIndex(
      line =>
        line._id === item._id &&
        (!line.unit || (line.unit.name === unit?.name && toNumber(line.unit.contains) === toNumber(unit?.contains))),
    );
  }

  getItem(itemId: string, unitName: string): DocumentLine | null {
    return this.items.find(line => line._id === itemId && line.unit?.name === unitName) ?? null;
  }

  /** Adds to the line of the same product and unit, or appends one. Answers the line's index, or −1. */
  addItem(item: PosItem, quantity: number | null = 1, options: NewLineOptions = {}, forceNewLine = false): number {
    if (this.isSyncing) return -1;
    const added = toNumber(quantity);
    const index = forceNewLine ? -1 : this.findItem(item, options);
    if (index >= 0) {
      const line = this.items[index];
      const sum = withoutNoise(toNumber(line.quantity) + added);
      // Taking away leaves no part of a piece behind, but half a piece may well be added.
      line.quantity = sum < 1 && added <= 0 ? 0 : sum;
      return index;
    }
    if (added <= 0) return -1;
    const line = newLine(item, added, options);
    line.foundDrugAllergy = this.findDrugAllergy(item);
    return this.items.push(line) - 1;
  }

  /** Removes a line; false for a negative index. */
  cancelItemByIndex(index: number): boolean {
    if (!(index >= 0)) return false;
    this.items.splice(index, 1);
    this.ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero();
    return true;
  }

  updateItemContent(index: number, content: ItemContent): void {
    const line = this.items[index];
    if (line) line.content = { ...content };
  }

  /**
   * Locks the bill's discount at 0 while the lines are of several VAT types. Answers false then, true when they
   * are of one type, and null when there is no discount to lock.
   */
  ifMultipleVATTypeInItemsThenSetDiscountBillPriceToZero(): boolean | null {
    const discount = this.billPrices.find(({ slug, enabled }) => slug === 'discount' && enabled);
    this._foundMultipleVATTypeItems = false;
    if (!this.hasVAT || !discount) return null;
    const vatTypes = new Set(this.items.map(line => line.vatType).filter(Boolean));
    this._foundMultipleVATTypeItems = vatTypes.size > 1;
    if (this._foundMultipleVATTypeItems) discount.value = 0;
    discount.editable = !this._foundMultipleVATTypeItems;
    return discount.editable;
  }

  /** Computes the lines and the totals. Nothing is rounded but the grand total. */
  calculate(): void {
    for (const line of this.items) line.calculate?.(this.hasVAT, this.includeVAT, this.to?.customerType);
    const { subtotal, vat, grandTotal, ...values } = documentTotal(this);
    Object.assign(this, values);
    const rounded = this.calculateDecimal(grandTotal, roundingOf(this.thaiBahtCalculation));
    this.takeSums({ subtotal, vat, grandTotal: rounded });
  }

  protected takeSums({ subtotal, grandTotal, vat }: DocumentSums): void {
    this.materialTotal = this.subtotal = subtotal;
    this.grandTotal = grandTotal;
    this._vat = vat;
  }

  /** A grand total in the shop's way of rounding. */
  calculateDecimal(amount: number, mode?: Rounding | null): number {
    if (mode === 'roundUp') return Math.ceil(withoutNoise(amount));
    if (mode === 'roundDown') return Math.floor(withoutNoise(amount));
    if (mode !== 'satang') return amount;
    const satang = toSatang(Math.abs(amount));
    const quarters = [13, 38, 63, 88].filter(limit => satang % 100 >= limit).length;
    return Math.sign(amount) * (Math.floor(satang / 100) + quarters / 4);
  }

  /** "YYMMDD-" of the date (today without one) and eight random characters. */
  generateDocumentNo(date?: unknown): string {
    this.documentNo = `${format(readDate(date) ?? new Date(), 'yyMMdd')}-${randomCode(8)}`;
    return this.documentNo;
  }

  getBillPriceData(): StoredBillPrice[] {
    return this.billPrices
      .filter(({ slug }) => !!slug)
      .map(entry => ({
        _id: entry._id || null,
        slug: entry.slug!,
        name: entry.name || null,
        value: toNumber(entry.value) || null,
        price: entry.price || null,
        priceType: entry.priceType || null,
        editabled: entry.editable ?? null,
        isDiscount: entry.isDiscount ?? null,
        isInclude: entry.isInclude === true,
        enabled: entry.enabled !== false,
      }));
  }

  getItemData(): StoredLine[] | DocumentSummary[] {
    return this.items.map(storedLine);
  }

  /** The totals leave under their plain names. */
  override toJSON(): Record<string, unknown> {
    const { materialTotal, subtotal, grandTotal, vat } = this;
    return { ...super.toJSON(), materialTotal, subtotal, grandTotal, vat };
  }
}
