/*
 * Offers the fixed item types as checkboxes in the host's form. Everything is set up once in
 * `ngOnInit`: `Choices` adds the controls to the group, the boxes are built from them, and the
 * host is told. The ticked entries are read from the controls at the time of the call.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type OnInit,
  booleanAttribute,
  computed,
  input,
  output,
  signal,
} from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { ITEM_TYPES } from '../../core/records';
import { type Checkbox, CheckboxGrid } from './checkbox-grid';
import { Choices } from './choices';

export type ItemTypeEntry = (typeof ITEM_TYPES)[number];

/**
 * Its empty value serves as its key in `Choices`, and the object itself is compared by identity
 * when the boxes are built.
 */
const NO_ITEM_TYPE: ItemTypeEntry = { name: 'item_types:none', value: '' };

/** A checkbox for each item type, inside the host's form. */
@Component({
  selector: 'sv-multiple-item-type-selector',
  imports: [CheckboxGrid],
  template: `<sv-checkbox-grid [boxes]="boxes()" />`,
  styles: ':host { display: block; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MultipleItemTypeSelector implements OnInit {
  /** Gets the controls "item_type_1" and so on. */
  readonly formGroup = input<FormGroup>();
  /** The names of the entries that start ticked. */
  readonly selectedItemTypes = input<readonly string[]>();
  /** Leads with an entry for products without an item type. */
  readonly noItemType = input(false, { transform: booleanAttribute });
  readonly onReady = output<FormGroup>();

  /**
   * Filled once at the start, so a later change of the inputs doesn't redraw the boxes.
   */
  protected readonly boxes = signal<Checkbox[]>([]);
  private readonly entries = computed(() => (this.noItemType() ? [NO_ITEM_TYPE, ...ITEM_TYPES] : [...ITEM_TYPES]));
  private readonly choices = new Choices<ItemTypeEntry>('item_type_', ({ value }) => value);

  ngOnInit(): void {
    const group = this.formGroup();
    // Without a group there are no controls and no boxes, and `onReady` stays silent.
    if (!group) return;
    this.choices.addTo(group, this.entries(), ({ name }) => this.selectedItemTypes()?.includes(name) ?? false);
    this.boxes.set(
      this.choices.of(this.entries()).map(({ entry, control }) => ({
        control,
        name: entry.name,
        noneText: entry === NO_ITEM_TYPE ? 'multiple_item_type_selector.none_item_type' : undefined,
      })),
    );
    // Comes last, so the host finds the controls already in its group.
    this.onReady.emit(group);
  }

  getItemTypes(): ItemTypeEntry[] {
    return this.entries();
  }

  getSelectedData(): ItemTypeEntry[] {
    return this.choices.ticked(this.entries());
  }
}
