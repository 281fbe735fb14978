/*
 * Lets a user edit the label controls of a group that the host passes in, and tells the host when
 * Enter is pressed. The values live in that group, so the host reads them there. Enter doesn't
 * check anything: the host calls the validity check itself, which also leads the user to the
 * fault.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, input, output, viewChild } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addYears, startOfDay } from 'date-fns';
import { DatepickerInput } from '../../widgets/dates';
import { TextField, showFaults } from '../../widgets/text-fields';
import { LABEL_FIELDS, type LabelFormGroup, type LabelFormValue, fillLabelForm } from './label-form-group';

/**
 * The two timings after a meal exclude each other, while the one before a meal may be ticked
 * together with either.
 */
const MEAL_TIMINGS = [
  { name: 'content_before_meals', text: 'before' },
  { name: 'content_after_meals', text: 'after', excludes: 'content_immediately_after_meals' },
  { name: 'content_immediately_after_meals', text: 'immediately_after', excludes: 'content_after_meals' },
] as const;

/** Edits what the label of one medicine will say. It saves and prints nothing itself. */
@Component({
  selector: 'sv-label-form',
  imports: [ReactiveFormsModule, IonCheckbox, IonToggle, TranslatePipe, DatepickerInput, TextField],
  templateUrl: './label-form.html',
  styleUrl: './label-form.css',
  host: { '(keydown.enter)': 'enter($event)' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LabelForm {
  readonly formGroup = input.required<LabelFormGroup>();
  readonly hideHeader = input(false);
  readonly hidePrintLabelAfterPaid = input(false);
  readonly onSubmit = output<Event>();
  /**
   * Required, so it can be read only once the view has been rendered; the validity check depends
   * on it.
   */
  readonly expInput = viewChild.required(DatepickerInput);

  protected readonly fields = LABEL_FIELDS;
  protected readonly frequency = ['content_dosageUnitName', 'content_times', 'content_hours'] as const;
  protected readonly amounts = [
    'content_num_breakfast',
    'content_num_lunch',
    'content_num_dinner',
    'content_num_before_bed',
  ] as const;
  protected readonly sentences = ['content_dosage', 'content_medicine_description', 'content_suggestion'] as const;
  protected readonly mealTimings = MEAL_TIMINGS;
  /**
   * Both limits are fixed when the component is created. The earliest day starts at midnight, so
   * today itself is within the range.
   */
  protected readonly minDate = startOfDay(new Date());
  protected readonly maxDate = addYears(new Date(), 5);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** Without a content it clears the form. */
  setValue(content?: LabelFormValue): void {
    // A missing content becomes an empty one there, which is what clears the fields.
    fillLabelForm(this.formGroup(), content);
  }

  /** True when a field breaks its rule. Every such field then says why, and the first is brought into view. */
  invalid(): boolean {
    if (showFaults(this.formGroup())) {
      // Angular marks invalid controls with this class, and the query returns the first match in
      // page order. If no input matches, the form still counts as invalid and nothing is focused.
      const field = this.host.querySelector<HTMLElement>('input.ng-invalid');
      field?.focus();
      field?.scrollIntoView({ block: 'center' });
      return true;
    }
    // The date is looked at after the other fields pass, so focus goes to one fault at a time. The
    // input is asked directly for its own validity.
    if (this.expInput().invalid) this.expInput().focus();
    return this.expInput().invalid;
  }

  protected timingChanged(timing: (typeof MEAL_TIMINGS)[number], isTicked: boolean): void {
    // Ticking one clears its opposite; unticking leaves the other alone, so both may be off.
    if (isTicked && 'excludes' in timing) this.formGroup().controls[timing.excludes].setValue(false);
  }

  protected enter(event: Event): void {
    // A key held down sends repeated events; without this check one long press would submit
    // several times.
    if ((event as KeyboardEvent).repeat) return;
    // Keeps the browser from also acting on Enter, such as submitting a surrounding form.
    event.preventDefault();
    this.onSubmit.emit(event);
  }
}
