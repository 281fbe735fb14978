import { Logger } from '../../core/logger';

const PIECE = 32_768;
const PICTURE = /(<img\b[^>]*?\ssrc=)"(?!data:)([^"]+)"/gi;

/** The print page reaches nothing outside itself, so the pictures travel within the markup. */
export async function embedPictures(markup: string): Promise<string> {
  const addresses = new Set([...markup.matchAll(PICTURE)].map(([, , address]) => address ?? ''));
  const pictures = new Map<string, string>();
  await Promise.all(
    [...addresses].map(async address => {
      try {
        pictures.set(address, await asDataAddress(address.replaceAll('&amp;', '&')));
      } catch (error) {
        Logger.warn('A picture is missing on the printout', error);
      }
    }),
  );
  return markup.replace(PICTURE, (whole, start: string, address: string) => {
    const picture = pictures.get(address);
    return picture ? `${start}"${picture}"` : whole;
  });
}

async function asDataAddress(address: string): Promise<string> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`The picture was answered with ${response.status}.`);
  const bytes = new Uint8Array(await response.arrayBuffer());
  // In pieces: a picture has more bytes than a call may have arguments.
  let text = '';
  for (let start = 0; start < bytes.length; start += PIECE)
    text += String.fromCharCode(...bytes.subarray(start, start + PIECE));
  return `data:${response.headers.get('content-type') ?? ''};base64,${btoa(text)}`;
}
