/*
 * Takes a search text and emits it trimmed, after a pause in typing or at once on Enter or the
 * clear button. Each of these paths goes through show, which drops the waiting timer before it
 * sets the text, so a burst of typing ends in one report.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type ElementRef,
} from '@angular/core';
import { addIcons } from 'ionicons';
import { close, searchOutline } from 'ionicons/icons';
import { SharedCommonModule } from '../shared';

addIcons({ close, searchOutline });

/**
 * In milliseconds, counted anew from each input event.
 */
const TYPING_PAUSE = 500;

/** Reports what is sought once the typing pauses, or at once on Enter. */
@Component({
  selector: 'sv-search-box',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-box' },
  template: `
    <ion-icon name="search-outline" aria-hidden="true" />
    <input
      #field
      type="text"
      data-scans
      autocomplete="off"
      [placeholder]="placeholder() | translate"
      [attr.aria-label]="placeholder() | translate"
      [disabled]="disabled()"
      [value]="text()"
      (input)="type(field.value)"
      (keydown.enter)="seek(field.value)"
    />
    @if (text()) {
      <button type="button" class="sv-plain" [attr.aria-label]="'button.close' | translate" (click)="seek('')">
        <ion-icon name="close" aria-hidden="true" />
      </button>
    }
  `,
})
export class SearchBox {
  readonly placeholder = input.required<string>();
  readonly disabled = input(false);
  readonly sought = output<string>();

  readonly text = signal('');
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private pause: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // A timer that outlived the box would emit on a destroyed output, which throws.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.pause));
  }

  /** Shows a text without reporting it. */
  show(text: string): void {
    // A text set from outside cancels the waiting search too; otherwise the older typed text would
    // return when the timer fires.
    clearTimeout(this.pause);
    this.text.set(text);
  }

  /** What is typed or scanned next takes the place of the text. */
  focus(): void {
    this.field().nativeElement.focus();
    this.field().nativeElement.select();
  }

  seek(text: string): void {
    this.show(text);
    // Only the report is trimmed; the field keeps its spaces, so a pause after "red " doesn't
    // swallow the space before the next word.
    this.sought.emit(text.trim());
  }

  protected type(text: string): void {
    this.show(text);
    this.pause = setTimeout(() => this.seek(text), TYPING_PAUSE);
  }
}
