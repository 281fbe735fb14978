import type { Party } from '../../../contracts/rules';

type PartyField = keyof Party;

const ADDRESS: PartyField[] = ['address', 'province', 'postalCode'];

/** A branch, a contact person, a delivery address or a carrier. */
export const CONTACT_FIELDS: readonly PartyField[] = [
  ...(['_id', 'name', 'branchName', 'branchCode', 'phoneNumber', 'email'] as const),
  ...ADDRESS,
  'taxId',
];

/** One of the two sides of a document, or the member of staff who issues it. */
export const PARTY_FIELDS: readonly PartyField[] = [...CONTACT_FIELDS, 'customerType'];

/** The customer of a sale. */
export const BUYER_FIELDS: readonly PartyField[] = [...PARTY_FIELDS, 'remark'];

/** A record of exactly these fields. What is missing is an empty text; a missing remark is null. */
export function partyRecord(party: Party | null | undefined, fields: readonly PartyField[]): Party {
  return Object.fromEntries(fields.map(field => [field, party?.[field] || (field === 'remark' ? null : '')]));
}

export const storedParty = (party: Party | null | undefined, fields: readonly PartyField[]): Party =>
  party ? partyRecord(party, fields) : {};

export function fullAddress(party: Party | null | undefined): string {
  return ADDRESS.map(field => party?.[field])
    .filter(Boolean)
    .join(' ');
}
