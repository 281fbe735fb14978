/*
 * Lets an open receipt be picked by pointer or keyboard, and a sale date from a calendar. It
 * changes neither itself: both choices are emitted, and the parent answers through the inputs. The
 * keyboard has a cursor of its own, receiptIndex, which starts at the current receipt on focus and
 * is taken away on blur. Keys act only while activeKey is set, by activate or by a first arrow key
 * or F11.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, input, output, signal } from '@angular/core';
import { addMonths, startOfDay } from 'date-fns';
import type { Receipt } from '../../core/documents';
import { PopoverServices } from '../../platform/dialogs';
import { CALENDAR_VIEW, Datepicker, type DatepickerAnswer } from '../../widgets/dates';
import { keypadKey } from '../../widgets/keypad';
import { SharedCommonModule } from '../../widgets/shared';
import { steppedCursor } from '../cart/line-changes';
import type { DateStatus } from '../counter/sale-date';

const NO_SLOT = -1;

/**
 * The Record type makes the compiler ask for a text for each DateStatus.
 */
const DATE_TEXTS: Record<DateStatus, string> = {
  today: 'pos.receipt_datepicker.today',
  back: 'pos.receipt_datepicker.back',
  forwards: 'pos.receipt_datepicker.forwards',
};

/** The right edge of the sale screen: a slot for each open receipt, and the day that the next sale is booked on. */
@Component({
  selector: 'sv-receipts',
  imports: [SharedCommonModule],
  templateUrl: './receipt-bar.html',
  styleUrl: './receipt-bar.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    class: 'sv-page',
    tabindex: '-1',
    '(keydown)': 'onKey($event)',
    '(focus)': 'receiptIndex.set(currentIndex())',
    '(blur)': 'rest()',
    '(mousedown)': '$event.preventDefault()',
  },
})
export class ReceiptBar {
  readonly receipts = input.required<readonly Receipt[]>();
  /** Counts the changes that the receipts have had in place. */
  readonly revision = input(0);
  readonly currentIndex = input.required<number>();
  readonly receiptDate = input.required<Date>();
  readonly receiptDateStatus = input.required<DateStatus>();

  readonly onSelectReceipt = output<number>();
  readonly onSelectDate = output<Date>();

  protected readonly receiptIndex = signal(NO_SLOT);
  protected readonly activeKey = signal(false);
  protected readonly dateTexts = DATE_TEXTS;
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly popovers = inject(PopoverServices);

  /** Takes the keyboard: the next key acts. */
  activate(): void {
    // Focusing runs the host's focus handler, which puts the cursor on the current receipt before
    // any key can move it.
    this.element.focus();
    this.activeKey.set(true);
  }

  protected rest(): void {
    this.activeKey.set(false);
    this.receiptIndex.set(NO_SLOT);
  }

  /** The page hears these keys too: that is how F11 leads on to the cart. */
  protected onKey(event: KeyboardEvent): void {
    const step = ({ ArrowDown: 1, F11: 1, ArrowUp: -1 } as const)[event.key];
    const digit = /^\d$/.exec(keypadKey(event) ?? '')?.[0];
    // The key that wakes the bar doesn't move the cursor: the first ArrowDown sets activeKey, the
    // second takes a step. Any other key leaves the bar asleep.
    if (!this.activeKey()) this.activeKey.set(!!step);
    else if (step) this.receiptIndex.update(cursor => steppedCursor(cursor, step, this.receipts().length));
    else if (event.key === 'Enter') this.selectReceipt(this.receiptIndex());
    else if (digit) this.selectReceipt((Number(digit) || 10) - 1);
  }

  protected selectReceipt(index: number): void {
    const receipt = this.receipts()[index];
    // Also catches a digit beyond the last receipt and Enter without a cursor, as index -1 finds
    // nothing. A receipt that is syncing can't be picked.
    if (!receipt || receipt.isSyncing) return;
    this.receiptIndex.set(index);
    this.onSelectReceipt.emit(index);
  }

  protected async openDatePicker(event: Event): Promise<void> {
    const now = new Date();
    // The range is a month either way from today, not from the date chosen. addMonths stays within
    // the shorter month: on 31 March the earliest day is the last of February.
    const componentProps = {
      date: this.receiptDate(),
      minDate: addMonths(now, -1),
      maxDate: addMonths(now, 1),
      title: 'pos.receipt_datepicker.title',
      submitText: '',
      clearText: '',
    };
    const answer = await this.popovers.create<DatepickerAnswer>(
      { component: Datepicker, componentProps, event, side: 'left', alignment: 'end', arrow: false },
      CALENDAR_VIEW,
    );
    // Dismissing the calendar emits nothing. The time is cut off, so the parent gets midnight of
    // the chosen day in local time.
    if (answer?.submit && answer.date) this.onSelectDate.emit(startOfDay(answer.date));
  }
}
