/*
 * A text field with suggestions that serves as a form control. What is typed goes to the form at
 * once and also becomes the sought text, from which the suggestions are computed; picking one
 * fills the field, reports the name and closes the list. The name itself lives in the native
 * input, while the signal only tells whether the list is open and what it has to match.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  forwardRef,
  input,
  signal,
  viewChild,
  type ElementRef,
} from '@angular/core';
import { NG_VALUE_ACCESSOR, type ControlValueAccessor } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { SuggestionList } from '../../widgets/suggestion-list';
import { unitNamesBeginning } from './unit-rules';

/** The field for a unit's name. It suggests the usual ones and takes any other as typed. */
@Component({
  selector: 'sv-unit-selector',
  imports: [TranslatePipe, SuggestionList],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => UnitSelector), multi: true }],
  templateUrl: './unit-selector.html',
  styles: ':host { display: block }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UnitSelector implements ControlValueAccessor {
  /** A translation key; empty for none. */
  readonly placeholder = input('unit.placeholder');

  /** What the suggestions are for; none while the list is closed. */
  protected readonly sought = signal<string | undefined>(undefined);
  /**
   * Undefined means closed and gives no names, whereas an empty text is a beginning of every name
   * and offers them all.
   */
  protected readonly suggestions = computed(() => {
    const sought = this.sought();
    return sought === undefined ? [] : unitNamesBeginning(sought);
  });

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly list = viewChild.required(SuggestionList);
  /**
   * Does nothing until the form registers its own function, so a call before that doesn't fail.
   */
  private report: (name: string) => void = () => undefined;

  get target(): HTMLInputElement {
    return this.field().nativeElement;
  }

  writeValue(value: string | { name?: string } | null | undefined): void {
    // Takes a name or an object that has one; null, undefined or a missing name clears the field.
    // Nothing is reported back, as the value comes from the form.
    this.target.value = (typeof value === 'string' ? value : (value?.name ?? '')).trim();
  }

  registerOnChange(report: (name: string) => void): void {
    this.report = report;
  }

  registerOnTouched(): void {
    // The field around it sees the focus go.
  }

  protected suggest(text: string | undefined): void {
    this.sought.set(text);
    // The suggestions may differ now, so a mark set on the former ones must not stay.
    this.list().unmark();
  }

  protected type(): void {
    this.report(this.target.value);
    this.suggest(this.target.value);
  }

  protected pick(name: string): void {
    this.target.value = name;
    this.report(name);
    this.suggest(undefined);
  }

  protected press(event: KeyboardEvent): void {
    // The list gets the key first. Only an ArrowDown that it didn't take goes on to open the
    // suggestions for the present text.
    if (this.list().takes(event, this.suggestions()) || event.key !== 'ArrowDown') return;
    event.preventDefault();
    event.stopPropagation();
    this.suggest(this.target.value);
  }
}
