import { computed, signal } from '@angular/core';
import { toNumber } from '../../../contracts/rules';

/**
 * What stands in one number field. A form may have thousands of them, so they are signals and no form controls: a key
 * redraws its own product and no other.
 */
export class Figure {
  readonly text = signal('');
  readonly isTouched = signal(false);
  /** An empty field counts as 0. */
  readonly value = computed(() => toNumber(this.text()));
  readonly showsFault = computed(
    () => this.isTouched() && (!this.text() || this.value() < this.least || this.value() > this.most),
  );

  constructor(
    private readonly least: number,
    private readonly most: number,
    value?: number | '' | null,
  ) {
    this.text.set(String(value ?? ''));
  }

  type(text: string): void {
    this.text.set(text);
    this.isTouched.set(true);
  }
}

export function touch(figures: readonly Figure[]): void {
  for (const { isTouched } of figures) isTouched.set(true);
}
