import { PLACEHOLDER_PICTURE } from '../records';

export type PictureMap = Record<string, string>;

/** Picture addresses of this window: the placeholder while a picture loads, the empty text when there is none. */
export class PictureCache {
  static ProductPictures: PictureMap = {};
  static ContactAvatars: PictureMap = {};
  /** Collections whose files a synchronisation is fetching at the moment: nobody else needs to ask for them. */
  static isAssetDownload: Record<string, boolean> = {};

  static GetProductPicture(id: string): string {
    return this.ProductPictures[id] || PLACEHOLDER_PICTURE;
  }

  static GetContactAvatar(id: string): string {
    return this.ContactAvatars[id] || PLACEHOLDER_PICTURE;
  }

  static ClearProductPicture(id?: string): void {
    this.ProductPictures = without(this.ProductPictures, id);
  }

  static ClearContactAvatar(id?: string): void {
    this.ContactAvatars = without(this.ContactAvatars, id);
  }

  static Clear(): void {
    this.ProductPictures = {};
    this.ContactAvatars = {};
  }
}

/** Forgets one entry; an id that is not held forgets them all. */
function without(map: PictureMap, id: string | undefined): PictureMap {
  if (id === undefined || !(id in map)) return {};
  // The same map: a page that is filling it goes on doing so.
  delete map[id];
  return map;
}

/** The prices of all products, loaded once by the item pickers. */
export class ProductPriceCache {
  static ProductPrices: Record<string, unknown>[] = [];

  static ClearProductPrices(): void {
    this.ProductPrices = [];
  }
}

export type LanguageCode = 'th-TH' | 'en-US';
type Texts = Record<string, unknown>;

/** Languages of the pages and of the printed drug labels, with the texts that are needed without waiting. */
export class AppLanguage {
  static AppLanguageCode: LanguageCode = 'th-TH';
  static LabelLanguageCode: LanguageCode = 'th-TH';
  static Label: Texts = {};
}

export class DeviceInfo {
  /** Part of the id of every per-device document; empty when the platform gives none. */
  static uuid = '';
}
