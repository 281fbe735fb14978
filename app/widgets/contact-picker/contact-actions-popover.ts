/*
 * Offers the actions for a chosen party in a popover and closes it with the one picked. A click
 * dismisses with the entry's action, which the opener receives as the result; F2 dismisses without
 * one. Keys come from the keyboard service under the popover's name, and the arrow keys move the
 * focus among the buttons.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';
import { KeypressService } from '../../platform/keyboard';

export type ContactAction = { submit: true; type: 'information' | 'drugAllergy' | 'history' } | { reset: true };

/**
 * The order matters: the template gives the last entry the style of the cancel button.
 */
const ENTRIES: { text: string; action: ContactAction }[] = [
  { text: 'information', action: { submit: true, type: 'information' } },
  { text: 'drug_allergy', action: { submit: true, type: 'drugAllergy' } },
  { text: 'history', action: { submit: true, type: 'history' } },
  { text: 'cancel', action: { reset: true } },
];

/** What can be done with a chosen party. */
@Component({
  selector: 'sv-contact-actions-popover',
  imports: [TranslatePipe],
  template: `
    <h2 class="sv-group">{{ 'contact.popover.title' | translate }}</h2>
    @for (entry of entries; track entry.text) {
      <button type="button" class="sv-row" [class.cancel]="$last" (click)="popovers.dismiss(entry.action)">
        {{ 'contact.popover.' + entry.text | translate }}
      </button>
    }
  `,
  styles: `
    ::ng-deep .contact-actions-popover {
      --width: 320px;
    }
    h2 {
      border-top: 0;
    }
    button {
      padding-inline: var(--sv-gutter);
      outline-offset: -2px;
    }
    .cancel {
      color: var(--sv-bad);
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactActionsPopover {
  protected readonly entries = ENTRIES;
  protected readonly popovers = inject(PopoverServices);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    // Subscribed in the constructor because `takeUntilDestroyed` without an argument needs an
    // injection context.
    inject(KeypressService)
      .watch('contact-actions-popover')
      .pipe(takeUntilDestroyed())
      .subscribe(key => key instanceof KeyboardEvent && this.onKey(key));
  }

  private onKey(event: KeyboardEvent): void {
    const buttons = Array.from(this.element.querySelectorAll('button'));
    // -1 when no button has the focus: down then goes to the first and up to the last. With four
    // buttons, down from 3 gives 4 % 4 = 0, and up from 0 gives -1, which `at` reads as the last.
    const focused = buttons.findIndex(button => button === document.activeElement);
    if (event.key === 'ArrowDown') buttons[(focused + 1) % buttons.length]?.focus();
    else if (event.key === 'ArrowUp') buttons.at(Math.max(focused, 0) - 1)?.focus();
    else if (event.key === 'F2') void this.popovers.dismiss();
    else return;
    // Reached only by the keys handled above; others keep their usual effect, such as Enter on a
    // button.
    event.preventDefault();
  }
}
