/*
 * Presents one document as a focusable row that acts as a button or as a checkbox. The texts
 * arrive ready made in content, while the total and the states come as separate inputs.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import {
  car,
  checkbox,
  checkmark,
  chevronForward,
  cloudDone,
  documentText,
  person,
  pricetag,
  squareOutline,
} from 'ionicons/icons';
import { toNumber } from '../../../contracts/rules';
import { SharedCommonModule } from '../../widgets/shared';
import type { RowContent } from './row-content';

// The template can name these icons only after they are registered here.
addIcons({ car, checkbox, checkmark, chevronForward, cloudDone, documentText, person, pricetag, squareOutline });

/** One document in its list. */
@Component({
  selector: 'sv-document-row',
  imports: [NgTemplateOutlet, SharedCommonModule],
  templateUrl: './document-row.html',
  styleUrl: './document-row.css',
  host: {
    class: 'sv-row',
    tabindex: '0',
    '[attr.role]': 'hasTickBox() ? "checkbox" : "button"',
    '[attr.aria-checked]': 'hasTickBox() ? isSelected() : null',
    '[attr.aria-current]': 'isSelectedActive()',
    '[title]': 'content().tooltip',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentRow {
  readonly content = input.required<RowContent>();
  readonly grandTotal = input<number | null>();
  /** It is open beside the list. */
  readonly isSelectedActive = input(false);
  readonly isSelectMode = input(false);
  /**
   * Kept apart from isSelectMode, so a row can be in select mode without a box to tick. It sets
   * the host's role; without a box aria-checked is null, which removes the attribute.
   */
  readonly hasTickBox = input(false);
  readonly isSelected = input(false);

  /**
   * A total below zero is shown as zero: -12.5 becomes 0, while 250 stays 250.
   */
  protected readonly total = computed(() => Math.max(toNumber(this.grandTotal()), 0));
}
