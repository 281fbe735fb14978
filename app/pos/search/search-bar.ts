/*
 * Turns typing into searches and tells the parent when the field is in use or left idle. A pause
 * in typing, Enter and the clear button all go through search, which stores the text by way of
 * show and emits sought if it has changed. Two timers run apart from each other: one waits for the
 * typing to pause, the other for the keyboard to fall silent.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { addIcons } from 'ionicons';
import { closeCircle, searchOutline } from 'ionicons/icons';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ closeCircle, searchOutline });

const TYPING_PAUSE = 500;
/** A bar that nobody types into gives the keyboard back to the products. */
const IDLE_TIME = 15_000;

/** The field in which products are sought by name or barcode. */
@Component({
  selector: 'sv-search-bar',
  imports: [SharedCommonModule],
  template: `
    <ion-icon name="search-outline" aria-hidden="true" />
    <input
      #field
      type="text"
      tabindex="-1"
      autocomplete="off"
      spellcheck="false"
      [placeholder]="'pos_template.searchbar_placeholder' | translate"
      [attr.aria-label]="'pos_template.searchbar_placeholder' | translate"
      (input)="onTyped()"
      (keydown.enter)="onSearchKeyUpEnter()"
      (focus)="onSearchKeyUp()"
      (keyup)="onSearchKeyUp()"
    />
    @if (searchText()) {
      <button
        type="button"
        class="sv-plain"
        tabindex="-1"
        [attr.aria-label]="'pos.quick_panel.clear_search' | translate"
        (mousedown)="$event.preventDefault()"
        (click)="search('')"
      >
        <ion-icon name="close-circle" aria-hidden="true" />
      </button>
    }
  `,
  host: { class: 'sv-box' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SearchBar {
  /** Only when the text is another than the last. */
  readonly sought = output<string>();
  readonly used = output<void>();
  readonly idle = output<void>();

  /** What the products are listed for. */
  readonly searchText = signal('');

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private typing: ReturnType<typeof setTimeout> | undefined;
  private searchKeyUpTimeout: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // The array is built on destruction, so it holds the timers of that moment; clearTimeout
    // ignores one that was never set.
    inject(DestroyRef).onDestroy(() => [this.typing, this.searchKeyUpTimeout].forEach(clearTimeout));
  }

  /** Asked for a second time, it selects the text to be typed over. */
  focus(): void {
    const field = this.field().nativeElement;
    if (document.activeElement === field) field.select();
    else field.focus();
  }

  search(text: string): void {
    // Read before show overwrites it. The trimmed texts are compared, so a space added after
    // "aspirin" starts no new search.
    const before = this.searchText();
    this.show(text);
    if (this.searchText() !== before) this.sought.emit(this.searchText());
  }

  /** Sets the text without a search. */
  show(text: string): void {
    // The text is taken over here, so a search still waiting is dropped. Only the signal is
    // trimmed: the field keeps its spaces, or one typed between two words would vanish at the next
    // pause.
    clearTimeout(this.typing);
    const field = this.field().nativeElement;
    if (field.value !== text) field.value = text;
    this.searchText.set(text.trim());
  }

  protected onTyped(): void {
    clearTimeout(this.typing);
    // Each input restarts the wait: keys at 0, 300 and 600 ms give one search at 1100 ms, with the
    // text the field holds by then.
    this.typing = setTimeout(() => this.onSearchKeyUpEnter(), TYPING_PAUSE);
  }

  protected onSearchKeyUpEnter(): void {
    this.search(this.field().nativeElement.value);
  }

  protected onSearchKeyUp(): void {
    this.used.emit();
    clearTimeout(this.searchKeyUpTimeout);
    this.searchKeyUpTimeout = setTimeout(() => {
      // Leaving the field doesn't stop this timer, so the focus is checked when it fires.
      if (document.activeElement === this.field().nativeElement) this.idle.emit();
    }, IDLE_TIME);
  }
}
