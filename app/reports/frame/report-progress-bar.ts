import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { SharedCommonModule } from '../../widgets/shared';

/** How far long work has come. It stands under the page's bar and covers nothing. */
@Component({
  selector: 'sv-report-progress-bar',
  imports: [SharedCommonModule],
  template: `
    <span class="sv-figures">{{ 'reports.progress.' + stage() | translate }} {{ share() | percent }}</span>
    <progress [attr.value]="share()"></progress>
    @if (note(); as note) {
      <span class="sv-quiet sv-small">{{ note | translate }}</span>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 4px;
      padding: var(--sv-gap) var(--sv-gutter);
      border-bottom: var(--sv-hairline);
    }

    progress {
      width: 100%;
      accent-color: var(--ion-color-primary);
    }
  `,
  host: { role: 'status' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportProgressBar {
  readonly stage = input.required<string>();
  /** From 0 to 1, where it is known. */
  readonly share = input<number>();
  readonly note = input<string>();
}
