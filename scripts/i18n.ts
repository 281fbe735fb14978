// The tables of texts, and which of their keys the pages use.
import { readFileSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import ts from 'typescript';

const root = path.dirname(path.dirname(fileURLToPath(import.meta.url)));
const folder = path.join(root, 'assets/i18n');

export const LANGUAGES = ['th-TH', 'en-US'];

const readJson = (file: string): unknown => JSON.parse(readFileSync(file, 'utf8'));

export const groupNames = () => readJson(path.join(folder, 'groups.json')) as string[];

export const groupFiles = (language: string) =>
  readdirSync(path.join(folder, language)).map(name => path.basename(name, '.json'));

/** All texts of a language by their whole key. */
export function readTexts(language: string) {
  const texts = new Map<string, unknown>();
  const add = (key: string, value: unknown) => {
    if (value && typeof value === 'object')
      for (const [name, part] of Object.entries(value)) add(`${key}.${name}`, part);
    else texts.set(key, value);
  };
  for (const group of groupNames()) add(group, readJson(path.join(folder, language, `${group}.json`)));
  return texts;
}

/** What a path may lead to: texts, and the groups that hold them. */
export function pathsOf(keys: readonly string[]): ReadonlySet<string> {
  const paths = new Set(keys);
  for (const key of keys)
    for (let end = key.length; end > 0; end = key.lastIndexOf('.', end - 1)) paths.add(key.slice(0, end));
  return paths;
}

// A part that is only known at run time stands as "*" in a key.
const KEY = /^\*?[a-z][a-z0-9_]*\*?(\.[A-Za-z0-9_*]+)+\.?$/;
const FILE = /\.(css|csv|html|ico|jpe?g|js|json|mjs|mp3|ogg|pdf|png|svg|ts|ttf|txt|wav|webp|woff2?|zip)$/;
const READERS = /^(get|text|getGroup|getParsedResult|instant|stream|translate|transform)$/;
const SERVICE = /i18n|texts?$|transl/i;

const withoutValues = (text: string) => text.replace(/\$\{[^}]*\}/g, '*');

/** What may be a key: `sure` ones are translated, `likely` ones stand in an expression that is. */
interface Found {
  key: string;
  at: number;
  sure: boolean;
  likely?: boolean;
}

function* keysInTemplate(html: string): Generator<Found> {
  const plain = html.replace(/<!--[^]*?-->/g, comment => ' '.repeat(comment.length));
  for (const found of plain.matchAll(/'([^'\n]*)'|`([^`\n]*)`|"([a-z][\w.]*)"/g)) {
    const rest = plain.slice(found.index + found[0].length);
    // What is joined to a literal may be anything.
    const [before, after] = [plain.slice(0, found.index).trimEnd().endsWith('+'), /^\s*\+/.test(rest)];
    const literal = withoutValues(found[1] ?? found[2] ?? found[3] ?? '');
    const key = (before ? '*' : '') + literal + (after && !literal.endsWith('.') ? '*' : '');
    const sure = /^\s*\|\s*translate\b/.test(rest);
    yield { key, at: found.index, sure, likely: /^[^"{}]*\|\s*translate\b/.test(rest) };
  }
}

function* keysInCode(source: ts.SourceFile): Generator<Found> {
  const pending: ts.Node[] = [source];
  for (let node = pending.pop(); node; node = pending.pop()) {
    if (ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) continue;
    if (ts.isStringLiteralLike(node) || ts.isTemplateExpression(node)) {
      const at = node.getStart(source);
      const text = ts.isStringLiteralLike(node)
        ? node.text
        : node.head.text + node.templateSpans.map(span => `*${span.literal.text}`).join('');
      if (/<[a-z]/.test(text)) for (const use of keysInTemplate(text)) yield { ...use, at: at + use.at };
      else yield { key: text, at, sure: isRead(node, source) };
    }
    ts.forEachChild(node, child => void pending.push(child));
  }
}

/** Whether the text is what a service for texts is asked for. */
function isRead(node: ts.Node, source: ts.SourceFile) {
  const call = node.parent;
  if (!ts.isCallExpression(call) || call.arguments[0] !== node) return false;
  const reader = call.expression;
  return (
    ts.isPropertyAccessExpression(reader) &&
    READERS.test(reader.name.text) &&
    SERVICE.test(reader.expression.getText(source))
  );
}

/**
 * Every key that stands as a literal in the pages' code. Two words with a dot between them may be anything
 * ("document.title"): they count only where a text is surely asked for.
 */
export function usedKeys(groups: readonly string[], pages = path.join(root, 'app')) {
  const known = new Set(groups);
  const uses: { key: string; place: string }[] = [];
  for (const entry of readdirSync(pages, { recursive: true, withFileTypes: true })) {
    const file = path.join(entry.parentPath, entry.name);
    if (!entry.isFile() || !/\.(ts|html)$/.test(file) || /\.(spec|bench)\.ts$|[\\/]testing[\\/]/.test(file)) continue;
    const text = readFileSync(file, 'utf8');
    const found = file.endsWith('.html')
      ? keysInTemplate(text)
      : keysInCode(ts.createSourceFile(file, text, ts.ScriptTarget.Latest, true));
    for (const { key, at, sure, likely } of found) {
      if (!KEY.test(key) || FILE.test(key)) continue;
      const words = key.replace(/\.$/, '').split('.');
      if (!sure && !(known.has(words[0]) && (likely || words.length > 2))) continue;
      uses.push({ key, place: `${path.relative(root, file)}:${text.slice(0, at).split('\n').length}` });
    }
  }
  return uses;
}

/** Whether a key, or one that begins or continues like it, is in the tables. */
export function leadsSomewhere(key: string, paths: ReadonlySet<string>) {
  const whole = key.replace(/\.$/, '');
  if (!whole.includes('*')) return paths.has(whole);
  const pattern = new RegExp(`^${whole.replaceAll('.', '\\.').replaceAll('*', '[\\w.]*')}$`);
  return [...paths].some(path => pattern.test(path));
}

/** The uses that no text answers, one line each. */
export function missingTexts() {
  const paths = pathsOf([...readTexts(LANGUAGES[0]).keys()]);
  return usedKeys(groupNames())
    .filter(({ key }) => !leadsSomewhere(key, paths))
    .map(({ key, place }) => `${key} (${place})`);
}
