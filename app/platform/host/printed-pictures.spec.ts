/*
 * Runs embedPictures on a real blob address, so fetching, base64 encoding and replacement are
 * tested together.
 */
import { expect, it } from 'vitest';
import { embedPictures } from './printed-pictures';

it('puts the pictures into the markup, and leaves a missing one out of account', async () => {
  // Bytes 137 and 80 are 0x89 0x50, which base64 writes as iVA= in the expected markup.
  const logo = URL.createObjectURL(new Blob([new Uint8Array([137, 80])], { type: 'image/png' }));
  const ready = '<img src="data:image/png;base64,AAAA">';
  const markup = `<img class="logo" src="${logo}" alt=""><p>ยา</p>${ready}`;
  expect(await embedPictures(markup)).toBe(
    `<img class="logo" src="data:image/png;base64,iVA=" alt=""><p>ยา</p>${ready}`,
  );
  const missing = '<img src="blob:nothing">';
  expect(await embedPictures(missing)).toBe(missing);
});
