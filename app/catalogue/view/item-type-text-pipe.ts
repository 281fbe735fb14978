import { Pipe, type PipeTransform } from '@angular/core';
import { ITEM_TYPES } from '../../core/records';

/** The translation key of an item type; any other value stays as it is. */
@Pipe({ name: 'itemTypeText' })
export class ItemTypeTextPipe implements PipeTransform {
  transform(type: string): string {
    return type === 'none' || ITEM_TYPES.some(({ value }) => value === type) ? `item_types.${type}` : type;
  }
}
