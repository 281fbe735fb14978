import { DecimalPipe } from '@angular/common';
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  type OnInit,
  ViewEncapsulation,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronBack } from 'ionicons/icons';
import { BehaviorSubject, type Observable } from 'rxjs';
import { Logger } from '../../core/logger';
import { PopoverServices } from '../../platform/dialogs';
import { type KeyItem, KeypressService } from '../../platform/keyboard';
import { NumpadComponent } from './numpad-component';

addIcons({ chevronBack });

/** The popover's name, and the view that owns the keyboard while it is open. */
export const NUMPAD_VIEW = 'numpad-component';

export type NumberType = 'unit' | 'percentage';

export interface NumpadAnswer {
  submit: true;
  type: NumberType;
  /** Null when nothing was typed. */
  value: number | null;
}

/** Asks for one number. It checks nothing: whoever opened it judges the answer. */
@Component({
  selector: 'sv-numpad-modal',
  imports: [DecimalPipe, IonButton, IonIcon, NumpadComponent, TranslatePipe],
  templateUrl: './numpad-modal.html',
  styleUrl: './numpad-modal.css',
  // The styles also size the popover around it.
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NumpadModal implements OnInit, AfterViewInit {
  readonly startValue = input<number | null>();
  readonly decimal = input<boolean>();
  readonly title = input<string>();
  readonly togglePercentage = input<boolean>();
  readonly unit = input<string>();
  readonly type = input<NumberType>();
  /** The key that opened the popover. */
  readonly event = input<KeyboardEvent>();
  /** Hands over the keys that were pressed before the popover could hear them. */
  readonly earlyKeys = input<() => KeyboardEvent[]>();
  /** Emits when the key that opened the popover was a scanner's: nobody has asked for it. */
  readonly withdrawn = input<Observable<void>>();
  /** Not applied: the opener words its own refusal. */
  readonly min = input<number>();
  readonly max = input<number>();

  protected readonly valueSubject = new BehaviorSubject<number | ''>('');
  protected readonly valueText = signal('');
  protected readonly side = linkedSignal(() => this.type() ?? 'unit');
  private readonly numpad = viewChild.required(NumpadComponent);
  private readonly popovers = inject(PopoverServices);
  private readonly destroyed = inject(DestroyRef);
  private isListening = false;
  private isClosing = false;

  constructor() {
    inject(KeypressService)
      .watch(NUMPAD_VIEW)
      .pipe(takeUntilDestroyed())
      .subscribe(key => this.isListening && this.onKey(key));
  }

  ngOnInit(): void {
    const start = Number(this.startValue());
    if (!(start > 0)) return;
    this.valueSubject.next(start);
    this.valueText.set(String(start));
  }

  ngAfterViewInit(): void {
    this.isListening = true;
    this.withdrawn()
      ?.pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(() => this.close());
    for (const key of this.earlyKeys()?.() ?? []) {
      this.numpad().onKeypressEvent(key);
      this.onKey(key);
    }
  }

  protected submit(): void {
    const { value } = this.valueSubject;
    this.dismiss({ submit: true, type: this.side(), value: value === '' ? null : value });
  }

  protected close(): void {
    this.dismiss({});
  }

  private onKey(event: KeyItem): void {
    if (!event || !event.key) return;
    if (event.key === 'Escape') return this.close();
    const flips = this.togglePercentage() && (event.key === 'ArrowLeft' || event.key === 'ArrowRight');
    if (!flips && event.key !== 'Enter') return;
    event.preventDefault();
    event.stopPropagation();
    if (flips) this.side.update(side => (side === 'unit' ? 'percentage' : 'unit'));
    // The Enter that opened the popover may still be held down.
    else if (!event.repeat) this.submit();
  }

  private dismiss(answer: Partial<NumpadAnswer>): void {
    if (this.isClosing) return;
    this.isClosing = true;
    this.popovers.dismiss(answer).catch((error: unknown) => Logger.warn('keypad not closed', error));
  }
}
