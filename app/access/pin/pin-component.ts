import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  type OnInit,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import { addIcons } from 'ionicons';
import { backspaceOutline, personCircle, storefrontOutline } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { AuthServices } from '../../platform/auth';
import { whenShown } from '../../platform/keyboard';
import { ScannerService } from '../../platform/scanner';
import { ShopServices } from '../../services/people';
import type { StaffOrBranch } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { demoPin } from './demo-pin';
import { hashPin, isPlainPin, verifyPin } from './pin-hash';
import { digitOfKey } from './pin-keys';

addIcons({ backspaceOutline, personCircle, storefrontOutline });

const LENGTH = 4;

/** Four boxes for a PIN, with a pad for fingers: it checks a stored PIN, or collects a new one. */
@Component({
  selector: 'sv-pin-component',
  templateUrl: './pin-component.html',
  styleUrl: './pin-component.css',
  host: { class: 'sv-arrive' },
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PinComponent implements OnInit {
  /** Setting and checking are two things: a staff member without a stored PIN is never let in by any four digits. */
  readonly mode = input<'check' | 'set'>('check');
  readonly showPin = input(false);
  readonly showForgetPinButton = input(false);
  /** A key of the texts, or a ready text. */
  readonly title = input('profile.pin.title');
  /** The stored PIN to check against. */
  readonly correctPin = input('');
  readonly user = input<Partial<StaffOrBranch>>();
  readonly branch = input<Partial<StaffOrBranch>>();
  readonly avatarURLs = input<Record<string, string>>({});

  readonly onNext = output<{ pin: string }>();
  readonly onBack = output<true>();
  readonly onForgetPin = output<true>();

  readonly pins = signal<string[]>(Array(LENGTH).fill(''));
  readonly pinErrorMessage = signal('');
  readonly guestPin = signal('');
  readonly pad = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];
  currentIndex = 0;

  private readonly auth = inject(AuthServices);
  private readonly shopServices = inject(ShopServices);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly scanner = inject(ScannerService);
  private checking = false;

  constructor() {
    whenShown(() => this.focusBox(this.currentIndex));
    const scans = this.scanner.undoScans(() => () => this.clear());
    inject(DestroyRef).onDestroy(() => scans.unsubscribe());
  }

  get isGuest(): boolean {
    return this.auth.user?.isAnonymous === true;
  }

  ngOnInit(): void {
    if (this.isGuest && this.mode() === 'check')
      demoPin().then(
        pin => this.guestPin.set(pin),
        (error: unknown) => Logger.warn('demo PIN not read', error),
      );
  }

  onKey(event: KeyboardEvent, index: number): void {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Backspace') this.erase();
    else {
      const digit = digitOfKey(event);
      if (digit) this.enter(digit, index);
      // Tab and the like go their way; letters don't belong here.
      else if (event.key.length > 1) return;
    }
    event.preventDefault();
  }

  /** Keyboards on the screen name no key: what arrived in the box counts. */
  onInput(event: Event, index: number): void {
    const box = event.target as HTMLInputElement;
    const digit = /\d/.exec(box.value)?.[0];
    box.value = this.pins()[index] ?? '';
    if (digit) this.enter(digit, index);
  }

  onPad(digit: string): void {
    this.enter(digit, this.currentIndex);
  }

  erase(): void {
    const index = this.currentIndex;
    // The cursor may stand behind the last digit or on an empty box: then the one before it goes.
    const last = this.pins()[index] ? index : Math.max(0, index - 1);
    this.pins.update(pins => pins.with(last, ''));
    this.focusBox(last);
  }

  blur(): void {
    this.currentIndex = 0;
    (document.activeElement as HTMLElement | null)?.blur();
  }

  private enter(digit: string, index: number): void {
    if (this.checking) return;
    this.pins.update(pins => pins.with(index, digit));
    if (index < LENGTH - 1) this.focusBox(index + 1);
    else void this.check();
  }

  private async check(): Promise<void> {
    const pin = this.pins().join('');
    this.checking = true;
    try {
      const passes = pin.length === LENGTH && (this.mode() === 'set' || verifyPin(pin, this.correctPin()));
      // The first digits of a scan are nobody's PIN, old or new: they have to stand alone.
      if (await this.scanner.turnsOutToBeScan()) return this.clear();
      if (!(await passes)) return this.refuse();
      if (this.mode() === 'check') this.replacePlainPin(pin);
      this.onNext.emit({ pin });
    } catch (error) {
      Logger.error('PIN not checked', (error as Error).name);
      this.refuse();
    } finally {
      this.checking = false;
    }
  }

  private refuse(): void {
    this.clear();
    this.pinErrorMessage.set(this.mode() === 'set' ? 'profile.pin.invalid_keycode' : 'profile.pin.invalid');
  }

  private clear(): void {
    this.pins.set(Array(LENGTH).fill(''));
    this.focusBox(0);
  }

  /** A PIN from before they were hashed is replaced at its first use; nobody waits for that. */
  private replacePlainPin(pin: string): void {
    const id = this.user()?._id;
    if (!id || !isPlainPin(this.correctPin())) return;
    hashPin(pin)
      .then(stored => firstValueFrom(this.shopServices.updatePin(id, stored)))
      .catch((error: unknown) => Logger.warn('PIN not hashed yet', (error as Error).name));
  }

  private focusBox(index: number): void {
    this.currentIndex = index;
    const box = this.element.nativeElement.querySelectorAll<HTMLInputElement>('.sv-pin input')[index];
    if (box) box.focus();
    else Logger.warn('not found findElementToFocus');
  }
}
