export { CashDrawer } from './cash-drawer';
export { Pdf, readCsv } from './documents';
export { chooseFile, savedFile } from './files';
export { previewedPdf } from './pdf-preview';
export { PrintQueue } from './print-queue';
export { Savanto } from './savanto';
export { Server } from './server';
export { OWNER, OWNER_PIN, Till, type TillOptions } from './till';
export { until } from './until';
