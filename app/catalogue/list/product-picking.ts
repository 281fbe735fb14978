/*
 * Holds whether select mode is on and works out which products are picked. The picks themselves
 * are in the store; `toggle` sends actions there and `pickedIds` follows. Changing the mode by
 * message or by call takes the same path and drops the picks.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import type { ItemRow } from '../../services/products';
import { InventoryActions, selectSelectedItems } from '../../store';
import { SelectModeSubject, type SelectModeMessage } from '../../widgets/page-parts';

/** Whether a tap on a row picks its product instead of opening it, and which are picked. */
@Injectable()
export class ProductPicking {
  readonly isSelectMode = signal(false);
  /**
   * Runs when first read, not here, so it may refer to `picked`, which is set further down.
   */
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
    // Anything but false flips the mode: an empty message turns it on, a second one off.
    this.isSelectMode.update(isOn => bool !== false && !isOn);
  }

  toggle(item: ItemRow): void {
    if (this.pickedIds().has(item._id)) this.store.dispatch(InventoryActions.removeSelectedItems({ item }));
    else this.store.dispatch(InventoryActions.addSelectedItems({ item, reset: !this.isMultiple }));
  }
}
