/*
 * Turns taps and key presses into a text and passes the number read from it to the host. Both ways
 * meet in `onPress`, which asks `textAfter` for the next text; `update` then stores it, hands the
 * value to `valueSubject` and emits `onChange`. The text in `stringNum` is what the next key
 * builds on, not the number, which can't hold an unfinished "1." as typed. The host's starting
 * value must be read before the opening key is typed, hence the two lifecycle hooks.
 */
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type OnInit,
  inject,
  input,
  output,
  viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Logger } from '../../core/logger';
import { type KeyItem, KeypressService } from '../../platform/keyboard';
import { ScannerService } from '../../platform/scanner';
import { SoundService } from '../../platform/sounds';
import { I18nService, type TextGroup, textOf } from '../../platform/texts';
import { ButtonComponent } from './button-component';
import { type KeypadKey, keypadKey, textAfter, typedValue } from './typed-number';

/** Holds the keypad's number for its host; the empty text while nothing was typed. */
export interface KeypadValue {
  readonly value: number | '';
  next(value: number | ''): void;
}

/**
 * The text keeps what the number loses: "1.50" comes with the value 1.5.
 */
export interface KeypadChange {
  value: number;
  text: string;
}

export interface KeypadError {
  errorType: 'max_digit';
  messsage: string;
}

const DEFAULT_DECIMALS = 4;

/** Twelve keys that build a number of 0 or more, from taps and from the keyboard, whichever view owns it. */
@Component({
  selector: 'sv-numpad-component',
  imports: [ButtonComponent],
  template: `
    @for (key of layout; track key) {
      @if (key !== 'dot' || decimal()) {
        <sv-button-component [value]="key" [text]="key === 'dot' ? '.' : key" (onPress)="onPress($event)" />
      } @else {
        <span></span>
      }
    }
  `,
  styles: `
    :host(.sv-pad) {
      grid-template-columns: repeat(3, minmax(0, 1fr));
    }
  `,
  host: { class: 'sv-pad' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NumpadComponent implements OnInit, AfterViewInit {
  readonly valueSubject = input.required<KeypadValue>();
  /**
   * Only an explicit `false` takes the decimals away; an opener that passes undefined keeps them.
   */
  readonly decimal = input(true, { transform: (value: boolean | undefined) => value !== false });
  /**
   * 0 also gives the default of 4, so whole numbers are asked for with `decimal`, not with a
   * length of 0.
   */
  readonly maxDecimalLength = input(DEFAULT_DECIMALS, {
    transform: (length: number | undefined) => length || DEFAULT_DECIMALS,
  });
  /** The key that opened the keypad: it is typed first. */
  readonly event = input<KeyboardEvent>();
  /** Other words for the error than those of the group `numpad`. */
  readonly translateMessage = input<TextGroup>();
  readonly onChange = output<KeypadChange>();
  readonly onError = output<KeypadError>();

  /**
   * Read in rows of three. Without decimals an empty element takes the place of the dot, so that 0
   * stays in the middle.
   */
  protected readonly layout: KeypadKey[] = ['7', '8', '9', '4', '5', '6', '1', '2', '3', 'dot', '0', 'backspace'];
  private readonly buttons = viewChildren(ButtonComponent);
  private readonly sounds = inject(SoundService);
  private readonly i18n = inject(I18nService);
  private stringNum = '';

  constructor() {
    inject(KeypressService)
      .watch()
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.onKeypressEvent(key));
    // Keys count at once, so that none is lost. Those that turn out to have been a barcode are taken back.
    const undoing = inject(ScannerService).undoScans(() => {
      // Copies the state to return to. The held value goes back last, since `update` passes on one
      // read from the text, and the two can differ: a host that began with 0 has an empty text.
      const [text, held] = [this.stringNum, this.valueSubject().value];
      return () => {
        this.update(text);
        this.valueSubject().next(held);
      };
    });
    inject(DestroyRef).onDestroy(() => undoing.unsubscribe());
  }

  ngOnInit(): void {
    // The empty text, 0 and negative numbers all start as an empty text, so the first digit
    // doesn't land behind a 0.
    const start = Number(this.valueSubject().value);
    this.stringNum = start > 0 ? String(start) : '';
  }

  ngAfterViewInit(): void {
    // The buttons exist only from here on, so the opening key can light its own. Without one,
    // `false` is passed and ignored.
    this.onKeypressEvent(this.event() ?? false);
  }

  setValue(value: number | string): void {
    this.update(String(value));
  }

  clear(withSound = true): void {
    if (withSound) this.play('clear');
    this.update('');
  }

  delete(): void {
    this.onPress('backspace');
  }

  onPress(key: KeypadKey): void {
    // A dot from the keyboard gets this far even when no dot key is drawn; it is dropped without a
    // sound or an error.
    if (key === 'dot' && !this.decimal()) return;
    this.play(key === 'backspace' ? 'clear' : 'sfx');
    const text = textAfter(this.stringNum, key, this.decimal() ? this.maxDecimalLength() : undefined);
    // A refused key leaves text and value as they were.
    if (text === undefined) this.onError.emit({ errorType: 'max_digit', messsage: this.fullFractionMessage() });
    else this.update(text);
  }

  onKeypressEvent(event: KeyItem): void {
    if (!event || !event.key) return;
    const key = keypadKey(event);
    // Keys that the keypad doesn't know go on to the rest of the page; the others stop here, or a
    // focused control could act on them too.
    if (!key) return;
    event.preventDefault();
    event.stopPropagation();
    this.buttons()
      .find(button => button.key() === key)
      ?.active();
    this.onPress(key);
  }

  private update(text: string): void {
    const value = typedValue(text);
    // Stored before anyone is told, so that a listener that calls `clear` or `setValue` in
    // response isn't overwritten afterwards.
    this.stringNum = text;
    this.valueSubject().next(value);
    this.onChange.emit({ value, text });
  }

  private fullFractionMessage(): string {
    // An empty or missing word of the host falls back to the group `numpad`, each word on its own.
    const word = (key: string) => textOf(this.translateMessage(), key) || this.i18n.text(`numpad.${key}`);
    return `${word('max_decimal_length_prefix')} ${this.maxDecimalLength()} ${word('decimal_length_unit')}`;
  }

  private play(sound: 'sfx' | 'clear'): void {
    // Not awaited: a sound that fails is logged and doesn't hold up the typing.
    this.sounds.play(sound).catch((error: unknown) => Logger.warn('sound not played', error));
  }
}
