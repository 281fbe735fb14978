import type { CloudEntries, CloudReplacement, CloudWrite, FieldMap } from './cloud';
import { withoutNoise } from './rules/numbers';

/** Lists whose entries are records of their own, which several tills change side by side. */
const MERGED_LISTS = ['units'];

/**
 * How a cloud write changes a record. The server applies writes by this rule, and the till lays the writes that
 * still wait over what a pull brings: both must come to the same record.
 */
export function applyWrite(record: FieldMap | undefined, write: Pick<CloudWrite, 'kind' | 'fields'>) {
  switch (write.kind) {
    case 'set':
      return merged({}, write.fields);
    case 'merge':
      return merged(record ?? {}, write.fields);
    case 'create':
      return record ?? merged({}, write.fields);
    case 'update':
      return record && updated(record, write.fields);
    case 'delete':
      return undefined;
    case 'expect':
      return record;
  }
}

/** The fields that turn one record into the other when they are merged; nothing when the records are the same. */
export function changedFields(before: FieldMap, after: FieldMap): FieldMap | undefined {
  const changes: FieldMap = {};
  for (const [name, value] of Object.entries(after)) {
    const old = before[name];
    if (sameValue(old, value)) continue;
    if (MERGED_LISTS.includes(name) && Array.isArray(value)) changes[name] = changedEntries(old, value) ?? value;
    else if (!isRecord(old) || !isRecord(value)) changes[name] = value;
    // Another category or customer than before: its fields must not mix with those that another till puts here.
    else if (old['_id'] !== value['_id']) changes[name] = { $replace: value } satisfies CloudReplacement;
    else changes[name] = changedFields(old, value);
  }
  for (const name of Object.keys(before)) if (!Object.hasOwn(after, name)) changes[name] = { $remove: true };
  return Object.keys(changes).length ? changes : undefined;
}

/** Nothing when only the whole list tells the change: its entries lack ids of their own, or have changed places. */
function changedEntries(before: unknown, after: unknown): CloudEntries | undefined {
  const byId = (list: unknown) => new Map(recordsIn(list).map(entry => [entry['_id'], entry]));
  const [was, now] = [byId(before), byId(after)];
  if ([...was.keys(), ...now.keys()].some(id => typeof id !== 'string')) return undefined;
  const $entries: CloudEntries['$entries'] = { added: [], changed: [], removed: [] };
  for (const [_id, entry] of now) {
    const old = was.get(_id);
    if (!old) $entries.added.push(entry);
    else if (!sameValue(old, entry)) $entries.changed.push({ _id, ...changedFields(old, entry) });
  }
  for (const id of was.keys()) if (!now.has(id)) $entries.removed.push(id as string);
  return sameValue(withEntries(before, $entries), after) ? { $entries } : undefined;
}

function withEntries(list: unknown, { added, changed, removed }: FieldMap): FieldMap[] {
  const entries = new Map<unknown, FieldMap>(
    [...recordsIn(list), ...recordsIn(added)].map(entry => [entry['_id'] ?? entry, entry]),
  );
  for (const fields of recordsIn(changed)) {
    const entry = entries.get(fields['_id']);
    if (entry) entries.set(fields['_id'], merged(entry, fields));
  }
  for (const id of Array.isArray(removed) ? removed : []) entries.delete(id);
  return [...entries.values()];
}

const recordsIn = (list: unknown): FieldMap[] => (Array.isArray(list) ? list.filter(isRecord) : []);

export function sameValue(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (Array.isArray(one) || Array.isArray(other))
    return (
      Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((value, index) => sameValue(value, other[index]))
    );
  const names = Object.keys(one);
  return (
    names.length === Object.keys(other).length &&
    names.every(name => Object.hasOwn(other, name) && sameValue((one as FieldMap)[name], (other as FieldMap)[name]))
  );
}

function merged(record: FieldMap, fields: FieldMap): FieldMap {
  const result = { ...record };
  for (const [name, value] of Object.entries(fields)) {
    const old = result[name];
    put(result, name, isRecord(value) && !isMark(value) ? merged(isRecord(old) ? old : {}, value) : value);
  }
  return result;
}

function updated(record: FieldMap, fields: FieldMap): FieldMap {
  const result = { ...record };
  for (const [path, value] of Object.entries(fields)) {
    const names = path.split('.');
    const last = names.pop()!;
    let place = result;
    for (const name of names) {
      const inner = place[name];
      const copy = isRecord(inner) && !isMark(inner) ? { ...inner } : {};
      put(place, name, copy);
      place = copy;
    }
    put(place, last, isRecord(value) && !isMark(value) ? merged({}, value) : value);
  }
  return result;
}

function put(record: FieldMap, name: string, value: unknown): void {
  // Assigned plainly, this name would change what the object is instead of what it holds.
  if (name === '__proto__' || value === undefined) return;
  if (isRecord(value) && value['$remove'] === true) delete record[name];
  else if (isRecord(value) && typeof value['$increment'] === 'number') {
    const old = record[name];
    record[name] = withoutNoise((typeof old === 'number' ? old : 0) + value['$increment']);
  } else if (isRecord(value) && isRecord(value['$replace'])) record[name] = merged({}, value['$replace']);
  else if (isRecord(value) && isRecord(value['$entries'])) record[name] = withEntries(record[name], value['$entries']);
  else record[name] = value;
}

function isRecord(value: unknown): value is FieldMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** One of the marks that a write may hold: a single value, though it travels as an object. */
function isMark(value: FieldMap): boolean {
  return (
    value['$remove'] === true ||
    typeof value['$increment'] === 'number' ||
    typeof value['$date'] === 'string' ||
    isRecord(value['$replace']) ||
    isRecord(value['$entries'])
  );
}
