import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  NgZone,
  type OnDestroy,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { Logger } from '../../core/logger';
import { I18nService } from '../../platform/texts';
import { type CsvRows, type CsvSlice, type SplitCsv, splitCsv } from './split-csv';

/** One of `fileType`, `maxFileSize` and `error` is set. */
export interface CsvError {
  file: File;
  fileSize: number;
  /** The reason in the user's words. */
  message: string;
  fileType?: true;
  maxFileSize?: number;
  error?: unknown;
}

/** Lets the user pick a CSV file and reads it into rows, beside the page's thread. It shows nothing itself. */
@Component({
  selector: 'sv-csv-reader',
  template: `<input #chooser type="file" hidden (change)="onReadFile(chooser.files?.item(0))" />`,
  host: { hidden: '' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CsvReader implements OnDestroy {
  /** Files of this many bytes or more are refused; 0 is no limit. */
  readonly maxFileSize = input(0);

  /** A file gives either `onError`, or this and then `onSubmit`. */
  readonly onBeforeSubmit = output<true>();
  readonly onSubmit = output<CsvRows>();
  readonly onError = output<CsvError>();
  /** Comes before rows that are hardly what the user meant, and says why in the user's words. */
  readonly onWarning = output<string>();

  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');
  private readonly i18n = inject(I18nService);
  private readonly zone = inject(NgZone);
  /** The texts that the worker has not answered in full. It works on the first. */
  private readonly waiting: string[] = [];
  private received: CsvRows = [];
  private worker = this.zone.runOutsideAngular(() => this.setupWebWorker());

  ngOnDestroy(): void {
    this.worker?.terminate();
  }

  /** Opens the system's file chooser. */
  trigger(): void {
    this.chooser().nativeElement.click();
  }

  /** Choosing the same file again then counts as a new choice. */
  clear(): void {
    this.chooser().nativeElement.value = '';
  }

  protected async onReadFile(file: File | null | undefined): Promise<void> {
    if (!file) return;
    const maxFileSize = this.maxFileSize();
    const isCsv = file.type.includes('text/csv') || file.name.toLowerCase().includes('csv');
    if (!isCsv) return this.refuse(file, 'file_type', { fileType: true });
    if (maxFileSize > 0 && file.size >= maxFileSize) return this.refuse(file, 'max_file_size', { maxFileSize });
    let text: string;
    try {
      // Read leniently, a file in the old Thai code page would import every name as question marks.
      text = new TextDecoder('utf-8', { fatal: true }).decode(await file.arrayBuffer());
    } catch (error) {
      const isEncoding = error instanceof TypeError;
      if (!isEncoding) Logger.error('file not read', file.name, error);
      return this.refuse(file, isEncoding ? 'encoding' : 'unknown', { error });
    }
    this.onBeforeSubmit.emit(true);
    if (!this.worker) return this.submit(splitCsv(text));
    this.waiting.push(text);
    if (this.waiting.length === 1) this.worker.postMessage(text);
  }

  private setupWebWorker(): Worker | undefined {
    if (typeof Worker === 'undefined') {
      Logger.warn('Web workers are not supported in this environment. (csvReader)');
      return undefined;
    }
    const worker = new Worker(new URL('./csv-parse-worker', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<CsvSlice>) => this.take(data, worker);
    // Nobody is left waiting for a worker that didn't start.
    worker.onerror = error => {
      Logger.warn('CSV worker failed', error);
      worker.terminate();
      this.worker = undefined;
      for (const text of this.waiting.splice(0)) this.submit(splitCsv(text));
    };
    return worker;
  }

  /** Each slice is asked for when the one before is here, so that the page draws and takes keys between them. */
  private take({ rows, openQuoteRow, isLast }: CsvSlice, worker: Worker): void {
    this.received.push(...rows);
    if (!isLast) return worker.postMessage(null);
    const split = { rows: this.received, openQuoteRow };
    this.received = [];
    this.waiting.shift();
    if (this.waiting.length) worker.postMessage(this.waiting[0]);
    this.submit(split);
  }

  private submit({ rows, openQuoteRow }: SplitCsv): void {
    this.zone.run(() => {
      if (!rows.length) this.onWarning.emit(this.i18n.text('csv_reader.invalid_form.empty'));
      if (openQuoteRow)
        this.onWarning.emit(this.i18n.text('csv_reader.invalid_form.open_quote', { row: openQuoteRow }));
      this.onSubmit.emit(rows);
    });
  }

  private refuse(file: File, reason: string, kind: Pick<CsvError, 'fileType' | 'maxFileSize' | 'error'>): void {
    this.clear();
    const message = this.i18n.text(`csv_reader.invalid_form.${reason}`);
    this.onError.emit({ ...kind, file, fileSize: file.size, message });
  }
}
