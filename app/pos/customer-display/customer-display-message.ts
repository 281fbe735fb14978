/** A line as the customer may see it: no cost, no lot, no warning. */
export interface DisplayedLine {
  _id?: string;
  displayName?: string;
  unit: { name?: string };
  /** Baht off each piece. */
  discountPrice?: number | null;
  pricePerUnit: number;
  subtotal: number;
  quantity: number;
  thumbnail?: string;
}

export interface DisplayedShop {
  name?: string;
  branchName?: string;
}

export interface DisplayedBuyer {
  _id: string;
  name?: string;
  avatar?: string;
}

export interface DisplayedPayment {
  qrName?: string;
  refQRCode?: string;
  qrCode?: string;
  rawQRCode?: string;
  /** The code carries the amount, so that the customer needn't type it. */
  autoAmount: boolean;
  amount: number;
}

export interface DisplayedThanks {
  change?: number | null;
  cash?: number | null;
  message?: string;
}

/** What the sale screen tells the customer display. The display has no database: this is all it knows. */
export type CustomerDisplayMessage =
  | { module: 'shop'; action: 'update'; data: DisplayedShop }
  | { module: 'item'; action: 'add'; data: DisplayedLine }
  | { module: 'item'; action: 'remove'; data?: Pick<DisplayedLine, '_id' | 'unit'> }
  | { module: 'receipt'; action: 'update'; data: { grandTotal: number } }
  | { module: 'customer'; action: 'update'; data: DisplayedBuyer }
  | { module: 'customer'; action: 'remove' }
  | { module: 'pay'; action: 'present'; data: DisplayedPayment }
  | { module: 'pay'; action: 'dismiss' }
  | { module: 'thankyou'; action: 'present'; data: DisplayedThanks }
  | { module: 'thankyou'; action: 'dismiss' };
