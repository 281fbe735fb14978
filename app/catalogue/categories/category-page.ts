/*
 * Shows the category list with its search and its rearranging mode, next to an outlet for the open
 * category. Entering the page, a created, updated or deleted category and a saved order all end in
 * showAll, which drops the mode and the search and reads the list again. Moves change only the
 * local rows until toggleRearrange writes them. The reads are numbered, so that a slow answer
 * cannot replace a newer one.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { gridOutline } from 'ionicons/icons';
import type { Category } from '../../core/records';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { CategoryServices } from '../../services/categories';
import { CategoryActions, Requests, Rights } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { Saving, SearchBox, openRecordId } from '../../widgets/page-parts';
import { CategoriesComponent } from './categories-component';

addIcons({ gridOutline });

/** The shop's categories in their order, beside the one that is open. */
@Component({
  selector: 'sv-category',
  imports: [SharedCommonModule, RouterOutlet, SearchBox, LoadState, CategoriesComponent],
  templateUrl: './category-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CategoryPage {
  protected readonly rights = inject(Rights);
  protected readonly saving = new Saving();
  /** The page's own copy: rows move in it before their order is saved. */
  protected readonly categories = signal<readonly Category[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly searchText = signal('');
  protected readonly isRearrange = signal(false);
  protected readonly currentCategoryId = openRecordId();
  /**
   * The order is saved as positions in the rows on screen, so it needs the full list. Two hits of
   * a search, say the fifth and the ninth category, would be written as 0 and 1.
   */
  protected readonly canRearrange = computed(
    () => this.rights.may('orderCategories') && !this.searchText() && (this.categories()?.length ?? 0) > 1,
  );

  private readonly search = viewChild(SearchBox);
  private readonly app = inject(AppServices);
  private readonly sidebar = inject(SidebarService);
  private readonly router = inject(Router);
  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly services = inject(CategoryServices);
  /**
   * Set by move and cleared by showAll; it tells toggleRearrange whether there is an order to
   * save.
   */
  private hasUpdate = false;
  private lastRead = 0;

  constructor() {
    const { createdCategory, updatedCategory, deletedCategory } = CategoryActions;
    // takeUntilDestroyed without an argument needs an injection context, so this has to stay in
    // the constructor.
    inject(Actions)
      .pipe(ofType(createdCategory, updatedCategory, deletedCategory), takeUntilDestroyed())
      .subscribe(() => this.showAll());
  }

  /**
   * Ionic calls this at each entering, also when it kept the page alive and the constructor does
   * not run again.
   */
  ionViewWillEnter(): void {
    this.app.view = 'categories';
    this.sidebar.setMenuIndex('category', 4);
    this.showAll();
  }

  protected onSearchItems(text: string): void {
    this.searchText.set(text);
    void this.getCategories();
  }

  protected async getCategories(): Promise<void> {
    const thisRead = ++this.lastRead;
    this.failure.set(undefined);
    const request = CategoryActions.requestCategories({ find: this.searchText() });
    const read = await this.requests.ask(request, CategoryActions.requestedCategories);
    // With reads 1 and 2 under way, the answer to 1 finds lastRead at 2 and is dropped, whichever
    // comes first.
    if (thisRead !== this.lastRead) return;
    // A failed read leaves undefined, not an empty list, so that it differs from a search without
    // hits.
    this.categories.set(read.ok ? read.answer.categories : undefined);
    if (!read.ok) this.failure.set(read.code);
  }

  protected open(address: string): void {
    // Replaces the history entry, so that opening one category after another does not pile up
    // steps for going back.
    void this.router.navigateByUrl(address, { replaceUrl: true });
  }

  protected async toggleRearrange(): Promise<void> {
    // Without a move the press only switches the mode. After a move it saves, and the mode ends in
    // showAll, which is not reached if the write throws: the moved rows then stay on screen.
    if (!this.isRearrange() || !this.hasUpdate) return this.isRearrange.update(isOn => !isOn);
    await this.saving.run('orderCategories', async () => {
      const categories = (this.categories() ?? []).map(({ _id }, orderIndex) => ({ _id, orderIndex }));
      await this.services.updateCategoriesOrderIndex(categories);
      this.store.dispatch(CategoryActions.updatedCategoriesOrderIndex({ categories }));
      await this.saving.succeed('category.page.toast.rearrange_updated_success');
      this.showAll();
    });
  }

  protected move({ from, to }: { from: number; to: number }): void {
    const rows = [...(this.categories() ?? [])];
    // The inner splice runs first, so `to` counts in the list without the moved row. Moving 0 to 2
    // in A, B, C, D leaves B, C, D and then gives B, C, A, D.
    rows.splice(to, 0, ...rows.splice(from, 1));
    this.categories.set(rows);
    this.hasUpdate = true;
  }

  private showAll(): void {
    this.hasUpdate = false;
    this.isRearrange.set(false);
    this.search()?.show('');
    this.onSearchItems('');
  }
}
