import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const WEIGHTS = { 400: '400Regular', 600: '600SemiBold', 700: '700Bold' };

/** The looped Thai letters, embedded: neither small windows nor print pages may count on the computer's fonts. */
export function thaiFontFaces(family: string, weights: (keyof typeof WEIGHTS)[] = [400, 700]): string {
  return weights
    .map(weight => {
      const name = WEIGHTS[weight];
      return fontFace(family, weight, `noto-sans-thai-looped/${name}/NotoSansThaiLooped_${name}.ttf`);
    })
    .join('');
}

/** For what stands in drug names and doses and the Thai face lacks: µ ½ ± β ². */
export const signsFontFace = (): string => fontFace('Noto Sans', 400, 'noto-sans/400Regular/NotoSans_400Regular.ttf');

const fontFace = (family: string, weight: number, file: string) =>
  `@font-face{font-family:"${family}";font-weight:${weight};src:url(data:font/ttf;base64,${readFont(`@expo-google-fonts/${file}`)})}`;

const fonts = new Map<string, string>();

function readFont(name: string): string {
  const known = fonts.get(name);
  if (known) return known;
  const data = readFileSync(createRequire(import.meta.url).resolve(name)).toString('base64');
  fonts.set(name, data);
  return data;
}

const STYLE = `
  * { box-sizing: border-box; }
  html { height: 100%; background: #fff; }
  body { margin: 0; color: #2f3a4e; font: 16px/1.5 "Thai Looped", sans-serif; user-select: none; }
  button { min-width: 96px; min-height: 40px; padding: 4px 18px; border: 1px solid #a9b4c4; border-radius: 8px;
    background: #fff; color: inherit; font: inherit; font-weight: 700; }
  button.main { border-color: #0b7285; background: #0b7285; color: #fff; }
  button:focus-visible { outline: 2px solid #0b7285; outline-offset: 2px; }
`;

/** A whole page of the host's own, for its small windows. */
export function documentPage(title: string, style: string, body: string): string {
  return `<!doctype html><html><head><meta charset="utf-8"><title>${title.replace(/</g, '&lt;')}</title>
<link rel="icon" type="image/png" href="/host/splash.png">
<style>${thaiFontFaces('Thai Looped')}${STYLE}${style}</style></head><body>${body}</body></html>`;
}
