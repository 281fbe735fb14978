/*
 * Offers the two corrections as buttons and hands the choice back as the popover's result. It
 * changes nothing itself: ReceiptEditing opens it, waits for the result and carries out the
 * action.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';

/**
 * The type values are also method names of ReceiptEditing, which calls the chosen one by name.
 * Renaming a method means changing the value here and in the template.
 */
export interface ReceiptAction {
  submit: true;
  type: 'openReceiptEditModal' | 'openReceiptRemarkModal';
}

/** What can be corrected on a stored receipt. */
@Component({
  selector: 'sv-actions-popover',
  imports: [TranslatePipe],
  template: `
    <h2 class="sv-group">{{ 'receipt.manage_receipt.title' | translate }}</h2>
    <button type="button" class="sv-row" (click)="choose('openReceiptEditModal')">
      {{ 'receipt.manage_receipt.edit_cost' | translate }}
    </button>
    <button type="button" class="sv-row" (click)="choose('openReceiptRemarkModal')">
      {{ 'receipt.manage_receipt.edit_ref' | translate }}
    </button>
  `,
  styles: `
    ::ng-deep .actions-popover {
      --width: 320px;
    }
    h2 {
      border-top: 0;
    }
    button {
      padding-inline: var(--sv-gutter);
      outline-offset: -2px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptActionsPopover {
  private readonly popovers = inject(PopoverServices);

  protected choose(type: ReceiptAction['type']): void {
    // When the popover closes without a choice, no submit arrives and the opener does nothing.
    void this.popovers.dismiss({ submit: true, type });
  }
}
