/*
 * Draws a centred spinner with an optional line of text below it, and keeps a minimum height so
 * that it has room even in a parent without one.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/** The waiting sign of nearly every page. */
@Component({
  selector: 'sv-loading',
  imports: [IonSpinner, TranslatePipe],
  template: `<ion-spinner name="crescent" aria-hidden="true" />
    @if (text()) {
      <span>{{ text() | translate }}</span>
    }`,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      align-items: center;
      justify-content: center;
      gap: 8px;
      height: 100%;
      min-height: 120px;
      color: var(--sv-text-quiet);
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Loading {
  /**
   * A translation key, not finished text; an empty string leaves the spinner alone.
   */
  readonly text = input('app.loading');
}
