/** First part of the name of every account's local database, for the pages and for the host's backups alike. */
export const DB_NAME = 'savanto';

/** The pages' origin. It never changes: their storage holds the open sales, the language and the stamps. */
export const PAGE_HOST = 'savanto.localhost';
