export interface SystemVoice {
  name: string;
  lang: string;
}

/** eSpeak lists every voice a hundred times more, whispering, croaking and so on: "Thai+whisper espeak-ng". */
const VARIANT = /\+.* espeak/;
/** Linux names the language alone. */
const THAI = /^th([-_]TH)?$/i;

export const usableVoices = <Voice extends SystemVoice>(voices: readonly Voice[]): Voice[] =>
  voices.filter(({ name }) => !VARIANT.test(name));

export const defaultThaiVoice = <Voice extends SystemVoice>(voices: readonly Voice[]): Voice | undefined =>
  voices.findLast(({ lang }) => THAI.test(lang));
