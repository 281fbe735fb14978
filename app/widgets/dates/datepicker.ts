import {
  CUSTOM_ELEMENTS_SCHEMA,
  ChangeDetectionStrategy,
  Component,
  ViewEncapsulation,
  computed,
  input,
  linkedSignal,
} from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addYears, endOfDay, isSameDay, startOfDay } from 'date-fns';
import { DateTextPipe } from '../../core/ui';
import { readDate } from '../../core/utils';
import { CalendarPopover, calendarDay, reportedDay } from './calendar-popover';
import type { DateValue } from './date-rules';

export interface DatepickerAnswer {
  submit: true;
  /** The empty text after the clear button. */
  date: Date | '';
}

const YEARS_EITHER_WAY = 5;

/** A popover with the calendar of one month, to pick a day from. */
@Component({
  selector: 'sv-datepicker',
  imports: [DateTextPipe, IonButton, IonIcon, TranslatePipe],
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  templateUrl: './datepicker.html',
  styleUrl: './calendar-popover.css',
  host: { class: 'sv-calendar' },
  // The styles also size the popover around it.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Datepicker extends CalendarPopover<DatepickerAnswer> {
  readonly date = input<DateValue>();
  readonly minDate = input<DateValue>();
  readonly maxDate = input<DateValue>();
  readonly title = input('datepicker.title');
  readonly selectedDateText = input('datepicker.selected_date');
  /** Empty: no submit button, and a picked day is the answer at once. */
  readonly submitText = input('datepicker.button.submit');
  /** Empty: no clear button. */
  readonly clearText = input('datepicker.button.clear');
  readonly closeText = input('button.close');

  private readonly now = new Date();
  protected readonly min = computed(() => readDate(this.minDate()) ?? addYears(this.now, -YEARS_EITHER_WAY));
  protected readonly max = computed(() => readDate(this.maxDate()) ?? addYears(this.now, YEARS_EITHER_WAY));
  /** Keeps its time of day until a day is picked. Today stands in only where it could be picked. */
  protected readonly chosen = linkedSignal(() => {
    const given = readDate(this.date());
    if (given) return given;
    if (this.now < startOfDay(this.min())) return startOfDay(this.min());
    return this.now > endOfDay(this.max()) ? startOfDay(this.max()) : this.now;
  });
  protected readonly calendarDay = calendarDay;
  private focused: Date | undefined;

  submit(): void {
    void this.dismiss({ submit: true, date: this.chosen() });
  }

  protected clear(): void {
    void this.dismiss({ submit: true, date: '' });
  }

  protected pick({ target }: Event): void {
    const day = readDate(`${(target as HTMLElement & { value: string }).value}T00:00`);
    if (!day) return;
    this.chosen.set(day);
    if (!this.submitText()) this.submit();
  }

  protected follow(event: Event): void {
    this.focused = reportedDay(event);
  }

  /** Whoever has walked to a day with the arrow keys means that day. */
  protected override confirm({ target }: KeyboardEvent): void {
    const isOnDay = target instanceof Element && target.matches('calendar-month');
    if (isOnDay && this.focused && !isSameDay(this.focused, this.chosen())) this.chosen.set(this.focused);
    this.submit();
  }
}
