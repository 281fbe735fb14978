const collator = new Intl.Collator('th');

/** The one order of names in reports and their files, whatever the language of the pages or of the computer. */
export const compareNames = (one: string | null | undefined, other: string | null | undefined): number =>
  collator.compare(one ?? '', other ?? '');
