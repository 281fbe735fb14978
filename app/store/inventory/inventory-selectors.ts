/*
 * Picks from the inventory slice what a page shows, narrowed to one unit and one branch. The plain
 * selectors return a stored list as it is; the ones with parameters are factories that build a new
 * memoized selector on each call, so a caller should keep the selector it got, or the memo is
 * lost. They depend on the small private selectors and not on the whole slice, so a change
 * elsewhere in the state does not make them compute again.
 */
import { createSelector } from '@ngrx/store';
import { MAIN_BRANCH, toNumber, type BranchLink, type PriceRecord, type UnitRecord } from '../../../contracts/rules';
import { selectInventorySlice as slice } from './inventory-slice';

interface Shown {
  unit?: UnitRecord | null;
  branch?: BranchLink | null;
}
export const selectInventoryItems = createSelector(slice, ({ items }) => items);
export const selectSelectedItems = createSelector(slice, ({ selectedItems }) => selectedItems);

const histories = createSelector(slice, state => state.histories);
const prices = createSelector(slice, state => state.prices);
const stocks = createSelector(slice, state => state.stocks);

/** Of one branch, the oldest first. */
export const selectItemHistories = ({ branchId = '' }: { branchId?: string }) =>
  createSelector(histories, list =>
    list
      .filter(({ branch }: { branch: unknown }) => {
        // An entry whose branch is false belongs to every branch, and an empty branchId counts as
        // the main branch.
        const id = (branch as BranchLink)?.branchId;
        return branch === false || id === branchId || (id === '' && branchId === MAIN_BRANCH);
      })
      .sort((a, b) => (a.createdAt && b.createdAt ? compare(a.createdAt, b.createdAt) : 0)),
  );

export const selectItemPricesInUnit = ({ unit, branch }: Shown) =>
  createSelector(prices, list => {
    // The id decides when the unit has one, and the name otherwise; with neither, every price
    // passes.
    const isOfUnit = ({ unitId, unitName }: PriceRecord) =>
      unit?._id ? unitId === unit._id : unit?.name ? unitName === unit.name : true;
    const pricesInUnit = list.filter(isOfUnit);
    // A price without a branch counts for any branch asked for, yet stays out of
    // pricesInMainBranch, which wants the id itself.
    const ofBranch = (price: PriceRecord) => price.branch?.branchId || price.branch?._id;
    return {
      pricesInUnit,
      pricesInBranch: pricesInUnit.filter(price => !ofBranch(price) || !branch?._id || ofBranch(price) === branch._id),
      pricesInMainBranch: pricesInUnit.filter(price => ofBranch(price) === MAIN_BRANCH),
    };
  });

/** The lots of a unit in a branch that have anything in them. */
export const selectUnitStocks = ({ unit, branch }: Shown) =>
  createSelector(stocks, list =>
    list.filter(lot => {
      if (lot._deleted || lot.$deletedAt || lot.canceledAt || !toNumber(lot.quantity)) return false;
      if (unit?._id || unit?.name) {
        if (!lot.unitId && !lot.unitName) return false;
        // A lot goes only when both id and name differ. An empty unitId is read as undefined here.
        if ((lot.unitId || undefined) !== unit._id && lot.unitName !== unit.name) return false;
      }
      const { branchId, _id } = lot.branch ?? {};
      if (!branch?._id) return true;
      // The branchId is compared first and _id only in its absence; a lot with neither belongs to
      // every branch.
      return branchId ? branchId === branch._id : !_id || _id === branch._id;
    }),
  );

/**
 * Declared below its use, which works because the selectors call it only after the module has
 * loaded.
 */
const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
