import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { warning } from 'ionicons/icons';
import { amountOrNull, toNumber } from '../../../contracts/rules';
import type { Lot } from '../../services/stock';
import { HeldCost } from '../../widgets/held-cost';
import { SharedCommonModule } from '../../widgets/shared';
import { isPriceTooLow } from '../lot-rules';
import type { UnitLots } from './unit-lots';

addIcons({ warning });

/** A press on a button in a lot's row; what it opens is placed there. */
export interface LotPress {
  lot: Lot;
  event: Event;
}

/** The lots of one unit, in the order in which they are sold. */
@Component({
  selector: 'sv-lot-table',
  imports: [SharedCommonModule, HeldCost],
  templateUrl: './lot-table.html',
  styleUrl: './lot-table.css',
  host: { class: 'sv-wide' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LotTable {
  readonly entry = input.required<UnitLots>();
  readonly branchName = input<string>();
  readonly canWrite = input(false);
  /** The product has been removed. */
  readonly disabled = input(false);
  readonly displayCost = input(false);
  /** Costs stand open, instead of showing only while they are pressed. */
  readonly toggleCost = input(false);
  readonly edit = output<Lot>();
  readonly adjustOrTransfer = output<LotPress>();
  readonly clearOrUnpack = output<LotPress>();
  readonly goodsReceipt = output<Lot>();

  protected readonly columns = computed(() => (this.displayCost() ? 8 : 7));
  protected readonly rows = computed(() =>
    this.entry().lots.map(lot => ({
      lot,
      kind: lot.stockType === 'pending' ? 'pending' : lot.negative ? 'negative' : 'normal',
      quantity: toNumber(lot.quantity),
      cost: amountOrNull(lot.costPerUnit),
      price: amountOrNull(lot.pricePerUnit),
      isTooLow: isPriceTooLow(lot.pricePerUnit, lot.costPerUnit),
    })),
  );
}
