/*
 * Draws the common bar of the stock dialogs, with a close and a main button, above the content
 * projected into it. It does no work itself: the main button only emits submitted, and the dialog
 * around it decides what follows and feeds isBusy back. Closing goes straight to the modal
 * service.
 */
import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { arrowDown, checkmark, chevronBack } from 'ionicons/icons';
import { ModalService } from '../../platform/dialogs';
import { SharedCommonModule } from '../../widgets/shared';

// Runs once when the module loads, so that ion-icon finds these icons by name.
addIcons({ arrowDown, checkmark, chevronBack });

/** The bar and the body that all the stock dialogs have. Its styles serve what it holds too. */
@Component({
  selector: 'sv-lot-dialog-frame',
  imports: [SharedCommonModule],
  template: `
    <header class="sv-bar">
      <ion-button fill="clear" tabindex="-1" [disabled]="isBusy()" (click)="modals.modalEscape()">
        <ion-icon slot="start" name="chevron-back" aria-hidden="true" />{{ 'button.close' | translate }}
      </ion-button>
      <h1>{{ heading() | translate }}</h1>
      <ion-button class="lot-submit" tabindex="-1" [disabled]="isBusy()" (click)="submitted.emit()">
        @if (isBusy()) {
          <ion-spinner slot="start" name="crescent" />
        } @else {
          <ion-icon slot="start" name="checkmark" aria-hidden="true" />
        }
        {{ action() | translate }}
      </ion-button>
    </header>
    <div class="sv-scroll"><ng-content /></div>
  `,
  styleUrl: './lot-dialog-frame.css',
  encapsulation: ViewEncapsulation.None,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LotDialogFrame {
  /** Keys of the title and of the main button. */
  readonly heading = input.required<string>();
  readonly action = input.required<string>();
  /**
   * While set, both buttons are disabled and a spinner replaces the check mark, so neither a
   * second submit nor a close can start from the bar.
   */
  readonly isBusy = input(false);
  /**
   * Carries no value; the dialog reads its own fields when it hears this.
   */
  readonly submitted = output();

  protected readonly modals = inject(ModalService);
}
