import { Directive, ElementRef, inject, input, output } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormGroup } from '@angular/forms';
import { focusFirst, whenShown } from '../../platform/keyboard';
import { type TextControl, focusFault, showFaults, trimmed } from '../text-fields';
import { DOCUMENT_FIELDS, GENERAL_FIELDS } from './party-fields';

/** What the contact form and the customer form have in common. Neither saves: the page around it asks and does. */
@Directive()
export abstract class PartyForm<Name extends string> {
  readonly deletable = input(false);
  /** Whether the name takes the keyboard when the form appears. */
  readonly focus = input(true);
  readonly onSubmit = output<KeyboardEvent>();
  /** The fields as typed, from the user's first key on. Filling the form from a record is no change. */
  readonly onChange = output<Record<Name, string>>();
  readonly onDelete = output<Record<string, never>>();

  protected readonly generalFields = GENERAL_FIELDS;
  protected readonly documentFields = DOCUMENT_FIELDS;
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly group: FormGroup<Record<string, TextControl>>;
  private shownId: string | undefined;
  private isFilling = false;

  // eslint-disable-next-line @angular-eslint/prefer-inject -- each form hands over its own controls
  protected constructor(protected readonly controls: Record<Name, TextControl>) {
    this.group = new FormGroup<Record<string, TextControl>>(controls);
    this.group.valueChanges.pipe(takeUntilDestroyed()).subscribe(() => {
      if (!this.isFilling) this.onChange.emit(this.typed);
    });
    whenShown(() => this.focus() && this.firstFocus());
  }

  /** True when a field breaks its rules; the messages then show, and the first such field has the keyboard. */
  invalid(): boolean {
    if (!showFaults(this.group)) return false;
    focusFault(this.host);
    return true;
  }

  firstFocus(): void {
    focusFirst(this.fieldNamed('name'), this.host.localName);
  }

  clearForm(): void {
    this.fill(undefined, {}, true);
  }

  protected get values(): Record<Name, string> {
    return trimmed(this.typed);
  }

  protected fieldNamed(name: string): HTMLElement | null {
    return this.host.querySelector(`[name="${name}"]:is(input, textarea, select)`);
  }

  /** Shows a record. When a newer copy of the same one comes, what the user has typed stays. */
  protected fill(
    id: string | undefined,
    record: Partial<Record<Name, unknown>>,
    isAnother = id !== this.shownId,
  ): void {
    this.shownId = id;
    this.isFilling = true;
    for (const name of Object.keys(this.controls) as Name[]) {
      const control = this.controls[name];
      const value = record[name];
      if (isAnother || control.pristine)
        control.reset(typeof value === 'string' || typeof value === 'number' ? String(value) : '');
    }
    this.isFilling = false;
  }

  /**
   * Enter counts when it goes down in a field of one line. Its release would not do: the Enter that opened the
   * dialog, or closed an alert, is released here.
   */
  protected isEnterInField(event: KeyboardEvent): event is KeyboardEvent & { target: HTMLInputElement } {
    return event.key === 'Enter' && !event.repeat && !event.isComposing && event.target instanceof HTMLInputElement;
  }

  private get typed(): Record<Name, string> {
    return this.group.getRawValue() as Record<Name, string>;
  }
}
