import type { CloudQuery } from '../../contracts/cloud';
import { INDEXES } from './columns';

const FIXING = ['==', 'in'];
const BOUNDING = ['<', '<=', '>', '>='];

/**
 * The index that serves a query best, if any does. The database can't choose: it doesn't know that a product or a
 * customer has few records while "not deleted" is most of them, and would sort a whole collection for one page.
 */
export function indexFor({ where = [], orderBy = [] }: CloudQuery): string[] | undefined {
  const has = (field: string, operators: string[]) =>
    where.some(([name, operator]) => name === field && operators.includes(operator));
  const worth = ([field, ...rest]: string[]): number => {
    if (!field) return 0;
    if (has(field, FIXING)) return (field === '_deleted' ? 1 : 8) + worth(rest);
    return (field === orderBy[0]?.[0] ? 4 : 0) + (has(field, BOUNDING) ? 2 : 0);
  };
  return INDEXES.filter(worth).sort((one, other) => worth(other) - worth(one))[0];
}
