import { type AbstractControl, FormControl, FormGroup, type ValidatorFn, Validators } from '@angular/forms';

/** A field of text: how it is shown, and what it takes. An empty one passes every rule but `required`. */
export interface FieldRules {
  /** Translation keys. */
  label: string;
  note?: string;
  kind?: 'tel' | 'email' | 'digits' | 'lines';
  required?: boolean;
  min?: number;
  max?: number;
  pattern?: RegExp;
  /** The key of its messages, with a star in place of the broken rule: `contact.form.invalid_form.*_name`. */
  faults?: string;
}

export type TextControl = FormControl<string>;

// Values are stored trimmed: blanks alone would become a record without a name.
const filled: ValidatorFn = ({ value }) => (String(value ?? '').trim() ? null : { required: true });

export function textControl({ kind, required, min, max, pattern }: Partial<FieldRules> = {}): TextControl {
  const validators = [
    required ? [filled] : [],
    pattern ? [Validators.pattern(pattern)] : [],
    kind === 'email' ? [Validators.email] : [],
    min ? [Validators.minLength(min)] : [],
    max ? [Validators.maxLength(max)] : [],
  ].flat();
  return new FormControl('', { nonNullable: true, validators });
}

export function textControls<Name extends string>(fields: Record<Name, FieldRules>): Record<Name, TextControl> {
  const entries = Object.entries<FieldRules>(fields).map(([name, rules]) => [name, textControl(rules)]);
  return Object.fromEntries(entries) as Record<Name, TextControl>;
}

/** The message for the first rule that the control breaks, with the limit that it names. */
export function faultOf(
  { errors }: Pick<AbstractControl, 'errors'>,
  { faults, min, max }: FieldRules,
): { key: string; value?: number } | undefined {
  const [broken] = Object.keys(errors ?? {});
  if (!broken || !faults) return undefined;
  const key = faults.replace('*', broken === 'email' ? 'pattern' : broken);
  return { key, value: broken === 'minlength' ? min : max };
}

/** True when a field breaks its rules; every such field then shows its message. */
export function showFaults(form: FormGroup): boolean {
  if (!form.invalid) return false;
  for (const control of Object.values(form.controls)) if (control.invalid) control.markAsDirty();
  form.markAllAsTouched();
  return true;
}

/** Puts the cursor into the first field that breaks its rules, which may lie out of sight. */
export function focusFault(within: HTMLElement): void {
  const field = within.querySelector<HTMLElement>(':is(input, textarea).ng-invalid, .sv-field > .ng-invalid > input');
  field?.focus({ preventScroll: true });
  field?.scrollIntoView({ block: 'center' });
}

export function trimmed<Name extends string>(values: Record<Name, string | null | undefined>): Record<Name, string> {
  const entries = Object.entries<string | null | undefined>(values).map(([name, text]) => [name, text?.trim() ?? '']);
  return Object.fromEntries(entries) as Record<Name, string>;
}
