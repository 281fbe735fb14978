import { Injectable, inject, signal } from '@angular/core';
import { Store } from '@ngrx/store';
import { keyOf, MAIN_BRANCH } from '../../../contracts/rules';
import { PictureCache, type PictureMap } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { AppServices } from '../../platform/host';
import { InventoryServices, PICTURE, type ItemRow } from '../../services/products';
import { HeldStock } from '../../services/sale';
import { groupByProduct, ITEMS } from '../../services/shared';
import { StockInventoryServices } from '../../services/stock';
import { ItemActions, Requests, type ShownPromotion } from '../../store';
import { saleItem } from './sale-item';
import { isNamedBy, newPlaces, type ItemUnitKey, type Tile, type TilePlace, type UnitStockSummary } from './tiles';

/** Which products the grid lists. */
export type TileQuery = { find?: string | null; category?: string | null } | { promotions: ShownPromotion[] };

/** "loading": the first page is awaited, and the tiles are still those of the former list. */
export type ListState = 'loading' | 'open' | 'paging' | 'ended' | 'failed';

type Pictured = { _id?: string; _rev?: string; _attachments?: Record<string, unknown> };

/**
 * The tiles of the sale screen, page by page. A tile appears together with its price and stock, never before them:
 * picked a moment too early, it would be sold for nothing.
 */
@Injectable()
export class TileList {
  readonly tiles = signal<readonly Tile[]>([]);
  readonly state = signal<ListState>('loading');
  readonly query = signal<TileQuery>({});
  readonly pictures = signal<Readonly<PictureMap>>({});
  /** The tiles whose stock is being read again, and is known to change. */
  readonly counting = signal<ReadonlySet<string>>(new Set());

  private readonly app = inject(AppServices);
  private readonly inventory = inject(InventoryServices);
  private readonly stocks = inject(StockInventoryServices);
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);
  /** Counts the lists: an answer for a former one is dropped. */
  private turn = 0;
  /** Pages and stock figures are laid down in the order they were asked for, so that the newest figure stays. */
  private queue: Promise<unknown> = Promise.resolve();
  private asking: Promise<unknown> = Promise.resolve();

  reset(): void {
    this.turn++;
    this.state.set('loading');
    this.store.dispatch(ItemActions.resetPOSItems({ isLoading: true }));
  }

  load(query: TileQuery): Promise<void> {
    this.reset();
    this.query.set(query);
    return this.readPage(true);
  }

  async more(): Promise<void> {
    if (this.state() !== 'open') return;
    this.state.set('paging');
    await this.readPage(false);
  }

  /** False when no tile is meant, or the lots can't be read. */
  async refreshStocks(keys: readonly ItemUnitKey[], isMarked: boolean): Promise<UnitStockSummary[] | false> {
    const keysOf = groupByProduct(keys.map(key => ({ ...key, itemId: key._id })));
    const isMeant = (tile: Tile) => keysOf.get(tile.product._id)?.some(key => isNamedBy(tile, key));
    try {
      return await this.inTurn(async () => {
        const meant = this.tiles().filter(isMeant);
        if (!meant.length) return false;
        if (isMarked) this.counting.set(new Set(meant.map(({ rowKey }) => rowKey)));
        const fresh = await this.filled(meant).finally(() => isMarked && this.counting.set(new Set()));
        const byKey = new Map(fresh.map(tile => [tile.rowKey, tile]));
        this.tiles.update(tiles => tiles.map(tile => byKey.get(tile.rowKey) ?? tile));
        return fresh.map(summary);
      });
    } catch (error) {
      Logger.warn('stock of the tiles not read', error);
      return false;
    }
  }

  /** The pictures that lie on this computer at once; for the others the cloud is asked, while they are wanted. */
  async loadPictures(products: readonly Pictured[], isWanted = () => true): Promise<void> {
    const isHere = ({ _id = '', _attachments }: Pictured) =>
      !!_attachments?.[PICTURE] || _id in PictureCache.ProductPictures;
    const others = products.filter(product => !isHere(product));
    await Promise.all(products.filter(isHere).map(product => this.loadPicture(product)));
    // One by one: each answer is written to the database, and a scan must not stand in line behind a page of them.
    for (const product of others) {
      this.asking = this.asking.then(() => (isWanted() ? this.loadPicture(product) : undefined));
      await this.asking;
    }
  }

  private async loadPicture({ _id, _rev }: Pictured): Promise<void> {
    if (!_id) return;
    const mayFetch = PictureCache.isAssetDownload[ITEMS] !== true;
    await this.inventory
      .loadProductPictures([{ _id, _rev, docId: keyOf(_id), baseModelName: ITEMS }], {}, mayFetch)
      .catch((error: unknown) => Logger.warn('picture not loaded', _id, error));
    const address = PictureCache.ProductPictures[_id] ?? '';
    if (address !== (this.pictures()[_id] ?? '')) this.pictures.update(pictures => ({ ...pictures, [_id]: address }));
  }

  private async readPage(isFirst: boolean): Promise<void> {
    const { turn } = this;
    const query = this.query();
    try {
      const products = await this.products(query, isFirst);
      if (turn !== this.turn) return;
      await this.inTurn(async () => {
        const known = isFirst ? [] : this.tiles();
        const places = newPlaces(products, known).map((place, at) => ({ ...place, index: known.length + at }));
        const tiles = await this.filled(places);
        if (turn !== this.turn) return;
        this.tiles.set([...known, ...tiles]);
        this.state.set('promotions' in query || !products.length ? 'ended' : 'open');
        void this.loadPictures(products, () => turn === this.turn);
      });
    } catch (error) {
      if (turn !== this.turn) return;
      Logger.warn('tiles not read', error);
      if (isFirst) this.tiles.set([]);
      this.state.set('failed');
    }
  }

  private async products(query: TileQuery, isLoading: boolean): Promise<ItemRow[]> {
    const page = await ('promotions' in query
      ? this.requests.ask(ItemActions.requestPOSItemsByPromotion(query), ItemActions.requestedPOSItemsByPromotion)
      : this.requests.ask(
          ItemActions.requestPOSItems({ ...query, status: 'public', rawData: true, isLoading }),
          ItemActions.requestedPOSItems,
        ));
    if (!page.ok) throw new Error(page.code);
    return page.answer.items;
  }

  private async filled(places: readonly (TilePlace & { index: number })[]): Promise<Tile[]> {
    const ids = [...new Set(places.map(({ product }) => product._id))];
    const [prices, lots] = await Promise.all([this.inventory.getItemPrices(ids), this.stocks.getItemStocks(ids)]);
    const branchId = this.app.branch?._id || MAIN_BRANCH;
    return places.map(place => {
      const { product, unit, index } = place;
      const item = saleItem(product, unit, {
        prices: prices.filter(
          ({ _id, itemId }) => itemId === product._id || _id.startsWith(`item_prices:${product._id}:`),
        ),
        lots: lots.filter(({ itemId }) => itemId === product._id),
        branchId,
        held: unit._id ? HeldStock.GetPendingInventoryStocks(unit._id) : 0,
      });
      item.index = index;
      return { ...place, item };
    });
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.queue.then(work);
    this.queue = result.catch(() => undefined);
    return result;
  }
}

const summary = ({ product, unit, item }: Tile): UnitStockSummary => ({
  _id: product._id,
  unitId: unit._id || `${product._id}:${unit.name}`,
  unitName: unit.name ?? '',
  sumInStock: item.unit?.sumQuantity ?? 0,
  stocks: item.stocks ?? [],
});
