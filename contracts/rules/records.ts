// The stored records that the pages and the server both read. They are type aliases, not interfaces, because
// only an alias fits the plain field map of the databases. Stored texts may be empty and stored numbers null.

/** A moment as records carry it: ISO text, a date, or a time stamp of the cloud. */
export type RecordDate = string | Date | { seconds: number };

export type BranchLink = { _id?: string; branchId?: string; name?: string; branchName?: string };

export type PersonLink = { _id?: string; name?: string };

/** Points from one document to another that was made from it or that it was made from; to a delivery note, with its day. */
export type DocumentLink = {
  _id?: string;
  documentNo?: string;
  createdAt?: string;
  sentDate?: string;
  /** Of a delivery note: the pending lots that its goods left the stock as. */
  lotIds?: string[];
};

export type Bookkeeping = {
  _rev?: string;
  _deleted?: boolean;
  type?: string;
  $createdAt?: string | null;
  $updatedAt?: string | null;
  $syncedAt?: string | null;
  $deletedAt?: string | null;
};

/** A unit of measure, kept inside its product. */
export type UnitRecord = {
  _id?: string;
  name?: string;
  /** How many smallest units it holds. */
  contains?: number;
  relateContains?: number;
  isDefault?: boolean;
  /** False hides the unit from the sale screen's product list. */
  unitPOSDisplay?: boolean;
  barcode?: string | null;
  barcodes?: string[];
  sku?: string;
  min?: number | null;
  costPerUnit?: number | '' | null;
  pricePerUnit?: number | '' | null;
  shelf?: string;
  rows?: number | '' | null;
  weight?: number | null;
  weightUnit?: string;
  date?: string;
  /** Stock of the branch, filled in while a page shows it. */
  sumQuantity?: number | null;
  prices?: PriceRecord[];
  stocks?: StockLot[];
};

/** A selling price: one for each product, branch, unit and customer type. */
export type PriceRecord = Bookkeeping & {
  _id?: string;
  name?: string;
  itemId?: string;
  unitId?: string;
  unitName?: string;
  customerType?: string;
  customerTypeText?: string;
  pricePerUnit?: number | null;
  isDefault?: boolean;
  isNotDefault?: boolean;
  branch?: BranchLink;
  date?: string;
};

/** Goods of one product, branch and unit that were received together. */
export type StockLot = Bookkeeping & {
  _id?: string;
  key?: string;
  /** "pending": sold or delivered goods that the server has not yet taken from the lots. */
  stockType?: string;
  status?: string;
  itemId?: string;
  unitId?: string;
  unitName?: string;
  unit?: UnitRecord & { unitId?: string; noticeExpireBeforeDays?: number[] | null };
  branch?: BranchLink;
  branchId?: string;
  quantity?: number;
  addedQuantity?: number;
  date?: RecordDate;
  createdAt?: string;
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;
  costPerUnit?: number | '' | null;
  pricePerUnit?: number | '' | null;
  defaultPricePerUnit?: number;
  /** On a receipt: how often its cost was corrected by hand. Of two copies, the one with more knows the cost. */
  costCorrections?: number;
  /** Place in the order of selling, lowest first. */
  orderIndex?: number;
  /** The lot holds what was sold beyond the stock. */
  negative?: boolean;
  isUsed?: boolean;
  canceledAt?: string | null;
  remark?: string;
  refId?: string;
  receipt?: { _id?: string; documentNo?: string; paidAt?: string | null };
  deliveryNote?: { _id?: string; documentNo?: string; sentDate?: string | null };
  goodsReceipt?: SupplierLink;
  purchaseOrder?: DocumentLink;
  /** Of goods that a cancelled sale gave back: how they had come into the branch. */
  arrival?: LotArrival;
  user?: PersonLink | null;
  sumInStock?: number | null;
};

export type LotArrival = { addedQuantity?: number; date?: RecordDate; goodsReceipt?: SupplierLink };

