const PRESENT_IN_KEYWORDS = ['name', 'phoneNumber', 'email', 'taxId'] as const;

/** What a customer or contact can be found by. */
export function keywordsOf(party: { name?: string; phoneNumber?: string; email?: string; taxId?: string }): string {
  return PRESENT_IN_KEYWORDS.flatMap(field => party[field] || [])
    .join(':')
    .toLowerCase();
}

/** The name's Latin letters, digits and Thai consonants, and the time of writing. */
export function slugOf(name: string | undefined, written: string): string {
  return `${(name ?? '').replace(/[^A-Za-z0-9\u0e01-\u0e2e]/g, '').toUpperCase()}:${written}`;
}
