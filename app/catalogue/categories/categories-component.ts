/*
 * Renders the given categories as rows and reports what the user wants done with them, without
 * changing the list itself. One input switches between two modes: opening a category by click, or
 * rearranging by drag or arrow key. Both ways of moving end in the same event with two indexes,
 * and the new order shows only once the parent passes in a changed list.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonReorder, IonReorderGroup, type ReorderEndCustomEvent } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { arrowDown, arrowUp, chevronForward, swapVertical } from 'ionicons/icons';
import type { Category } from '../../core/records';
import { SharedCommonModule } from '../../widgets/shared';
import { handleIcon } from './category-rules';

addIcons({ arrowDown, arrowUp, chevronForward, swapVertical });

/** The categories as rows: to be opened, or to be dragged (or moved with the arrow keys) into their order. */
@Component({
  selector: 'sv-categories-component',
  imports: [SharedCommonModule, IonReorder, IonReorderGroup],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <!-- The kit scrolls the list under a dragged row only within its own content. -->
    <ion-content [scrollY]="false"
      ><div class="sv-scroll ion-content-scroll-host">
        <ion-reorder-group class="sv-records" [disabled]="!isRearrange()" (ionReorderEnd)="doReorder($event)">
          @for (category of categories(); track category._id) {
            <button
              type="button"
              class="sv-row"
              [attr.aria-current]="category._id === currentCategoryId()"
              (click)="isRearrange() || onSelectCategory.emit(category)"
              (keydown.arrowUp)="step($event, $index, -1)"
              (keydown.arrowDown)="step($event, $index, 1)"
            >
              @if (isRearrange()) {
                <ion-reorder class="sv-plain">
                  <ion-icon [name]="handleIcon($index, $count)" aria-hidden="true" />
                </ion-reorder>
              }
              <span class="sv-lines">
                <span class="sv-cut">{{ category.name || 'UNKNOWN' }}</span>
                <span class="sv-cut sv-quiet">
                  {{ category.description || ('category_template.list.no_category_description' | translate) }}
                </span>
              </span>
              @if (!isRearrange()) {
                <ion-icon name="chevron-forward" aria-hidden="true" />
              }
            </button>
          }
        </ion-reorder-group></div
    ></ion-content>
  `,
  styles: `
    :host {
      flex: 1;
      min-height: 0;
    }

    ion-content {
      --background: var(--sv-surface);
    }

    .sv-scroll {
      height: 100%;
    }

    ion-reorder.sv-plain {
      display: inline-flex;
      cursor: grab;
    }
  `,
})
export class CategoriesComponent {
  /**
   * Read-only and owned by the parent; the rows are tracked by _id, so a reordered list moves the
   * existing elements.
   */
  readonly categories = input.required<readonly Category[]>();
  readonly currentCategoryId = input<string>();
  readonly isRearrange = input(false);
  /**
   * Emitted on click only outside rearranging, so that letting go of a dragged row does not open
   * it.
   */
  readonly onSelectCategory = output<Category>();
  /**
   * Both numbers are positions in the current list: moving the third row up one place gives from
   * 2, to 1.
   */
  readonly onMove = output<{ from: number; to: number }>();

  /**
   * Templates reach only members of the class, so the imported function is exposed here.
   */
  protected readonly handleIcon = handleIcon;

  /**
   * Completing the gesture is required even when nothing moved, as the reorder group waits for it
   * before the next drag.
   */
  protected doReorder({ detail: { from, to, complete } }: ReorderEndCustomEvent): void {
    // False: the rows are drawn from the list, the control is not to move them as well.
    complete(false);
    // A row dropped where it started causes no event and so no needless write by the parent.
    if (from !== to) this.onMove.emit({ from, to });
  }

  protected step(event: Event, from: number, by: number): void {
    // The lookup also guards both ends: the first row moved up asks for index -1 and the last one
    // down for the length, and both find undefined. The key then keeps its normal effect.
    if (!this.isRearrange() || !this.categories()[from + by]) return;
    // Stops the arrow key from scrolling the list while it moves a row.
    event.preventDefault();
    this.onMove.emit({ from, to: from + by });
    // A row that is moved in the page loses the focus.
    requestAnimationFrame(() => (event.target as HTMLElement).focus());
  }
}
