import { kebabCase } from '../../../contracts/rules';
import type { LocalDatabase } from '../../core/database';
import type { DrugAllergy } from '../../core/documents';
import { LAST, type Stored } from '../shared';

export type StoredAllergy = Stored<DrugAllergy>;

const DRUG_ALLERGIES = 'drug_allergies';

/** Rejects when they can't be read: nobody may take that for "none". */
export async function readAllergies(db: LocalDatabase, customerId: string): Promise<StoredAllergy[]> {
  const startkey = `${DRUG_ALLERGIES}:${customerId}:`;
  const { rows } = await db.get<StoredAllergy>(DRUG_ALLERGIES, { startkey, endkey: startkey + LAST });
  return rows.flatMap(({ doc }) => doc ?? []);
}

/** One record for each drug of a customer. Without a keyword it would never warn, so a name always gives one. */
export function newAllergy(customerId: string, allergy: DrugAllergy): StoredAllergy & { _id: string } {
  const name = allergy.name?.trim() ?? '';
  const keyword = allergy.keyword || kebabCase(name);
  return {
    _id: `${DRUG_ALLERGIES}:${customerId}:${keyword}`,
    type: 'drug_allergy',
    keyword,
    name,
    symptom: allergy.symptom || null,
    seriousness: allergy.seriousness || null,
  };
}
