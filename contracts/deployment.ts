/** First part of the name of every account's local database, for the pages and for the host's backups alike. */
export const DB_NAME = 'savanto';

/** The pages' origin. It never changes: their storage holds the open sales, the language and the stamps. */
export const PAGE_HOST = 'savanto.localhost';

/** The host writes the version of its `package.json` into its pages as a `meta` of this name. */
export const VERSION_MARK = 'savanto-version';

/** Sites outside the program that a deployment may have. The host writes each into its pages as a `meta` of this name. */
export const SITE_MARKS = {
  statistics: 'savanto-statistics',
  loyalty: 'savanto-loyalty',
  errorReports: 'savanto-error-reports',
} as const;

export type Site = keyof typeof SITE_MARKS;
export type SiteAddresses = Partial<Record<Site, string>>;
