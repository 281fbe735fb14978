/*
 * Shows the product and the tab that the address names, and holds what the tabs share. The
 * constructor tells the store which product and branch are meant, then asks for the profile, the
 * branches and the categories, which arrive as signals. A change of tab goes through the memory to
 * the router and comes back as a route parameter, so the address decides which tab is current. The
 * product is loaded again when the store announces a changed unit, and the store's inventory item
 * is reset when the page goes.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, viewChild } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { storefrontOutline, warningOutline } from 'ionicons/icons';
import { AlertServices } from '../../platform/alerts';
import { AppServices, type Branch } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { ItemStocks } from '../../stock';
import {
  CategoryActions,
  InventoryActions,
  Rights,
  ShopActions,
  selectBranches,
  selectCategories,
  selectShopProfile,
} from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { COST_GOODS } from '../form/product-values';
import { ItemHistories } from '../history/item-histories';
import { ItemPrices } from '../prices/item-prices';
import { PageBar, routeParameter } from '../../widgets/page-parts';
import { OpenSales, routedProduct } from '../shared';
import { ItemUnits } from '../units/item-units';
import { ItemInformation } from './item-information';
import { ViewMemory } from './view-memory';

addIcons({ storefrontOutline, warningOutline });

/**
 * The slug is the tab's part of the address, so changing one changes the links to it. isForSale
 * hides a tab for cost goods, and followsBranch marks the tabs for which the chosen branch
 * matters.
 */
const TABS = [
  { slug: 'information', name: 'inventory.item_view.segments.information' },
  { slug: 'units', name: 'inventory.item_view.segments.unit', isForSale: true },
  { slug: 'prices', name: 'inventory.item_view.segments.price', isForSale: true, followsBranch: true },
  { slug: 'stocks', name: 'inventory.item_view.segments.stock', isForSale: true, followsBranch: true },
  { slug: 'histories', name: 'inventory.item_view.segments.history', followsBranch: true },
];

type CostSettings = Partial<Record<'toggleCostItem', unknown>>;

/** The product that the address names, one tab at a time. */
@Component({
  selector: 'sv-item-view-component',
  imports: [SharedCommonModule, PageBar, LoadState, ItemInformation, ItemUnits, ItemPrices, ItemStocks, ItemHistories],
  templateUrl: './item-view.html',
  styleUrl: '../shared/title.css',
  styles: `
    .sv-dot {
      color: var(--ion-color-warning-shade);
    }
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemView {
  private readonly store = inject(Store);
  private readonly app = inject(AppServices);
  private readonly router = inject(Router);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly memory = inject(ViewMemory);
  private readonly tabSlug = routeParameter('tabSlug');
  private readonly profile = this.store.selectSignal(selectShopProfile);
  private readonly branches = this.store.selectSignal(selectBranches);
  /**
   * An empty object stands in until the profile is there, so toggleCost begins as false. The
   * setting is of unknown type, hence the comparison with true: a text or a number doesn't switch
   * it on.
   */
  private readonly costSettings = computed(() => (this.profile() ?? {}) as CostSettings);
  /**
   * Undefined unless the units tab is rendered; addItemUnit then does nothing.
   */
  private readonly unitsTab = viewChild(ItemUnits);

  protected readonly rights = inject(Rights);
  protected readonly openSales = inject(OpenSales);
  protected readonly routed = routedProduct();
  protected readonly categories = this.store.selectSignal(selectCategories);

  protected readonly currentSegment = computed(() => this.tabSlug() ?? 'information');
  /**
   * Until the product has loaded its type is unknown and all five tabs are listed. For cost goods
   * only information and histories remain.
   */
  protected readonly tabs = computed(() =>
    TABS.filter(({ isForSale }) => !isForSale || this.routed.record()?.itemType !== COST_GOODS),
  );
  /**
   * Only an explicit false counts as hidden, not a unit that lacks the field. Without a loaded
   * product the result is undefined.
   */
  protected readonly haveItemUnitHide = computed(() =>
    this.routed.record()?.units?.some(unit => unit.unitPOSDisplay === false),
  );

  protected readonly followsBranch = computed(
    () => TABS.find(({ slug }) => slug === this.currentSegment())?.followsBranch,
  );
  /**
   * The choice is kept in a service that outlives this page, so the next product opens with the
   * same branch.
   */
  protected readonly selectedBranch = computed(() => this.memory.chosenBranch() ?? this.app.branch);
  protected readonly branchSubject = toObservable(this.selectedBranch);
  /**
   * Compared by id, since changeBranch builds a new object even for the user's own branch.
   */
  protected readonly isOtherBranch = computed(() => this.selectedBranch()?._id !== this.app.branch?._id);

  protected readonly displayCost = computed(() => this.rights.seesCosts(this.profile()));
  protected readonly toggleCost = computed(() => this.costSettings().toggleCostItem === true);

  constructor() {
    // The tabs ask the store for "the product's" prices, lots and histories: it must know which before they exist.
    const shown = { itemId: this.routed.id ?? null, branchId: this.app.branch?._id ?? '' };
    this.store.dispatch(InventoryActions.setItemAndBranch(shown));
    this.store.dispatch(ShopActions.requestProfile());
    this.store.dispatch(ShopActions.requestBranches());
    this.store.dispatch(CategoryActions.requestCategories({}));
    // inject, and takeUntilDestroyed without an argument, work only in an injection context, so
    // this and the clean-up below must stay in the constructor. The subscription ends with the
    // component.
    inject(Actions)
      .pipe(ofType(InventoryActions.updatedUnitItem), takeUntilDestroyed())
      .subscribe(() => void this.routed.load());
    inject(DestroyRef).onDestroy(() => this.store.dispatch(InventoryActions.resetInventoryItem()));
  }

  protected onTabChange(slug: string): void {
    // Must come before addressOf, which reads it: with "units" and the product 42 the address
    // becomes /inventory/view/42/units.
    this.memory.currentTabName = slug;
    this.open(this.memory.addressOf(this.routed.id ?? ''));
  }

  protected editItem(): void {
    this.open(`/inventory/edit/${this.routed.id}`);
  }

  protected addItemUnit(): void {
    void this.unitsTab()?.gotoCreateItemUnit();
  }

  protected changeBranch(): void {
    const branches = this.branches() ?? [];
    // Receives the id of the ticked branch. An id that isn't in the list, or none, finds nothing
    // and leaves the choice as it was. Just the three fields of the branch that are used here go
    // into the memory.
    const choose = (id: string) => {
      const { _id, name, branchName } = branches.find(branch => branch._id === id) ?? {};
      if (_id) this.memory.chosenBranch.set({ _id, name, branchName } satisfies Branch);
    };
    // A label is the name with the branch name in brackets, such as "A (B)", or the name alone.
    // The branch shown at present is ticked beforehand.
    void this.alerts.present({
      header: this.i18n.text('inventory.item_view.branch.title'),
      inputs: branches.map(({ _id, name, branchName }) => ({
        type: 'radio',
        label: `${name || 'UNKNOWN'}${branchName ? ` (${branchName})` : ''}`,
        value: _id,
        checked: _id === this.selectedBranch()?._id,
      })),
      buttons: [
        { text: 'ok', handler: choose },
        { text: 'close', role: 'cancel' },
      ],
    });
  }

  private open(address: string): void {
    // Replacing the entry in the browser's history means that going back leaves the product
    // instead of stepping through each tab looked at. It holds for the way to the edit page too.
    void this.router.navigateByUrl(address, { replaceUrl: true });
  }
}
