/*
 * Follows one quotation from its creation to its cancellation, and expects the same four amounts
 * wherever it is shown. The steps build on each other: the number that the app assigns is read
 * from the view once and then used to find the quotation in the list, the PDF and the messages.
 */
import { expect, it } from 'vitest';
import { Till, previewedPdf } from '../support';
import { chooseVat, footOf, pickParty, pickProducts, setDiscount, setQuantity } from './form-steps';

const CLINIC = { _id: 'customers:clinic', type: 'customer', name: 'คลินิก Wichai' };
const [FIRST, SECOND] = ['พาราเซตามอล 500 มก.', 'เซทิริซีน 10 มก.'];
/** 3 × 10 + 30, less 10 %, and 7 % on top. */
const FOOT = ['60.00', '6.00', '3.78', '57.78'];
const VIEW = 'sv-document-view';
const FORM = 'sv-document-form';
const LIST = '.sv-page-list';
const ROW = 'sv-document-row';

/**
 * Strips the sign and the currency, so "-฿6.00" becomes "6.00" and the same texts can be sought in
 * the PDF.
 */
const amountsOf = async (till: Till) => (await footOf(till)).map(amount => amount.replace(/^\D+/, ''));

/**
 * Waits until the list names the text it was searched for, so that a check that follows doesn't
 * read the rows of an earlier search.
 */
async function find(till: Till, text: string): Promise<void> {
  await till.fill({ [`${LIST} sv-search-box input`]: text });
  await till.key('Enter');
  await till.sees(`"${text}"`, `${LIST} .sought`);
}

it('shows one foot in the form, the view, the reopened form and the PDF, and finds the quotation again', async () => {
  const till = await Till.demo();
  await till.write(CLINIC);
  await till.goTo('/database/quotation');
  await till.sees('ยังไม่พบรายการใบเสนอราคา', LIST);
  await till.press('เพิ่มใบเสนอราคา');
  await pickParty(till, 'to', CLINIC.name);
  await till.press('เพิ่มสินค้า', 'sv-page-bar');
  await pickProducts(till, FIRST, SECOND);
  await setQuantity(till, 1, 3);
  await setDiscount(till, 10);
  await chooseVat(till, 'แยกภาษี');
  await expect.poll(() => amountsOf(till)).toEqual(FOOT);

  await till.press('ปิด', 'sv-page-bar');
  // This answer closes the question and not the form, which is still there to be confirmed in the
  // next step.
  expect(await till.answer('ปิด')).toContain('ไม่ต้องการบันทึกข้อมูล');
  await till.press('ยืนยัน', 'sv-page-bar');
  await till.sees('ดำเนินการเพิ่มใบเสนอราคาสำเร็จ');
  await till.sees(CLINIC.name, VIEW);
  expect(await amountsOf(till)).toEqual(FOOT);
  const number = await till.text(`${VIEW} h1`);
  await till.sees(number, `${ROW}[aria-current=true]`);

  await till.press('พิมพ์เอกสาร', VIEW);
  await till.press('กระดาษ A4 สวยงาม', 'ion-popover');
  const paper = (await previewedPdf(till)).text();
  for (const text of [number, 'Wichai', ...FOOT]) expect(paper).toContain(text);

  await till.press('แก้ไข', VIEW);
  await till.sees(SECOND, FORM);
  expect(await amountsOf(till)).toEqual(FOOT);
  await till.fill({ [`${FORM} sv-document-form-footer textarea`]: 'ยืนราคา 30 วัน' });
  await till.press('ยืนยัน', 'sv-page-bar');
  await till.sees(`แก้ไขข้อมูลใบเสนอราคา "${number}" สำเร็จ`);
  await till.sees('ยืนราคา 30 วัน', VIEW);
  expect(await amountsOf(till)).toEqual(FOOT);

  for (const text of [number.slice(0, 10).toLowerCase(), 'คลินิก']) {
    // A search without a match empties the list first. Otherwise the row left from the round
    // before would pass for a find.
    await find(till, 'ไม่มีใคร');
    await till.sees('ไม่พบรายการใบเสนอราคาที่ค้นหา', LIST);
    await find(till, text);
    await till.sees(number, ROW);
  }

  await till.press('แก้ไข', VIEW);
  await till.sees(SECOND, FORM);
  // 500 baht is more than the goods, which come to 60, so the save is refused and the form stays
  // open for the cancellation.
  await setDiscount(till, 500, '฿');
  await till.press('ยืนยัน', 'sv-page-bar');
  await till.sees('ไม่สามารถกำหนดส่วนลดมากกว่าราคาสินค้าได้');
  await till.press('ยกเลิกเอกสาร', FORM);
  expect(await till.answer('ยกเลิกใบเสนอราคา')).toContain(number);
  await till.reaches('/database/quotation');
  // The last search is still in force, so the list reports no match instead of the text for a shop
  // without quotations.
  await till.sees('ไม่พบรายการใบเสนอราคาที่ค้นหา', LIST);
});
