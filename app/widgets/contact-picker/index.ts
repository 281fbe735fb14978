export * from './contact-component';
export type { PickerTexts } from './picker-texts';
