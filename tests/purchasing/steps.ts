import { pickParty } from '../documents/form-steps';
import type { Till } from '../support';

export const VIEW = 'sv-document-view';
export const DIALOG = 'sv-report9-create-modal';

/** Opens the form of a new document with its supplier, and the picker over it. */
export async function beginPurchase(till: Till, kind: string, supplier: string): Promise<void> {
  await till.click('#database-button');
  await till.press(`${kind} /`);
  await till.press(`เพิ่ม${kind}`, 'sv-nav-card-component');
  await pickParty(till, 'from', supplier);
  await till.press('เพิ่มสินค้า', '.sv-bar');
}

/** Saves the form, and gives the document's number. */
export async function savePurchase(till: Till, button: string, supplier: string): Promise<string> {
  await till.press(button, '.sv-bar');
  await till.sees(supplier, VIEW);
  return till.text(`${VIEW} h1`);
}

/** In the dialog of the lots, which is open. */
export async function takeIn(till: Till): Promise<void> {
  await till.press('นำเข้าสต๊อกสินค้า', DIALOG);
  await till.press('ตกลง', 'sv-datepicker');
  await till.answer('นำเข้าสต๊อกสินค้า');
}
