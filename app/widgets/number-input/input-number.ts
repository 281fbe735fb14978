import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  forwardRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { type ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { type NumberType, type NumpadAnswer, NumpadPopover, keypadKey } from '../keypad';
import { applyMask, fieldNumber, groupedNumber, numberText } from './masks';

/** A form field for amounts. The form gets a number of 0 or more, or the empty text. */
@Component({
  selector: 'sv-input-number',
  templateUrl: './input-number.html',
  styleUrl: './input-number.css',
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => InputNumber), multi: true }],
  // Written as plain attributes, these two would also make a tooltip and a second tab stop.
  host: { '[attr.title]': 'null', '[attr.tabindex]': 'null' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class InputNumber implements ControlValueAccessor {
  /** A digit typed into the field opens the keypad, whose number replaces the field's. */
  readonly numpad = input(true, { transform: (value: boolean | undefined) => value !== false });
  readonly readonly = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  /** Stands in the place of a disabled field. */
  readonly disabledText = input<string | number | null>();
  readonly placeholder = input(' ');
  readonly tabIndex = input<number | string>();
  readonly style = input('');
  /** These four are for the keypad. */
  readonly title = input<string>();
  readonly canChangeNumeric = input(false, { transform: booleanAttribute });
  readonly unit = input<string>();
  readonly type = input<NumberType>();
  /** Not applied: limits are the form's to check and to word, and no value is ever changed to fit them. */
  readonly min = input<number | string>();
  readonly max = input<number | string>();
  readonly decimal = input<boolean>();

  readonly onInput = output<Event>();
  readonly onFocus = output<FocusEvent>();
  readonly onBlur = output<FocusEvent>();
  readonly onNumpadSubmit = output<NumpadAnswer>();

  protected readonly model = signal('');
  protected readonly isDisabled = computed(() => this.disabled() || this.isControlDisabled());
  protected readonly standIn = computed(() => (this.isDisabled() ? this.disabledText()?.toString() : undefined));
  private readonly isControlDisabled = signal(false);
  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  private readonly keypad = inject(NumpadPopover);
  private isAsking = false;
  private report: (value: number | '') => void = () => undefined;

  focus(): void {
    this.field()?.nativeElement.focus();
  }

  writeValue(value: unknown): void {
    this.model.set(numberText(value));
    // The form may put back the value from before a key, and the binding would see no change.
    const field = this.field()?.nativeElement;
    if (field) field.value = this.model();
  }

  registerOnChange(report: (value: number | '') => void): void {
    this.report = report;
  }

  registerOnTouched(): void {
    // Passing through the field is no reason to show its faults.
  }

  setDisabledState(isDisabled: boolean): void {
    this.isControlDisabled.set(isDisabled);
  }

  protected edited(event: Event, field: HTMLInputElement): void {
    this.model.set(applyMask(field, groupedNumber, ','));
    this.report(fieldNumber(this.model()));
    this.onInput.emit(event);
  }

  protected async onKeydown(event: KeyboardEvent): Promise<void> {
    // While the keypad opens the field still has the focus: those keys travel on to the keypad.
    if (this.isAsking || !this.numpad() || this.readonly()) return;
    const key = keypadKey(event);
    if (!key || key === 'backspace') return;
    event.preventDefault();
    event.stopPropagation();
    this.isAsking = true;
    const answer = await this.keypad
      .ask({
        event,
        title: this.title(),
        togglePercentage: this.canChangeNumeric(),
        unit: this.unit(),
        type: this.type(),
      })
      .finally(() => (this.isAsking = false));
    if (!answer) return;
    this.writeValue(answer.value);
    this.report(answer.value ?? '');
    this.focus();
    this.onNumpadSubmit.emit(answer);
  }
}
