/*
 * Shows one contact, read through `routedPerson`, with its bar on top. As long as there is no
 * record, whether still unread or null, the body holds the person state instead of the
 * information. The edit button is projected into the bar, which leaves it out for a removed
 * contact.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { SharedCommonModule } from '../../widgets/shared';
import { CONTACTS, routedPerson } from '../party-kinds';
import { PartyInformation } from './party-information';
import { PersonBar } from './person-bar';
import { PersonState } from './person-state';

/** The contact that the address names. */
@Component({
  selector: 'sv-contact-view',
  imports: [SharedCommonModule, PartyInformation, PersonBar, PersonState],
  template: `
    <sv-person-bar [kind]="kind" [person]="routed.record()">
      <ion-button (click)="editContact()">{{ 'database.contact.view.button.edit' | translate }}</ion-button>
    </sv-person-bar>
    <div class="sv-scroll sv-body">
      @if (routed.record(); as contact) {
        <sv-party-information [kind]="kind" [person]="contact" />
      } @else {
        <sv-person-state [kind]="kind" [routed]="routed" />
      }
    </div>
  `,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactViewPage {
  protected readonly kind = CONTACTS;
  protected readonly routed = routedPerson(CONTACTS);
  private readonly router = inject(Router);

  protected editContact(): void {
    // The edit page takes this view's place in the browser history, so going back from there
    // doesn't land here again.
    void this.router.navigateByUrl(`${CONTACTS.address}/edit/${this.routed.id}`, { replaceUrl: true });
  }
}
