export * from './description';
export { mergePDFs, pdfBlob } from './finished-pdfs';
export type { FinishedPdf, PdfPreviewRequest } from './pdf-preview';
export * from './pdf-preview-service';
export * from './pdf-template';
export { renderPdf, type RenderWatch } from './render-pdf';
export * from './table-csv';
