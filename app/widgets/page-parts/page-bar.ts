import { ChangeDetectionStrategy, Component, booleanAttribute, inject, input, output } from '@angular/core';
import { Router } from '@angular/router';
import { addIcons } from 'ionicons';
import { checkmark, chevronBack, print } from 'ionicons/icons';
import { SharedCommonModule } from '../shared';

addIcons({ checkmark, chevronBack, print });

/** The bar of a page or dialog: the way back, what it is given (title, actions), and the button that saves. */
@Component({
  selector: 'sv-page-bar',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-bar' },
  template: `
    @if (isOfList()) {
      <ion-button fill="clear" [attr.aria-label]="'button.close' | translate" (click)="close()">
        <ion-icon slot="icon-only" name="chevron-back" aria-hidden="true" />
      </ion-button>
    } @else {
      <ion-button fill="clear" tabindex="-1" (click)="close()">
        <ion-icon slot="start" name="chevron-back" aria-hidden="true" />{{ 'button.close' | translate }}
      </ion-button>
    }
    <ng-content />
    @if (saveText(); as text) {
      <ion-button [disabled]="isSaving()" (click)="pressSave($event)">
        @if (isSaving()) {
          <ion-spinner slot="start" name="crescent" />
        } @else {
          <ion-icon slot="start" [name]="saveIcon()" aria-hidden="true" />
        }
        {{ text | translate }}
      </ion-button>
    }
  `,
  styles: `
    ion-spinner {
      width: 20px;
      height: 20px;
      margin-inline-end: 6px;
    }
  `,
})
export class PageBar {
  /** Where the way back leads. A dialog has no address and listens to `closed`. */
  readonly back = input<string>();
  /** Above a list the way back has no word: the page beside it has one. */
  readonly isOfList = input(false, { transform: booleanAttribute });
  readonly saveText = input<string>();
  readonly saveIcon = input<'checkmark' | 'print'>('checkmark');
  readonly isSaving = input(false);
  readonly closed = output();
  readonly save = output();

  private readonly router = inject(Router);

  /** The second click of a double click was meant for what lay here before, such as a dialog's own button. */
  protected pressSave({ detail: clicks }: MouseEvent): void {
    if (clicks < 2) this.save.emit();
  }

  protected close(): void {
    const address = this.back();
    if (address) void this.router.navigateByUrl(address, { replaceUrl: true });
    this.closed.emit();
  }
}
