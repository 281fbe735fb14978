import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonReorder, IonReorderGroup, type ReorderEndCustomEvent } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { arrowDown, arrowUp, chevronForward, swapVertical } from 'ionicons/icons';
import type { Promotion } from '../../core/records';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ arrowDown, arrowUp, chevronForward, swapVertical });

/** The promotions as rows: to be opened, or to be dragged (or moved with the arrow keys) into their order. */
@Component({
  selector: 'sv-promotions-component',
  imports: [SharedCommonModule, IonReorder, IonReorderGroup],
  templateUrl: './promotions-component.html',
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
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PromotionsComponent {
  readonly promotions = input.required<readonly Promotion[]>();
  readonly promotionId = input<string>();
  readonly isRearrange = input(false);
  readonly onSelectPromotion = output<Promotion>();
  readonly onMove = output<{ from: number; to: number }>();

  protected doReorder({ detail: { from, to, complete } }: ReorderEndCustomEvent): void {
    // False: the rows are drawn from the list, the control is not to move them as well.
    complete(false);
    if (from !== to) this.onMove.emit({ from, to });
  }

  protected step(event: Event, from: number, by: number): void {
    if (!this.isRearrange() || !this.promotions()[from + by]) return;
    event.preventDefault();
    this.onMove.emit({ from, to: from + by });
    // A row that is moved in the page loses the focus.
    requestAnimationFrame(() => (event.target as HTMLElement).focus());
  }
}
