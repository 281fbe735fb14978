export * from './customer-form';
export type { AllergyEntry } from './allergy-entry';
