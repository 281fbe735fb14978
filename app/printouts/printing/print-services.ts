import { Injectable, inject } from '@angular/core';
import { Logger } from '../../core/logger';
import { loadFonts } from '../../core/text';
import { AppServices, DesktopBridge } from '../../platform/host';
import type { BarcodeLabel } from '../barcode/barcode-label';
import { type SheetLayout, barcodeSheet } from '../barcode/barcode-sheet';
import type { Sheet } from '../sheets/drawing';
import { printMarkupByDialog, printPdfByDialog } from './print-dialog';
import { PrintSettings } from './print-settings';
import type { PrintOutcome, Printout } from './printout';

/** The print settings, and the roads to a printer: the host's queue, or the browser's dialog outside the host. */
@Injectable({ providedIn: 'root' })
export class PrintServices extends PrintSettings {
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);

  /** Ends when the system's queue has taken the job, or refused it. Never rejects. */
  async send(printout: Printout, printerName: string | undefined, copies = 1): Promise<PrintOutcome> {
    const { name, styles, markup, width, height } = printout;
    try {
      if (!this.bridge.isDesktopHost) {
        await this.printHTML(markup, 'raw-html', styles);
        return { ok: true };
      }
      if (!printerName) return { ok: false, reason: 'no-printer', detail: '' };
      const orientation = width > height ? 'landscape' : 'portrait';
      const data = `<style>${styles}</style>${markup}`;
      await this.app.print(data, printerName, 'html', name, orientation, { width, height }, true, copies);
      return { ok: true };
    } catch (error) {
      Logger.error('not printed', name, error);
      return { ok: false, reason: 'failed', detail: complaintOf(error) };
    }
  }

  /** Through the browser's print dialog, with no styles but the given ones. Ends when the dialog has closed. */
  async printHTML(printable: Element | string, _type: 'html' | 'raw-html' = 'html', css = ''): Promise<object> {
    await printMarkupByDialog(typeof printable === 'string' ? printable : printable.outerHTML, css);
    return {};
  }

  /** A sheet of barcode labels as a PDF, for the preview; with `print` it goes to the browser's print dialog too. */
  async barcode(
    print: boolean,
    labels: readonly BarcodeLabel[],
    copies: number,
    layout: SheetLayout,
    onProgress?: (done: number) => void,
  ): Promise<Blob> {
    const sheet = await this.sheet(barcodeSheet(labels, copies, layout), onProgress);
    if (print) await printPdfByDialog(sheet);
    return sheet;
  }

  /** Any sheet of labels as a PDF. */
  async sheet(sheet: Sheet, onProgress?: (done: number) => void): Promise<Blob> {
    // The PDF writer is large, and the counter never needs it.
    const { writeSheet } = await import('../sheets/sheet-writer');
    return writeSheet(sheet, await loadFonts(), onProgress);
  }
}

function complaintOf(error: unknown): string {
  const message = typeof error === 'string' ? error : (error as { message?: unknown } | null)?.message;
  return typeof message === 'string' ? message : '';
}
