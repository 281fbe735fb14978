import { Injectable, inject } from '@angular/core';
import { ModalService } from '../../platform/dialogs';
import { SpinnerService } from '../../platform/spinner';
import { PdfPreview, type PdfPreviewRequest } from './pdf-preview';
import { warmUp } from './render-pdf';

@Injectable({ providedIn: 'root' })
export class PdfPreviewService {
  private readonly modals = inject(ModalService);
  private readonly spinner = inject(SpinnerService);

  /** Loads the PDF writer ahead, for a page whose next step is a preview. */
  readonly warmUp = warmUp;

  /** Completes when the preview is closed. A PDF that can't be made is reported there. */
  async present(request: PdfPreviewRequest): Promise<void> {
    // The preview has a busy sign of its own, and must not lie under the caller's.
    this.spinner.hide();
    await this.modals.create({ component: PdfPreview, componentProps: { request } }, 'pdf-preview');
  }
}
