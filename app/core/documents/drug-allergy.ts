import { kebabCase } from '../../../contracts/rules';

/** A drug that a customer doesn't tolerate. */
export interface DrugAllergy {
  _id?: string;
  /** The drug's name in kebab case. */
  keyword?: string | null;
  name?: string | null;
  symptom?: string | null;
  seriousness?: string | null;
}

/** The words of a drug's name in one spelling: amoxycillin is amoxicillin, cephalexin is cefalexin. */
function wordsOf(name: string | null | undefined): string[] {
  const words = kebabCase(name?.normalize('NFKC')).replaceAll('ph', 'f').replaceAll('y', 'i');
  return words.split('-').filter(Boolean);
}

/** Words that stand in the names of many drugs: salts, forms and measures. */
const COMMON_WORDS = new Set(
  wordsOf(`
    sodium potassium calcium magnesium aluminium chloride hydrochloride bromide hydrobromide sulfate phosphate nitrate
    acetate citrate maleate tartrate succinate fumarate lactate gluconate carbonate bicarbonate besylate mesylate oxide
    hydroxide monohydrate dihydrate trihydrate anhydrous
    tablet tablets capsule capsules syrup suspension solution injection cream ointment lotion drops powder spray
    coated release extended sustained vitamin vitamins complex compound forte extract milligram units
    ยาเม็ด ชนิดเม็ด แคปซูล ยาน้ำ ชนิดน้ำ น้ำเชื่อม มิลลิกรัม
  `),
);

const namesSubstance = (word: string) => word.length > 4 && !COMMON_WORDS.has(word);

/**
 * Whether an allergy and a drug name the same substance. One may name more than the other ("paracetamol" and
 * "Paracetamol 500 mg"), and both may go on differently: whoever doesn't tolerate penicillin G is warned of penicillin
 * V. A warning too many costs a look, one too few may cost a life. An empty name says nothing.
 */
export function isAllergicTo(commonName: string | null | undefined, allergies: readonly DrugAllergy[]): boolean {
  const words = wordsOf(commonName);
  const drug = words.join('');
  if (!drug) return false;
  return allergies.some(({ keyword, name }) => {
    const others = wordsOf(keyword || name);
    const allergen = others.join('');
    if (!allergen) return false;
    // Compared without blanks and hyphens: "Co-trimoxazole" is also written "Cotrimoxazole".
    if (drug.includes(allergen) || allergen.includes(drug)) return true;
    return words.some(word => namesSubstance(word) && others.includes(word));
  });
}
