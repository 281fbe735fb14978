/*
 * Shows the lines of a receipt and turns keys, clicks and dialog answers into changes of them. The
 * receipt and its lines are mutated in place; outputs then tell the parent, whose revision input
 * makes the list read the items again. Keys pass through onKey, which tells a cashier's key from a
 * scanner's and acts on the line under the cursor. A quantity that falls to zero goes through a
 * confirmation before the line is removed, while the Delete key removes it at once. The cursor,
 * activeKey and isSelecting are shared by the focus, key and dialog handlers.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { addIcons } from 'ionicons';
import {
  arrowDown,
  informationCircle,
  informationCircleOutline,
  medkitOutline,
  pricetag,
  warning,
} from 'ionicons/icons';
import { toNumber, withoutNoise, type ItemPromotion } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import type { DocumentLine, Receipt } from '../../core/documents';
import { PLACEHOLDER_PICTURE, WALK_IN } from '../../core/records';
import { AlertServices } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { keypadKey } from '../../widgets/keypad';
import { ItemQuantity } from '../../widgets/number-input';
import { SharedListModule } from '../../widgets/shared';
import type { ItemPromotions } from '../counter/item-promotions';
import { ItemDetailPopover, type ItemDetailAnswer } from '../item-detail';
import { applyDetails, hasUnitTwice, steppedCursor } from './line-changes';

addIcons({ arrowDown, informationCircle, informationCircleOutline, medkitOutline, pricetag, warning });

const KEYS = ['ArrowDown', 'ArrowUp', 'F8', '+', '-', 'Enter', 'Delete'];
const NO_ROW = -1;
/** A scanner types its next character within this time. */
const SCANNER_PACE = 100;

/** The lines of the sale on the counter. It changes them in place and says so; the sums are the page's. */
@Component({
  selector: 'sv-selected-items',
  imports: [ItemQuantity, SharedListModule],
  templateUrl: './selected-items.html',
  styleUrl: './selected-items.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    class: 'sv-scroll',
    '[tabIndex]': 'lines().length ? 2 : -1',
    '[class.locked]': 'disabled()',
    '(keydown)': 'onKey($event)',
    '(focus)': 'onFocus()',
    '(blur)': 'onBlur()',
    '(click)': 'activeKey = false',
  },
})
export class SelectedItems {
  readonly receipt = input.required<Receipt>();
  /** Counts the changes that the receipt has had in place. */
  readonly revision = input(0);
  readonly promotions = input<ItemPromotions>({});
  readonly disabled = input(false);

  /** A removed line is reported with the quantity 0. */
  readonly onItemQuantityChanged = output<DocumentLine>();
  readonly onItemDetailDismiss = output<{ item: DocumentLine; cancel: boolean; submit: boolean }>();
  readonly onItemViewInformation = output<DocumentLine>();
  readonly onPromotionItem = output<{ item: DocumentLine; promotion: ItemPromotion }>();
  /** The cashier has confirmed that this line goes. */
  readonly onItemRemoved = output<DocumentLine>();

  /**
   * Reading revision makes this run again after a change in place, which the receipt signal can't
   * notice. The copy gives a new array, without which the computed would count as unchanged.
   */
  protected readonly lines = computed(() => (this.revision(), [...this.receipt().items]));
  protected readonly hasItems = computed(() => this.lines().some(({ quantity }) => toNumber(quantity) > 0));
  /**
   * Falls back to no row when another receipt comes in. A new revision of the same receipt leaves
   * the cursor alone.
   */
  protected readonly currentItemIndex = linkedSignal({ source: this.receipt, computation: () => NO_ROW });
  /** The line that was rung up last draws the eye. */
  protected readonly newest = signal<DocumentLine | undefined>(undefined);
  protected readonly logo = localStorage.getItem('logo');
  protected readonly walkIn = WALK_IN;
  /**
   * While this is false, the first key of the list only sets it and changes nothing.
   */
  protected activeKey = false;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly app = inject(AppServices);
  private readonly alerts = inject(AlertServices);
  private readonly modals = inject(ModalService);
  private readonly i18n = inject(I18nService);
  /**
   * True while the question about removal is open: it stops a second question and lets onBlur keep
   * the cursor.
   */
  private isSelecting = false;
  private lastTyped = -Infinity;

  /** Takes the keyboard, with the cursor on the first line: the next key acts. */
  activate(): void {
    this.element.focus();
    // Set after the focus, since onFocus doesn't set it; otherwise the next key would be spent on
    // waking the list.
    this.activeKey = true;
    this.toActiveElement(0);
  }

  showAdded(line: DocumentLine): void {
    this.newest.set(line);
    this.scrollTo(this.receipt().items.indexOf(line));
  }

  protected pictureOf({ _id }: DocumentLine): string | undefined {
    const picture = PictureCache.GetProductPicture(_id ?? '');
    return picture === PLACEHOLDER_PICTURE ? undefined : picture;
  }

