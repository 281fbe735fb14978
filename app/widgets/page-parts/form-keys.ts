import { Directive, ElementRef, inject, output } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NgControl } from '@angular/forms';
import { filter, map, type Observable } from 'rxjs';
import { BuildSettings } from '../../platform/build-settings';
import { AppServices } from '../../platform/host';
import { ScannerService } from '../../platform/scanner';

/** Reports an Enter that a person presses in one of the form's text fields. */
@Directive({ selector: 'form[svEnter]', host: { '(keydown.enter)': 'press($event)' } })
export class FormEnter {
  readonly svEnter = output<Event>();

  private readonly scanner = inject(ScannerService);

  protected press(event: Event): void {
    if (!(event.target instanceof HTMLInputElement) || event.target.type === 'file') return;
    const isTaken = event.defaultPrevented || (event as KeyboardEvent).repeat || this.scanner.getIsScanner;
    event.preventDefault();
    if (!isTaken) this.svEnter.emit(event);
  }
}

/** Turns what is typed into capitals, leaving the cursor where it is. */
@Directive({ selector: 'input[svCapitals]', host: { '(input)': 'raise()' } })
export class Capitals {
  private readonly field = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private readonly model = inject(NgControl);

  protected raise(): void {
    const { value, selectionStart, selectionEnd } = this.field;
    if (value === value.toUpperCase()) return;
    this.model.control?.setValue(value.toUpperCase());
    this.field.setSelectionRange(selectionStart, selectionEnd);
  }
}

/** The codes scanned while one of these views has the keyboard, for as long as the calling component lives. */
export function scansIn(...views: string[]): Observable<string> {
  const app = inject(AppServices);
  return inject(ScannerService)
    .start(BuildSettings.reactToPaste)
    .pipe(
      filter(({ scanned }) => !!scanned && views.includes(app.view ?? '')),
      map(({ scanned }) => scanned),
      takeUntilDestroyed(),
    );
}
