/*
 * Shows the period of a list on a button and lets the user pick another in a calendar popover. The
 * button does not keep the choice itself: it emits the new period, and the parent has to hand it
 * back through the input before the text changes. The week helper supplies a period to start from.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { endOfDay, endOfWeek, isSameDay, startOfWeek } from 'date-fns';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { PopoverServices } from '../../platform/dialogs';
import { CALENDAR_VIEW, DaterangePicker, type DaterangeAnswer } from '../../widgets/dates';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ chevronDown });

/** From the start of its first day to the end of its last. */
export interface ListPeriod {
  start: Date;
  end: Date;
}

/**
 * Weeks run from Monday to Sunday: Thursday 12 March 2026 gives Monday the 9th at 00:00 to Sunday
 * the 15th at 23:59:59.999.
 */
export const weekOf = (day: Date): ListPeriod => ({
  start: startOfWeek(day, { weekStartsOn: 1 }),
  end: endOfWeek(day, { weekStartsOn: 1 }),
});

/** Says which days a list shows, and lets others be picked. */
@Component({
  selector: 'sv-period-button',
  imports: [SharedCommonModule],
  template: `
    <button type="button" class="sv-chip" (click)="openDatepicker($event)">
      @if (isSameDate()) {
        {{ 'date.within' | translate }} {{ date().start | dateText }}
      } @else {
        {{ 'date.between' | translate }} {{ date().start | dateText: 'd MMM yy' }} {{ 'date.to' | translate }}
        {{ date().end | dateText: 'd MMM yy' }}
      }
      <ion-icon class="sv-accent" name="chevron-down" aria-hidden="true" />
    </button>
  `,
  styles: `
    button {
      justify-content: space-between;
      gap: 8px;
      width: 100%;
      vertical-align: top;
      cursor: pointer;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PeriodButton {
  readonly date = input.required<ListPeriod>();
  readonly picked = output<ListPeriod>();

  /**
   * Compares calendar days, not instants, so a period from 00:00 to 23:59 of one day counts as a
   * single date.
   */
  protected readonly isSameDate = computed(() => isSameDay(this.date().start, this.date().end));
  private readonly popovers = inject(PopoverServices);

  protected async openDatepicker(event: Event): Promise<void> {
    const componentProps = { startDate: this.date().start, endDate: this.date().end };
    const popover = { component: DaterangePicker, componentProps, cssClass: 'daterange-picker-component', event };
    const answer = await this.popovers.create<DaterangeAnswer>(popover, CALENDAR_VIEW);
    // Closing without submitting emits nothing. A pick without an end date means one day, so the
    // end becomes the last millisecond of the start date.
    if (answer?.submit)
      this.picked.emit({ start: answer.startDate, end: answer.endDate ?? endOfDay(answer.startDate) });
  }
}
