/*
 * Offers the ways to sort as buttons and closes with the chosen one, which whoever opened the
 * popover gets as its result. It changes no lines itself.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';

/** Asks by what the lines are to be sorted. */
@Component({
  selector: 'sv-item-form-option-popover',
  imports: [TranslatePipe],
  template: `
    <h2 class="sv-group">{{ 'database.document_form.options.title' | translate }}</h2>
    @for (sort of sorts; track sort) {
      <button type="button" class="sv-row" (click)="popovers.dismiss({ submit: true, sort })">
        {{ 'database.document_form.options.by_' + sort | translate }}
      </button>
    }
  `,
  styles: `
    ::ng-deep .item-form-option-popover {
      --width: 280px;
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
export class ItemFormOptionPopover {
  /**
   * Each value is both the answer and the end of a translation key: name is shown with the text of
   * database.document_form.options.by_name. A new one needs that text and a sort that the opener
   * knows.
   */
  protected readonly sorts = ['name', 'barcode', 'category'];
  protected readonly popovers = inject(PopoverServices);
}
