import type { ItemRecord, UnitRecord } from '../../../contracts/rules';

/** The barcodes of a product are those of its units. */
export const barcodesOf = (units: readonly UnitRecord[] | undefined): string[] =>
  (units ?? []).map(unit => unit?.barcode).filter((barcode): barcode is string => !!barcode);

/** What a product is found by: its name and its barcodes. */
export const keywordsOf = (name: string | undefined, barcodes: readonly (string | null)[]): string =>
  `${name ?? ''}:${barcodes.join(':')}`.toLowerCase();

/** Everything about a product that is worked out from its name and its units. */
export function derivedFields(item: ItemRecord, now: string) {
  const barcodes = barcodesOf(item.units);
  return { slug: itemSlug(item, now), barcodes, keywords: keywordsOf(item.name, barcodes) };
}

export function itemSlug(item: ItemRecord, now: string): Required<NonNullable<ItemRecord['slug']>> {
  const tail = `:${(item.refCode ?? '').toUpperCase()}:${now}`;
  const commonName = lettersOf(item.commonName);
  const shortName = lettersOf(item.shortName);
  return {
    displayName: lettersOf(item.displayName) + tail,
    commonName: commonName && commonName + tail,
    shortName: shortName && shortName + tail,
  };
}

/** Latin letters, digits and Thai consonants; Thai vowels and tone marks don't count. */
const lettersOf = (text: string | undefined) => (text ?? '').replace(/[^a-zA-Z0-9\u0E01-\u0E2E]/g, '').toUpperCase();
