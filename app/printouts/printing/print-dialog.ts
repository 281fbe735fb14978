/** Prints markup through the browser's own dialog, with the given styles and the pages' typefaces only. */
export function printMarkupByDialog(markup: string, styles: string): Promise<void> {
  const style = `${fontFaces()}@page{margin:0;size:auto}${styles}`;
  return printFrame(frame => {
    frame.sandbox.add('allow-same-origin', 'allow-modals');
    frame.srcdoc = `<!doctype html><html lang="th"><meta charset="utf-8"><style>${style}</style>${markup}`;
  });
}

export async function printPdfByDialog(pdf: Blob): Promise<void> {
  const address = URL.createObjectURL(pdf);
  await printFrame(frame => (frame.src = address));
}

let lastFrame: HTMLIFrameElement | undefined;

async function printFrame(fill: (frame: HTMLIFrameElement) => void): Promise<void> {
  // A frame stays until the next print: some browsers go on reading it after `print` has returned.
  if (lastFrame?.src) URL.revokeObjectURL(lastFrame.src);
  lastFrame?.remove();
  const frame = (lastFrame = document.createElement('iframe'));
  frame.style.cssText = 'position:fixed;width:0;height:0;border:0;visibility:hidden';
  fill(frame);
  await new Promise((loaded, failed) => {
    frame.onload = loaded;
    frame.onerror = failed;
    document.body.append(frame);
  });
  const view = frame.contentWindow;
  if (typeof view?.print !== 'function') throw { type: 'onIncompatibleBrowser' };
  await view.document.fonts.ready;
  view.print();
}

function fontFaces(): string {
  return [...document.styleSheets]
    .flatMap(sheet => [...sheet.cssRules])
    .filter(rule => rule instanceof CSSFontFaceRule)
    .map(rule => rule.cssText)
    .join('');
}
