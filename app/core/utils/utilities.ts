import { Logger } from '../logger';

const CODE_LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';
const SPECIAL_CHARACTERS = ' `!@#$%^&*()_+-=[]{};\':"\\|,.<>/?~';

/** Whether the field contains the text or, failing that, the text less its first words. */
export function fieldContainsText(doc: object, field: string, text: string): boolean {
  const value = (doc as Record<string, unknown>)[field];
  if (value === undefined || value === null || value === '' || value === false) return false;
  const content = String(value).toLowerCase();
  if (content.includes(text)) return true;
  const rest = text.slice(text.indexOf(' ') + 1);
  // An empty rest (a blank at the end of what was typed) is contained in everything and so says nothing.
  return rest.length < text.length && rest.trim() !== '' && fieldContainsText(doc, field, rest);
}

/**
 * How often each word occurs that occurs more than once. A single word is cut into pieces of `size` characters:
 * a scanner that was triggered three times sends one code three times in a row.
 */
export function countRepeats(text: unknown, size?: number): Record<string, number> {
  if (typeof text !== 'string') return {};
  let pieces = text.toLowerCase().split(/\s+/).filter(Boolean);
  if (pieces.length === 1 && size && size > 0) pieces = cut(pieces[0], size);
  const counts = new Map<string, number>();
  for (const piece of pieces) counts.set(piece, (counts.get(piece) ?? 0) + 1);
  return Object.fromEntries([...counts].filter(([, count]) => count > 1));
}

function cut(text: string, size: number): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; start += size) pieces.push(text.slice(start, start + size));
  return pieces;
}

export function hasSpecialCharacter(text: string, set = SPECIAL_CHARACTERS): boolean {
  return [...(text ?? '')].some(character => set.includes(character));
}

export function randomColor(): string {
  return `#${Math.floor(Math.random() * (2 ** 24 - 1)).toString(16)}`;
}

export function base64ToBlob(text: string, type = '', sliceSize = 512): Blob {
  const binary = atob(text);
  const slices = cut(binary, sliceSize).map(slice => Uint8Array.from(slice, character => character.charCodeAt(0)));
  return new Blob(slices, { type });
}

export function groupBy<Row extends object>(list: readonly Row[], field: keyof Row & string): Record<string, Row[]> {
  const groups = new Map<string, Row[]>();
  for (const row of list) {
    const value = String(row[field]);
    const group = groups.get(value);
    if (group) group.push(row);
    else groups.set(value, [row]);
  }
  return Object.fromEntries(groups);
}

export function isNumeric(value: unknown): boolean {
  if (typeof value === 'number') return true;
  return typeof value === 'string' && !Number.isNaN(Number(value)) && !Number.isNaN(parseFloat(value));
}

export function fileToDataURL(file: Blob | null | undefined): Promise<string> {
  return new Promise((resolve, reject) => {
    if (!file) {
      Logger.error('No file to read.');
      reject(null);
      return;
    }
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => {
      Logger.error(`FileReader failed on file ${(file as File).name}.`);
      reject(null);
    };
    reader.readAsDataURL(file);
  });
}

export function randomCode(length: number): string {
  const letter = () => CODE_LETTERS[Math.floor(Math.random() * CODE_LETTERS.length)];
  return Array.from({ length }, letter).join('');
}

/** Cuts the list into pieces; the given list is emptied. */
export function chunkArray<Item>(list: Item[], size = 100): Item[][] {
  const items = list.splice(0);
  const chunks: Item[][] = [];
  for (let start = 0; start < items.length; start += size) chunks.push(items.slice(start, start + size));
  return chunks;
}

/** A copy down to the last field. Dates stay the same objects, models become plain records. */
export function deepClone<Value>(value: Value): Value {
  if (value === null || value === undefined) return null as Value;
  if (typeof value !== 'object' || value instanceof Date) return value;
  if (Array.isArray(value)) return value.map(deepClone) as Value;
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, deepClone(field)])) as Value;
}

/** A copy as a stored record would come back, with null for what is absent. */
export function jsonClone<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value, (_, field) => (field === undefined ? null : field)) ?? 'null');
}

export const isDefined = <Value>(value: Value): value is NonNullable<Value> => value !== undefined && value !== null;

export const delay = (milliseconds: number): Promise<void> => new Promise(done => setTimeout(done, milliseconds));
