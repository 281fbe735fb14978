/** Installed on Windows only: it brings the program that hands a PDF to a Windows printer without a dialog. */
declare module 'pdf-to-printer' {
  interface Printer {
    deviceId: string;
    name: string;
  }
  export function getPrinters(): Promise<Printer[]>;
  export function getDefaultPrinter(): Promise<Printer | null>;
  export function print(
    file: string,
    options: { printer: string; copies: number; monochrome: boolean; scale: 'noscale'; silent: boolean },
  ): Promise<void>;
}
