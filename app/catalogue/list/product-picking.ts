import { Injectable, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import { Subject } from 'rxjs';
import type { ItemRow } from '../../services/products';
import { InventoryActions, selectSelectedItems } from '../../store';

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

/** Whether a tap on a row picks its product instead of opening it, and which are picked. */
@Injectable()
export class ProductPicking {
  readonly isSelectMode = signal(false);
  readonly pickedIds = computed(() => new Set(this.picked().map(({ _id }) => _id)));

  private readonly store = inject(Store);
  private readonly picked = this.store.selectSignal(selectSelectedItems);
  private isMultiple = true;

  constructor() {
    SelectModeSubject.pipe(takeUntilDestroyed()).subscribe(message => this.selectMode(message));
  }

  selectMode({ bool, multiple }: SelectModeMessage): void {
    this.store.dispatch(InventoryActions.resetSelectedItems());
    this.isMultiple = multiple !== false;
    this.isSelectMode.update(isOn => bool !== false && !isOn);
  }

  toggle(item: ItemRow): void {
    if (this.pickedIds().has(item._id)) this.store.dispatch(InventoryActions.removeSelectedItems({ item }));
    else this.store.dispatch(InventoryActions.addSelectedItems({ item, reset: !this.isMultiple }));
  }
}
