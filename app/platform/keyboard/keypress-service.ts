import { Injectable, inject } from '@angular/core';
import { type Observable, Subject, filter } from 'rxjs';
import { openAlert } from '../alerts';
import { AppServices } from '../host';

/** A key that went down, an empty record for a key without an event, or false: some key went up. */
export type KeyItem = KeyboardEvent | Partial<Record<keyof KeyboardEvent, undefined>> | false;

/**
 * Hands the window's keys to whoever owns the keyboard: a subscriber names its view, and hears keys only while
 * `view` of `AppServices` holds that name. While an alert is open nobody hears a key go down.
 */
@Injectable({ providedIn: 'root' })
export class KeypressService {
  readonly subject = new Subject<KeyItem>();
  private readonly app = inject(AppServices);
  private onKeyPress: ((event: KeyboardEvent) => void) | undefined;
  private onKeyUp: (() => void) | undefined;

  /** Keys for one view; without a name, for every view. */
  watch(view?: string): Observable<KeyItem> {
    if (!this.onKeyPress) {
      this.onKeyPress = event => this.onKeyPressFunction(event);
      window.addEventListener('keydown', this.onKeyPress);
    }
    if (!this.onKeyUp) {
      this.onKeyUp = () => this.onKeyUpFunction();
      window.addEventListener('keyup', this.onKeyUp);
    }
    return this.subject.pipe(filter(() => !view || this.app.view === view));
  }

  unwatch(): void {
    if (this.onKeyPress) window.removeEventListener('keydown', this.onKeyPress);
    this.onKeyPress = undefined;
  }

  /** Passes a key on as if it had just been pressed: the one that opened a keypad is its first digit. */
  trigger(event?: KeyboardEvent): void {
    this.onKeyPressFunction(event);
  }

  onKeyPressFunction(event?: KeyboardEvent): void {
    if (!openAlert()) this.subject.next(event ?? {});
  }

  onKeyUpFunction(): void {
    this.subject.next(false);
  }
}
