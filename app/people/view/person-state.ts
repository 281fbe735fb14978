/*
 * Tells apart the two reasons for a missing record. Null means that the person doesn't exist and
 * shows a "not found" text; otherwise the load state is shown with any failure, and its retry
 * calls `load` on the same routed person.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { personOutline } from 'ionicons/icons';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import type { PartyKind, RoutedPerson } from '../party-kinds';

// Registered when the module loads, so that the template can use the icon by its name
// "person-outline".
addIcons({ personOutline });

/** Stands in a page's body while its person is being read, couldn't be read, or doesn't exist. */
@Component({
  selector: 'sv-person-state',
  imports: [SharedCommonModule, LoadState],
  template: `
    @if (routed().record() === null) {
      <div class="sv-empty">
        <ion-icon name="person-outline" aria-hidden="true" />
        <h2>{{ 'database.' + kind().name + '.view.not_found' | translate }}</h2>
      </div>
    } @else {
      <sv-load-state [failure]="routed().failure()" (retry)="routed().load()" />
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PersonState {
  readonly kind = input.required<PartyKind>();
  readonly routed = input.required<RoutedPerson>();
}
