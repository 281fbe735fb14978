/*
 * Offers two short menus, one to adjust or transfer a lot and one to clear or unpack it, and hands
 * back the type of the row that was pressed. Both classes take their template and the popover
 * service from shared code and supply only a heading and choices. A press dismisses the popover
 * with a Choice, which ItemStocks awaits and acts upon.
 */
import { ChangeDetectionStrategy, Component, Directive, ViewEncapsulation, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';

export interface Choice {
  submit: true;
  type: string;
}

const template = `
  <h2 class="sv-group">{{ heading | translate }}</h2>
  @for (choice of choices; track choice.type) {
    <button type="button" class="sv-row" (click)="popovers.dismiss({ submit: true, type: choice.type })">
      {{ choice.text | translate }}
    </button>
  }
`;

/**
 * The rule aims at the ion-popover element itself, which styles scoped to a component inside it
 * would not reach; hence ViewEncapsulation.None on both components.
 */
const styles = 'ion-popover:is(.adjust-or-transfer-popover, .clear-or-unpack-popover) { --width: max-content; }';

/** The ways on from a button in a lot's row. */
@Directive()
abstract class ChoicePopover {
  protected abstract readonly heading: string;
  protected abstract readonly choices: { type: string; text: string }[];
  protected readonly popovers = inject(PopoverServices);
}

@Component({
  selector: 'sv-adjust-or-transfer-popover',
  imports: [TranslatePipe],
  template,
  styles,
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AdjustOrTransferPopover extends ChoicePopover {
  protected readonly heading = 'ปรับ/ย้ายสต๊อก';
  protected readonly choices = [
    { type: 'adjust', text: 'ปรับเพิ่ม/ลดสต๊อก' },
    { type: 'transfer', text: 'ย้ายสต๊อกระหว่างสาขา' },
  ];
}

@Component({
  selector: 'sv-clear-or-unpack-popover',
  imports: [TranslatePipe],
  template,
  styles,
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ClearOrUnpackPopover extends ChoicePopover {
  protected readonly heading = 'inventory.item_stock.alert.unpack.header';
  /**
   * ItemStocks takes a type other than 'clear' as unpacking, so a third choice here needs a branch
   * of its own there.
   */
  protected readonly choices = [
    { type: 'clear', text: 'inventory.item_stock.alert.unpack.clear' },
    { type: 'unpack', text: 'inventory.item_stock.alert.unpack.unpack' },
  ];
}
