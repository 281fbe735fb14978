import {
  ChangeDetectionStrategy,
  Component,
  afterRenderEffect,
  computed,
  forwardRef,
  input,
  signal,
  viewChild,
  type ElementRef,
} from '@angular/core';
import { NG_VALUE_ACCESSOR, type ControlValueAccessor } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { unitNamesBeginning } from './unit-rules';

let selectors = 0;

/** The field for a unit's name. It suggests the usual ones and takes any other as typed. */
@Component({
  selector: 'sv-unit-selector',
  imports: [TranslatePipe],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => UnitSelector), multi: true }],
  templateUrl: './unit-selector.html',
  styleUrl: './unit-selector.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UnitSelector implements ControlValueAccessor {
  /** A translation key; empty for none. */
  readonly placeholder = input('unit.placeholder');

  protected readonly listId = `unit-names-${++selectors}`;
  protected readonly marked = signal(-1);
  /** What the suggestions are for; none while the list is closed. */
  protected readonly sought = signal<string | undefined>(undefined);
  protected readonly suggestions = computed(() => {
    const sought = this.sought();
    return sought === undefined ? [] : unitNamesBeginning(sought);
  });

  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private report: (name: string) => void = () => undefined;

  constructor() {
    // In the browser's top layer no section or dialog cuts the list off.
    afterRenderEffect(() => {
      const list = this.list().nativeElement;
      list.togglePopover(this.suggestions().length > 0);
      list.children[this.marked()]?.scrollIntoView({ block: 'nearest' });
    });
  }

  get target(): HTMLInputElement {
    return this.field().nativeElement;
  }

  writeValue(value: string | { name?: string } | null | undefined): void {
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
    this.marked.set(-1);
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

  /** A key that the list takes goes no further: Escape would close the dialog, Enter would send the form. */
  protected press(event: KeyboardEvent): void {
    const names = this.suggestions();
    const marked = names[this.marked()];
    if (event.key === 'Enter' && marked) this.pick(marked);
    else if (event.key === 'ArrowDown' && !names.length) this.suggest(this.target.value);
    else if (event.key === 'ArrowDown') this.marked.update(index => Math.min(index + 1, names.length - 1));
    else if (event.key === 'ArrowUp') this.marked.update(index => Math.max(index - 1, -1));
    else if (event.key === 'Escape' && names.length) this.suggest(undefined);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
}
