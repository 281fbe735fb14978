export interface SidebarEntry {
  /** Key of its name in the texts. */
  title: string;
  icon: string;
  slug: string;
  /** The name of the view that owns the keyboard on that page; without one the page names itself. */
  view?: string;
}

/** In screen order; an entry's place is its number for the keyboard. The first is the bell. */
export const ENTRIES: readonly SidebarEntry[] = [
  { title: 'sidebar.notification', icon: 'notifications', slug: 'notifications' },
  { title: 'sidebar.pos', icon: 'cart', slug: 'pos', view: 'pos' },
  { title: 'sidebar.inventory', icon: 'medkit', slug: 'inventory', view: 'inventory' },
  { title: 'sidebar.promotion', icon: 'pricetags', slug: 'promotion', view: 'promotion' },
  { title: 'sidebar.category', icon: 'grid', slug: 'category', view: 'categories' },
  { title: 'sidebar.today_receipt', icon: 'receipt', slug: 'receipts', view: 'receipts' },
  { title: 'sidebar.database', icon: 'server', slug: 'database', view: 'database' },
  { title: 'sidebar.stats', icon: 'bar-chart', slug: 'stats' },
  { title: 'sidebar.setting', icon: 'settings', slug: 'setting' },
];

export const navigatorSlugList = ENTRIES.map(({ slug }) => slug);

/** The entry that belongs to an address; none when the address names no entry. */
export function entryOfAddress(url: string): { slug: string; index: number } | undefined {
  const segment = url.split(/[/?#]/).find(part => part) ?? '';
  if (!segment || segment === 'preload') return { slug: 'pos', index: 1 };
  const index = navigatorSlugList.indexOf(segment);
  return index < 0 ? undefined : { slug: segment, index };
}

/** What a badge says: small counts as they are, nothing for none. */
export function badgeText(count: number): string {
  return count > 99 ? '99+' : count > 0 ? String(count) : '';
}
