import { SITE_MARKS, type Site } from '../../../contracts/deployment';

/** The address that this deployment has given to a site outside the program; without one the site isn't available. */
export function siteAddress(site: Site): string | undefined {
  return document.querySelector(`meta[name="${SITE_MARKS[site]}"]`)?.getAttribute('content') || undefined;
}
