import type { FieldMap } from '../../../contracts/cloud';

const isMap = (value: unknown): value is FieldMap =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** A page's value as it travels: true date-times are marked, fields without a value are left out. */
export function toCloud(value: unknown): unknown {
  if (value instanceof Date) return isNaN(value.getTime()) ? null : { $date: value.toISOString() };
  if (Array.isArray(value)) return value.map(entry => toCloud(entry) ?? null);
  if (!isMap(value)) return value;
  if (typeof value['toJSON'] === 'function') return toCloud(value['toJSON']());
  return toFields(value);
}

export function toFields(record: object): FieldMap {
  const fields: FieldMap = {};
  for (const [name, value] of Object.entries(record))
    if (value !== undefined && typeof value !== 'function') fields[name] = toCloud(value);
  return fields;
}

/** What arrived, with its date-times as `Date` again. */
export function fromCloud(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(fromCloud);
  if (!isMap(value)) return value;
  if (typeof value['$date'] === 'string' && Object.keys(value).length === 1) return new Date(value['$date']);
  const fields = { ...value };
  for (const name in fields) if (typeof fields[name] === 'object') fields[name] = fromCloud(fields[name]);
  return fields;
}
