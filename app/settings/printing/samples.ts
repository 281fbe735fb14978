/*
 * Holds the invented content of the test prints. The fixed parts are constants, while the receipt
 * and the label data are built on request for a date that the caller passes, so the same date
 * gives the same dates on paper. The receipt is a real Receipt taken through item, customer,
 * calculation and payment in that order; the label is a plain record.
 */
import { addYears, format } from 'date-fns';
import { PosItem, PriceType, Receipt } from '../../core/documents';
import { fillModel } from '../../core/records';
import type { DrugLabel, LabelHeader, ReceiptSlipShop, SlipBillPrice } from '../../printouts';

/**
 * Added to the shop, the pharmacist and the patient, so that a test label can't be mistaken for
 * that of a real medicine.
 */
const MARK = ' (ตัวอย่างการพิมพ์ฉลากยา)';
const DAY = 'dd/MM/yyyy';

export const SAMPLE_LOGO = 'assets/samples/shop-logo.svg';
export const SAMPLE_MESSAGE = 'ขอให้มีความสุข และสุขภาพแข็งแรง';

export const SAMPLE_BILL_PRICES: readonly SlipBillPrice[] = [
  { name: 'ส่วนลด', priceType: PriceType.PERCENTAGE, price: 0, enabled: true },
];

// No telephone has this number: nobody can be paid through the code on a test slip.
export const SAMPLE_SHOP: ReceiptSlipShop = {
  name: 'ร้านยาตัวอย่าง',
  phoneNumber: '02-000-0000',
  email: 'shop@example.com',
  qrCode: '0000000000',
  qrName: 'ร้านยาตัวอย่าง',
};

export const SAMPLE_LABEL_HEADER: LabelHeader = {
  shopName: `ร้านยาตัวอย่าง${MARK}`,
  address: '1 ถนนตัวอย่าง กรุงเทพมหานคร 10200',
  contact: '02-000-0000',
};

/**
 * Also gives createReceiptMockup the type of its optional customer, so changing a field here
 * changes what callers must pass.
 */
export const SAMPLE_CUSTOMER = {
  _id: 'customers:sample_customer',
  name: 'สมใจ ตัวอย่าง',
  email: 'customer@example.com',
  phoneNumber: '080-000-0000',
  taxId: '0000000000000',
  address: '2 ถนนตัวอย่าง',
  province: 'กรุงเทพมหานคร',
  postalCode: '10200',
  branchName: 'สำนักงานใหญ่',
  branchCode: '00000000',
};

/** One strip for 1,000 baht, paid in cash. */
export function createReceiptMockup(paidAt: Date, customer?: typeof SAMPLE_CUSTOMER): Receipt {
  const receipt = new Receipt();
  const product = fillModel(new PosItem(), { displayName: 'ยาใจ (SAMPLE)', pricePerUnit: 1000 });
  // The unit repeats the price of the product; both have to be changed together to keep the sample
  // consistent.
  receipt.addItem(product, 1, { unit: { name: 'แผง', pricePerUnit: 1000 } });
  if (customer) receipt.setTo(customer);
  // Runs after the item and the customer are in and before the payment, which relies on a finished
  // receipt.
  receipt.calculate();
  receipt.documentNo = '888888888888';
  // The cash part of 1000 equals one strip at 1000, and the other ways of paying take nothing.
  receipt.pay(1050, { cash: 1000, credit: 0, qrcode: 0, halfHalf: 0 }, false, { paidAt });
  return receipt;
}

/**
 * The expiry date is reckoned from the given day: 29/02/2024 gives 29/02/2028. The doses are fixed
 * numbers, and of the three meal switches just one is on.
 */
export function sampleLabelData(today: Date): DrugLabel {
  return {
    date: format(today, DAY),
    exp: format(addYears(today, 4), DAY),
    from: `ภญ.ใจดี${MARK}`,
    licenseNo: '8888888888888',
    to: `สมใจ${MARK}`,
    medicine: '(SAMPLE) ยาน้ำลดกรด อะลูมินา-แมกนีเซีย',
    medicineDescription: 'บรรเทาอาการปวดท้อง จุกเสียด แน่นท้อง เนื่องจากมีกรดมากในกระเพาะอาหาร',
    takeDescription: '',
    suggestion: '(SAMPLE) รับประทานหลังอาหาร และก่อนนอน หรือเมื่อมีอาการ',
    dosage: 1,
    unit: 'ช้อนชา',
    times: 4,
    hours: 4,
    beforeMeals: false,
    afterMeals: false,
    immediatelyAfterMeals: true,
    numBreakfast: 1,
    numLunch: 1,
    numDinner: 1,
    numBeforeBed: 1,
  };
}
