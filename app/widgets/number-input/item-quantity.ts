import { DecimalPipe } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  type DoCheck,
  type ElementRef,
  booleanAttribute,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { addOutline, removeOutline } from 'ionicons/icons';
import { toNumber, withoutNoise } from '../../../contracts/rules';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { NumpadPopover, beginsNumber } from '../keypad';
import { MAX_QUANTITY, quantityFault, withinLimits } from './quantity-rules';

addIcons({ addOutline, removeOutline });

const BOUNCE: Keyframe[] = [
  { offset: 0, transform: 'scale(1)' },
  { offset: 0.1, transform: 'scale(0.8)' },
  { offset: 0.8, transform: 'scale(1.6)' },
  { offset: 1, transform: 'scale(1)' },
];

/** Minus, the quantity, plus. The line is the state: its `quantity` is changed in place. */
@Component({
  selector: 'sv-item-quantity',
  imports: [DecimalPipe, IonIcon],
  templateUrl: './item-quantity.html',
  styleUrl: './item-quantity.css',
  host: {
    class: 'sv-stepper',
    '[class.medium]': 'size() === "medium"',
    '[attr.title]': 'null',
    '(mousedown)': 'onMousedown($event)',
  },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemQuantity<Line extends { quantity?: number | null }> implements DoCheck {
  readonly item = input.required<Line>();
  /** Optional: the badge follows the line's own quantity whenever its host is drawn. */
  readonly quantity = input<number | null>();
  readonly disabled = input(false, { transform: booleanAttribute });
  /** The keypad starts at the line's quantity instead of empty. */
  readonly startValue = input(false, { transform: booleanAttribute });
  /** In a form: Tab reaches the quantity, and a digit typed there opens the keypad. */
  readonly isTabStop = input(false, { transform: booleanAttribute });
  readonly size = input<'small' | 'medium'>('small');
  readonly title = input('item_quantity.title');
  readonly max = input(MAX_QUANTITY);
  readonly onChange = output<Line>();

  protected readonly shown = signal(0);
  private readonly badge = viewChild<ElementRef<HTMLButtonElement>>('badge');
  private readonly keypad = inject(NumpadPopover);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private bounce: Animation | undefined;
  private isOnScreen = false;

  ngDoCheck(): void {
    const quantity = toNumber(this.item().quantity);
    if (this.isOnScreen && quantity !== this.shown()) this.start();
    this.shown.set(quantity);
    this.isOnScreen = true;
  }

  /** Opens the keypad as a tap on the quantity does. */
  triggerClickEvent(): void {
    this.badge()?.nativeElement.focus();
    this.badge()?.nativeElement.click();
  }

  add(step: number, replace = false): void {
    const line = this.item();
    line.quantity = withinLimits(withoutNoise((replace ? 0 : toNumber(line.quantity)) + step), this.max());
    this.onChange.emit(line);
    // The host may have put another quantity in its place.
    this.shown.set(toNumber(line.quantity));
    this.start();
  }

  protected step(event: Event, step: number): void {
    event.preventDefault();
    event.stopPropagation();
    this.add(step);
  }

  protected onMousedown(event: Event): void {
    // Minus and plus never get the focus, or the next Enter would count the line up again.
    event.preventDefault();
    // A closing keypad returns the focus: left in a field far above, it would scroll a long form back there.
    if (this.isTabStop()) this.badge()?.nativeElement.focus({ preventScroll: true });
  }

  protected onKeydown(event: KeyboardEvent): void {
    if (!this.isTabStop() || !this.keypad.isFree || !beginsNumber(event)) return;
    event.preventDefault();
    void this.changeQuantity(event, event);
  }

  protected async changeQuantity(event: Event, firstKey?: KeyboardEvent): Promise<void> {
    event.stopPropagation();
    const line = this.item();
    const startValue = this.startValue() ? toNumber(line.quantity) : undefined;
    const answer = await this.keypad.ask({ title: this.title(), startValue, event: firstKey }, { event });
    if (!answer || line !== this.item()) return;
    const quantity = answer.value ?? 0;
    const fault = quantityFault(quantity, this.max());
    if (fault) void this.toast.danger(this.i18n.text(`item_quantity.invalid_form.${fault}`, { max: this.max() }));
    else this.add(quantity, true);
  }

  private start(): void {
    this.bounce?.cancel();
    this.bounce = this.badge()?.nativeElement.firstElementChild?.animate(BOUNCE, { duration: 250, easing: 'ease-out' });
  }
}
