import { TranslateLoader } from '@ngx-translate/core';
import { type Observable, from } from 'rxjs';

export type LanguageCode = 'th-TH' | 'en-US';

/** A text, or the texts of a part of the screen by their keys. */
export interface TextGroup {
  [key: string]: string | TextGroup;
}

// Each language is one file of the program, read only when it is needed: its 72 parts one by one would cost a start
// a third of a second.
const TABLES: Record<LanguageCode, () => Promise<{ default: TextGroup }>> = {
  'th-TH': () => import('./tables/th-TH'),
  'en-US': () => import('./tables/en-US'),
};

/** The two tables of texts that are built into the program. */
export class TranslationTables extends TranslateLoader {
  override getTranslation(code: string): Observable<TextGroup> {
    return from(TranslationTables.table(code));
  }

  /** An unknown language has an empty table. */
  static async table(code: string): Promise<TextGroup> {
    if (!Object.hasOwn(TABLES, code)) return {};
    return (await TABLES[code as LanguageCode]()).default;
  }
}
