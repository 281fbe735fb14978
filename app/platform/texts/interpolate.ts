/** "{{ name }}" with at most one blank on either side of the name. */
const PLACEHOLDER = /{{\s?([^{}\s]*)\s?}}/g;

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** The value at a dotted path. Keys may hold dots themselves, so a piece that leads nowhere joins the next one. */
export function valueAt(record: unknown, path: string): unknown {
  const pieces = path.split('.');
  let current: unknown = record;
  let name = '';
  for (const [index, piece] of pieces.entries()) {
    name += piece;
    const last = index === pieces.length - 1;
    const entry = isRecord(current) ? current[name] : undefined;
    if (entry !== undefined && entry !== null && (last || isRecord(entry))) {
      current = entry;
      name = '';
    } else if (last) return undefined;
    else name += '.';
  }
  return current;
}

/** Fills the placeholders that have a value; the others stay readable in the text. */
export function interpolate(text: string, values?: Record<string, unknown>): string {
  if (!values) return text;
  return text.replace(PLACEHOLDER, (found, name: string) => {
    const value = valueAt(values, name);
    return value === undefined || value === null ? found : String(value);
  });
}
