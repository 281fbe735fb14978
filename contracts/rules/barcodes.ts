/** What barcodes are compared by. The forms store them in capitals; a scanner sends them as they are printed. */
export const barcodeKey = (code: string): string => code.replace(/\s/g, '').toUpperCase();
