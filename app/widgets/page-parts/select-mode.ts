import { Subject } from 'rxjs';

export interface SelectModeMessage {
  /** False ends the picking; so does any message while it is on. */
  bool?: boolean;
  /** False: one product at a time. */
  multiple?: boolean;
  /** The page that asks. */
  type?: 'priceTag' | 'barcode' | 'label';
}

/** How the pages beside the product list ask it to pick products for them. They read the picked ones from the store. */
export const SelectModeSubject = new Subject<SelectModeMessage>();
