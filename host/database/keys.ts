/**
 * Callers end a range with U+FFFF, "after everything". On disk texts lie in the order of their code points, where
 * pictographs come later than that: the bound moves behind them.
 */
export function bound(key: string): string {
  return key.replaceAll('\uffff', '\u{10ffff}');
}

export const afterAll = (prefix: string) => `${prefix}\u{10ffff}`;

export const collectionOf = (id: string) => id.slice(0, Math.max(id.indexOf(':'), 0));

export const keyOf = (id: string) => id.slice(id.indexOf(':') + 1);

export interface Range {
  from: string;
  to: string;
  descending: boolean;
}

/** A descending range may be given either way round: its bounds are the same. */
export function rangeOf(options: { startkey?: string; endkey?: string; descending?: boolean }): Range {
  const descending = options.descending === true;
  let from = bound(options.startkey ?? '');
  let to = bound(options.endkey ?? '\uffff');
  if (descending && options.startkey !== undefined && (options.endkey === undefined || from > to))
    [from, to] = [options.endkey === undefined ? '' : to, from];
  return { from, to, descending };
}

/** In id order, without those that begin with another one: what they lead to is read once. */
export function ownPrefixes(prefixes: string[]): string[] {
  const own: string[] = [];
  for (const prefix of [...prefixes].sort()) if (!own.length || !prefix.startsWith(own.at(-1)!)) own.push(prefix);
  return own;
}
