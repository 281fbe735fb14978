/*
 * Runs the dialog in which products are ticked across several tabs. The tabs share one
 * `PickedLines`, provided by this component, so ticks stay inside the dialog until `close`
 * confirms them. Confirming sorts the lines, dispatches them to the store and submits the modal;
 * leaving only closes it. Keys reach the dialog through the keypress service and are passed on to
 * the catalogue tab.
 */
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { chevronBack } from 'ionicons/icons';
import type { PosItem } from '../../core/documents';
import { Logger } from '../../core/logger';
import { ModalService } from '../../platform/dialogs';
import { KeypressService, whenShown, type KeyItem } from '../../platform/keyboard';
import { ItemSelectorActions } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { AlertSelectorComponent } from './alert-selector-component';
import { DocumentSelectorComponent } from './document-selector-component';
import { PickedLines, sortedLines, type LineSort, type SelectorType } from './picked-lines';
import { PickerGoods } from './picker-goods';
import { SearchItemSelectorComponent } from './search-item-selector-component';

addIcons({ chevronBack });

/**
 * `ItemPicker` opens the modal under this name and the constructor watches keys under it, so both
 * must use the same value.
 */
export const PICKER_VIEW = 'item-selector-modal';

/**
 * The catalogue has to stay first: `tabs` keeps just the first entry when the caller wants search
 * alone.
 */
const TABS: { type: SelectorType; label: string }[] = [
  { type: 'search', label: 'คลังสินค้า' },
  { type: 'outOfStock', label: 'สินค้าใกล้หมด' },
  { type: 'expired', label: 'สินค้าหมดอายุ' },
  { type: 'quotation', label: 'ใบเสนอราคา' },
  { type: 'purchaseOrder', label: 'ใบสั่งซื้อสินค้า' },
  { type: 'deliveryNote', label: 'ใบส่งสินค้า' },
  { type: 'goodsReceipt', label: 'ใบรับสินค้า' },
];

/** Products for a document or a promotion, from the catalogue, the stock alerts and earlier documents. */
@Component({
  selector: 'sv-item-selector-modal',
  imports: [SharedCommonModule, AlertSelectorComponent, DocumentSelectorComponent, SearchItemSelectorComponent],
  providers: [PickedLines, PickerGoods],
  templateUrl: './item-selector-modal.html',
  styleUrl: './item-selector-modal.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemSelectorModal {
  /**
   * This and `selectorListType` are filled from the `PickerOptions` that `ItemPicker` passes as
   * component props, so the names must match.
   */
  readonly sort = input<LineSort>('');
  readonly selectorListType = input('all');

  protected readonly picked = inject(PickedLines);
  protected readonly type = signal<SelectorType>('search');
  /** A tab is read when it is first shown, and keeps its rows from then on. */
  protected readonly opened = signal(new Set<SelectorType>(['search']));
  /**
   * Counts follow the ticks. With three lines from `search` and one from `expired`, those tabs
   * show 3 and 1 and the others 0. Lines a form brought without a `selectorType` count under
   * `search`.
   */
  protected readonly tabs = computed(() =>
    (this.selectorListType() === 'all' ? TABS : TABS.slice(0, 1)).map(tab => ({
      ...tab,
      count: this.picked.lines().filter(({ selectorType }) => selectorType === tab.type).length,
    })),
  );
  private readonly stock = viewChild(SearchItemSelectorComponent);
  private readonly store = inject(Store);
  private readonly modals = inject(ModalService);
  private readonly injector = inject(Injector);
  /**
   * Set by the first call of `close` and not reset, so a double press cannot dispatch the lines
   * twice.
   */
  private isClosing = false;

  constructor() {
    inject(KeypressService)
      .watch(PICKER_VIEW)
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.onKey(key));
    whenShown(() => this.stock()?.setSearchbarFocus());
  }

  protected show(type: SelectorType): void {
    this.type.set(type);
    // A new set is made because a signal compares by identity; adding to the old one would notify
    // nobody.
    this.opened.update(opened => new Set(opened).add(type));
    // The search bar can take the focus only once the tab has been rendered. The injector is
    // passed because this runs outside an injection context.
    if (type === 'search') afterNextRender(() => this.stock()?.setSearchbarFocus(), { injector: this.injector });
  }

  protected close(isConfirmed: boolean): void {
    if (this.isClosing) return;
    this.isClosing = true;
    const items = sortedLines(this.picked.lines(), this.sort()) as PosItem[];
    // Dispatched before the modal is submitted, so the store has the lines by the time the
    // opener's promise resolves.
    if (isConfirmed) this.store.dispatch(ItemSelectorActions.selectedItems({ items }));
    const closed = isConfirmed ? this.modals.modalSubmit({ items }) : this.modals.modalEscape();
    closed.catch((error: unknown) => Logger.warn('picker not closed', error));
  }

  private onKey(event: KeyItem): void {
    const stock = this.stock();
    if (!event || !event.key || !stock) return;
    // A button that has the focus is pressed by Enter, as everywhere.
    if (event.key === 'Enter' && (event.target as Element).closest('button, ion-button')) return;
    const deed = {
      F3: () => stock.setSearchbarFocus(),
      // A held Enter repeats its event; without this check the marked row would be ticked and
      // unticked in turn.
      Enter: () => event.repeat || stock.table().tickMarked(),
      ArrowUp: () => stock.table().viewport().previousScrollTo(),
      ArrowDown: () => stock.table().viewport().nextScrollTo(),
    }[event.key];
    if (!deed) return;
    event.preventDefault();
    // The default action of these keys is prevented on every tab, but they act on the catalogue
    // alone.
    if (this.type() === 'search') deed();
  }
}
