import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronBack } from 'ionicons/icons';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ chevronBack });

/** The bar of a settings page: the way back, the title, and the page's action if it has one. */
@Component({
  selector: 'sv-settings-bar',
  imports: [SharedCommonModule],
  host: { class: 'sv-bar' },
  template: `
    <ion-button fill="clear" tabindex="-1" (click)="closed.emit()">
      <ion-icon slot="start" name="chevron-back" aria-hidden="true" />{{ 'button.close' | translate }}
    </ion-button>
    <h1 class="sv-cut">{{ heading() | translate }}</h1>
    <ng-content />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsBar {
  readonly heading = input.required<string>();
  readonly closed = output();
}
