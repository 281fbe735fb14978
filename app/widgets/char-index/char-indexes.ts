/*
 * Shows one alphabet at a time as buttons, with a last button that leads to the next alphabet. A
 * click on an initial toggles it and emits the outcome at once. The alphabet shown and the initial
 * chosen are separate signals, so a choice outlives a change of alphabet even while its button is
 * out of sight.
 */
import { ChangeDetectionStrategy, Component, computed, output, signal } from '@angular/core';

/**
 * Both ends are included: 48 and 57 give ten entries, from '0' to '9'.
 */
const characters = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, step) => String.fromCharCode(first + step));

/** Latin capitals, Thai consonants, digits. */
const ALPHABETS = [characters(65, 90), characters(3585, 3630), characters(48, 57)];

/** The bar of initials beside a list by the alphabet. */
@Component({
  selector: 'sv-char-indexes',
  template: `
    @for (char of charIndexes(); track char) {
      <button type="button" tabindex="-1" [attr.aria-pressed]="char === selectedChar()" (click)="selectChar(char)">
        {{ char }}
      </button>
    }
    <button type="button" class="next" tabindex="-1" (click)="nextList()">...</button>
  `,
  styles: `
    :host {
      padding-bottom: 0;
      scrollbar-width: none;
    }

    :host(:hover) {
      scrollbar-width: auto;
    }

    button {
      cursor: pointer;
    }

    [aria-pressed='true'] {
      background: var(--sv-chosen);
      font-weight: 600;
    }

    /* The way to the other alphabets stays in sight when this one is longer than the screen. */
    .next {
      position: sticky;
      bottom: 0;
      flex-basis: 24px;
      background: var(--sv-surface);
    }
  `,
  host: { class: 'sv-index' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CharIndexes {
  /** The initial chosen, or the empty text when the filter is lifted. */
  readonly onSubmit = output<string>();

  readonly selectedChar = signal('');
  /**
   * May name `currentIndex` before its declaration, because a computed signal runs only when first
   * read.
   */
  readonly charIndexes = computed(() => ALPHABETS[this.currentIndex()]);
  private readonly currentIndex = signal(0);

  selectChar(char: string): void {
    // Clicking 'A' twice emits 'A' and then the empty text.
    this.selectedChar.update(selected => (selected === char ? '' : char));
    this.onSubmit.emit(this.selectedChar());
  }

  /** Forgets the initial without telling anybody. */
  clear(): void {
    this.selectedChar.set('');
  }

  nextList(): void {
    // Goes round: 0, 1, 2, then 0 again.
    this.currentIndex.update(index => (index + 1) % ALPHABETS.length);
  }
}
