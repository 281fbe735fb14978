/*
 * Passes progress and show or hide calls from long steps to the overlay handed in through
 * setComponent; while there is none, present and dismiss do nothing.
 */
import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';

export interface PreloaderValues {
  title?: string;
  currentBytes?: number;
  totalBytes?: number;
}

export interface PreloaderOverlay {
  present(): void;
  dismiss(): void;
}

/** The way to the window's one overlay for long steps: a title and a bar. */
@Injectable({ providedIn: 'root' })
export class PreloaderService {
  readonly onChange = new Subject<PreloaderValues>();
  values: PreloaderValues = {};
  private overlay: PreloaderOverlay | undefined;

  setComponent(overlay?: PreloaderOverlay): void {
    this.overlay = overlay;
  }

  update(values: PreloaderValues): void {
    // Replaces the whole record, so a field left out is gone; kept because onChange replays
    // nothing to late subscribers.
    this.values = values;
    this.onChange.next(values);
  }

  present(): void {
    this.overlay?.present();
  }

  dismiss(): void {
    this.overlay?.dismiss();
  }
}
