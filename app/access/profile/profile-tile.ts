/*
 * Draws one round of the profile choice as a button, whose look follows from its inputs alone. The
 * kind given to the attribute becomes a CSS class and also keys the icon table, while the chosen
 * and dimmed flags switch further classes on the host.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { addOutline, pencil, personCircle, storefrontOutline } from 'ionicons/icons';
import { SharedCommonModule } from '../../widgets/shared';

const crown =
  "data:image/svg+xml;utf8,<svg xmlns='http://www.w3.org/2000/svg' class='ionicon' viewBox='0 0 512 512'><path d='M64 144l96 96 96-144 96 144 96-96-40 240H104zM104 408h304v40H104z'/></svg>";
// Registration runs once when the module loads; the kebab-case names in ICONS resolve to the
// camel-case imports registered here.
addIcons({ addOutline, crown, pencil, personCircle, storefrontOutline });

const ICONS = { user: 'person-circle', branch: 'storefront-outline', add: 'add-outline' };

/** A member of staff, a branch, or the place for a new one. Its name is its content. */
@Component({
  selector: 'button[svProfileTile]',
  imports: [SharedCommonModule],
  templateUrl: './profile-tile.html',
  styleUrl: './profile-tile.css',
  host: { type: 'button', '[class]': 'kind()', '[class.chosen]': 'isChosen()', '[class.dimmed]': 'isDimmed()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileTile {
  /**
   * The alias equals the selector's attribute, so svProfileTile="branch" both selects the
   * component and sets its kind.
   */
  readonly kind = input.required<keyof typeof ICONS>({ alias: 'svProfileTile' });
  readonly picture = input<string>();
  /** The owner, or the main branch. */
  readonly hasCrown = input(false);
  readonly isChosen = input(false);
  readonly isDimmed = input(false);
  readonly isEdited = input(false);

  protected readonly icons = ICONS;
}
