import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { onTestFinished } from 'vitest';
import type { Section } from '../../app/documents/pdf/description';
import { drawPdf } from '../../app/documents/pdf/draw-pdf';
import { Pdf } from './documents';

const font = (file: string) => new Uint8Array(readFileSync(`node_modules/@expo-google-fonts/${file}.ttf`));

export const pdfFonts = {
  regular: font('noto-sans-thai-looped/400Regular/NotoSansThaiLooped_400Regular'),
  bold: font('noto-sans-thai-looped/700Bold/NotoSansThaiLooped_700Bold'),
  signs: font('noto-sans/400Regular/NotoSans_400Regular'),
};

/** The bytes as a file that lasts until the test ends. */
export function savedPdf(bytes: Uint8Array): Pdf {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-pdf-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(path.join(folder, 'drawn.pdf'), bytes);
  return new Pdf(path.join(folder, 'drawn.pdf'));
}

/** What the worker would make of a renderer's description, without a window. */
export const drawnPdf = async (sections: Section[]): Promise<Pdf> => savedPdf(await drawPdf(sections, pdfFonts));
