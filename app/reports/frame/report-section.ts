import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { REPORT_DESCRIPTION, textsOf } from './report-description';

/** A titled section of a report's form. */
@Component({
  selector: 'sv-report-section',
  imports: [TranslatePipe],
  template: `
    <header class="sv-heading">
      <h2>{{ texts + name() + '_title' | translate }}</h2>
      <p>{{ texts + name() + '_subtitle' | translate }}</p>
    </header>
    <ng-content />
  `,
  styles: ':host { display: block }',
  host: { class: 'sv-section' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportSection {
  /** "category" stands for `category_title` and `category_subtitle`, below `nothing` of the kind's texts. */
  readonly name = input.required<string>();

  protected readonly texts = `${textsOf(inject(REPORT_DESCRIPTION))}.nothing.`;
}
