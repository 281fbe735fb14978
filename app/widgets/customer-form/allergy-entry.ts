import { kebabCase } from '../../../contracts/rules';

export interface AllergyEntry {
  name: string;
  keyword: string;
  symptom: string;
  seriousness: string;
}

/** Null without a drug. The keyword is what products are compared with: an empty one would never warn. */
export function allergyEntry(drug: string, symptom: string, seriousness: string): AllergyEntry | null {
  const keyword = kebabCase(drug);
  return keyword ? { name: drug.trim(), keyword, symptom: symptom.trim(), seriousness: seriousness.trim() } : null;
}

/**
 * The form must not let an allergy through that it can't keep: one whose name is marks alone, such as "-", or of which
 * only the symptom or the seriousness is given.
 */
export function lacksDrug(drug: string, symptom: string, seriousness: string): boolean {
  return !!(drug + symptom + seriousness).trim() && !kebabCase(drug);
}
