/*
 * Joins a text input, a suggestion list and the store into one form control. Each input event
 * reports the typed name to the form at once, while the search waits for a pause in typing and
 * goes out as a store action. What the store finds comes back through a signal and is filtered
 * once more against the typed text. Picking a name or emptying the field closes the list and
 * cancels a waiting search.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  type OnDestroy,
  computed,
  forwardRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { type ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { DrugAllergyActions, normalizedSearch, selectFoundMedicines } from '../../store';
import { SuggestionList } from '../suggestion-list';

const TYPING_PAUSE = 300;
/** Nobody reads more; the next letter narrows them down. */
const MOST_SUGGESTIONS = 50;

/** The field for a drug's common name. It suggests the catalogue's medicines, and takes any other name as typed. */
@Component({
  selector: 'sv-product-selector',
  imports: [TranslatePipe, SuggestionList],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => ProductSelector), multi: true }],
  templateUrl: './product-selector.html',
  styleUrl: './product-selector.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProductSelector implements ControlValueAccessor, OnDestroy {
  readonly disabled = input(false);
  /** A translation key; empty for none. */
  readonly placeholder = input('product_selector.placeholder');
  readonly tabIndex = input(0);
  /** For the `for` of a label. */
  readonly inputId = input<string>();
  readonly invalid = input(false);

  protected readonly isReadOnly = computed(() => this.disabled() || this.locked());
  protected touch: () => void = () => undefined;

  private readonly store = inject(Store);
  private readonly found = this.store.selectSignal(selectFoundMedicines);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly list = viewChild.required(SuggestionList);
  private readonly locked = signal(false);
  /**
   * Gates the suggestions: while it is false the list is empty, even if the store still holds
   * medicines.
   */
  private readonly isAsking = signal(false);
  private readonly typed = signal('');
  private report: (name: string | null) => void = () => undefined;
  private pause: ReturnType<typeof setTimeout> | undefined;
  /**
   * Carries the news of a pick from keydown to the keyup that follows it.
   */
  private hasJustPicked = false;

  protected readonly suggestions = computed(() => {
    if (!this.isAsking()) return [];
    // Medicines without a common name drop out, as `flatMap` flattens the empty array to nothing,
    // and the set removes repeats: 'A', none, 'A' leaves one 'A'.
    const names = new Set(this.found().flatMap(({ commonName }) => commonName || []));
    // What was found may be for an earlier text: a quick hand would pick another drug than the one it has typed.
    const start = normalizedSearch(this.typed());
    // Filtered before it is cut, or names that don't match could use up the 50 places.
    return [...names].filter(name => normalizedSearch(name).startsWith(start)).slice(0, MOST_SUGGESTIONS);
  });

  get target(): HTMLInputElement {
    return this.field().nativeElement;
  }

  ngOnDestroy(): void {
    // A search still waiting would otherwise be dispatched after the field is gone.
    clearTimeout(this.pause);
    this.store.dispatch(DrugAllergyActions.resetDrugAllergies());
  }

  writeValue(value: string | { name?: string } | null | undefined): void {
    // Writes straight to the element, so the view must exist by then. Nothing is reported back, as
    // the value comes from the form.
    this.target.value = (typeof value === 'string' ? value : (value?.name ?? '')).trim();
  }

  registerOnChange(report: (name: string | null) => void): void {
    this.report = report;
  }

  registerOnTouched(touch: () => void): void {
    this.touch = touch;
  }

  setDisabledState(disabled: boolean): void {
    this.locked.set(disabled);
  }

  /**
   * Searches at once, without the pause. It neither changes the text in the field nor reports to
   * the form.
   */
  getProducts(find: string): string {
    this.store.dispatch(DrugAllergyActions.resetDrugAllergies());
    this.store.dispatch(DrugAllergyActions.requestDrugAllergies({ find }));
    this.list().unmark();
    this.typed.set(find);
    this.isAsking.set(true);
    return find;
  }

  protected onInput(): void {
    const name = this.target.value.trim();
    // The form has the name before any search, so one the catalogue lacks is kept too. Blank text
    // counts as null.
    this.report(name || null);
    if (!name) return this.stopAsking();
    this.list().unmark();
    // Set before the pause is over, so names already found narrow with each letter.
    this.typed.set(name);
    clearTimeout(this.pause);
    // Each letter restarts the pause: 'p', 'pa', 'par' typed 100 ms apart send one search, for
    // 'par'.
    this.pause = setTimeout(() => this.getProducts(name), TYPING_PAUSE);
  }

  protected onKeyDown(event: KeyboardEvent): void {
    if (this.list().takes(event, this.suggestions())) this.hasJustPicked = event.key === 'Enter';
  }

  protected onKeyUp(event: KeyboardEvent): void {
    // The keyup of the Enter that picked a name stops here, so elements further up don't react to
    // it as well.
    if (this.hasJustPicked) event.stopPropagation();
    this.hasJustPicked = false;
  }

  protected pick(name: string): void {
    this.target.value = name;
    this.report(name.trim());
    this.stopAsking();
  }

  protected stopAsking(): void {
    clearTimeout(this.pause);
    this.isAsking.set(false);
    this.list().unmark();
  }
}
