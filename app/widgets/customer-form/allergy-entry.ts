import type { ValidatorFn } from '@angular/forms';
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

/** Refuses a name of marks alone, such as "-": the form must not let an allergy through that it can't keep. */
export const namesDrug: ValidatorFn = ({ value }) =>
  typeof value === 'string' && value.trim() && !kebabCase(value) ? { required: true } : null;
