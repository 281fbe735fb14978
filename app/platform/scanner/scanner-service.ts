import { Injectable, NgZone, inject } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { isNumeric } from '../../core/utils';
import { type ScanReport, decodeScan } from './scan-decoding';
import { WedgeDetector } from './wedge-detector';

const QUIET = 300;

/** Barcode scanners type like a keyboard: this tells their bursts from people's typing and reports each as one scan. */
@Injectable({ providedIn: 'root' })
export class ScannerService {
  scannerSubject: Subject<ScanReport> | undefined;
  inputs: unknown[] = [];
  private readonly zone = inject(NgZone);
  private isScanner = false;
  private timeoutSetIsScannerToFalse: ReturnType<typeof setTimeout> | undefined;
  private readonly detector = new WedgeDetector(code => this.zone.run(() => this.report(code)));
  private readonly onKey = (event: KeyboardEvent) => this.detector.press(event);
  private readonly onPaste = (event: ClipboardEvent) => this.simulate(event.clipboardData?.getData('text') ?? '');

  /** True from a scan until a moment after it, so that its digits and its Enter don't count as keys. */
  get getIsScanner(): boolean {
    return this.isScanner;
  }

  /** One stream for all; the settings of the first call hold. Subscribers filter by their own view. */
  start(reactToPaste = false): Observable<ScanReport> {
    if (!this.scannerSubject) {
      this.scannerSubject = new Subject();
      // Outside the zone: a scan is some fifteen keys, and the pages need only its end.
      this.zone.runOutsideAngular(() => {
        document.addEventListener('keydown', this.onKey, true);
        if (reactToPaste) document.addEventListener('paste', this.onPaste);
      });
    }
    return this.scannerSubject;
  }

  /** Ends scanning for everybody. */
  stop(): void {
    document.removeEventListener('keydown', this.onKey, true);
    document.removeEventListener('paste', this.onPaste);
    this.detector.reset();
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

  private report(code: string): void {
    this.isScanner = true;
    this.scannerSubject?.next(decodeScan(code, 1));
    this.setIsScannerToFalse();
  }
}
