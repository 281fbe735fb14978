import { Directive, effect, inject, input } from '@angular/core';
import type { BehaviorSubject } from 'rxjs';
import { ModalService } from '../../platform/dialogs';
import { Saving } from '../../widgets/page-parts';

/** A dialog that writes something. It stays open while it does, so that the outcome reaches whoever opened it. */
@Directive({ host: { class: 'sv-page' } })
export abstract class EditorDialog {
  readonly canDismissSubject = input<BehaviorSubject<boolean>>();

  protected readonly saving = new Saving();
  protected readonly modals = inject(ModalService);

  constructor() {
    effect(() => this.canDismissSubject()?.next(!this.saving.isBusy()));
  }

  protected close(): void {
    if (!this.saving.isBusy()) void this.modals.modalEscape();
  }
}
