/*
 * Lets the user pick a period and closes the popover with it. The inputs pass through `opening`
 * into `period`, which holds the selection: the two change handlers write it and `submit` reads
 * it. The end handler builds on the stored start, so a new start has to be in `period` before its
 * end arrives. `submit` then answers with whole days or refuses a period that is too long.
 */
import {
  CUSTOM_ELEMENTS_SCHEMA,
  ChangeDetectionStrategy,
  Component,
  ViewEncapsulation,
  computed,
  inject,
  input,
  linkedSignal,
} from '@angular/core';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addMonths, endOfDay, endOfMonth, max, min, startOfDay, startOfMonth } from 'date-fns';
import { DateTextPipe } from '../../core/ui';
import { readDate } from '../../core/utils';
import { AlertServices } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { CalendarPopover, calendarDay, reportedDay } from './calendar-popover';
import { type DateValue, isTooLong } from './date-rules';

export interface DaterangeAnswer {
  submit: true;
  startDate: Date;
  /** Absent when only a first day was picked. */
  endDate?: Date;
}

export const DEFAULT_MAX_DAYS = 31;

/** A popover with two months, to pick a period of whole days from. */
@Component({
  selector: 'sv-daterange-picker',
  imports: [DateTextPipe, IonButton, IonIcon, TranslatePipe],
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  templateUrl: './daterange-picker.html',
  styleUrl: './calendar-popover.css',
  host: { class: 'sv-calendar' },
  // The styles also size the popover around it.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DaterangePicker extends CalendarPopover<DaterangeAnswer> {
  readonly startDate = input<DateValue>();
  readonly endDate = input<DateValue>();
  readonly minDate = input<DateValue>();
  /** An opener that passes no date here lifts the limit. */
  readonly maxDate = input<DateValue>(addMonths(new Date(), 2));
  /** Both ends count; 0 is no limit. */
  readonly maxDays = input(DEFAULT_MAX_DAYS);
  readonly title = input('โปรดระบุวัน');
  readonly closeText = input('button.close');
  readonly submitText = input('daterange_picker.button.submit');
  readonly startDateText = input('daterange_picker.start');
  readonly endDateText = input('daterange_picker.end');

  protected readonly limits = computed(() => ({
    min: calendarDay(readDate(this.minDate())),
    max: calendarDay(readDate(this.maxDate())),
  }));
  /**
   * Without a given start the later of the 1st of this month and `minDate` is taken: on 20 May
   * with a `minDate` of 10 May, that is 10 May. A missing `minDate` counts as 0, the epoch, and so
   * doesn't win.
   */
  private readonly opening = computed(() => ({
    start: readDate(this.startDate()) ?? max([startOfMonth(new Date()), readDate(this.minDate()) ?? 0]),
    end: readDate(this.endDate()) ?? endOfMonth(new Date()),
  }));
  /** From then on the calendar keeps its own selection. */
  protected readonly openingDays = computed(() => Object.values(this.opening()).map(calendarDay).join('/'));
  /**
   * Can be written, but falls back to `opening` when an input behind that changes, which discards
   * the days picked so far.
   */
  protected readonly period = linkedSignal<{ start: Date; end?: Date }>(() => this.opening());
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);

  submit(): void {
    const { start, end } = this.period();
    // 3 to 5 March becomes 3 March 00:00 to 5 March 23:59:59.999, local time. A missing end stays
    // undefined and skips the length check.
    const [startDate, endDate] = [startOfDay(start), end && endOfDay(end)];
    if (endDate && isTooLong(startDate, endDate, this.maxDays())) void this.refuse();
    else void this.dismiss({ submit: true, startDate, endDate });
  }

  protected startDateChanged(event: Event): void {
    // Drops the old end, so submitting now answers with a start alone.
    this.period.set({ start: reportedDay(event) });
  }

  /** The second day may lie before the first. */
  protected endDateChanged(event: Event): void {
    // With 10 May stored, picking 4 May gives 4 to 10 May; picking 10 May again gives a single
    // day.
    const days = [this.period().start, reportedDay(event)];
    this.period.set({ start: min(days), end: max(days) });
  }

  private async refuse(): Promise<void> {
    // The popover closes before the warning opens, and its answer has no `submit` and no dates.
    await this.dismiss({});
    await this.alerts.warning(this.i18n.text('daterange_picker.invalid.max_31_days'));
  }
}
