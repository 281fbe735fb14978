import { Directive, computed, inject, input, linkedSignal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { toNumber, type StockLot, type UnitRecord } from '../../../contracts/rules';
import { KeypressService } from '../../platform/keyboard';
import { mostRemaining } from '../lot-rules';
import { LotDialog } from './lot-dialog';

/** What the quantity badge takes by itself. */
const BADGE_LIMIT = 100_000;

/** A dialog that asks for one quantity of a lot, beginning with all that it holds. Enter submits. */
@Directive()
export abstract class LotQuantityDialog extends LotDialog {
  readonly itemUnit = input.required<UnitRecord>();
  readonly stock = input.required<StockLot>();

  /** The badge writes its quantity into this. */
  protected readonly dummyStock = linkedSignal(() => ({ quantity: toNumber(this.stock().quantity) }));
  /** A larger lot must not be cut down to the badge's limit by a press on minus. */
  protected readonly badgeLimit = computed(() => Math.max(BADGE_LIMIT, mostRemaining(this.stock())));

  constructor(view: string) {
    super();
    inject(KeypressService)
      .watch(view)
      .pipe(takeUntilDestroyed())
      .subscribe(key => {
        if (!(key instanceof KeyboardEvent) || key.key !== 'Enter' || key.repeat) return;
        if (key.target instanceof Element && key.target.closest('ion-button')) return;
        key.preventDefault();
        key.stopPropagation();
        void this.submit();
      });
  }

  protected abstract submit(): Promise<void>;

  /** Asks whether a quantity of nothing is meant, and acts on it. */
  protected abstract askAboutNothing(): Promise<void>;

  protected get quantity(): number {
    return toNumber(this.dummyStock().quantity);
  }

  protected onQuantityChange(): void {
    if (this.quantity <= 0) void this.askAboutNothing();
  }

  protected keepOne(): void {
    if (this.quantity <= 0) this.dummyStock.set({ quantity: 1 });
  }
}
