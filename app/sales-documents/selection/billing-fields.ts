/*
 * Builds and shows a small form with a date and two reference numbers. The page that uses it
 * creates the form with billingForm, passes it in as an input and reads the result through
 * billingValues, so the form belongs to that page and the component only renders it. Fault
 * messages aren't stored: they are computed from the state of the controls, and the form's events
 * are turned into a signal to trigger that.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { addYears } from 'date-fns';
import { switchMap } from 'rxjs';
import { DatepickerInput } from '../../widgets/dates';
import { textControl } from '../../widgets/text-fields';

const REFERENCE_LENGTH = 60;

/** The date is null while the field refuses what was typed. */
export const billingForm = (date = '') =>
  new FormGroup({
    date: new FormControl<string | null>(date, Validators.required),
    refNo: textControl({ max: REFERENCE_LENGTH }),
    refNo2: textControl({ max: REFERENCE_LENGTH }),
  });

export type BillingForm = ReturnType<typeof billingForm>;

/**
 * Check the form before calling this: a null date comes out as an empty string, not as an error.
 * References lose their outer spaces, so " A1 " becomes "A1".
 */
export function billingValues(form: BillingForm): { date: string; refNo: string; refNo2: string } {
  const { date, refNo, refNo2 } = form.getRawValue();
  return { date: date ?? '', refNo: refNo.trim(), refNo2: refNo2.trim() };
}

/** Date and references of the billing notes that are about to be made. */
@Component({
  selector: 'sv-billing-fields',
  imports: [DatepickerInput, ReactiveFormsModule, TranslatePipe],
  host: { class: 'sv-fields', style: '--columns: 3' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div class="sv-field">
      <span>{{ 'database.document_form.header.date' | translate }}</span>
      <sv-datepicker-input
        tabIndex="0"
        [formControl]="form().controls.date"
        [minDate]="minDate"
        [maxDate]="maxDate"
        [attr.aria-invalid]="faults().date"
      />
      @if (faults().date) {
        <small class="sv-fault" role="alert">โปรดระบุวันที่ออกเอกสาร</small>
      }
    </div>
    @for (field of references; track field.name) {
      <label class="sv-field">
        <span>{{ field.label | translate }}</span>
        <input autocomplete="off" [name]="field.name" [formControl]="form().controls[field.name]" />
        @if (faults()[field.name]) {
          <small class="sv-fault" role="alert">เลขที่อ้างอิงต้องมีไม่เกิน {{ limit }} ตัวอักษร</small>
        }
      </label>
    }
  `,
})
export class BillingFields {
  readonly form = input.required<BillingForm>();

  /**
   * Both limits are taken once, when the component is created.
   */
  protected readonly minDate = addYears(new Date(), -1);
  protected readonly maxDate = addYears(new Date(), 1);
  protected readonly limit = REFERENCE_LENGTH;
  protected readonly references = [
    { name: 'refNo', label: 'database.document_form.header.ref_no' },
    { name: 'refNo2', label: 'database.document_form.header.ref_no2' },
  ] as const;

  /**
   * Control state isn't a signal, so the group's events stand in for it. switchMap leaves the old
   * form's stream when the input receives another form.
   */
  private readonly lastEvent = toSignal(toObservable(this.form).pipe(switchMap(form => form.events)));

  protected readonly faults = computed(() => {
    // Read only to register the dependency; without it the computed would keep its old result
    // while the form object stays the same. A missing date stays quiet until the field is touched
    // or changed, but a reference's fault shows at once.
    this.lastEvent();
    const { date, refNo, refNo2 } = this.form().controls;
    return { date: date.invalid && (date.touched || date.dirty), refNo: refNo.invalid, refNo2: refNo2.invalid };
  });
}
