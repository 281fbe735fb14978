import { kebabCase } from '../../../contracts/rules';
import { type Ingredient, ingredientsOf, soundOf } from './drug-names';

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
const SHORTEST_MISSPELLING = 8;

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
  if (/^vitamin[a-k]\d*$/.test(avoided)) return avoided === given;
  if (avoided.length >= SHORTEST_ABBREVIATION && given.startsWith(avoided)) return true;
  const [shorter, longer] = [soundOf(avoided), soundOf(given)].sort((one, other) => one.length - other.length);
  if (shorter === longer) return true;
  if (shorter.length >= SHORTEST_STEM && longer.includes(shorter)) return true;
  return shorter.length >= SHORTEST_MISSPELLING && isOneLetterApart(shorter, longer);
}

function isOneLetterApart(shorter: string, longer: string): boolean {
  const at = [...shorter].findIndex((letter, place) => letter !== longer[place]);
  return shorter.slice(shorter.length === longer.length ? at + 1 : at) === longer.slice(at + 1);
}
