import { kebabCase } from '../../../contracts/rules';
import { type Ingredient, ingredientsOf, likenessOf } from './drug-names';

/** A drug that a customer doesn't tolerate. */
export interface DrugAllergy {
  _id?: string;
  /** The drug's name in kebab case. */
  keyword?: string | null;
  name?: string | null;
  symptom?: string | null;
  seriousness?: string | null;
}

/** "Amox" stands for amoxicillin; fewer letters begin too many names. */
const SHORTEST_ABBREVIATION = 4;
/** "Penicillin" is in benzylpenicillin; fewer letters are in other names by chance. */
const SHORTEST_STEM = 5;
/** Shorter names of different drugs may be one letter apart. */
const SHORTEST_MISSPELLING = 6;
const SHORTEST_TWICE_MISSPELT = 9;
const VITAMIN = /^vitamin[a-k]\d*$/;

/**
 * Whether an allergy and a drug name the same substance: when one name holds the other as it stands, or when they share
 * a substance, however it is spelt and whatever stands around it. A missed warning may cost a life, and a pharmacist who
 * is warned all day stops reading. Classes of drugs, brands and translations are not known here.
 */
export function isAllergicTo(commonName: string | null | undefined, allergies: readonly DrugAllergy[]): boolean {
  const drug = kebabCase(commonName);
  if (!drug || !allergies.length) return false;
  const ingredients = ingredientsOf(commonName ?? '');
  return allergies.some(({ keyword, name }) => {
    const allergen = kebabCase(keyword || name);
    if (!allergen) return false;
    if (drug.includes(allergen) || allergen.includes(drug)) return true;
    // The name still has the commas between several drugs, which the keyword has lost.
    const entry = name && kebabCase(name) === allergen ? name : allergen;
    return ingredientsOf(entry).some(avoided => ingredients.some(given => isSame(avoided, given)));
  });
}

function isSame(avoided: Ingredient, given: Ingredient): boolean {
  if (avoided.substances.some(one => given.substances.some(other => namesSame(one, other)))) return true;
  return isSaltIn(avoided, given) || isSaltIn(given, avoided);
}

/** Where a salt is the drug itself, as magnesium sulfate is, all of it must be there. */
function isSaltIn(salt: Ingredient, other: Ingredient): boolean {
  if (salt.substances.length || !salt.salts.length) return false;
  if (other.substances.length && salt.salts.length < 2) return false;
  return salt.salts.every(part => other.salts.includes(part));
}

function namesSame(avoided: string, given: string): boolean {
  const byLength = (one: string, other: string) => one.length - other.length;
  const [short, long] = [avoided, given].sort(byLength);
  // Vitamin B without a number is all of them.
  if (VITAMIN.test(short)) return short === long || (short === 'vitaminb' && long.startsWith(short));
  if (short.length >= SHORTEST_ABBREVIATION && long.startsWith(short)) return true;
  // An entry may be shorter still: "para, ibu".
  if (/^[a-z]+$/.test(avoided) && given.startsWith(avoided)) return true;
  const [shorter, longer] = [likenessOf(avoided), likenessOf(given)].sort(byLength);
  if (shorter === longer) return true;
  if (shorter.length >= SHORTEST_STEM && longer.includes(shorter)) return true;
  if (shorter.length < SHORTEST_MISSPELLING) return false;
  // Drugs of one family differ at the beginning of their names, where nobody misspells.
  const isLong = longer.length >= SHORTEST_TWICE_MISSPELT && shorter[0] === longer[0];
  return isWithin(isLong ? 2 : 1, shorter, longer);
}

/** A slip is a letter too many, a wrong one, or two that have changed places. */
function isWithin(slips: number, one: string, other: string): boolean {
  if (one === other) return true;
  if (one[0] === other[0]) return isWithin(slips, one.slice(1), other.slice(1));
  if (!slips) return false;
  const after = (mine: number, theirs: number) => isWithin(slips - 1, one.slice(mine), other.slice(theirs));
  return after(1, 0) || after(0, 1) || after(1, 1) || (one[0] === other[1] && one[1] === other[0] && after(2, 2));
}
