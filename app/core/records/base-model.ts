import { collectionOf, keyOf } from '../../../contracts/rules';

/** Fields that exist while a page shows the record: its place in a list, and the totals behind their accessors. */
const MEMORY_ONLY = [
  ...['_key', '_name', '_index', '_materialTotal', '_subtotal', '_grandTotal', '_vat'],
  '_foundMultipleVATTypeItems',
];

/** What every record model has in common. */
export class BaseModel {
  _id: string = crypto.randomUUID();
  baseModelName: string | null;

  constructor(baseModelName?: string | null) {
    this.baseModelName = baseModelName || null;
  }

  /** The record's key in the cloud: its id without the collection. */
  static convertIdToDocId<Id extends string | null | undefined>(id: Id): Id | string {
    return keyOf(id);
  }

  static convertIdToCollectionName<Id extends string | null | undefined>(id: Id): Id | string {
    return collectionOf(id);
  }

  get getBaseModelName(): string | null {
    return this.baseModelName;
  }

  getRawDataIfExists<Source extends object, Key extends keyof Source & string>(
    source: Source | null | undefined,
    keys: readonly Key[],
    alwaysKept: readonly Key[] = [],
  ): Partial<Pick<Source, Key>> {
    return presentFields(source, keys, alwaysKept);
  }

  /** The model as it leaves the page. */
  toJSON(): Record<string, unknown> {
    const record: Record<string, unknown> = Object.fromEntries(Object.entries(this));
    for (const field of MEMORY_ONLY) delete record[field];
    return record;
  }
}

/** Whether a field holds something: 0 and false do, an empty text doesn't. */
export const isPresent = (value: unknown): boolean => value !== undefined && value !== null && value !== '';

/** The fields that hold something, and an empty text for those that are kept in any case. */
export function presentFields<Source extends object, Key extends keyof Source & string>(
  source: Source | null | undefined,
  keys: readonly Key[],
  alwaysKept: readonly Key[] = [],
): Partial<Pick<Source, Key>> {
  const record: Partial<Record<Key, unknown>> = {};
  if (!source) return {};
  for (const key of keys) {
    if (!key) continue;
    if (isPresent(source[key])) record[key] = source[key];
    else if (alwaysKept.includes(key)) record[key] = '';
  }
  return record as Partial<Pick<Source, Key>>;
}

/**
 * Copies a stored record onto a new model, every field of it. What the model only computes (a full address,
 * the VAT) keeps its own value.
 */
export function fillModel<Model extends object>(model: Model, record: object | null | undefined): Model {
  const computed = computedFields(Object.getPrototypeOf(model));
  // Lists make thousands of models at once: a record without such fields, as most are, is copied as a whole.
  if (!Object.keys(record ?? {}).some(field => computed.has(field))) return Object.assign(model, record);
  const fields = Object.entries(record ?? {}).filter(([field]) => !computed.has(field));
  return Object.assign(model, Object.fromEntries(fields));
}

const known = new WeakMap<object, Set<string>>();

function computedFields(prototype: object): Set<string> {
  let fields = known.get(prototype);
  if (!fields) {
    fields = new Set(['__proto__']);
    for (let level = prototype; level && level !== Object.prototype; level = Object.getPrototypeOf(level))
      for (const [name, property] of Object.entries(Object.getOwnPropertyDescriptors(level)))
        if (!property.set && !property.writable) fields.add(name);
    known.set(prototype, fields);
  }
  return fields;
}

/** The base of a model that carries the fields of a stored record, without listing them a second time. */
export const recordModel = <Fields extends object>() =>
  BaseModel as unknown as Pick<typeof BaseModel, 'convertIdToDocId' | 'convertIdToCollectionName'> &
    (new (baseModelName?: string | null) => BaseModel & Fields);
