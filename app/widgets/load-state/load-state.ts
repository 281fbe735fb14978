import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { alertCircleOutline } from 'ionicons/icons';
import { SharedListModule } from '../shared';

addIcons({ alertCircleOutline });

/** Stands where something will be that is being read, or says there that it could not be. */
@Component({
  selector: 'sv-load-state',
  imports: [SharedListModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (failure() === undefined) {
      <sv-loading />
    } @else {
      <div class="sv-empty sv-failed" role="alert">
        <ion-icon name="alert-circle-outline" aria-hidden="true" />
        <p>{{ 'app.something_wrong' | translate }} {{ failure() }}</p>
        <ion-button fill="outline" (click)="retry.emit()">{{ 'button.try_again' | translate }}</ion-button>
      </div>
    }
  `,
  styles: `
    :host {
      display: block;
      flex: 1;
    }

    /* Most reads are over before anybody would miss them: the sign comes for the others only. */
    sv-loading {
      transition: opacity 0s 300ms;

      @starting-style {
        opacity: 0;
      }
    }
  `,
})
export class LoadState {
  /** The code of the failure; none while the read goes on. */
  readonly failure = input<string>();
  readonly retry = output();
}
