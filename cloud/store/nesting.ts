/** SQLite reads 1,000 levels of JSON. A single record beyond that would make every search of its collection fail. */
const DEEPEST = 500;

export function isTooDeep(value: unknown, levels = DEEPEST): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some(inner => isTooDeep(inner, levels - 1));
}
