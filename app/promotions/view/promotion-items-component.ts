/*
 * Shows a promotion's products as a table. The promotion comes in as a required input and itemRows
 * derives the rows from it, so which products and prices appear, and under which number, is
 * decided there and not here.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { medkitOutline } from 'ionicons/icons';
import { SharedCommonModule } from '../../widgets/shared';
import { PromotedProduct } from '../promoted-product';
import type { StoredPromotion } from '../promotion-kinds';
import { itemRows } from './item-rows';

addIcons({ medkitOutline });

/** The table of a promotion's products, with what they cost under it. */
@Component({
  selector: 'sv-promotion-items-component',
  imports: [SharedCommonModule, PromotedProduct],
  templateUrl: './promotion-items-component.html',
  styles: `
    :host {
      display: block;
    }

    thead {
      position: static;
      border-top: 0;
    }

    .no {
      width: 1px;
    }

    /* A product's further lines begin in this column, not at the table's edge. */
    tr > td.type {
      padding-left: 6px;
    }

    .sv-empty p {
      white-space: pre-line;
    }
  `,
  host: { class: 'sv-section' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PromotionItemsComponent {
  readonly promotion = input.required<StoredPromotion>();

  /**
   * Computed again only when the input receives another promotion object; a change made inside the
   * same object goes unnoticed.
   */
  protected readonly rows = computed(() => itemRows(this.promotion()));
}
