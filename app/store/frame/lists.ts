interface Entry {
  _id?: string;
}

/** The list with a record that was picked; each stands in it once. */
export function picked<Record extends Entry>(list: Record[], record: Record, isFresh?: boolean): Record[] {
  const before = isFresh === true ? [] : list;
  return !record._id || before.some(({ _id }) => _id === record._id) ? before : [...before, record];
}

export const without = <Record extends Entry>(list: Record[], record: Entry | null | undefined): Record[] =>
  list.filter(({ _id }) => _id !== record?._id);

/** One record or id, or several of either. */
export type Deleted = string | Entry | null | undefined | readonly (string | Entry)[];

/** A deleted record stays in its list and is marked, so that whoever looks at it sees what became of it. */
export function markedDeleted<Record extends Entry>(
  list: Record[],
  deleted: Deleted,
  remake: (record: Record, changes: object) => Record,
): Record[] {
  const ids = new Set([deleted ?? []].flat().map(entry => (typeof entry === 'string' ? entry : (entry as Entry)._id)));
  return list.map(record => (ids.has(record._id) ? remake(record, changed({ isDeleted: true })) : record));
}

/** The marks of a record that was changed while its list is shown. */
export const changed = <Changes extends object>(changes: Changes) => ({
  ...changes,
  hasUpdated: true,
  updatedAt: new Date().toISOString(),
});
