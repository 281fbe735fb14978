/** The shop itself: its record is the main branch, and whatever names no branch belongs to it. */
export const MAIN_BRANCH = 'contacts:profile';

/** `receipts:contacts:profile:…` belongs to "receipts". An empty or missing id comes back as it is. */
export function collectionOf<Id extends string | null | undefined>(id: Id): Id | string {
  return id ? id.split(':', 1)[0] : id;
}

/** The record's key in the cloud collection of the same name: everything after the first colon. */
export function keyOf<Id extends string | null | undefined>(id: Id): Id | string {
  if (!id) return id;
  const colon = id.indexOf(':');
  return colon < 0 ? '' : id.slice(colon + 1);
}
