/*
 * Draws one product as a row, purely from its inputs: initial, picture, name, description, tags
 * and a closing icon. Select mode turns the host from a button into a checkbox and the chevron
 * into a tick box; a deleted product gets neither icon. The class handles no taps and changes no
 * state, so whoever places the row has to do both.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkbox, chevronForward, squareOutline } from 'ionicons/icons';
import type { PosItem } from '../../core/documents';
import { SharedCommonModule } from '../../widgets/shared';

// The template names its icons in kebab case; Ionicons registers `chevronForward` as
// "chevron-forward" as well. An icon that isn't registered here may stay blank in the row.
addIcons({ checkbox, chevronForward, squareOutline });

/** A name up to this long leaves room for a tag beside it. */
const SHORT_NAME = 16;

/** One row of the product list. */
@Component({
  selector: 'sv-item-component',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    class: 'sv-row',
    tabindex: '0',
    '[attr.role]': "isSelectMode() ? 'checkbox' : 'button'",
    '[attr.aria-checked]': 'isSelectMode() ? isSelected() : null',
    '[attr.aria-current]': 'isSelectedActive()',
  },
  styleUrl: './item-component.css',
  template: `
    @let row = item();
    @if (row.charIndex) {
      <span class="sv-initial" aria-hidden="true">{{ row.charIndex }}</span>
    }
    @if (pictureURL(); as picture) {
      <img class="sv-thumbnail" alt="" [src]="picture | safePipe" />
    }
    <span class="sv-lines">
      <span class="name">
        {{ row.name }}
        @if (isPrivate() && isShort()) {
          <span class="sv-tag">PRIVATE</span>
        }
      </span>
      <span class="sv-inline sv-quiet">
        <span class="sv-cut">{{ row.shortDescription }}</span>
        @if (isPrivate() && !isShort()) {
          <span class="sv-tag">PRIVATE</span>
        }
        @if (row.hasUpdated) {
          <span class="sv-tag" [class]="row.isDeleted ? 'sv-tag-bad' : 'sv-tag-warn'">
            {{ row.isDeleted ? 'DELETED' : 'UPDATED' }} {{ row.updatedAt | dateText: 'HH:mm' }}
          </span>
        }
      </span>
    </span>
    @if (!row.isDeleted) {
      @if (isSelectMode()) {
        <ion-icon class="tick" aria-hidden="true" [name]="isSelected() ? 'checkbox' : 'square-outline'" />
      } @else {
        <ion-icon name="chevron-forward" aria-hidden="true" />
      }
    }
  `,
})
export class ItemComponent {
  readonly item = input.required<PosItem>();
  readonly pictureURL = input('');
  readonly isSelectMode = input(false);
  readonly isSelected = input(false);
  /** Its product is the one that is open. */
  readonly isSelectedActive = input(false);

  protected readonly isPrivate = computed(() => this.item().status === 'private');
  /**
   * Decides where the PRIVATE tag goes: a name of 16 characters has it alongside, one of 17 sends
   * it down to the description. Combining marks count as characters too, though they take no
   * width.
   */
  protected readonly isShort = computed(() => this.item().name.length <= SHORT_NAME);
}
