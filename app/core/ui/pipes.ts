import { formatDate } from '@angular/common';
import { InjectionToken, LOCALE_ID, Pipe, inject, type PipeTransform } from '@angular/core';
import { DomSanitizer, type SafeResourceUrl } from '@angular/platform-browser';
import { formatDistanceToNow } from 'date-fns';
import { th } from 'date-fns/locale/th';
import { CUSTOMER_TYPES } from '../records/constants';
import { readDate } from '../utils/dates';

/** The translation key of a customer type. */
@Pipe({ name: 'customerTypeText' })
export class CustomerTypeTextPipe implements PipeTransform {
  transform<Value>(value: Value): Value | string {
    return CUSTOMER_TYPES.find(type => type.value === value)?.name ?? value;
  }
}

/** A date in the language of the pages; with the format "ago" the time that has passed, in Thai. */
@Pipe({ name: 'dateText' })
export class DateTextPipe implements PipeTransform {
  private readonly pageLocale = inject(LOCALE_ID);

  transform(value: unknown, format = 'mediumDate', timeZone?: string, locale = this.pageLocale): string {
    if (value === '' || value === null || value === undefined) return '';
    const date = readDate(value);
    if (!date) return 'INVALID DATE';
    if (format === 'ago') return formatDistanceToNow(date, { addSuffix: true, locale: th });
    // "Y" stands for the year of the week, which around New Year is another one; nobody means that.
    return formatDate(date, format.replaceAll('Y', 'y'), locale, timeZone);
  }
}

/** Addresses under which our own files lie: stored pictures, and what ships with the pages. */
export const OWN_STORAGE = new InjectionToken<readonly string[]>('OWN_STORAGE', {
  providedIn: 'root',
  factory: () => ['files', 'assets'].map(folder => `${location.origin}/${folder}/`),
});

const DATA_FILE = /^data:(image\/(?!svg)[\w.+-]+|application\/pdf)[;,]/i;

/**
 * Lets picture and frame elements load an address. Addresses come from stored records, so only pictures and
 * PDFs that the pages hold themselves, and files of our own storage, are trusted; anything else loads nothing.
 */
@Pipe({ name: 'safePipe' })
export class SafePipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);
  private readonly storage = inject(OWN_STORAGE);

  transform(address: string | null | undefined): SafeResourceUrl {
    return this.sanitizer.bypassSecurityTrustResourceUrl(address && this.isOurs(address) ? address : '');
  }

  private isOurs(address: string): boolean {
    if (DATA_FILE.test(address)) return true;
    const url = URL.canParse(address, document.baseURI) && new URL(address, document.baseURI);
    if (!url) return false;
    if (url.protocol === 'blob:') return url.origin === location.origin;
    return this.storage.some(folder => url.href.startsWith(folder));
  }
}
