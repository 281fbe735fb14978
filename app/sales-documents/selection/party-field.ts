import { ChangeDetectionStrategy, Component, effect, input, model, untracked, viewChild } from '@angular/core';
import type { Party } from '../../../contracts/rules';
import { ContactComponent } from '../../widgets/contact-picker';

/** A party picker that always shows the party which its page holds. */
@Component({
  selector: 'sv-party-field',
  imports: [ContactComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-contact
      [translate]="texts()"
      [disabled]="isCustomer()"
      [useCustomerDatabase]="isCustomer()"
      [showActions]="false"
      (onChoice)="party.set($event.model)"
    />
  `,
})
export class PartyField {
  readonly party = model<Party>();
  /** The key of the picker's words. */
  readonly texts = input.required<string>();
  /** The customer follows from the documents, and can't be picked. */
  readonly isCustomer = input(false);

  private readonly picker = viewChild.required(ContactComponent);

  constructor() {
    effect(() => {
      const [party, picker] = [this.party(), this.picker()];
      untracked(() => party?._id !== picker.contact()._id && void picker.selectContact(party));
    });
  }
}
