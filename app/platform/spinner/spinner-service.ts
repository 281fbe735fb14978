import { Injectable, inject, signal } from '@angular/core';
import { AppServices } from '../host';

/** The full-screen busy sign of the window; its text is `spinnerText` of `AppServices`. */
@Injectable({ providedIn: 'root' })
export class SpinnerService {
  readonly shown = signal(false);

  private readonly app = inject(AppServices);

  show(): void {
    this.shown.set(true);
  }

  hide(): void {
    this.shown.set(false);
    this.app.spinnerText = '';
  }

  /** Does the work behind the sign, on which it may tell how far it has come. */
  async during<Result>(work: (tell: (text: string) => void) => Promise<Result>): Promise<Result> {
    this.show();
    try {
      return await work(text => (this.app.spinnerText = text));
    } finally {
      this.hide();
    }
  }
}
