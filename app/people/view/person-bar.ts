import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import type { PartyKind, Person } from '../party-kinds';

/** The bar of a view: the name, and what it is given as long as the person hasn't been removed. */
@Component({
  selector: 'sv-person-bar',
  imports: [SharedCommonModule, PageBar],
  template: `
    @let shown = person();
    <sv-page-bar [back]="kind().address">
      <h1 class="sv-cut">
        @if (shown !== undefined) {
          {{ shown?.name || ('database.' + kind().name + '.view.page_title' | translate) }}
        }
        @if (shown?.$deletedAt; as time) {
          <span class="sv-bad">(ถูกยกเลิก {{ time | dateText: 'd/M/yy, HH:mm' }})</span>
        }
      </h1>
      @if (shown && !shown.$deletedAt) {
        <ng-content />
      }
    </sv-page-bar>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PersonBar {
  readonly kind = input.required<PartyKind>();
  readonly person = input<Person | null>();
}
