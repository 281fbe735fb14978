/*
 * Supplies the discount and VAT rows at the foot of a new receipt, filling a new `BillPrice` from
 * each fixed template on every call.
 */
import { BillPrice } from '../../core/documents';
import { fillModel } from '../../core/records';

/**
 * Templates, never handed out themselves. The discount stands before the VAT, and only the VAT
 * brings a value, 7.
 */
const DEFAULTS = [
  {
    _id: 'receipt_prices:discount',
    name: 'receipt.price.discount',
    slug: 'discount',
    priceType: 1,
    orderIndex: 0,
    isDiscount: true,
    enabled: true,
    editable: true,
    isInclude: false,
    canChangeInclude: false,
    canChangeNumeric: true,
  },
  {
    _id: 'receipt_prices:vat7',
    name: 'receipt.price.vat',
    slug: 'vat7',
    priceType: 1,
    orderIndex: 1,
    isDiscount: false,
    enabled: true,
    editable: true,
    isInclude: false,
    canChangeInclude: true,
    canChangeNumeric: false,
    defaultValue: 7,
  },
];

/** The foot of a new receipt: made anew each time, as receipts change theirs. */
export const getBillPrices = (): BillPrice[] => DEFAULTS.map(fields => fillModel(new BillPrice(), fields));
