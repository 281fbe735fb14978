/*
 * Lists the promotions, searches them and lets the running ones be put in a new order. Reading
 * goes through `getPromotions`, which chooses its request by `isRearrange` and the search text and
 * fills either `promotions` or `failure`. Rearranging works on the page's copy: `rearrange` loads
 * the running ones, `move` shifts rows, and `saveOrder` sends their positions. `showAll` leads
 * back to the plain list from each of these states, and also runs on entering the page and after a
 * promotion was created, updated or deleted.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { startOfDay } from 'date-fns';
import { addIcons } from 'ionicons';
import { pricetagsOutline } from 'ionicons/icons';
import type { Promotion } from '../../core/records';
import { AppServices } from '../../platform/host';
import { SidebarService } from '../../platform/sidebar';
import { PromotionServices } from '../../services/promotions';
import { PromotionActions, Requests, Rights } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { Saving, SearchBox, openRecordId } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { PromotionsComponent } from './promotions-component';

addIcons({ pricetagsOutline });

const SIDEBAR_POSITION = 3;

/** The promotions in the order in which the counter tries them, beside the one that is open. */
@Component({
  selector: 'sv-promotion-page',
  imports: [SharedCommonModule, RouterOutlet, SearchBox, LoadState, PromotionsComponent],
  templateUrl: './promotion-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PromotionPage {
  protected readonly saving = new Saving();
  /** The page's own copy: rows move in it before their order is saved. */
  protected readonly promotions = signal<readonly Promotion[] | undefined>(undefined);
  protected readonly failure = signal<string | undefined>(undefined);
  protected readonly searchText = signal('');
  protected readonly isRearrange = signal(false);
  protected readonly promotionId = openRecordId();
  protected readonly canWrite = computed(() => this.rights.may('ownerTasks'));

  private readonly search = viewChild(SearchBox);
  private readonly app = inject(AppServices);
  private readonly rights = inject(Rights);
  private readonly sidebar = inject(SidebarService);
  private readonly router = inject(Router);
  private readonly requests = inject(Requests);
  private readonly services = inject(PromotionServices);
  /**
   * Set by `move` and cleared by `showAll`, so that an untouched order is not sent.
   */
  private hasUpdate = false;
  private lastRead = 0;

  constructor() {
    const { createdPromotion, updatedPromotion, deletedPromotion } = PromotionActions;
    // `takeUntilDestroyed` without an argument needs the injection context of the constructor; it
    // ends the subscription with the page.
    inject(Actions)
      .pipe(ofType(createdPromotion, updatedPromotion, deletedPromotion), takeUntilDestroyed())
      .subscribe(() => this.showAll());
  }

  /**
   * Ionic calls this on each entry, also when it shows a page it had kept, for which no
   * constructor runs again.
   */
  ionViewWillEnter(): void {
    this.app.view = 'promotion';
    this.sidebar.setMenuIndex('promotion', SIDEBAR_POSITION);
    this.showAll();
  }

  protected onSearchItems(text: string): void {
    this.searchText.set(text);
    void this.getPromotions();
  }

  /** Those that run are put in order; a search finds past ones too; otherwise all that are not over. */
  protected async getPromotions(): Promise<void> {
    // Answers may overtake each other. If read 1 comes back after read 2 has begun, 1 is no longer
    // the last number and its answer is dropped, so an old search cannot replace a newer one.
    const thisRead = ++this.lastRead;
    this.failure.set(undefined);
    const request = PromotionActions.requestPromotions(
      this.isRearrange() ? { status: 'active' } : { find: this.searchText(), date: { start: startOfDay(new Date()) } },
    );
    const read = await this.requests.ask(request, PromotionActions.requestedPromotions);
    if (thisRead !== this.lastRead) return;
    this.promotions.set(read.ok ? read.answer.promotions : undefined);
    if (!read.ok) this.failure.set(read.code);
  }

  protected onSelectPromotion({ _id }: Promotion): void {
    // Replacing the address keeps a walk through several promotions from piling up steps for the
    // back button.
    void this.router.navigateByUrl(`/promotion/view/${_id}`, { replaceUrl: true });
  }

  protected rearrange(): void {
    this.isRearrange.set(true);
    // Emptied at once, so that no row of the former list can be moved before the running ones
    // arrive.
    this.promotions.set(undefined);
    void this.getPromotions();
  }

  protected move({ from, to }: { from: number; to: number }): void {
    // The order being saved was taken when saving began; a move made now would not be in it.
    if (this.saving.isBusy()) return;
    const rows = [...(this.promotions() ?? [])];
    // The inner call runs first, so `to` counts in the list without the moved row. Moving 0 to 2
    // in [A, B, C] leaves [B, C], then gives [B, C, A].
    rows.splice(to, 0, ...rows.splice(from, 1));
    this.promotions.set(rows);
    this.hasUpdate = true;
  }

  protected async saveOrder(): Promise<void> {
    if (!this.hasUpdate) return this.showAll();
    await this.saving.run('ownerTasks', async () => {
      // The position becomes the index: [B, C, A] is sent as B 0, C 1, A 2.
      const order = (this.promotions() ?? []).map(({ _id }, orderIndex) => ({ _id, orderIndex }));
      // On failure the rows and `hasUpdate` stay as they are, so the same order can be sent again.
      if (!(await this.services.updatePromotionsOrderIndex(order)))
        return this.saving.refuse('promotion.page.toast.unknown');
      await this.saving.succeed('promotion.page.toast.rearrange_updated_success');
      this.showAll();
    });
  }

  /**
   * `isRearrange` has to be false before the last call, which reads it at once to choose its
   * request.
   */
  private showAll(): void {
    this.hasUpdate = false;
    this.isRearrange.set(false);
    this.search()?.show('');
    this.onSearchItems('');
  }
}