/** A goods receipt, with its supplier. */
type SupplierLink = DocumentLink & { from?: { _id?: string | null; name?: string | null } };

/** What a drug label says. */
export type ItemContent = {
  medicineDescription?: string;
  takeDescription?: string;
  suggestion?: string;
  dosage?: string | number;
  times?: string | number;
  hours?: string | number;
  unit?: string;
  /** "DD/MM/YYYY". */
  exp?: string;
  beforeMeals?: boolean;
  afterMeals?: boolean;
  immediatelyAfterMeals?: boolean;
  breakfast?: boolean;
  lunch?: boolean;
  dinner?: boolean;
  beforeBed?: boolean;
  numBreakfast?: number | string;
  numLunch?: number | string;
  numDinner?: number | string;
  numBeforeBed?: number | string;
  displayDosageTable?: boolean;
  isPrintLabelAfterPaid?: boolean;
  hasUpdate?: boolean;
};

export type ItemRemarks = {
  /** Description of the medicine. */
  remark?: string;
  /** Advice to the customer. */
  customer?: string;
  /** Note to the seller. */
  seller?: string;
  distributor?: string;
};

export type CategoryLink = { _id?: string | null; name?: string };

/** A product. */
export type ItemRecord = Bookkeeping & {
  _id?: string;
  name?: string;
  displayName?: string;
  commonName?: string;
  shortName?: string;
  refCode?: string;
  category?: CategoryLink | null;
  /** "private" or "public"; anything else counts as public. */
  status?: string;
  itemType?: string;
  /** "vat7" when absent. */
  vatType?: string | null;
  noticeExpireBeforeDays?: number[] | number;
  treatmentClasses?: string[];
  /** Drug registers the product is entered in: "report9" to "report13". */
  reports?: string[] | null;
  dosageUnitName?: string;
  manufacturer?: string | null;
  content?: ItemContent;
  remarks?: ItemRemarks;
  isPrintLabelAfterPaid?: boolean;
  openStatus?: boolean;
  openItemDescription?: string;
  units?: UnitRecord[];
  barcodes?: string[];
  keywords?: string;
  slug?: { displayName?: string; commonName?: string; shortName?: string };
  pictureURL?: string;
  costPerUnit?: number | '' | null;
};

export type PromotionTier = { quantity?: number | null; percentage?: number | null };

/** What one type of customer pays under a "discount" promotion. */
export type PromotionOffer = {
  /** False: this type was left out, and pays its usual price whatever that is by now. */
  selected?: boolean;
  discountedPrice?: number | null;
  discountedPercentage?: number | null;
};

/** The promotion of a sale line, as the receipt stores it. */
export type ItemPromotion = {
  _id?: string;
  name?: string;
  promotionType?: string;
  /** "discount": prices by customer type. */
  prices?: Record<string, PromotionOffer | undefined>;
  /** "bundle": the more pieces, the higher the percentage. */
  data?: PromotionTier[] | null;
  customerTypes?: string[];
};

/** One side of a document: shop, branch, customer, supplier, carrier or a member of staff. */
export type Party = {
  _id?: string;
  name?: string;
  customerType?: string;
  phoneNumber?: string;
  email?: string;
  address?: string;
  province?: string;
  postalCode?: string;
  taxId?: string;
  branchName?: string;
  branchCode?: string;
  remark?: string | null;
  /** The customer-history record of the sale. */
  historyId?: string;
  fullAddress?: string;
};

/** A line of the bill's foot: the discount or the VAT. */
export type StoredBillPrice = {
  _id: string | null;
  slug: string;
  name: string | null;
  value: number | null;
  price: number | null;
  priceType: number | null;
  editabled: boolean | null;
  isDiscount: boolean | null;
  isInclude: boolean;
  enabled: boolean;
};

/** What was paid through each channel. */
export type PaymentSplit = { cash: number; credit: number; qrcode: number; halfHalf: number };

