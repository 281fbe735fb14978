import { ChangeDetectionStrategy, Component, effect, inject, input, untracked } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { person, storefront } from 'ionicons/icons';
import type { ShownParty } from './parties';
import { PartyAvatars } from './party-avatars';

addIcons({ person, storefront });

/** Somebody's picture, or the sign of a person or a shop. It fetches the picture when it comes into view. */
@Component({
  selector: 'sv-party-avatar',
  imports: [IonIcon],
  host: { class: 'sv-avatar', '[class.sv-avatar-empty]': '!party()._id', 'aria-hidden': 'true' },
  template: `
    @if (avatars.of(party()._id); as picture) {
      <img alt="" [src]="picture" />
    } @else {
      <ion-icon [name]="party().contactType === 'branch' ? 'storefront' : 'person'" />
    }
    @if (marked()) {
      <span class="sv-dot sv-bad"></span>
    }
  `,
  styles: 'img { position: absolute; width: 100%; height: 100%; border-radius: 50%; object-fit: cover }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PartyAvatar {
  readonly party = input.required<ShownParty>();
  /** The red dot of a drug allergy. */
  readonly marked = input(false);
  protected readonly avatars = inject(PartyAvatars);

  constructor() {
    effect(() => {
      const party = this.party();
      untracked(() => void this.avatars.load(party));
    });
  }
}
