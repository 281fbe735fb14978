/*
 * Displays a person's facts as sections, read only. `partyFacts` decides what is shown and in
 * which groups, and the template translates the keys and lays them out. A group with a heading key
 * gets a title and subtitle, one without gets the avatar, and an empty value appears as a dash.
 * The groups are computed again when the kind or the person changes.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { CustomerTypeTextPipe } from '../../core/ui';
import { I18nService } from '../../platform/texts';
import { PartyAvatar } from '../../widgets/party-parts';
import { SharedCommonModule } from '../../widgets/shared';
import type { PartyKind, Person } from '../party-kinds';
import { partyFacts } from './party-facts';

/** What has been entered about a customer or contact, to be read. */
@Component({
  selector: 'sv-party-information',
  imports: [SharedCommonModule, PartyAvatar],
  template: `
    @for (group of groups(); track group.heading) {
      <section class="sv-section" [class.identity]="$first">
        @if (group.heading; as key) {
          <header class="sv-heading">
            <h2>{{ key + '_title' | translate }}</h2>
            <p>{{ key + '_subtitle' | translate }}</p>
          </header>
        } @else {
          <sv-party-avatar [party]="person()" />
        }
        <dl>
          @for (fact of group.facts; track fact.label) {
            <div>
              <dt>{{ fact.label | translate }}</dt>
              <dd class="sv-selectable">{{ fact.value || '-' }}</dd>
            </div>
          }
        </dl>
      </section>
    }
  `,
  styleUrl: './tab.css',
  styles: `
    .identity {
      position: relative;
    }

    .identity > dl {
      min-height: 128px;
      border-top: 0;
    }

    .identity dd {
      padding-right: 104px;
    }

    sv-party-avatar {
      position: absolute;
      top: var(--sv-gutter);
      right: var(--sv-gutter);
      width: 96px;
      height: 96px;
      font-size: 48px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PartyInformation {
  readonly kind = input.required<PartyKind>();
  readonly person = input.required<Person>();

  private readonly i18n = inject(I18nService);

  protected readonly groups = computed(() => {
    // The pipe is used here as a plain object, outside any template. Its result is a text key that
    // still has to be looked up.
    const type = new CustomerTypeTextPipe().transform(this.person().customerType);
    // Without a type the lookup is skipped and the empty value passed on, so a customer's type
    // shows as "-".
    return partyFacts(this.kind(), this.person(), type && this.i18n.text(type));
  });
}
