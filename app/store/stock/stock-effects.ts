import { Injectable, inject } from '@angular/core';
import { Actions, createEffect, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { catchError, concatMap, defer, EMPTY, exhaustMap, map, repeat, take, takeUntil, type Observable } from 'rxjs';
import { AppServices } from '../../platform/host';
import { LotCopies, Settlement, TeamAlert } from '../../services/sale';
import { report, statusOf } from '../../services/shared';
import { StockInventoryServices, type Lot } from '../../services/stock';
import { logout, requestServer } from '../frame';
import { InventoryActions, selectInventorySlice } from '../inventory';

type WatchRequest = ReturnType<typeof InventoryActions.watchItemStocks>;

/** Keeps the lots that the pages show in step with the cloud and the server. */
@Injectable()
export class StockEffects {
  private readonly actions = inject(Actions);
  private readonly app = inject(AppServices);
  private readonly stocks = inject(StockInventoryServices);
  private readonly settlement = inject(Settlement);
  private readonly copies = inject(LotCopies);
  private readonly alert = inject(TeamAlert);
  private readonly state = inject(Store).selectSignal(selectInventorySlice);
  private readonly serve = requestServer();

  constructor() {
    this.settlement.follow();
  }

  /** One watch at a time; it ends when it is told to, or the account signs out. */
  readonly watch = createEffect(() =>
    this.actions.pipe(
      ofType(InventoryActions.watchItemStocks),
      exhaustMap(request =>
        this.changes(request).pipe(
          map(itemStocks => InventoryActions.updatedItemStocks({ itemStocks })),
          takeUntil(this.actions.pipe(ofType(InventoryActions.unwatchItemStocks, logout))),
          catchError((error: unknown) => {
            report('[124.013]', error, { action: 'watchItemStocks' });
            return EMPTY;
          }),
        ),
      ),
    ),
  );

  readonly unwatch = createEffect(
    () =>
      this.actions.pipe(
        ofType(InventoryActions.unwatchItemStocks),
        concatMap(() => this.stocks.unwatchItemStocks()),
      ),
    { dispatch: false },
  );

  /** Settled sales change lots as well, whichever page is open. */
  readonly settled = createEffect(() =>
    this.settlement.changed.pipe(map(itemStocks => InventoryActions.updatedItemStocks({ itemStocks }))),
  );

  readonly clearCaches = createEffect(
    () =>
      this.actions.pipe(
        ofType(InventoryActions.updatedItemStocks),
        concatMap(({ itemStocks }) => (itemStocks.length ? this.copies.clearCaches() : EMPTY)),
      ),
    { dispatch: false },
  );

  /** The lots of the product shown, after the server has settled what sales still hold back. */
  readonly request = this.serve.read(InventoryActions.requestItemStocks, {
    code: '[124.004]',
    endedBy: [InventoryActions.resetInventoryItem],
    name: 'requestItemStocks',
    work: async () => {
      const itemId = this.state().itemId ?? [];
      const stocks = await this.stocks.getItemStocks(itemId);
      const branchId = this.app.branch?._id;
      if (this.app.appStage.stage !== 'online' || !branchId || !stocks.length) return { stocks, rawStocks: [] };
      const rawStocks = await this.stocks.getInventoryStock(itemId, branchId);
      return { stocks: (await this.settle(stocks)) ? await this.stocks.getItemStocks(itemId) : stocks, rawStocks };
    },
    answer: answer => InventoryActions.requestedItemStocks(answer),
  });

  /** Lots that the server knows better than this computer. */
  readonly reconcile = createEffect(() =>
    this.actions.pipe(
      ofType(InventoryActions.requestedItemStocks),
      concatMap(({ rawStocks }) => this.copies.lay(rawStocks).catch(failed('reconcile'))),
      map(itemStocks => InventoryActions.updatedItemStocks({ itemStocks })),
    ),
  );

  /**
   * The lots that change, batch by batch. The watch begins anew behind each batch, because every answer to a live
   * query holds all that has changed since its beginning: by the evening that would be half the shop with each sale.
   */
  private changes({ uid, branchId, syncedAt, delay }: WatchRequest): Observable<Lot[]> {
    let since = syncedAt;
    return defer(() => this.stocks.watchItemStocks(uid, branchId, since, delay)).pipe(
      take(1),
      concatMap(lots => {
        const newest = Math.max(...lots.map(({ $syncedAt }) => Date.parse($syncedAt ?? '') || 0));
        since = new Date(newest + 1).toISOString();
        return this.takeOver(lots);
      }),
      repeat(),
    );
  }

  private async takeOver(lots: readonly Lot[]): Promise<Lot[]> {
    const now = await this.copies.refresh(lots).catch(failed('watchItemStocks'));
    this.copies.release(now);
    return now;
  }

  /** False when the sold goods stay held back: they are offered again with the next request. */
  private async settle(lots: readonly Lot[]): Promise<boolean> {
    try {
      await this.settlement.send(lots);
      return true;
    } catch (error) {
      // Refused with a fresh token too: the till can't mend that.
      if (statusOf(error) === 403) this.alert.raise('[106.001]', error);
      else report('[124.005]', error, { action: 'requestItemStocks' });
      return false;
    }
  }
}

const failed =
  (action: string) =>
  (error: unknown): Lot[] => {
    // Neither is a fault: the line has gone, or the account was signed out meanwhile.
    if (statusOf(error) !== 0 && statusOf(error) !== 410) report('[124.014]', error, { action });
    return [];
  };
