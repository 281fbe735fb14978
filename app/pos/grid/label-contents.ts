import { signal } from '@angular/core';
import { sellableLots, type ItemContent, type UnitRecord } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import { dateInWords } from '../../core/utils';
import { unitKey } from './tiles';

/** The expiry date for a drug label: the one that was typed, else that of the lot that is sold first. */
export function labelExpiry(item: DocumentLine, content?: ItemContent | null): string {
  return content?.exp || dateInWords(sellableLots(item.stocks ?? [])[0]?.expiredDate, 'dd/MM/yyyy', '');
}

/** The drug labels that the cashier has edited, for each unit of a product. */
export class LabelContents {
  readonly edited = signal<Readonly<Record<string, ItemContent | undefined>>>({});

  get(item: DocumentLine, unit: UnitRecord | null | undefined): ItemContent {
    return this.edited()[unitKey(item, unit)] ?? { ...item.content, exp: labelExpiry(item, item.content) };
  }

  /** What a new line of this tile starts with. */
  forSale(item: DocumentLine): ItemContent {
    const edited = this.edited()[unitKey(item, item.unit)];
    return (edited?.hasUpdate ? edited : item.content) ?? {};
  }

  update(item: DocumentLine, unit: UnitRecord | null | undefined, content: ItemContent): void {
    const key = unitKey(item, unit);
    this.edited.update(all => ({ ...all, [key]: { ...all[key], ...content, exp: labelExpiry(item, content) } }));
  }

  forget(productIds: readonly (string | undefined)[]): void {
    const isKept = ([key]: [string, unknown]) => !productIds.some(id => key.startsWith(`${id}:`));
    this.edited.update(all => Object.fromEntries(Object.entries(all).filter(isKept)));
  }

  clear(): void {
    this.edited.set({});
  }
}
