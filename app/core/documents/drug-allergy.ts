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

/**
 * Whether one of the allergies names the drug, or the drug one of them: "paracetamol" warns of "Paracetamol
 * 500 mg" and the other way round. An empty name or keyword says nothing.
 */
export function isAllergicTo(commonName: string | null | undefined, allergies: readonly DrugAllergy[]): boolean {
  const drug = kebabCase(commonName);
  if (!drug) return false;
  return allergies.some(({ keyword }) => !!keyword && (keyword.includes(drug) || drug.includes(keyword)));
}
