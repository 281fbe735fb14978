/*
 * Shows one row and reports what the user does to it, without changing the line itself: edits,
 * added lots and removed lots go out as events, and the parent sends back a new line. The two date
 * fields are form controls that an effect keeps in step with the line. The price is asked for in a
 * keypad popover, opened by an event or by typing the first key of a number. The parent collects
 * the refused dates of its rows before it accepts the form.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  viewChildren,
} from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { addYears } from 'date-fns';
import { addIcons } from 'ionicons';
import { addCircleOutline, chevronDown, removeCircleOutline } from 'ionicons/icons';
import { ToastService } from '../../platform/alerts';
import { DatepickerInput } from '../../widgets/dates';
import { NumpadPopover, beginsNumber } from '../../widgets/keypad';
import { ItemQuantity } from '../../widgets/number-input';
import { SharedCommonModule } from '../../widgets/shared';
import { categoryName, type FormLine } from './line-rules';

addIcons({ addCircleOutline, chevronDown, removeCircleOutline });

/**
 * The highest price accepted: 8,888,888 passes and 8,888,889 is refused.
 */
const MAX_PRICE = 8_888_888;

/**
 * The caller gives the moment, so rows that share one result are held to the same limits.
 */
export const lotDateLimits = (now: Date) => ({
  madeBy: addYears(now, 3),
  expiresFrom: addYears(now, -3),
  expiresBy: addYears(now, 5),
});

/** One line of the form, in two tiers. Its fields are built when it comes into sight: a document may have hundreds. */
@Component({
  selector: 'tbody[svDocumentFormLine]',
  imports: [DatepickerInput, ItemQuantity, ReactiveFormsModule, SharedCommonModule],
  templateUrl: './document-form-line.html',
  styleUrl: './document-form-line.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentFormLine {
  readonly line = input.required<FormLine>();
  readonly subtotal = input.required<number>();
  readonly limits = input.required<ReturnType<typeof lotDateLimits>>();
  readonly picture = input<string>();
  readonly editable = input(true);
  /** Near the cursor: its fields are built even out of sight. */
  readonly isAtHand = input(false);
  readonly edited = output<Partial<FormLine>>();
  readonly lotAdded = output();
  readonly lotRemoved = output();

  protected readonly texts = 'database.document_form.items.';
  /** Amounts from here on get the smaller type. */
  protected readonly long = 100_000;
  protected readonly category = computed(() => categoryName(this.line()));
  /** The quantity's widget writes into what it is given. */
  protected readonly counter = computed(() => ({ quantity: this.line().quantity }));
  protected readonly manufacturedDate = new FormControl<string | null>('');
  protected readonly expiredDate = new FormControl<string | null>('');

  private readonly dates = viewChildren(DatepickerInput);
  private readonly keypad = inject(NumpadPopover);
  private readonly toast = inject(ToastService);

  constructor() {
    // Runs again when the line or editable changes. A control is set only when its value differs,
    // so a date that comes back from the user's own edit isn't written into its field a second
    // time.
    effect(() => {
      for (const name of ['manufacturedDate', 'expiredDate'] as const) {
        const date = this.line()[name] ?? '';
        // A refused day is none to the line, and stays in its field to be put right.
        if (date !== (this[name].value ?? '')) this[name].setValue(date);
        if (this.editable()) this[name].enable();
        else this[name].disable();
      }
    });
  }

  refusedDates(): DatepickerInput[] {
    // A form that is only read has no refused dates, so an old date in it can't hold anything up.
    return this.editable() ? this.dates().filter(({ invalid }) => invalid) : [];
  }

  protected onPriceKey(event: KeyboardEvent): void {
    // Other keys keep their usual effect, and so does a digit while the keypad isn't free.
    if (!this.keypad.isFree || !beginsNumber(event)) return;
    event.preventDefault();
    event.stopPropagation();
    // The key serves twice: as the event that the popover opens from, and as the first key of the
    // new price, so it isn't lost.
    void this.changePricePerUnit(event, event);
  }

  protected async changePricePerUnit(event: Event, firstKey?: KeyboardEvent): Promise<void> {
    const answer = await this.keypad.ask({ title: 'ราคาต่อหน่วย (฿)', event: firstKey }, { event });
    // No answer leaves the price alone, while an answer with an empty value sets it to 0.
    if (!answer) return;
    const pricePerUnit = answer.value ?? 0;
    // Nothing is emitted for a price that is too high, so the line keeps the one it had.
    if (pricePerUnit > MAX_PRICE) void this.toast.danger(`ค่าสูงสุดที่สามารถกำหนดได้ไม่เกิน ${MAX_PRICE} เท่านั้น`);
    else this.edited.emit({ pricePerUnit });
  }
}
