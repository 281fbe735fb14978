/*
 * Holds the rules and controls of the label form and converts between stored content and what the
 * controls hold. A host creates the group, fills it from a product or sale line, lets the user
 * edit it, and reads the content back. Doses are shown as text while edited; on the way out the
 * four meal amounts become numbers again where they can.
 */
import { FormControl, FormGroup } from '@angular/forms';
import type { ItemContent } from '../../../contracts/rules';
import { dateInWords, readDate } from '../../core/utils';
import { type FieldRules, textControl, textControls } from '../../widgets/text-fields';
import { type Dose, doseOf } from './drug-label';

/**
 * One name yields both the label key and the pattern for the fault messages: "lunch" gives
 * "label.form.lunch" and "label.form.invalid_form.*_lunch". The rules are spread last, so they can
 * override either.
 */
const field = (name: string, rules: Partial<FieldRules>): FieldRules => ({
  label: `label.form.${name}`,
  faults: `label.form.invalid_form.*_${name}`,
  ...rules,
});
/**
 * Same as a plain field, with the key of an explaining note added: "times" also gets
 * "label.form.times_note".
 */
const noted = (name: string, rules: Partial<FieldRules>) => field(name, { ...rules, note: `label.form.${name}_note` });

/**
 * The keys are the names of the controls in the group, and the form component looks fields up by
 * them, so renaming one means changing the fill, the read and the component too.
 */
export const LABEL_FIELDS = {
  content_medicine: field('name', {}),
  content_dosageUnitName: noted('dosage_unit_name', { min: 2, max: 12 }),
  content_times: noted('times', { max: 16 }),
  content_hours: noted('hours', { max: 16 }),
  content_num_breakfast: field('breakfast', { max: 24 }),
  content_num_lunch: field('lunch', { max: 24 }),
  content_num_dinner: field('dinner', { max: 24 }),
  content_num_before_bed: field('before_bed', { max: 24 }),
  content_dosage: noted('dosage', { max: 120 }),
  content_medicine_description: field('medicine_description', { min: 4, max: 120 }),
  content_suggestion: field('suggestion', { min: 4, max: 120 }),
};

/** The controls that `LabelForm` edits. The host owns the group. */
export function createLabelFormGroup() {
  // Non-nullable, so a reset brings back the starting value instead of null and the content keeps
  // true booleans.
  const flag = (value = false) => new FormControl(value, { nonNullable: true });
  return new FormGroup({
    ...textControls(LABEL_FIELDS),
    /** ISO text; null while what is typed is no allowed date. */
    content_exp: new FormControl<string | null>(''),
    content_take_description: textControl(),
    isPrintLabelAfterPaid: flag(true),
    display_dosage_table: flag(true),
    content_before_meals: flag(),
    content_after_meals: flag(),
    content_immediately_after_meals: flag(),
    content_breakfast: flag(),
    content_lunch: flag(),
    content_dinner: flag(),
    content_before_bed: flag(),
  });
}

/**
 * Derived from the function, so a control added there is known to the types at once.
 */
export type LabelFormGroup = ReturnType<typeof createLabelFormGroup>;

/** A product's or a sale line's label, as the form takes it. */
export interface LabelFormValue extends Omit<ItemContent, 'exp'> {
  displayName?: string;
  dosageUnitName?: string;
  /**
   * Wider than in the stored content, since a Date is accepted as well as a text.
   */
  exp?: Date | string;
  /** What the medicine is for. */
  remark?: string;
  /** The advice to the patient. */
  customer?: string;
}

/**
 * Without a value the texts become empty and the ticks false, except the dosage table, which is on
 * unless it is explicitly false. The print-after-paid flag and the take description are not
 * touched and keep what they had.
 */
export function fillLabelForm(form: LabelFormGroup, value: LabelFormValue = {}): void {
  // Numbers and words both become text, and 0 or a missing dose becomes an empty field: 1.5 gives
  // "1.5", 0 gives "".
  const text = (dose: Dose | undefined) => String(doseOf(dose));
  // A patch is needed because two controls are left out; setting the whole value would throw for
  // them.
  form.patchValue({
    content_medicine: value.displayName ?? '',
    content_dosageUnitName: value.dosageUnitName ?? '',
    content_exp: readDate(value.exp)?.toISOString() ?? '',
    content_dosage: text(value.dosage),
    content_times: text(value.times),
    content_hours: text(value.hours),
    content_before_meals: value.beforeMeals === true,
    content_after_meals: value.afterMeals === true,
    content_immediately_after_meals: value.immediatelyAfterMeals === true,
    display_dosage_table: value.displayDosageTable !== false,
    content_breakfast: value.breakfast === true,
    content_lunch: value.lunch === true,
    content_dinner: value.dinner === true,
    content_before_bed: value.beforeBed === true,
    content_medicine_description: value.remark ?? '',
    content_suggestion: value.customer ?? '',
    content_num_breakfast: text(value.numBreakfast),
    content_num_lunch: text(value.numLunch),
    content_num_dinner: text(value.numDinner),
    content_num_before_bed: text(value.numBeforeBed),
  });
}

/** What the form says, ready for a label or a sale line. */
export function labelFormContent(form: LabelFormGroup): ItemContent & { medicine: string } {
  // The raw value includes disabled controls, which the plain value would omit.
  const value = form.getRawValue();
  // Dosage, times and hours stay trimmed text, while the meal amounts are read as doses: "1"
  // becomes the number 1, "ครึ่ง" stays a word and "0" becomes empty.
  return {
    medicine: value.content_medicine,
    medicineDescription: value.content_medicine_description.trim(),
    takeDescription: value.content_take_description,
    suggestion: value.content_suggestion.trim(),
    exp: dateInWords(value.content_exp, 'dd/MM/yyyy', ''),
    unit: value.content_dosageUnitName.trim(),
    dosage: value.content_dosage.trim(),
    times: value.content_times.trim(),
    hours: value.content_hours.trim(),
    beforeMeals: value.content_before_meals,
    afterMeals: value.content_after_meals,
    immediatelyAfterMeals: value.content_immediately_after_meals,
    numBreakfast: doseOf(value.content_num_breakfast),
    numLunch: doseOf(value.content_num_lunch),
    numDinner: doseOf(value.content_num_dinner),
    numBeforeBed: doseOf(value.content_num_before_bed),
    displayDosageTable: value.display_dosage_table,
  };
}
