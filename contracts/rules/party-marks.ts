/** What no two customers, and no two contacts, may share; a clash is named in this order. */
export const IDENTIFYING_FIELDS = ['name', 'phoneNumber', 'email', 'taxId'] as const;

export type IdentifyingField = (typeof IDENTIFYING_FIELDS)[number];

export type PartyCollection = 'contacts' | 'customers';

const plain = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim().toLowerCase() : '';

/**
 * The keys under which the host lists a party, and under which a form looks for its double. The branch name is part
 * of each: two branches of one company share name, telephone and tax id.
 */
export function partyMarks(
  collection: PartyCollection,
  party: Record<string, unknown>,
): { field: IdentifyingField; key: string }[] {
  const branch = plain(party['branchName']);
  return IDENTIFYING_FIELDS.filter(field => plain(party[field])).map(field => ({
    field,
    key: `${collection}:${field}:${JSON.stringify([plain(party[field]), branch])}`,
  }));
}
