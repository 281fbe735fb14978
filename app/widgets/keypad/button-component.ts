/*
 * Draws one key and reports a tap on it through `onPress`. The look of a pressed key is separate
 * from that: `active` only lights the key up and emits nothing, so whoever handles the keyboard
 * has to call it and process the key itself.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { backspaceOutline } from 'ionicons/icons';
import type { KeypadKey } from './typed-number';

// The template asks for the icon by name, which works only once it is registered.
addIcons({ backspaceOutline });

/**
 * In milliseconds.
 */
const PRESSED_LOOK = 100;

/** One key of the keypad. It never takes the focus, or the next Enter would press it again. */
@Component({
  selector: 'sv-button-component',
  imports: [IonIcon],
  template: `
    <button
      type="button"
      tabindex="-1"
      [class.pressed]="isPressed()"
      [attr.data-key]="key()"
      [attr.aria-label]="key() === 'backspace' ? 'Backspace' : null"
      (mousedown)="$event.preventDefault()"
      (click)="onPress.emit(key())"
    >
      @if (key() === 'backspace') {
        <ion-icon name="backspace-outline" aria-hidden="true" />
      } @else {
        {{ text() }}
      }
    </button>
  `,
  styles: `
    :host {
      display: grid;
    }

    :host > button {
      display: grid;
      place-items: center;
      height: var(--sv-bar);
      font-size: var(--sv-size-total);
      cursor: pointer;
    }

    :host > button.pressed {
      background: var(--sv-chosen);
    }

    ion-icon {
      font-size: 24px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ButtonComponent {
  readonly text = input('');
  readonly value = input.required<KeypadKey | 'clear'>();
  readonly onPress = output<KeypadKey>();

  /**
   * `clear` is another name for `backspace`: both draw the icon, emit the same key and are found
   * under it by the keypad.
   */
  readonly key = computed(() => {
    const value = this.value();
    return value === 'clear' ? 'backspace' : value;
  });
  protected readonly isPressed = signal(false);
  private release: ReturnType<typeof setTimeout> | undefined;

  /** Shows for a moment that its key on the keyboard was pressed. */
  active(): void {
    this.isPressed.set(true);
    // A quick second press starts the time anew: after presses at 0 and 60 ms the look ends at
    // 160, not at 100.
    clearTimeout(this.release);
    this.release = setTimeout(() => this.isPressed.set(false), PRESSED_LOOK);
  }
}
