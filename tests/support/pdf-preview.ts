import { Pdf } from './documents';
import { savedFile } from './files';
import type { Till } from './till';

/** Waits for the preview's whole document, saves it under its name and closes the preview. */
export async function previewedPdf(till: Till): Promise<Pdf> {
  await till.page.waitForSelector('sv-pdf-preview iframe.whole');
  const file = await savedFile(till, () => till.click('#save-pdf'));
  // By its element: the next preview may open as soon as this one has closed.
  const preview = (await till.page.$('sv-pdf-preview'))!;
  await till.key('Escape');
  await till.page.waitForFunction(element => !element.isConnected, {}, preview);
  return new Pdf(file);
}
