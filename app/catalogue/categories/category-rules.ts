import type { CategoryData } from '../../services/categories';

export type CategoryValues = Record<'name' | 'code' | 'description', string | null>;

/** Which of its values another category has already. */
export function duplicateOf(
  values: CategoryValues,
  categories: readonly CategoryData[],
  ownId?: string,
): 'code' | 'name' | undefined {
  for (const { _id, code, name } of categories) {
    if (_id === ownId) continue;
    if (values.code && values.code === code) return 'code';
    if (values.name && values.name === name) return 'name';
  }
  return undefined;
}

/** The arrow of a row's handle: the ways in which it can go. */
export function handleIcon(index: number, count: number): string {
  return index === 0 ? 'arrow-down' : index === count - 1 ? 'arrow-up' : 'swap-vertical';
}
