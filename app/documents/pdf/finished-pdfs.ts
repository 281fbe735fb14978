import type { Paper } from './description';
import { POINTS } from './typesetter';

export const pdfBlob = (bytes: BlobPart): Blob => new Blob([bytes], { type: 'application/pdf' });

/** The size of the first page of a PDF of our own writer, which doesn't compress what it says of its pages. */
export async function paperOf(pdf: Blob): Promise<Paper> {
  const [, width, height] = /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(await pdf.text()) ?? [];
  if (!width) throw new Error('The PDF names no size of page.');
  return { width: Number(width) / POINTS, height: Number(height) / POINTS };
}
