import { Injectable, NgZone, inject } from '@angular/core';
import { type Observable, Subject, Subscription, firstValueFrom, map, race, timer } from 'rxjs';
import { isNumeric } from '../../core/utils';
import { openAlert } from '../alerts';
import { type ScanReport, decodeScan } from './scan-decoding';
import { type ScanUndo, isField, rememberField } from './scanned-field';
import { PAUSE, WedgeDetector } from './wedge-detector';

const QUIET = 300;

/** Barcode scanners type like a keyboard: this tells their bursts from people's typing and reports each as one scan. */
@Injectable({ providedIn: 'root' })
export class ScannerService {
  scannerSubject: Subject<ScanReport> | undefined;
  inputs: unknown[] = [];
  private readonly zone = inject(NgZone);
  private readonly scanned = new Subject<true>();
  private isScanner = false;
  private timeoutSetIsScannerToFalse: ReturnType<typeof setTimeout> | undefined;
  private readonly rememberers = new Set<() => ScanUndo | undefined>([rememberField]);
  private undos: (ScanUndo | undefined)[] = [];
  private readonly detector = new WedgeDetector({
    begins: () => (this.undos = [...this.rememberers].map(remember => remember())),
    found: code => this.zone.run(() => this.report(code, this.undos)),
  });
  private readonly onPaste = (event: ClipboardEvent) => this.simulate(event.clipboardData?.getData('text') ?? '');

  /** True from a scan until a moment after it, so that its digits and its Enter don't count as keys. */
  get getIsScanner(): boolean {
    return this.isScanner;
  }

  /** From the window's first moment, whether or not a page listens: a scan presses nothing and stays in no field. */
  guard(): void {
    // Outside the zone: a scan is some fifteen keys, and the pages need only its end.
    this.zone.runOutsideAngular(() => window.addEventListener('keydown', event => this.onKey(event), true));
  }

  /**
   * For whatever takes digits without being a field. `remember` is called before the first key of every run of keys;
   * what it returns is called when that run turns out to be a scan, and puts things back.
   */
  undoScans(remember: () => ScanUndo | undefined): Subscription {
    this.rememberers.add(remember);
    return new Subscription(() => this.rememberers.delete(remember));
  }

  /** For a deed that a few digits set off without an Enter: waits whether more follow at a scanner's pace. */
  turnsOutToBeScan(): Promise<boolean> {
    const isUnderWay = timer(PAUSE).pipe(map(() => this.detector.isBurst()));
    return firstValueFrom(race(this.scanned, isUnderWay));
  }

  /** One stream for all; the settings of the first call hold. Subscribers filter by their own view. */
  start(reactToPaste = false): Observable<ScanReport> {
    if (!this.scannerSubject) {
      this.scannerSubject = new Subject();
      if (reactToPaste) document.addEventListener('paste', this.onPaste);
    }
    return this.scannerSubject;
  }

  /** Ends the reports for everybody. */
  stop(): void {
    document.removeEventListener('paste', this.onPaste);
    this.scannerSubject = undefined;
  }

  /** Takes the text as if it had just been scanned. */
  simulate(text: string): void {
    if (text) this.report(text);
  }

  setIsScannerToFalse(): void {
    clearTimeout(this.timeoutSetIsScannerToFalse);
    this.timeoutSetIsScannerToFalse = setTimeout(() => (this.isScanner = false), QUIET);
  }

  setInputs(inputs: unknown): void {
    this.inputs = [inputs].flat();
  }

  validKey<Value>(value: Value): Value | false {
    return isNumeric(value) && value;
  }

  validCharKey(code: number): boolean {
    const ranges = [
      [13, 13],
      [32, 32],
      [48, 57],
      [65, 90],
      [96, 111],
      [186, 192],
      [219, 222],
    ];
    return ranges.some(([from, to]) => code >= from && code <= to);
  }

  parseKeyCodeToNumber(codes: number[]): string {
    return codes
      .map(code => (code >= 48 && code <= 57 ? code - 48 : code >= 96 && code <= 105 ? code - 96 : ''))
      .join('');
  }

  private onKey(event: KeyboardEvent): void {
    // A blank within a code would press the button that has the focus, as would the Enter of a very short code.
    const presses = event.code === 'Space' ? !isField(event.target) : event.key === 'Enter' && !!openAlert();
    const isHasty = presses && this.detector.isHasty(event);
    if (!this.detector.press(event) && !isHasty) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  private report(code: string, undos: readonly (ScanUndo | undefined)[] = []): void {
    const scan = decodeScan(code, 1);
    this.isScanner = true;
    for (const undo of undos) undo?.(scan.scanned);
    this.scanned.next(true);
    this.scannerSubject?.next(scan);
    this.setIsScannerToFalse();
  }
}
