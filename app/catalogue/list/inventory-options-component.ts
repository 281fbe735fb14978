/*
 * Lets the user choose how the product list is narrowed down, inside a popover. The options passed
 * in become the draft `chosen`, which `set` and the toggles change. Nothing goes back to the
 * opener until `submit` closes the popover with the result.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ViewEncapsulation,
  computed,
  inject,
  input,
  linkedSignal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ITEM_TYPES, type Category } from '../../core/records';
import { PopoverServices } from '../../platform/dialogs';
import { I18nService } from '../../platform/texts';
import { OptionChips, OptionsPanel } from '../../widgets/page-parts';
import { NOTICE_DAYS } from '../form/product-values';
import { NO_OPTIONS, type InventoryOptions } from './inventory-options';

/**
 * `submit` tells the opener that a choice was made, as opposed to a popover closed without one.
 */
export interface InventoryOptionsChoice {
  submit: true;
  data: InventoryOptions;
}

/** The chosen ones with one more or one fewer, in the order of all. */
const toggled = <Value>(all: readonly Value[], chosen: readonly Value[], value: Value): Value[] =>
  all.filter(one => chosen.includes(one) !== (one === value));

@Component({
  selector: 'sv-inventory-options-component',
  imports: [TranslatePipe, OptionsPanel, OptionChips],
  templateUrl: './inventory-options-component.html',
  // Not encapsulated: the popover around the component takes its width from here.
  styles: `
    ion-popover.inventory-options-component {
      --width: 640px;
    }
  `,
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class InventoryOptionsComponent {
  readonly options = input.required<InventoryOptions>();
  readonly categories = input.required<readonly Category[]>();

  private readonly i18n = inject(I18nService);
  /**
   * A category may lack an id or a name, and a chip gets null or an empty text instead.
   */
  protected readonly categoryChoices = computed(() =>
    this.categories().map(({ _id, name }) => ({ value: _id ?? null, name: name ?? '' })),
  );
  protected readonly itemTypes = ITEM_TYPES;
  protected readonly statuses = ['public', 'private'].map(value => ({
    value,
    name: this.i18n.text(`inventory.inventory_options.${value}`),
  }));
  protected readonly noticeDays = NOTICE_DAYS.map(value => ({
    value,
    name: this.i18n.text('inventory.inventory_options.before_days', { value }),
  }));
  /**
   * A writable draft that starts from `options` and starts over if those are replaced. Changes to
   * it don't flow back into the input.
   */
  protected readonly chosen = linkedSignal(() => this.options());

  private readonly popovers = inject(PopoverServices);
  /** A category that has been deleted since has no chip to be dropped with. */
  private readonly data = computed((): InventoryOptions => {
    // An id that matches none of the categories becomes null, which means no limit by category.
    const category = this.categories().find(({ _id }) => _id === this.chosen().category)?._id ?? null;
    return { ...this.chosen(), category };
  });

  protected set(changes: Partial<InventoryOptions>): void {
    // Makes a new object, because a signal tells a change by identity and the draft starts out as
    // the opener's own object.
    this.chosen.update(options => ({ ...options, ...changes }));
  }

  protected toggleType(type: string): void {
    const all = ITEM_TYPES.map(({ value }) => value);
    // With A, B and C in all and A, C chosen, a click on C leaves A, and a click on B gives A, B,
    // C.
    this.set({ itemTypes: toggled(all, this.chosen().itemTypes, type) });
  }

  protected toggleDays(days: number): void {
    this.set({ noticeExpireBeforeDays: toggled(NOTICE_DAYS, this.chosen().noticeExpireBeforeDays, days) });
  }

  protected clearOptions(): void {
    // `NO_OPTIONS` has a value for each option, so nothing of the old draft remains. The computed
    // `data` already sees this when `submit` reads it on the next line.
    this.set(NO_OPTIONS);
    this.submit();
  }

  protected submit(): void {
    void this.popovers.dismiss({ submit: true, data: this.data() } satisfies InventoryOptionsChoice);
  }
}
