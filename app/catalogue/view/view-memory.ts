import { Injectable, signal } from '@angular/core';
import type { Branch } from '../../platform/host';

/** What stays as it was chosen while one product after the other is looked at. */
@Injectable({ providedIn: 'root' })
export class ViewMemory {
  currentTabName = 'information';
  /** None: the branch that the user works at. */
  readonly chosenBranch = signal<Branch | undefined>(undefined);

  addressOf(itemId: string): string {
    return `/inventory/view/${itemId}/${this.currentTabName}`;
  }

  forget(): void {
    this.currentTabName = 'information';
    this.chosenBranch.set(undefined);
  }
}
