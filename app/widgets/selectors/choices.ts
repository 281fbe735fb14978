import { FormControl, type FormGroup } from '@angular/forms';

/**
 * A control in the host's form for each entry of a list. A control stays with its entry when the list changes, so
 * that a tick never comes to mean another one.
 */
export class Choices<Entry> {
  private readonly controls = new Map<string, FormControl<boolean>>();

  constructor(
    private readonly prefix: string,
    private readonly keyOf: (entry: Entry) => string,
  ) {}

  /** The controls are named by the prefix and their position, from 1. */
  addTo(group: FormGroup, entries: readonly Entry[], isTicked: (entry: Entry) => boolean): void {
    entries.forEach((entry, index) => {
      const control = this.controls.get(this.keyOf(entry)) ?? new FormControl(isTicked(entry), { nonNullable: true });
      this.controls.set(this.keyOf(entry), control);
      group.setControl(`${this.prefix}${index + 1}`, control);
    });
  }

  /** The entries that have a control, each with it. */
  of(entries: readonly Entry[]): { entry: Entry; control: FormControl<boolean> }[] {
    return entries.flatMap(entry => {
      const control = this.controls.get(this.keyOf(entry));
      return control ? { entry, control } : [];
    });
  }

  ticked(entries: readonly Entry[]): Entry[] {
    return this.of(entries).flatMap(({ entry, control }) => (control.value ? entry : []));
  }
}
