import { Injectable, inject } from '@angular/core';
import { ReplaySubject } from 'rxjs';
import { PopoverServices } from '../../platform/dialogs';
import { KeypressService } from '../../platform/keyboard';
import { ScannerService } from '../../platform/scanner';
import { NUMPAD_VIEW, type NumberType, type NumpadAnswer, NumpadModal } from './numpad-modal';
import { keypadKey } from './typed-number';

export interface NumpadQuestion {
  title?: string;
  startValue?: number | null;
  decimal?: boolean;
  togglePercentage?: boolean;
  unit?: string;
  type?: NumberType;
  /** The key that opens the popover, to be typed first. */
  event?: KeyboardEvent;
  min?: number;
  max?: number;
}

export interface NumpadPlace {
  /** The popover stands at this event's target; without one, in the middle of the window. */
  event?: Event;
  backdropDismiss?: boolean;
}

/** A digit or the decimal point. */
export const beginsNumber = (event: KeyboardEvent): boolean => (keypadKey(event) ?? 'backspace') !== 'backspace';

/** Opens the keypad popover without losing what a quick hand types while it is being built. */
@Injectable({ providedIn: 'root' })
export class NumpadPopover {
  private readonly popovers = inject(PopoverServices);
  private readonly keypress = inject(KeypressService);
  /** Emits when the latest run of keys turns out to have been a barcode. */
  private scan = new ReplaySubject<void>(1);

  constructor() {
    inject(ScannerService).undoScans(() => {
      const scan = (this.scan = new ReplaySubject(1));
      return () => scan.next();
    });
  }

  /** False from the moment it is asked for: the keys that follow are its own, wherever the focus still is. */
  get isFree(): boolean {
    return !this.popovers.currentPopoverName;
  }

  /** Resolves with nothing when the popover was closed, or when another one is open. */
  async ask(question: NumpadQuestion = {}, place: NumpadPlace = {}): Promise<NumpadAnswer | undefined> {
    const keys: KeyboardEvent[] = [];
    const listening = this.keypress.watch(NUMPAD_VIEW).subscribe(event => {
      if (!event || !event.key) return;
      // An Enter before anything was typed is the one that asked for the popover.
      const submits = event.key === 'Enter' && (keys.length > 0 || question.event !== undefined);
      if (!keypadKey(event) && !submits && event.key !== 'Escape') return;
      event.preventDefault();
      keys.push(event);
    });
    const earlyKeys = () => {
      listening.unsubscribe();
      return keys;
    };
    try {
      const componentProps = { ...question, earlyKeys, withdrawn: question.event && this.scan };
      const options = { ...place, component: NumpadModal, componentProps };
      const answer = await this.popovers.create<NumpadAnswer>(options, NUMPAD_VIEW);
      return answer?.submit ? answer : undefined;
    } finally {
      listening.unsubscribe();
    }
  }
}
