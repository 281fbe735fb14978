/*
 * Lets the user choose which number heads a row of the billing note list and which notes it shows.
 * Changes go into a copy, and the caller sees them only when `submit` dismisses the popover with
 * that copy. Clearing also submits at once.
 */
import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject, input, linkedSignal } from '@angular/core';
import { PopoverServices } from '../../platform/dialogs';
import { OptionChips, OptionsPanel } from '../../widgets/page-parts';

export type BillingNoteListOptions = {
  /** Whose number heads a row. */
  display: 'billingNote' | 'deliveryNote';
  /** Only the notes with a receipt, only those without, or all. */
  receiptStatus: boolean | null;
};

/**
 * Serves both as the value that clearing returns to and as the default against which the list
 * decides whether options are in force.
 */
export const NO_OPTIONS: BillingNoteListOptions = { display: 'billingNote', receiptStatus: null };

export interface BillingNoteOptionsChoice {
  submit: true;
  data: BillingNoteListOptions;
}

@Component({
  selector: 'sv-billing-note-options-component',
  imports: [OptionsPanel, OptionChips],
  templateUrl: './billing-note-options-component.html',
  // Not encapsulated: the popover around the component takes its width from here.
  styles: `
    ion-popover.billing-note-options-component {
      --width: 440px;
    }
  `,
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BillingNoteOptionsComponent {
  readonly options = input.required<BillingNoteListOptions>();

  private readonly popovers = inject(PopoverServices);
  /**
   * A writable copy of the input. It starts over whenever the input changes, and edits to it don't
   * reach the caller's object.
   */
  protected readonly chosen = linkedSignal(() => this.options());
  protected readonly displays = [
    { value: 'billingNote', name: 'เลขที่ใบวางบิล' },
    { value: 'deliveryNote', name: 'เลขที่ใบส่งสินค้า' },
  ] as const;
  protected readonly receiptStatuses = [
    { value: null, name: 'ทั้งหมด' },
    { value: false, name: 'ยังไม่ออกใบเสร็จ' },
    { value: true, name: 'ออกใบเสร็จแล้ว' },
  ];

  /**
   * Merges into a new object, because a signal notifies its readers only when the value is a
   * different one.
   */
  protected set(changes: Partial<BillingNoteListOptions>): void {
    this.chosen.update(options => ({ ...options, ...changes }));
  }

  protected clearOptions(): void {
    // Must come before `submit`, which reads `chosen` at that moment.
    this.set(NO_OPTIONS);
    this.submit();
  }

  protected submit(): void {
    void this.popovers.dismiss({ submit: true, data: this.chosen() } satisfies BillingNoteOptionsChoice);
  }
}
