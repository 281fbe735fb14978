import { Injectable, inject } from '@angular/core';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { AppServices, type Branch, type StaffUser } from '../../platform/host';

interface Standing {
  isOwner: boolean;
  isAtMainBranch: boolean;
  /** The branch lets its staff change the catalogue. */
  hasInventoryOption: boolean;
}

// The rules differ on purpose: the catalogue is one for the whole shop, prices and lots are each branch's own.
const RULES = {
  /** Adding, changing and deleting products and their units. */
  changeProducts: at => at.isAtMainBranch && (at.isOwner || at.hasInventoryOption),
  changePrices: at => at.isOwner,
  changeLots: at => at.isOwner,
  addCategories: at => at.isOwner && at.isAtMainBranch,
  orderCategories: at => at.isOwner && at.isAtMainBranch,
  /** Changing and deleting a category. */
  changeCategories: at => at.isOwner,
  /** Adding and changing customers and contacts, and noting an allergy. */
  recordPeople: () => true,
  /** Changing and deleting an allergy. */
  changeAllergies: at => at.isOwner,
  /** The task cards that are marked for the owner at the main branch. */
  ownerTasks: at => at.isOwner && at.isAtMainBranch,
  /** Whatever the shop has set for its staff. */
  alwaysSeeCosts: at => at.isOwner,
} satisfies Record<string, (standing: Standing) => boolean>;

export type Deed = keyof typeof RULES;

export function isAllowed(deed: Deed, user: StaffUser | undefined, branch: Branch | undefined): boolean {
  if (!user) return false;
  return RULES[deed]({
    isOwner: user.role === 'leader',
    isAtMainBranch: branch?._id === MAIN_BRANCH,
    hasInventoryOption: branch?.['inventory'] === true,
  });
}

/** Who may do what. Buttons, routes and saving all ask here; the answer follows a change of staff or branch. */
@Injectable({ providedIn: 'root' })
export class Rights {
  private readonly app = inject(AppServices);

  may(deed: Deed): boolean {
    return isAllowed(deed, this.app.user, this.app.branch);
  }

  /** `shop` is the main branch's record, whichever branch is current. */
  seesCosts(shop: object | null | undefined): boolean {
    const isShownToStaff = !!shop && 'displayCostItemInStaff' in shop && shop.displayCostItemInStaff === true;
    return isShownToStaff || this.may('alwaysSeeCosts');
  }
}