  protected onKey(event: KeyboardEvent): void {
    // With the Thai layout the digit 3 is a minus, and some barcodes hold one themselves.
    const isOurs = KEYS.includes(event.key) && !keypadKey(event) && !event.ctrlKey && !event.metaKey;
    // A plus or minus that follows another character too quickly belongs to a barcode: 50 ms after
    // an 8 it is passed on, 200 ms after it changes the quantity. One that is accepted doesn't set
    // lastTyped, so holding the key goes on stepping.
    if (event.key.length === 1 && (!isOurs || event.timeStamp - this.lastTyped < SCANNER_PACE)) {
      this.lastTyped = event.timeStamp;
      return;
    }
    if (!isOurs) return;
    event.preventDefault();
    event.stopPropagation();
    if (!this.activeKey) {
      this.activeKey = true;
      return;
    }
    const cursor = this.currentItemIndex();
    const line = this.lines()[cursor];
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp')
      return this.toActiveElement(steppedCursor(cursor, event.key === 'ArrowDown' ? 1 : -1, this.lines().length));
    // The arrows have returned by now, so a locked list can still be walked through but not
    // changed. The line is undefined when there is no cursor.
    if (!line?._id || this.disabled()) return;
    if (event.key === '+' || event.key === '-') this.step(line, event.key === '+' ? 1 : -1);
    // A key that is held down would empty the cart.
    else if (event.repeat) return;
    else if (event.key === 'F8') this.viewInformation(line);
    else if (event.key === 'Enter') this.onSelectItem(line);
    else this.remove(line);
  }

  protected onFocus(): void {
    // Focus that came by keyboard scrolls to the first row. With a pointer the cursor is set
    // without scrolling, so that the rows don't move under the click.
    if (this.currentItemIndex() === NO_ROW && this.element.matches(':focus-visible')) this.toActiveElement(0);
    else if (this.currentItemIndex() === NO_ROW) this.currentItemIndex.set(0);
  }

  /** A dialog that was opened from here leaves the cursor where it is. */
  protected onBlur(): void {
    this.activeKey = false;
    if (this.app.view === 'pos' && !this.isSelecting) this.currentItemIndex.set(NO_ROW);
  }

  protected onSelectItem(item: DocumentLine): void {
    if (item.promotion?._id) this.onPromotionItem.emit({ item, promotion: item.promotion });
    else void this.openItemDetailPopover(item);
  }

  protected viewInformation(line: DocumentLine): void {
    if (!this.disabled()) this.onItemViewInformation.emit(line);
  }

  protected async onItemQuantityChange(line: DocumentLine): Promise<void> {
    // The line already holds its new quantity here. A positive one is only reported; zero or less
    // has to be confirmed.
    if (toNumber(line.quantity) > 0) return this.onItemQuantityChanged.emit(line);
    if (this.isSelecting) return;
    this.isSelecting = true;
    const agreed = await this.alerts.ask({
      message: this.i18n.text('pos.selected_items.confirm_remove.message', { name: line.displayName }),
      submit: this.i18n.text('pos.selected_items.confirm_remove.submit'),
      danger: true,
    });
    this.isSelecting = false;
    if (agreed) {
      this.onItemRemoved.emit(line);
      return this.remove(line);
    }
    // The former quantity has been overwritten, so a refusal brings the line back with 1.
    line.quantity = 1;
    this.onItemQuantityChanged.emit(line);
  }

  protected async openItemDetailPopover(item: DocumentLine): Promise<void> {
    if (this.disabled()) return;
    this.currentItemIndex.set(this.lines().indexOf(item));
    // Handed to the popover so that a unit can be turned down there. The answer is checked again
    // below against the lines that the receipt has by then.
    const beforeSubmit = (line: DocumentLine, answer: ItemDetailAnswer) => this.valid(line, answer);
    const answer = await this.modals.create<ItemDetailAnswer & { cancel: boolean }>(
      { component: ItemDetailPopover, componentProps: { item, pictureURL: this.pictureOf(item) ?? '', beforeSubmit } },
      'item-detail-component',
    );
    const { submit = false, cancel = false } = answer;
    if (submit && this.valid(item, answer)) applyDetails(item, answer, this.promotions());
    if (cancel) {
      this.onItemRemoved.emit(item);
      this.remove(item);
    }
    // Sent however the popover was closed, and after the line has been changed or removed.
    this.onItemDetailDismiss.emit({ item, cancel, submit });
  }

  private valid(line: DocumentLine, { unit }: Partial<ItemDetailAnswer>): boolean {
    if (!hasUnitTwice(this.receipt().items, line, unit)) return true;
    void this.alerts.warning(this.i18n.text('pos.selected_items.alert_exist_unit', { name: unit?.name }));
    return false;
  }

  private step(line: DocumentLine, step: number): void {
    // Going below zero stops at zero: 2.5 becomes 1.5, while 0.5 becomes 0 and leads to the
    // question about removal.
    line.quantity = Math.max(0, withoutNoise(toNumber(line.quantity) + step));
    void this.onItemQuantityChange(line);
  }

  private remove(line: DocumentLine): void {
    const { items } = this.receipt();
    // When the receipt refuses, the cursor stays, the quantity is kept and nothing is reported.
    if (!this.receipt().cancelItemByIndex(items.indexOf(line))) return;
    // The cursor goes one row up and wraps around: with a length of 3, 2 becomes 1 and 0 becomes
    // 2.
    this.currentItemIndex.update(cursor => (cursor === NO_ROW ? NO_ROW : steppedCursor(cursor, -1, items.length)));
    line.quantity = 0;
    this.onItemQuantityChanged.emit(line);
  }

  private toActiveElement(index: number): void {
    this.currentItemIndex.set(index);
    this.scrollTo(index);
  }

  private scrollTo(index: number): void {
    const row = () => this.element.querySelector(`.selected-item-${index}`);
    // A line just added has no row until the next render, so the row is looked up only then. The
    // injector is passed because this runs outside an injection context.
    afterNextRender(() => row()?.scrollIntoView({ block: 'nearest' }), { injector: this.injector });
  }
}
