/*
 * Checks in both directions when a drug should raise a warning for a recorded allergy: spellings,
 * abbreviations, salts and Thai names that must match, and different drugs that share only a salt,
 * a form or a strength and must not. The names run through `isAllergicTo` and the word lists
 * behind it, so a change to a sound rule or a list can turn rows of either kind.
 */
import { expect, it } from 'vitest';
import { kebabCase } from '../../../contracts/rules';
import { isAllergicTo } from './drug-allergy';

// Strengths and forms in the names matter. "Calcium" alone is contained in "Atorvastatin calcium"
// and would warn at once; with "600 mg" the salt rule decides, and a single shared salt isn't
// enough. "Penicellin" passes as a misspelling: with double letters reduced, "penicelin" is one
// wrong letter from "penicilin". "Ferrous sulfate" doesn't meet "Sulfa drugs", since sulfate is
// sorted out as a salt and only iron is left to compare.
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
  ['Morphine sulfate', 'Morp', true],
  ['Morphine sulfate', 'Morp inj', true],
  ['Benzylpenicillin', 'Penicillin G', true],
  ['Sulfamethoxazole + Trimethoprim', 'Sulfa drugs', true],
  ['Sulfadiazine', 'แพ้ยากลุ่ม sulpha', true],
  ['Phenoxymethylpenicillin 250 mg', 'Penicillins', true],
  ['Ibuprofen 400 mg', 'ASA, ibuprophen และ naproxen', true],
  ['Amoxicillin 500 mg', 'แพ้amoxผื่นขึ้น', true],
  ['Indometacin 25 mg', 'Indomethacin cap', true],
  ['Amoxicillin trihydrate', 'Amoxicilin 250', true],
  ['Penicillin V', 'Penicellin G', true],
  ['Tetracycline eye ointment', 'Tetracyclines', true],
  ['ซัลฟาไดอะซีน 500 มก.', 'แพ้ยากลุ่มซัลฟา', true],
  ['ยาเม็ดเพนิซิลลินวี', 'ยาฉีดเพนนิซิลิน', true],
  ['ไอบูโพรเฟน 400 มก.', 'แอสไพรินและไอบูโพรเฟนชนิดน้ำ', true],
  ['Magnesium sulphate 50%', 'Aspirin, magnesium sulfate inj', true],
  ['Vitamin B12 1000 mcg', 'vit. B 12', true],
  ['Isoniazid (INH) 100 mg', 'INH, rifampicin', true],
  ['Sodium valproate 200 mg', 'Valproate semisodium', true],
  ['Acetylsalicylic acid', 'Salicylic acid 2%', true],
  ['Ibuprofen 500 mg tablet', 'Paracetamol 500 mg tablet', false],
  ['Naproxen sodium', 'Diclofenac sodium', false],
  ['Folic acid', 'Mefenamic acid', false],
  ['Betahistine dihydrochloride', 'Cetirizine dihydrochloride', false],
  ['Timolol ophthalmic solution 0.5%', 'Chloramphenicol ophthalmic solution 0.5%', false],
  ['Metformin HCl', 'INH', false],
  ['Fluticasone propionate nasal spray', 'Clobetasol propionate nasal spray', false],
  ['Pantoprazole sodium sesquihydrate', 'Azithromycin sesquihydrate', false],
  ['Estradiol valerate', 'Betamethasone valerate', false],
  ['Olmesartan medoxomil 10000 IU', 'Nystatin 10000 IU', false],
  ['Ferrous sulfate', 'Sulfa drugs', false],
  ['Methyldopa 250 mg', 'Methyl salicylate', false],
  ['Calcium 600 mg', 'Atorvastatin calcium', false],
  ['Losartan potassium', 'Potassium chloride', false],
  ['Vitamin B1 100 mg', 'Vitamin B6 100 mg', false],
  ['Chlorpromazine', 'Chlorpheniramine', false],
  ['Hydralazine', 'Hydroxyzine', false],
  ['เมทฟอร์มิน ไฮโดรคลอไรด์', 'เซทิริซีน ไฮโดรคลอไรด์', false],
  ['เบตาฮีสทีนไดไฮโดรคลอไรด์ชนิดเม็ด', 'เซทิริซีนไดไฮโดรคลอไรด์ชนิดเม็ด', false],
  ['ยาหยอดตา ทิโมลอล 5 มิลลิลิตร', 'ยาหยอดตา คลอแรมเฟนิคอล 5 มิลลิลิตร', false],
  ['กรดโฟลิก ชนิดรับประทาน', 'กรดเมเฟนามิก ชนิดรับประทาน', false],
  ['', 'paracetamol', false],
  ['Paracetamol', '—', false],
])('%s for somebody allergic to %s: %s', (drug, allergen, warns) => {
  // The keyword is derived from the name, so `isAllergicTo` goes back to the name, whose commas
  // still separate several drugs.
  expect(isAllergicTo(drug, [{ name: allergen, keyword: kebabCase(allergen) }])).toBe(warns);
});

it('goes by the name of an allergy that lacks its keyword', () => {
  // An empty keyword must fall through to the name, not just a null one; otherwise the allergy
  // would be skipped without a warning.
  expect(isAllergicTo('Aspirin 81 mg', [{ name: 'Aspirin', keyword: '' }])).toBe(true);
});
