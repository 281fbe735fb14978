/*
 * Builds the form group from the product's values and links controls that depend on each other.
 * The item type decides which rules hold and sets the status; the meal timings exclude one
 * another. The rules are applied once at the start and again whenever the type changes to or from
 * cost goods. What the listeners remember lives in the closure of one group, so two forms do not
 * affect each other.
 */
import { FormControl, FormGroup, Validators, type ValidatorFn } from '@angular/forms';
import type { ItemRecord } from '../../../contracts/rules';
import { AMOUNT, between, notBlank } from '../shared/validators';
import { COST_GOODS, formValues, type ProductValues } from './product-values';

type Name = keyof ProductValues;

/**
 * One control for each key that formValues returns, so a field added there gets its control here
 * without further work.
 */
export type ProductControls = FormGroup<{ [Field in Name]: FormControl<ProductValues[Field]> }>;

/**
 * The constant types let `content_${timing}` be checked against the names of the controls.
 */
export const MEAL_TIMINGS = ['before_meals', 'after_meals', 'immediately_after_meals'] as const;

/**
 * For a new product that is sold. productRecord writes these fields in the same case only.
 */
const FIRST_UNIT: Partial<Record<Name, ValidatorFn[]>> = {
  unitName: [notBlank, ...between(2, 12)],
  pricePerUnit: [Validators.required, ...AMOUNT],
  barcode: between(4, 24),
  sku: between(4, 24),
};

/** Of goods that are sold. */
const DETAILS: Partial<Record<Name, ValidatorFn[]>> = {
  manufacturer: between(4, 200),
  dosageUnitName: between(2, 12),
  content_times: between(1, 16),
  content_hours: between(1, 16),
  content_num_breakfast: between(1, 24),
  content_num_lunch: between(1, 24),
  content_num_dinner: between(1, 24),
  content_num_before_bed: between(1, 24),
  content_dosage: between(1, 120),
  remark: between(4, 240),
  remarkCustomer: between(4, 240),
  remarkSeller: between(4, 240),
  remarkDistributor: between(4, 240),
};

/** Only what is on screen has rules: a fault in a hidden field could not be corrected. */
function rulesFor(isNew: boolean, itemType: string): Partial<Record<Name, ValidatorFn[]>> {
  const names = { displayName: [notBlank, ...between(4, 80)], commonName: between(4, 80), shortName: between(4, 80) };
  // A cost is demanded of new cost goods; when existing ones are edited it may stay empty, but
  // what is entered must keep the limits.
  if (itemType === COST_GOODS) return { ...names, costPerUnit: isNew ? [Validators.required, ...AMOUNT] : AMOUNT };
  // An edited product gets no rules for unit, price and cost, which its record leaves out.
  // Spreading `false` adds nothing.
  return { ...names, ...DETAILS, ...(isNew && { ...FIRST_UNIT, costPerUnit: AMOUNT }) };
}

/** The controls of the product form, with the ways in which one follows another. */
export function productControls(item: ItemRecord | undefined): ProductControls {
  // With nonNullable, a reset returns a control to its first value instead of null, as the value
  // types expect.
  const entries = Object.entries(formValues(item)).map(([name, value]) => [
    name,
    new FormControl(value, { nonNullable: true }),
  ]);
  const group: ProductControls = new FormGroup(Object.fromEntries(entries));
  const { itemType, status } = group.controls;

  const applyRules = () => {
    const rules = rulesFor(!item, itemType.value);
    for (const [name, control] of Object.entries(group.controls)) {
      control.setValidators(rules[name as Name] ?? null);
      // setValidators does not check the value again. A control that just lost its rules can still
      // be marked invalid and would block the form, so it is checked too; valid controls without
      // rules are left alone.
      if (rules[name as Name] || control.invalid) control.updateValueAndValidity();
    }
  };
  applyRules();

  let wasCostGoods = itemType.value === COST_GOODS;
  // For a product stored as cost goods this is its stored status, which a later change to another
  // type sets again.
  let rememberedStatus = status.value;
  itemType.valueChanges.subscribe(type => {
    // Acts only when the line to cost goods is crossed; from medicine to food_drink the status
    // stays as chosen. From `public`, cost goods remember `public` and set `private`, a second
    // pick of cost goods returns here, and medicine brings `public` back.
    if (wasCostGoods === (type === COST_GOODS)) return;
    wasCostGoods = !wasCostGoods;
    // Must be read before the next line overwrites it.
    if (wasCostGoods) rememberedStatus = status.value;
    status.setValue(wasCostGoods ? 'private' : rememberedStatus);
    applyRules();
  });

  const timings = MEAL_TIMINGS.map(timing => group.controls[`content_${timing}`]);
  for (const timing of timings)
    timing.valueChanges.subscribe(isTicked => {
      // Clearing the others calls their listeners with false, which does nothing, so this does not
      // go round in circles.
      if (isTicked) for (const other of timings) if (other !== timing) other.setValue(false);
    });
  return group;
}
