/*
 * Shows a period as text and has it changed through a calendar popover, as nothing can be typed
 * here. A period written by the form goes into the value signal and is not reported back. One
 * chosen in the popover goes into the same signal and is then reported to the form and to
 * listeners of onDateChange. The text is computed from that signal, so both ways show alike.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  forwardRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { type ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { endOfDay } from 'date-fns';
import { addIcons } from 'ionicons';
import { calendarOutline } from 'ionicons/icons';
import { PopoverServices } from '../../platform/dialogs';
import { CALENDAR_VIEW } from './calendar-popover';
import { DAY_FORMAT, type DateValue, periodText } from './date-rules';
import { DEFAULT_MAX_DAYS, type DaterangeAnswer, DaterangePicker } from './daterange-picker';

addIcons({ calendarOutline });

/** From the start of its first day to the end of its last. */
export interface Period {
  startDate: Date;
  endDate: Date;
}

/**
 * What comes in may lack either end and hold dates in several forms; what goes out is a Period
 * with both ends as Date.
 */
type GivenPeriod = Partial<Record<keyof Period, DateValue>>;

/** A form field for a period of whole days. */
@Component({
  selector: 'sv-daterange-picker-input',
  imports: [IonIcon, TranslatePipe],
  template: `
    <span class="sv-cut sv-figures">{{ dateString() }}</span>
    <button
      #opener
      type="button"
      class="sv-plain"
      [disabled]="disabled() || isControlDisabled()"
      [attr.aria-label]="'daterange_picker.title' | translate"
      (click)="openDaterangePicker($event)"
    >
      <ion-icon name="calendar-outline" aria-hidden="true" />
    </button>
  `,
  styleUrl: './date-field.css',
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => DaterangePickerInput), multi: true }],
  host: { class: 'sv-box' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DaterangePickerInput implements ControlValueAccessor {
  readonly maxDays = input(DEFAULT_MAX_DAYS);
  readonly format = input(DAY_FORMAT);
  readonly minDate = input<DateValue>();
  readonly maxDate = input<DateValue>();
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly onDateChange = output<Period>();

  private readonly value = signal<GivenPeriod>({});
  /**
   * Without dates this reads " - ", and a period within one day shows that day once.
   */
  readonly dateString = computed(() => periodText(this.value().startDate, this.value().endDate, this.format()));
  /**
   * Kept apart from the disabled input, which the form can't write; either of the two disables the
   * button.
   */
  protected readonly isControlDisabled = signal(false);
  private readonly opener = viewChild.required<ElementRef<HTMLButtonElement>>('opener');
  private readonly popovers = inject(PopoverServices);
  /**
   * Does nothing until a form registers, so the field also works with onDateChange alone.
   */
  private report: (period: Period) => void = () => undefined;
  private touch: () => void = () => undefined;

  writeValue(period: GivenPeriod | '' | null | undefined): void {
    // The empty values become an empty object, so that both ends can be read without a check.
    this.value.set(period || {});
  }

  registerOnChange(report: (period: Period) => void): void {
    this.report = report;
  }

  registerOnTouched(touch: () => void): void {
    this.touch = touch;
  }

  setDisabledState(isDisabled: boolean): void {
    this.isControlDisabled.set(isDisabled);
  }

  /** The popover refuses a period that is too long, and says so. */
  async openDaterangePicker(event: Event): Promise<void> {
    const { startDate, endDate } = this.value();
    // The limits are read when the popover opens and handed over as plain values.
    const limits = { minDate: this.minDate(), maxDate: this.maxDate(), maxDays: this.maxDays() };
    const answer = await this.popovers.create<DaterangeAnswer>(
      {
        component: DaterangePicker,
        componentProps: { ...limits, startDate, endDate },
        cssClass: 'daterange-picker-component',
        event,
      },
      CALENDAR_VIEW,
    );
    // Closing without a choice keeps the old period: nothing is reported, and the field does not
    // become touched.
    if (!answer?.submit) return;
    // An answer with only a first day means that single day, so its end is the last millisecond of
    // the same day.
    const period = { startDate: answer.startDate, endDate: answer.endDate ?? endOfDay(answer.startDate) };
    // Angular does not write a reported value back to the field that reported it, so the text
    // would stay old without this.
    this.value.set(period);
    this.report(period);
    this.touch();
    this.opener().nativeElement.focus();
    // Comes last, so a listener that reads the form control finds the new period there.
    this.onDateChange.emit(period);
  }
}
