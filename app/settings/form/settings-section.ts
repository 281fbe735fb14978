import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** A titled panel. Its texts are the keys `NAME_title` and `NAME_subtitle`, or `GROUP.title` and `GROUP.subtitle`. */
@Component({
  selector: 'sv-settings-section',
  imports: [TranslatePipe],
  host: { class: 'sv-section' },
  template: `
    <header class="sv-heading">
      <h2>{{ texts() + 'title' | translate }}</h2>
      <p>{{ texts() + 'subtitle' | translate }}</p>
    </header>
    <ng-content />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsSection {
  /** What the two keys begin with. */
  readonly texts = input.required<string>();
}
