import { Injectable, inject } from '@angular/core';
import { ModalService } from '../../platform/dialogs';
import { ItemSelectorModal, PICKER_VIEW } from './item-selector-modal';
import type { LineSort } from './picked-lines';

export interface PickerOptions {
  /** The order of the confirmed lines; as they were picked, unless given. */
  sort?: LineSort;
  /** "search" offers the catalogue alone. */
  selectorListType?: 'all' | 'search';
}

/** Lets the user pick products. The picker starts from the store's picked lines, and puts the confirmed ones there. */
@Injectable({ providedIn: 'root' })
export class ItemPicker {
  private readonly modals = inject(ModalService);

  /** Resolves when the picker has closed: true when it was confirmed. */
  async open(options: PickerOptions = {}): Promise<boolean> {
    const dialog = { component: ItemSelectorModal, componentProps: { ...options }, cssClass: 'dialog-full' };
    return (await this.modals.create(dialog, PICKER_VIEW)).submit === true;
  }
}
