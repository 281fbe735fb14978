import { expect, it } from 'vitest';
import { kebabCase } from '../../../contracts/rules';
import { isAllergicTo } from './drug-allergy';

it.each([
  ['Paracetamol 500mg', 'paracetamol', true],
  ['Paracetamol', 'Paracetamol 500 mg', true],
  ['Paracetamol 325 mg', 'Paracetamol 500 mg', true],
  ['ParaCetamol', 'paracetamol', true],
  ['พารา\u200bเซตามอล 500 มก.', 'พาราเซตามอล', true], // copied text may hold invisible characters
  ['ยาน้\u0e4d\u0e32เชื่อมซิงค์', 'ยาน้ำเชื่อมซิงค์', true],
  ['Amoxicillin+Clavulanate', 'Clavulanic acid / Amoxicillin', true],
  ['Amoxycillin', 'Amoxicillin', true],
  ['Cephalexin', 'Cefalexin 250 mg', true],
  ['Co-trimoxazole', 'Cotrimoxazole', true],
  ['Penicillin V', 'Penicillin G', true],
  ['Diclofenac sodium', 'Diclofenac potassium', true],
  ['Ibuprofen 500 mg tablet', 'Paracetamol 500 mg tablet', false],
  ['Naproxen sodium', 'Diclofenac sodium', false],
  ['Folic acid', 'Mefenamic acid', false],
  ['', 'paracetamol', false],
  ['Paracetamol', '—', false],
])('%s for somebody allergic to %s: %s', (drug, allergen, warns) => {
  expect(isAllergicTo(drug, [{ keyword: kebabCase(allergen) }])).toBe(warns);
});

it('goes by the name of an allergy that lacks its keyword', () => {
  expect(isAllergicTo('Aspirin 81 mg', [{ name: 'Aspirin', keyword: '' }])).toBe(true);
});
