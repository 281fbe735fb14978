import { Injectable, inject } from '@angular/core';
import type { TradeDocument } from '../../core/documents';
import { AppServices } from '../../platform/host';
import { PdfPreviewService } from '../pdf';
import { documentTemplates, type PrintedKind, type TemplateChoice } from './document-templates';
import { PrintOptionsService } from './print-options';

export interface PreviewOptions extends TemplateChoice {
  /** The preview's heading in place of the file's name. */
  title?: string;
}

/** How a view of any kind prints its stored document. Both ways complete when the preview is closed. */
@Injectable({ providedIn: 'root' })
export class DocumentPrinting {
  private readonly app = inject(AppServices);
  private readonly printOptions = inject(PrintOptionsService);
  private readonly pdfPreview = inject(PdfPreviewService);

  /** Asks for the paper beside the button that was pressed, and shows the document on it. */
  async print(kind: PrintedKind, document: TradeDocument, event?: Event): Promise<void> {
    const paper = await this.printOptions.present(event, { disableThermalPrint: true });
    if (paper && paper.type !== 'thermal') await this.preview(kind, document, { paper });
  }

  preview(kind: PrintedKind, document: TradeDocument, { title, ...choice }: PreviewOptions = {}): Promise<void> {
    const displayStockInfo = (choice.shop ?? this.app.branch)?.['displayStockInfo'] !== false;
    const pdfTemplate = documentTemplates(kind, document, { displayStockInfo, ...choice });
    return this.pdfPreview.present({ fileName: `${document.documentNo ?? ''}.pdf`, title, pdfTemplate });
  }
}
