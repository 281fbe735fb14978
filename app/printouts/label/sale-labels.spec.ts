/*
 * Checks how receipt lines become labels, and what the label viewer's form starts with. The first
 * group calls `saleLabels` and `dispensing` directly; the second sends a product through
 * `labelToEdit` and the form and reads the content back. The first import is there for its effect
 * alone: it loads Angular's compiler.
 */
import '@angular/compiler';
import { describe, expect, it } from 'vitest';
import { type DocumentLine, PosItem, Receipt } from '../../core/documents';
import { createLabelFormGroup, fillLabelForm, labelFormContent } from './label-form-group';
import { dispensing, labelToEdit, saleLabels } from './sale-labels';

const remarks = { remark: 'แก้ปวด', customer: 'ดื่มน้ำตามมากๆ' };
const labelOf = (line: DocumentLine) => saleLabels([line], {})[0];

describe('the labels of a sale', () => {
  it('fall back on the product’s remarks, but not for advice that the pharmacist has struck out', () => {
    expect(labelOf({ displayName: 'พารา', remarks })).toMatchObject({
      medicine: 'พารา',
      medicineDescription: 'แก้ปวด',
      suggestion: 'ดื่มน้ำตามมากๆ',
      isPrintLabelAfterPaid: true,
      displayDosageTable: true,
    });
    // `hasUpdate` switches the fallback off, so the emptied advice stays empty although the
    // product's remarks offer some.
    expect(labelOf({ remarks, content: { hasUpdate: true, suggestion: '' } }).suggestion).toBe('');
  });

  it('follow the product’s own switch for printing after payment', () => {
    const product = Object.assign(new PosItem(), { isPrintLabelAfterPaid: false });
    product.setContent();
    expect(labelOf({ content: product.content }).isPrintLabelAfterPaid).toBe(false);
  });

  it('say the same when they are made from the stored receipt', () => {
    const content = { hasUpdate: true, suggestion: '', numLunch: '1/2', numDinner: 'ครึ่ง', displayDosageTable: false };
    const receipt = Object.assign(new Receipt(), { items: [{ displayName: 'พารา', remarks, content }] });
    const [stored] = receipt.prepareReceipt('receipts:1', null).items as DocumentLine[];
    // `labelOf` copies `hasUpdate` along with the rest of the content. It is taken out here, so
    // the stored line need not carry it, but must still give the empty suggestion and not the
    // product's remark.
    const { hasUpdate: _, ...atTheCounter } = labelOf(receipt.items[0]) as typeof content;
    expect(labelOf(stored)).toMatchObject(atTheCounter);
  });

  it('name the pharmacist of the settings, else the one at the counter', () => {
    const user = { pharmacistName: 'ภก. สมชาย', licenseNo: 'ภ.1234' };
    // Name and licence number are chosen separately: the settings give only a name, so the number
    // still comes from the user. Months count from 0, hence January.
    expect(dispensing('มาลี', { content_from: 'ภญ. อรทัย' }, user, new Date(2031, 0, 5))).toEqual({
      date: '05/01/2031',
      to: 'มาลี',
      from: 'ภญ. อรทัย',
      licenseNo: 'ภ.1234',
    });
  });
});

describe('the label viewer', () => {
  // The lot that expires first has nothing left, and of the other two `orderIndex` 1 goes before
  // 2, so 3 February 2031 is expected. At 05:00 UTC the calendar day is the same in Thailand.
  const stocks = [
    { quantity: 0, orderIndex: 0, expiredDate: '2030-01-01T05:00:00.000Z' },
    { quantity: 5, orderIndex: 2, expiredDate: '2032-01-01T05:00:00.000Z' },
    { quantity: 5, orderIndex: 1, expiredDate: '2031-02-03T05:00:00.000Z' },
  ];
  const item = { remarks, stocks, dosageUnitName: 'เม็ด', content: { dosage: 1, numLunch: '1/2', numDinner: 2 } };
  const shown = (held?: DocumentLine['content']) => {
    const form = createLabelFormGroup();
    fillLabelForm(form, labelToEdit(item, held));
    return labelFormContent(form);
  };

  it('starts with the product’s label and the lot that is sold first, and loses no dose on the way', () => {
    // The held content lacks `hasUpdate`, so its dosage of 3 is passed over for the product's 1.
    expect(shown({ dosage: 3 })).toMatchObject({
      dosage: '1',
      unit: 'เม็ด',
      numBreakfast: '',
      numLunch: '1/2',
      numDinner: 2,
      medicineDescription: 'แก้ปวด',
      exp: '03/02/2031',
    });
  });

  it('shows an edited label as it was left', () => {
    // The empty unit must survive: `labelToEdit` falls back with `??`, which lets an empty text
    // stand.
    const edited = { unit: '', numLunch: 'ครึ่ง', medicineDescription: 'ลดไข้', suggestion: '', exp: '04/05/2031' };
    expect(shown({ ...edited, hasUpdate: true })).toMatchObject(edited);
  });
});
