import { ChangeDetectionStrategy, Component, ElementRef, inject, input } from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronBack } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import type { DialogResult, ModalService } from '../../platform/dialogs';
import { CustomerTag } from './customer-tag';

addIcons({ chevronBack });

/** Bar and body of the dialogs about people. What carries the attribute `action` goes to the end of the bar. */
@Component({
  selector: 'sv-dialog-frame',
  imports: [CustomerTag, IonButton, IonIcon, TranslatePipe],
  host: { class: 'sv-page' },
  template: `
    <header class="sv-bar">
      <ion-button fill="clear" tabindex="-1" (click)="close()">
        <ion-icon slot="start" name="chevron-back" aria-hidden="true" />{{ 'button.close' | translate }}
      </ion-button>
      <h1 class="sv-inline">
        <span class="sv-cut">{{ heading() }}</span>
        <sv-customer-tag [type]="customerType()" />
      </h1>
      <ng-content select="[action]" />
    </header>
    <div class="sv-scroll sv-body"><ng-content /></div>
  `,
  styles: ':host { min-height: 0 } h1 { gap: 8px }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DialogFrame {
  readonly heading = input<string>();
  readonly customerType = input<string>();
  protected readonly close = dialogCloser();
}

/**
 * Closes the dialog in which the component stands, with `submit` true when there is an answer. It never closes another
 * one: an answer that comes late finds its dialog gone and does nothing.
 */
export function dialogCloser<Answer extends object>(): (answer?: Answer) => void {
  const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  return answer =>
    void element
      .closest('ion-modal')
      ?.dismiss({ ...answer, submit: answer !== undefined })
      .catch((error: unknown) => Logger.warn('dialog not closed', error));
}

type DialogComponent = Parameters<ModalService['create']>[0]['component'];

/** These dialogs close on F8 as on Escape. */
export function openPartyDialog<Answer>(
  modals: ModalService,
  component: DialogComponent,
  name: string,
  componentProps?: Record<string, unknown>,
): Promise<DialogResult<Answer>> {
  return modals.create<Answer>({ component, componentProps, escapeKey: 'F8' }, name);
}
