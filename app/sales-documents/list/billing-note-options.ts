/*
 * Holds the options of the billing note list in a signal and stores them in one local record.
 * `load` fills the signal from that record, `choose` replaces it with what the popover answers,
 * and `filter` and `row` read it for the list. Until `load` has finished, the defaults apply.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { LocalDatabase } from '../../core/database';
import type { BillingNote } from '../../core/documents';
import { Logger } from '../../core/logger';
import type { ListOptions, RowContent } from '../../documents';
import { PopoverServices } from '../../platform/dialogs';
import { readRecord } from '../../services/shared';
import {
  BillingNoteOptionsComponent,
  NO_OPTIONS,
  type BillingNoteListOptions,
  type BillingNoteOptionsChoice,
} from './billing-note-options-component';
import { billingNoteRow } from './sales-rows';

const ID = 'billing_note:options';

/** The options of the list of billing notes. This computer keeps them; they don't travel to the cloud. */
@Injectable({ providedIn: 'root' })
export class BillingNoteOptions implements ListOptions<BillingNote> {
  private readonly db = inject(LocalDatabase);
  private readonly popovers = inject(PopoverServices);
  private readonly options = signal(NO_OPTIONS);

  readonly haveOptions = computed(() => {
    const { display, receiptStatus } = this.options();
    return display !== NO_OPTIONS.display || receiptStatus !== null;
  });

  async load(): Promise<void> {
    // A failed read counts as no record, so the list opens with the defaults.
    const stored = await readRecord<Partial<BillingNoteListOptions>>(this.db, ID).catch(() => undefined);
    // `??` and not `||`: a stored `false` means notes without a receipt, and `||` would turn it
    // into `null`, which means all notes.
    this.options.set({ display: stored?.display ?? NO_OPTIONS.display, receiptStatus: stored?.receiptStatus ?? null });
  }

  /**
   * Answers true only when options were submitted. Otherwise the options stay as they were and
   * nothing is stored.
   */
  async choose(event: Event): Promise<boolean> {
    const componentProps = { options: this.options() };
    const popover = { component: BillingNoteOptionsComponent, componentProps, event, showBackdrop: false };
    const choice = await this.popovers.create<BillingNoteOptionsChoice>(popover, 'billing-note-options-component');
    if (!choice?.submit) return false;
    // Set before storing, so the list has the new options even if the write fails.
    this.options.set(choice.data);
    await this.keep(choice.data);
    return true;
  }

  /**
   * Leaves out `display`, which changes how a row looks but not which notes are listed.
   */
  filter(): Pick<BillingNoteListOptions, 'receiptStatus'> {
    return { receiptStatus: this.options().receiptStatus };
  }

  row(note: BillingNote): RowContent {
    return billingNoteRow(note, this.options().display);
  }

  /** The list goes on with the options whether or not they could be kept. */
  private async keep(options: BillingNoteListOptions): Promise<void> {
    try {
      // The stored record is spread first, so its other fields survive, and `_id` comes last, so
      // the write lands on this record. The read is inside the `try` as well, and its failure is
      // logged in the same way.
      await this.db.commit([{ ...(await readRecord(this.db, ID)), ...options, _id: ID }], [], { sync: false });
    } catch (error) {
      Logger.warn('options of the billing notes not stored', error);
    }
  }
}
