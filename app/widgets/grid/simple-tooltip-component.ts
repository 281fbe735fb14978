/*
 * A tooltip for the data grid: `agInit` copies the record's `_id` into a signal, and the template
 * renders that as its only content.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import type { ITooltipAngularComp } from 'ag-grid-angular';
import type { ITooltipParams } from 'ag-grid-community';

/** Shows the id of the record in the row under the pointer. */
@Component({
  selector: 'sv-tooltip-component',
  template: '{{ id() }}',
  styles: `
    :host {
      position: absolute;
      padding: 4px 8px;
      border-radius: var(--sv-radius);
      color: var(--ion-color-primary-contrast);
      background: var(--ion-color-primary);
      white-space: nowrap;
      pointer-events: none;
      transition: opacity 1s;
    }

    :host(:empty) {
      display: none;
    }

    :host(.ag-tooltip-hiding) {
      opacity: 0;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SimpleTooltipComponent implements ITooltipAngularComp {
  protected readonly id = signal('');

  /**
   * A row without data or without an `_id` gives the empty text. The host then has no content, and
   * the `:empty` style hides the box instead of showing a bare coloured patch.
   */
  agInit({ data }: ITooltipParams<{ _id?: string }>): void {
    this.id.set(data?._id ?? '');
  }
}
