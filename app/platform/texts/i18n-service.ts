import { Injectable, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { interpolate, valueAt } from './interpolate';
import { type LanguageCode, type TextGroup, TranslationTables } from './translation-tables';

/** Texts by key, for code; templates use the `translate` pipe. */
@Injectable({ providedIn: 'root' })
export class I18nService {
  readonly translate = inject(TranslateService);
  defaultLang: LanguageCode = 'th-TH';

  setDefaultLang(code: LanguageCode) {
    this.defaultLang = code;
    return this.translate.use(code);
  }

  /**
   * A text, or a group of texts, in the language of the pages. A key that the tables lack gives the key itself.
   * In another language only whole sections can be read.
   */
  async get(key: string, code?: LanguageCode): Promise<string | TextGroup> {
    if (code && code !== this.defaultLang) return (await TranslationTables.table(code))[key] ?? {};
    return (await firstValueFrom(this.translate.get(key))) as string | TextGroup;
  }

  /** One text in the language of the pages, whose table is there before the first page. Empty for a group's key. */
  text(key: string, values?: Record<string, unknown>): string {
    const text: unknown = this.translate.instant(key);
    return typeof text === 'string' ? interpolate(text, values) : '';
  }

  /** The standard word of a group that a text names ("ok" of "alert"); any other text stays as it is. */
  word(group: string, text: string): string {
    const word = valueAt(this.translate.instant(group), text);
    return typeof word === 'string' ? word : text;
  }

  /** The texts of a group; none when the tables lack it. */
  async getGroup(key: string, code?: LanguageCode): Promise<TextGroup> {
    const group = await this.get(key, code);
    return typeof group === 'string' ? {} : group;
  }

  interpolate<Text>(text: Text, values?: Record<string, unknown>): Text | string {
    return typeof text === 'string' ? interpolate(text, values) : text;
  }

  interpolateString(text: string, values?: Record<string, unknown>): string {
    return interpolate(text, values);
  }

  getValue(record: unknown, key: string): unknown {
    return valueAt(record, key);
  }
}

/** The text at a path of a group that has been read, or the empty text. */
export function textOf(group: TextGroup | undefined, path: string, values?: Record<string, unknown>): string {
  const text = valueAt(group, path);
  return typeof text === 'string' ? interpolate(text, values) : '';
}
