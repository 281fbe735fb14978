/*
 * Finds a printer for a PDF and sends the file to it through the host. `choosePrinter` compares
 * the host's printers with those configured for receipts and labels and asks only where the choice
 * isn't plain; the caller passes the chosen name on to `send`.
 */
import { Injectable, inject } from '@angular/core';
import { fileToDataURL } from '../../core/utils';
import { ActionSheetService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { PrintServices } from '../../printouts';
import type { Paper } from './description';
import { printerChoice } from './printer-choice';

/** A PDF's way through the host's queue. The viewer would print everything on the printer's usual paper. */
@Injectable({ providedIn: 'root' })
export class PdfPrinting {
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly settings = inject(PrintServices);
  private readonly sheet = inject(ActionSheetService);

  /** Asks in the page which printer: while a question of the host's stood open, the counter's slips would wait. */
  async choosePrinter(paper: Paper): Promise<{ name: string } | 'canceled' | 'no-printer'> {
    const rollPrinters = await this.rollPrinters();
    const { offered, asks } = printerChoice(await this.app.getPrinters(), rollPrinters, paper);
    // Nothing to ask means one ordinary printer or none at all.
    if (!asks) return offered.at(0) ?? 'no-printer';
    const buttons = offered.map(({ name, displayName }) => ({
      text: rollPrinters.includes(name) ? this.i18n.text('pdf.roll_printer', { name: displayName }) : displayName,
      data: { name },
    }));
    const header = this.i18n.text('pdf.choose_printer');
    const close = { text: 'close', role: 'cancel' };
    // An answer without a printer counts as canceled.
    return (await this.sheet.ask<{ name: string }>({ header, buttons: [...buttons, close] })) ?? 'canceled';
  }

  async send(pdf: Blob, fileName: string, paper: Paper, printerName: string): Promise<void> {
    // The job's title is the file name without its ending: "report.pdf" becomes "report".
    await this.app.print(await fileToDataURL(pdf), printerName, 'pdf', fileName.replace(/\.pdf$/, ''), '', paper, true);
  }

  private async rollPrinters(): Promise<(string | undefined)[]> {
    // A kind without a printer leaves an undefined in the list, which matches no printer's name.
    const configs = (['receipt', 'label'] as const).map(kind => this.settings.getConfig(kind, this.app.branch?._id));
    return (await Promise.all(configs)).map(({ printer }) => printer?.name);
  }
}
