import { DestroyRef, ElementRef, inject } from '@angular/core';
import { openAlert } from '../alerts';

/**
 * Puts the cursor into a field of a page or dialog that has just come, unless somebody types there already or answers
 * a question: a late focus must never take keys away from where they are meant for.
 */
export function focusFirst(field: HTMLElement | null | undefined, within: string): void {
  if (!field || openAlert() || document.activeElement?.matches(`${within} input, ${within} textarea`)) return;
  field.focus();
}

/**
 * Runs the work once, when the component being made has its place on the screen: before that, nothing in it can take
 * the focus. Pages and dialogs are made some frames before they are shown.
 */
export function whenShown(work: () => void): void {
  const sight = new IntersectionObserver(entries => {
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
    sight.disconnect();
    work();
  });
  sight.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  inject(DestroyRef).onDestroy(() => sight.disconnect());
}
