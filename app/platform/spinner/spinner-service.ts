import { Injectable, signal } from '@angular/core';

/** The full-screen busy sign of the window; its text is `spinnerText` of `AppServices`. */
@Injectable({ providedIn: 'root' })
export class SpinnerService {
  readonly shown = signal(false);

  show(): void {
    this.shown.set(true);
  }

  hide(): void {
    this.shown.set(false);
  }
}
