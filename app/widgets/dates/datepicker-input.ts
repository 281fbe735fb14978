import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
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
import { addMonths } from 'date-fns';
import { addIcons } from 'ionicons';
import { calendarOutline } from 'ionicons/icons';
import { readDate } from '../../core/utils';
import { PopoverServices } from '../../platform/dialogs';
import { applyMask } from '../number-input';
import { CALENDAR_VIEW } from './calendar-popover';
import { DAY_FORMAT, type DateValue, dayText, firstDayFrom, maskedDay, typedDay } from './date-rules';
import { Datepicker, type DatepickerAnswer } from './datepicker';

addIcons({ calendarOutline });

/** A form field for a day, typed or picked. The form gets an ISO text, the empty text, or null for a refused one. */
@Component({
  selector: 'sv-datepicker-input',
  imports: [IonIcon, TranslatePipe],
  templateUrl: './datepicker-input.html',
  styleUrl: './date-field.css',
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => DatepickerInput), multi: true }],
  host: { class: 'sv-box', '[class]': 'size() ? "size-" + size() : ""', '[attr.tabindex]': 'null' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DatepickerInput implements ControlValueAccessor {
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly tabIndex = input<number | string>(-1);
  readonly placeholder = input(DAY_FORMAT);
  readonly format = input(DAY_FORMAT);
  /** False or null: no limit for typed days. */
  readonly minDate = input<DateValue>(new Date(2022, 0, 1));
  readonly maxDate = input<DateValue>(addMonths(new Date(), 1));
  readonly size = input<string>();
  /** Tells a host with several of these which one is invalid. */
  readonly inputName = input<string>();
  readonly onUpdate = output<string | null>();

  protected readonly dateString = signal('');
  protected readonly isDisabled = computed(() => this.disabled() || this.isControlDisabled());
  protected isEnterDown = false;
  private readonly isControlDisabled = signal(false);
  private readonly isRefused = signal(false);
  private readonly window = computed(() => ({ min: readDate(this.minDate()), max: readDate(this.maxDate()) }));
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly box = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly popovers = inject(PopoverServices);
  private model: DateValue = '';
  private report: (value: string | null) => void = () => undefined;

  /** The text in the box is no day, or one outside the limits. */
  get invalid(): boolean {
    return this.isRefused();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  writeValue(value: DateValue): void {
    this.model = value || '';
    this.dateString.set(dayText(value, this.format()));
    // A refused text has gone with this.
    this.isRefused.set(false);
  }

  registerOnChange(report: (value: string | null) => void): void {
    this.report = report;
  }

  registerOnTouched(): void {
    // Passing through the field is no reason to show its faults.
  }

  setDisabledState(isDisabled: boolean): void {
    this.isControlDisabled.set(isDisabled);
  }

  async openDatePicker(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    const { min, max } = this.window();
    const componentProps = { date: this.check() && this.model, minDate: min && firstDayFrom(min), maxDate: max };
    const atBox = new CustomEvent('open', { detail: { ionShadowTarget: this.box } });
    const answer = await this.popovers.create<DatepickerAnswer>(
      { component: Datepicker, componentProps, event: atBox },
      CALENDAR_VIEW,
    );
    if (answer?.submit) {
      const value = answer.date && answer.date.toISOString();
      this.writeValue(value);
      this.change(value);
    }
    this.focus();
  }

  protected edited(field: HTMLInputElement): void {
    this.dateString.set(applyMask(field, maskedDay, '/'));
    this.change(this.check());
  }

  /** Enter belongs to the calendar, not to the form or the dialog around the field. */
  protected onEnter(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    // The Enter that has closed the calendar comes up in the field too, and must not open it again.
    const opens = event.type === 'keyup' && this.isEnterDown;
    this.isEnterDown = event.type === 'keydown' && (this.isEnterDown || !(event as KeyboardEvent).repeat);
    if (opens) void this.openDatePicker(event);
  }

  protected check(): string | null {
    const value = typedDay(this.dateString(), this.window(), this.format());
    this.isRefused.set(value === null);
    return value;
  }

  private change(value: string | null): void {
    this.model = value;
    this.report(value);
    this.onUpdate.emit(value);
  }
}
