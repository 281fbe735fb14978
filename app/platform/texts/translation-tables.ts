import { TranslateLoader } from '@ngx-translate/core';
import { type Observable, from } from 'rxjs';

export type LanguageCode = 'th-TH' | 'en-US';

/** A text, or the texts of a part of the screen by their keys. */
export interface TextGroup {
  [key: string]: string | TextGroup;
}

const FOLDER = 'assets/i18n';

const read = async <Content>(path: string): Promise<Content> => {
  const answer = await fetch(`${FOLDER}/${path}`);
  if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
  return (await answer.json()) as Content;
};

/** The two tables of texts, each put together once from its files. */
export class TranslationTables extends TranslateLoader {
  private static readonly tables = new Map<string, Promise<TextGroup>>();

  override getTranslation(code: string): Observable<TextGroup> {
    return from(TranslationTables.table(code));
  }

  /** An unknown language has an empty table. */
  static table(code: string): Promise<TextGroup> {
    if (code !== 'th-TH' && code !== 'en-US') return Promise.resolve({});
    let table = this.tables.get(code);
    if (!table) {
      table = this.load(code);
      this.tables.set(code, table);
      // A failed reading is no answer: the next one asks again.
      table.catch(() => this.tables.delete(code));
    }
    return table;
  }

  private static async load(code: LanguageCode): Promise<TextGroup> {
    const groups = await read<string[]>('groups.json');
    return Object.fromEntries(
      await Promise.all(groups.map(async group => [group, await read<TextGroup>(`${code}/${group}.json`)] as const)),
    );
  }
}
