/*
 * Holds the tables of both languages against each other and against the pages, then tries the
 * search for keys on a few made-up pages. The tables are read once, into maps from whole key to
 * text, and the first group of tests only looks at them. The second group writes its pages to a
 * temporary folder beforehand and removes it at the end. Most checks collect what is wrong and
 * expect an empty list, so a failure names the keys.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { LANGUAGES, groupFiles, groupNames, leadsSomewhere, missingTexts, pathsOf, readTexts, usedKeys } from './i18n';

/**
 * The gap between the two ranges leaves out the baht sign, so "฿" alone does not make a text Thai.
 */
const THAI = /[\u0e01-\u0e3a\u0e40-\u0e5b]/;
const PLACEHOLDER = /{{\s?[A-Za-z0-9]+\s?}}/g;

const thai = readTexts('th-TH');
const english = readTexts('en-US');

/**
 * Sorted and without repeats, since word order differs between languages: "{{ b }} {{a}} {{b}}"
 * gives a, b. A text without any gives an empty list.
 */
const placeholders = (text: unknown) =>
  [...new Set(String(text).match(PLACEHOLDER))].map(found => found.replace(/[{}\s]/g, '')).sort();

describe('the tables of texts', () => {
  it.each(LANGUAGES)('%s has a file for every group', language =>
    expect(groupFiles(language).sort()).toEqual([...groupNames()].sort()),
  );

  it('have the same keys in both languages', () => {
    expect([...thai.keys()].filter(key => !english.has(key))).toEqual([]);
    expect([...english.keys()].filter(key => !thai.has(key))).toEqual([]);
  });

  it('name the same placeholders in both languages', () => {
    // The template strings join each list with commas, so two lists compare by content and not by
    // identity.
    const differing = [...thai].filter(
      ([key, text]) => `${placeholders(text)}` !== `${placeholders(english.get(key))}`,
    );
    expect(differing.map(([key]) => key)).toEqual([]);
  });

  it('hold texts alone, without braces that nothing fills or escapes that nothing reads', () => {
    const odd = [...thai, ...english].filter(
      ([, text]) => typeof text !== 'string' || /[{}\\]/.test(text.replace(PLACEHOLDER, '')),
    );
    expect(odd).toEqual([]);
  });

  it('speak their own language; names and abbreviations are the same in both', () => {
    expect([...english].filter(([, text]) => THAI.test(String(text)))).toEqual([]);
    // A text without Thai letters passes only if the English one is identical.
    expect([...thai].filter(([key, text]) => !THAI.test(String(text)) && text !== english.get(key))).toEqual([]);
  });

  it('have every text that the pages ask for', () => expect(missingTexts()).toEqual([]));
});

describe('the search for keys in the pages', () => {
  const files = {
    'page.html': `
      <!-- {{ 'sale.gone' | translate }} -->
      <h1 [title]="'sale.tilte' | translate" class="sale.big">{{ open ? 'sale.open' : 'sale.shut' | translate }}</h1>
      <p>{{ 'customer.type.' + type | translate }} {{ 'dd.MM.yyyy' }}</p>`,
    'page.ts': `
      import { Sale } from './sale.model.base';
      const texts = await i18n.getGroup('sale.tosat');
      const picture = 'sale.photo.large.png', field = 'sale.date', card = { name: 'sale.list.none' };
      const key = \`sale.\${kind}.title\`;`,
    'page.spec.ts': `i18n.get('sale.never.read')`,
  };
  // The groups above each key count as well, so 'customer.type.' is answered by way of
  // 'customer.type.regular', and 'sale.*.title' by 'sale.quick.title'.
  const paths = pathsOf(['sale.title', 'sale.open', 'sale.quick.title', 'customer.type.regular']);
  let pages = '';

  beforeAll(() => {
    pages = mkdtempSync(path.join(tmpdir(), 'texts-'));
    mkdirSync(path.join(pages, 'area'));
    for (const [name, text] of Object.entries(files)) writeFileSync(path.join(pages, 'area', name), text);
  });

  afterAll(() => rmSync(pages, { recursive: true, force: true }));

  it('finds what lacks a text and nothing else', () => {
    const uses = usedKeys(['sale', 'customer'], pages);
    const missing = uses.filter(({ key }) => !leadsSomewhere(key, paths));
    expect(uses.map(({ key }) => key)).toContain('customer.type.');
    // 'sale.list.none' counts for its three words in a known group; 'sale.date' has only two and
    // no translation around it, and the .png is taken for a file.
    expect(missing.map(({ key }) => key).sort()).toEqual(['sale.list.none', 'sale.shut', 'sale.tilte', 'sale.tosat']);
    expect(missing.find(({ key }) => key === 'sale.tilte')?.place).toMatch(/page\.html:3$/);
  });
});
