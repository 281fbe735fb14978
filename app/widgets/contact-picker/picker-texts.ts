import type { PartyCollection } from '../../../contracts/rules';

/** The words of a party field and of the side menu that it opens. */
export type PickerTexts = {
  title?: string;
  subtitle?: string;
  search?: string;
  no_contact_title?: string;
  no_contact_subtitle?: string;
  not_found_by_search?: string;
  button?: { add?: string };
  /** Other words for one collection, where the field offers both. */
  contacts?: PickerTexts;
  customers?: PickerTexts;
};

export const textsFor = (kind: PartyCollection, texts: PickerTexts): PickerTexts =>
  texts[kind]?.title ? texts[kind] : texts;
