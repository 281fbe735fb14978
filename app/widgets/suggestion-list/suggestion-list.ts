import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';

let lists = 0;

/** Names to pick from, below the field that bears its `anchor`. The focus stays in the field, which passes its keys on. */
@Component({
  selector: 'sv-suggestion-list',
  styleUrl: './suggestion-list.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: {
    // In the browser's top layer no section or dialog cuts the list off.
    popover: 'manual',
    role: 'listbox',
    tabindex: '-1',
    '[id]': 'id',
    '[style.position-anchor]': 'anchor',
    '(mousedown)': '$event.preventDefault()',
  },
  template: `
    @for (name of names(); track name) {
      <button
        type="button"
        class="sv-row"
        role="option"
        tabindex="-1"
        [id]="id + '-' + $index"
        [class.sv-chosen]="$index === marked()"
        [attr.aria-selected]="$index === marked()"
        (click)="picked.emit(name); $event.preventDefault()"
      >
        {{ name }}
      </button>
    }
  `,
})
export class SuggestionList {
  /** Without any the list is closed. */
  readonly names = input<readonly string[]>([]);
  readonly picked = output<string>();
  readonly dismissed = output();

  readonly id = `suggestions-${++lists}`;
  readonly anchor = `--${this.id}`;
  protected readonly marked = signal(-1);
  readonly markedId = computed(() => (this.marked() < 0 ? null : `${this.id}-${this.marked()}`));

  constructor() {
    const list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterRenderEffect(() => {
      list.togglePopover(this.names().length > 0);
      list.children[this.marked()]?.scrollIntoView({ block: 'nearest' });
    });
  }

  /** A letter has been typed: an Enter right behind it must not pick what was marked before. */
  unmark(): void {
    this.marked.set(-1);
  }

  /**
   * A key that the list takes goes no further: Escape would close the dialog, Enter would send the form. `names` are the
   * field's of this moment: those that are drawn may be a letter behind.
   */
  takes(event: KeyboardEvent, names: readonly string[]): boolean {
    const marked = names[this.marked()];
    if (!names.length) return false;
    if (event.key === 'ArrowDown') this.marked.update(index => Math.min(index + 1, names.length - 1));
    else if (event.key === 'ArrowUp') this.marked.update(index => Math.max(index - 1, -1));
    else if (event.key === 'Escape') this.dismissed.emit();
    else if (event.key === 'Enter' && marked) this.picked.emit(marked);
    else return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  }
}
