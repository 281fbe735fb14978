/*
 * Draws the heading, the adding button and the empty state around one list of products, and
 * carries products between that list and the item picker. The list belongs to the parent; this
 * component reads it and changes it through `choose` alone. A visit to the picker copies the
 * present products into the store, waits for the answer, takes the selection back and resets the
 * store, whether or not the choice was confirmed. An effect asks for the pictures again when the
 * products change.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  effect,
  inject,
  input,
  untracked,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { add } from 'ionicons/icons';
import type { PosItem } from '../../core/documents';
import { ItemPicker, LinePictures } from '../../documents';
import { ItemSelectorActions, selectPickedItems } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import type { ProductRows } from './product-rows';

addIcons({ add });

/** A list of a form's products, with the way to the picker. The form draws the rows, each marked `data-product`. */
@Component({
  selector: 'sv-promotion-products',
  imports: [SharedCommonModule],
  providers: [LinePictures],
  template: `
    <header class="sv-heading">
      <h2>{{ texts() + '.' + list() + '_title' | translate }}</h2>
      <p>{{ texts() + '.' + list() + '_subtitle' | translate }}</p>
      @if (!hasOwnAction()) {
        <ion-button fill="outline" [disabled]="disabled()" (click)="openItemSelectorModal()">
          <ion-icon slot="start" name="add" aria-hidden="true" />{{ texts() + '.button.add_new_items' | translate }}
        </ion-button>
      }
      <ng-content select="[action]" />
    </header>
    <ng-content />
    @if (!products().rows().length) {
      <button type="button" class="sv-row" [disabled]="disabled()" (click)="openItemSelectorModal()">
        <span class="sv-lines sv-centre">
          <span>{{ texts() + '.no_items_title' | translate }}</span>
          <span class="sv-quiet">{{ texts() + '.no_items_subtitle' | translate }}</span>
        </span>
      </button>
    }
  `,
  styles: `
    :host {
      display: block;
    }

    .sv-row:disabled {
      color: var(--sv-text-quiet);
      background: var(--sv-ground);
      cursor: default;
    }
  `,
  host: { class: 'sv-section' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductSection {
  readonly products = input.required<Pick<ProductRows, 'rows' | 'products' | 'choose'>>();
  /** The group of the form's texts, and this list's name in it. */
  readonly texts = input.required<string>();
  /**
   * With `texts` as `promotion.bundle.form`, the default looks up
   * `promotion.bundle.form.product_title` and `promotion.bundle.form.product_subtitle`.
   */
  readonly list = input('product');
  readonly disabled = input(false);
  /** A button of the form, marked `action`, stands in the heading in place of the one that adds. */
  readonly hasOwnAction = input(false);

  private readonly store = inject(Store);
  private readonly picked = this.store.selectSignal(selectPickedItems);
  private readonly picker = inject(ItemPicker);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private isPicking = false;

  constructor() {
    const pictures = inject(LinePictures);
    effect(() => {
      const products = this.products().products();
      // Only the products are to start this effect again, not signals that `load` may read on its
      // way.
      untracked(() => void pictures.load(products));
    });
  }

  /** The store holds the products only while the picker is open. */
  protected async openItemSelectorModal(): Promise<void> {
    // A second click before the picker has closed would put the products into the store again and
    // open it twice.
    if (this.isPicking) return;
    this.isPicking = true;
    const before = this.products().products();
    this.store.dispatch(ItemSelectorActions.selectedItems({ items: before as unknown as PosItem[] }));
    // The flag falls on a rejection too, or the buttons would do nothing from then on.
    const isConfirmed = await this.picker.open({ selectorListType: 'search' }).finally(() => (this.isPicking = false));
    // Read before the reset, since this signal follows the store.
    const picked = this.picked();
    this.store.dispatch(ItemSelectorActions.resetItems());
    if (!isConfirmed) return;
    this.products().choose(picked);

    // Comparing by identity works because `choose` keeps the row, and so the product object, of a
    // unit that was there before. From [A, B] to [A, B, C] this gives 2; with nothing new it gives
    // -1, which finds no row below and leaves the focus alone.
    const firstNew = this.products()
      .products()
      .findIndex(product => !before.includes(product));
    const typeOn = () =>
      this.element.querySelectorAll('[data-product]')[firstNew]?.querySelector<HTMLElement>('[type=text]')?.focus();
    // The new rows are in the page only after the next render. The injector is handed over because
    // no injection context is left after the `await`.
    afterNextRender(typeOn, { injector: this.injector });
  }
}
