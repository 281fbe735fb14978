/*
 * Draws one person as a row that can take the focus. It has inputs and no outputs: whether it is
 * ticked or open is decided by its parent. In select mode it presents itself to assistive
 * technology as a checkbox, otherwise as a button.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkbox, chevronForward, ribbon, squareOutline } from 'ionicons/icons';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CustomerTag, PartyAvatar, wayToReach } from '../../widgets/party-parts';
import { SharedCommonModule } from '../../widgets/shared';
import type { Person } from '../party-kinds';

addIcons({ checkbox, chevronForward, ribbon, squareOutline });

/** One customer or contact in the list. */
@Component({
  selector: 'sv-party-row',
  imports: [SharedCommonModule, CustomerTag, PartyAvatar],
  templateUrl: './party-row.html',
  styleUrl: './party-row.css',
  host: {
    class: 'sv-row',
    tabindex: '0',
    '[title]': 'person().name',
    '[attr.role]': "isSelectMode() ? 'checkbox' : 'button'",
    '[attr.aria-checked]': 'isSelectMode() ? isSelected() : null',
    '[attr.aria-current]': 'isSelectedActive()',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PartyRow {
  readonly person = input.required<Person>();
  /**
   * Decides the role, and whether isSelected is announced: outside this mode aria-checked is null,
   * which removes the attribute.
   */
  readonly isSelectMode = input(false);
  readonly isSelected = input(false);
  /** This is the one who is open beside the list. */
  readonly isSelectedActive = input(false);

  protected readonly mainBranch = MAIN_BRANCH;
  /**
   * The inner call reaches the imported function, since the field of the same name exists only on
   * this.
   */
  protected readonly wayToReach = computed(() => wayToReach(this.person()));
}
