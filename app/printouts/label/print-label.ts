/*
 * Shows the labels of a sale in a popover and hands back those still ticked. `pickLabels` opens it
 * and waits; Enter or `submit` dismisses it with a `PickedLabels` value, which becomes a plain
 * list for the caller. What is stored is the labels taken out, and the ticked ones are derived
 * from that.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonCheckbox } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';
import { KeypressService } from '../../platform/keyboard';
import type { DrugLabel } from './drug-label';

type PickedLabels = { submit: true; items: DrugLabel[] } | { submit?: undefined };

/** Lets the cashier choose which labels of the sale are printed; all are ticked at first. */
@Component({
  selector: 'sv-print-label',
  imports: [IonButton, IonCheckbox, TranslatePipe],
  templateUrl: './print-label.html',
  styleUrl: './print-label.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class PrintLabel {
  readonly items = input.required<readonly DrugLabel[]>();

  private readonly popovers = inject(PopoverServices);
  /**
   * Labels are compared as objects, not by content, so two lines of the same medicine can be
   * ticked apart.
   */
  private readonly unticked = signal<readonly DrugLabel[]>([]);
  protected readonly ticked = computed(() => this.items().filter(label => !this.unticked().includes(label)));

  constructor() {
    inject(KeypressService)
      .watch('print-label-popover')
      .pipe(takeUntilDestroyed())
      .subscribe(key => {
        // A key held down repeats, and without this check the Enter that opened the list could
        // also submit it.
        if (!key || key.key !== 'Enter' || key.repeat) return;
        key.preventDefault();
        this.submit();
      });
  }

  protected tick(label: DrugLabel, isTicked: boolean): void {
    this.unticked.update(labels => (isTicked ? labels.filter(other => other !== label) : [...labels, label]));
  }

  protected submit(): void {
    const items = this.ticked();
    // With nothing ticked the result has no `submit`, so the caller gets the same empty list as
    // when the popover is closed.
    void this.popovers.dismiss((items.length ? { submit: true, items } : {}) satisfies PickedLabels);
  }
}

/** Asks, below the button that was pressed, which labels are wanted. None when the list is closed. */
export async function pickLabels(
  popovers: PopoverServices,
  items: readonly DrugLabel[],
  button: EventTarget | null,
): Promise<DrugLabel[]> {
  const picker = { component: PrintLabel, componentProps: { items }, showBackdrop: false };
  const picked = await popovers.create<PickedLabels>(
    { ...picker, event: { target: button } as Event, alignment: 'start' },
    'print-label-popover',
  );
  return picked?.submit ? picked.items : [];
}
