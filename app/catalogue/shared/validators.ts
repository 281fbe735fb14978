import { Validators, type ValidatorFn } from '@angular/forms';
import { hasSpecialCharacter } from '../../core/utils';

/** Required, and blanks alone are nothing: they would be stored as an empty name. */
export const notBlank: ValidatorFn = ({ value }) => (String(value ?? '').trim() ? null : { required: true });

/** So many characters, unless it is empty. */
export const between = (fewest: number, most: number): ValidatorFn[] => [
  Validators.minLength(fewest),
  Validators.maxLength(most),
];

export const within = (least: number, most: number): ValidatorFn[] => [Validators.min(least), Validators.max(most)];

/** A price or a cost in baht. */
export const AMOUNT = within(0, 1_000_000);

// Brackets are missing on purpose: "กล่อง(10)" is a usual name.
const SIGNS = ' `!@#$%^&*_+-=[]{};\':"\\|,.<>/?~';

export const hasSignsInUnitName = (name: string): boolean => hasSpecialCharacter(name.trim(), SIGNS);