export type ReceiptStatus = 'idle' | 'paid' | 'canceled_and_return' | 'canceled_and_no_return';

export type DocumentItemMode = 'item' | 'document';

export type StoredReceiptLine = {
  _id?: string;
  displayName: string;
  name: string;
  product: { name: string };
  itemType: string;
  category: CategoryLink | null;
  barcode: string | null;
  commonName: string;
  /** Null for 0, like the quantity. */
  pricePerUnit: number | null;
  quantity: number | null;
  vatType: string;
  reports: string[] | null;
  price: { name: string; pricePerUnit: number | null };
  subtotal: number | null;
  total: number | null;
  vat: number | null;
  discountPrice: number | null;
  discountPercent: number | null;
  promotion: ItemPromotion | null;
  unit: UnitRecord;
  stock: StockLot | null;
  /** Of a paid receipt: the pending lots of the sale. */
  stocks: StockLot[];
  /** The lots that the sale finally drew from, written by the server when it settles them. */
  useStocks?: StockLot[];
  /** As they were typed into a billing note. */
  lotNo?: string;
  manufacturedDate?: string;
  expiredDate?: string;
  content: ItemContent;
  stockStatus: 'pending' | 'done';
  manufacturer: string | null;
};

/** A whole document as the line of another one: receipts and billing notes over other documents. */
export type DocumentSummary = {
  selectorType?: string;
  quantity: number;
  _id?: string;
  documentNo?: string;
  date?: string;
  refNo?: string;
  refNo2?: string;
  contact?: PersonLink | null;
  to?: PersonLink | null;
  toContact?: PersonLink | null;
  from?: PersonLink | null;
  fromContact?: PersonLink | null;
  subtotal?: number | null;
  deliveryNote?: DocumentLink | null;
  vat?: number | null;
  discountPrice?: number | null;
  grandTotal?: number | null;
  hasVAT?: boolean;
  includeVAT?: boolean;
  itemsLength?: number;
  billPrices?: Partial<StoredBillPrice>[];
  items?: unknown[];
};

/** A sale as the local database and the cloud keep it. */
export type StoredReceipt = {
  _id: string;
  _rev?: string;
  _deleted?: boolean;
  $createdAt?: string | null;
  $updatedAt?: string | null;
  $syncedAt?: string | null;
  type: 'receipt';
  itemType: DocumentItemMode;
  items: StoredReceiptLine[] | DocumentSummary[];
  keywords: string;
  documentNo?: string;
  status?: ReceiptStatus;
  date: string;
  paidAt?: string | null;
  archivedAt?: string | null;
  canceledAt?: string | null;
  paymentChannel?: Partial<PaymentSplit> | number | '' | null;
  cash?: number | null;
  change?: number | null;
  materialTotal?: number | null;
  subtotal?: number | null;
  grandTotal?: number | null;
  totalBeforeDiscount: number | null;
  totalAfterDiscount: number | null;
  taxableValue: number | null;
  nonTaxableValue: number | null;
  billPrices: StoredBillPrice[];
  hasVAT: boolean | null;
  includeVAT: boolean | null;
  thaiBahtCalculation: '' | 'satang' | 'roundUp' | 'roundDown';
  isPromptpayQRWithGrandTotal: boolean;
  inventoryUpdatedAt: string;
  reportUpdatedAt: string;
  info: Record<string, unknown> | null;
  documentRemark: string;
  remark: string;
  from: Party;
  branch: Party;
  user: Party;
  /** Absent for a walk-in sale. */
  to?: Party;
  toContact?: Party;
  fromContact?: Party;
  shipTo?: Party;
  shipBy?: Party;
  creditSaleDays?: number;
  refNo?: string | null;
  refNo2?: string | null;
  sentDate?: string;
  dueDate?: string;
  deliveryNote?: DocumentLink;
  quotation?: DocumentLink;
  billingNote?: DocumentLink;
};
