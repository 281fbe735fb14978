/** TrueType files: the Thai face in two weights, and the one for the signs that it lacks. */
export type Fonts = Record<'regular' | 'bold' | 'signs', Uint8Array>;

const FILES = ['NotoSansThaiLooped_400Regular', 'NotoSansThaiLooped_700Bold', 'NotoSans_400Regular'];

let fonts: Fonts | undefined;

async function load(name: string): Promise<Uint8Array> {
  const response = await fetch(`/assets/fonts/${name}.ttf`);
  if (!response.ok) throw new Error(`The typeface ${name} could not be loaded.`);
  return new Uint8Array(await response.arrayBuffer());
}

/** Fetched once, not for each PDF. */
export async function loadFonts(): Promise<Fonts> {
  if (fonts) return fonts;
  const [regular, bold, signs] = await Promise.all(FILES.map(load));
  return (fonts = { regular, bold, signs });
}
