import type { Paper } from './description';
import type { PdfBytes } from './draw-pdf';
import { POINTS } from './typesetter';

export const pdfBlob = (bytes: BlobPart): Blob => new Blob([bytes], { type: 'application/pdf' });

/** One PDF of all their pages, in order. Templates need no merging: the preview takes a list of them. */
export async function mergePDFs(pdfs: readonly (ArrayBuffer | Uint8Array)[]): Promise<PdfBytes> {
  if (!pdfs.length) throw new Error('There is nothing to merge.');
  const { PDFDocument } = await import('@cantoo/pdf-lib');
  const merged = await PDFDocument.create();
  for (const bytes of pdfs) {
    const pdf = await PDFDocument.load(bytes);
    for (const page of await merged.copyPages(pdf, pdf.getPageIndices())) merged.addPage(page);
  }
  return (await merged.save()) as PdfBytes;
}

/** The size of the first page. */
export async function paperOf(pdf: Blob): Promise<Paper> {
  const { PDFDocument } = await import('@cantoo/pdf-lib');
  const { width, height } = (await PDFDocument.load(await pdf.arrayBuffer())).getPage(0).getSize();
  return { width: width / POINTS, height: height / POINTS };
}
