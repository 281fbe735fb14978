/*
 * Builds the printable cards for a list of products, one unit after another, for the branch in
 * use. Each unit gets a statement made of an opening snapshot and the movements after it. A period
 * that begins before the cut-off day also gets reports made from the product's history, placed in
 * front. A failed history read is passed over, while a failure in reading the profile, snapshot or
 * movements rejects the whole call.
 */
import { DecimalPipe } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { endOfDay } from 'date-fns';
import { MAIN_BRANCH, type UnitRecord } from '../../../contracts/rules';
import type { PdfTemplate } from '../../documents';
import { AuthServices } from '../../platform/auth';
import { AppServices } from '../../platform/host';
import { InventoryMovementService } from '../../services/movements';
import { InventoryServices } from '../../services/products';
import { StockInventoryServices } from '../../services/stock';
import {
  InventoryBalanceSnapshotService,
  InventoryStatementService,
  StatementCalculator,
  type StatementRow,
} from '../../services/stock-card';
import { Rights } from '../../store';
import { ItemHistoryReportPdfTemplate } from './item-history-report-pdf-template';
import type { CardHeading, ShopProfile } from './stock-card-template';
import { StockStatementPdfTemplate } from './stock-statement-pdf-template';

export interface StatementProduct {
  _id: string;
  displayName?: string;
  units?: UnitRecord[];
}

type Range = CardHeading['range'];

/** Before this day a shop's stock was told by the products' histories alone. */
const MOVEMENTS_SINCE = new Date(2026, 6, 1);

/**
 * One pipe shared by all cards; its locale gives figures such as '1,200'.
 */
const OPTIONS = { decimalPipe: new DecimalPipe('en-US') };

/** Gathers the stock cards of the current branch. They lie in the cloud: without it this rejects. */
@Injectable({ providedIn: 'root' })
export class StockStatements {
  private readonly app = inject(AppServices);
  private readonly auth = inject(AuthServices);
  private readonly rights = inject(Rights);
  private readonly items = inject(InventoryServices);
  private readonly stock = inject(StockInventoryServices);
  private readonly snapshots = inject(InventoryBalanceSnapshotService);
  private readonly movements = inject(InventoryMovementService);
  private readonly statements = inject(InventoryStatementService);

  /** Product by product: the older reports of its units, where there are any, then their statements. */
  async getStatements(
    products: readonly StatementProduct[],
    range: Range,
    branchName: string,
    progress?: (place: number) => void,
  ): Promise<PdfTemplate[]> {
    const branchId = this.app.branch?._id || MAIN_BRANCH;
    // Read once for all cards, and used again in olderReports to decide whether costs may be seen.
    const shop = (await this.auth.getProfile()) as ShopProfile;
    const documents: PdfTemplate[] = [];
    for (const [index, product] of products.entries()) {
      // Told before the product is read, counting from 1, so the first message names product 1
      // while its work is still ahead.
      progress?.(index + 1);
      const heading = { shop, branchName, range, productName: product.displayName };
      // The start alone decides: 20 June to 10 July 2026 gets both kinds, and each of them covers
      // the whole period.
      if (range.start < MOVEMENTS_SINCE) documents.push(...(await this.olderReports(product, branchId, heading)));
      for (const { _id, name, contains } of product.units ?? []) {
        // Minimum, cost and stock are left behind, so their boxes show '-' on a statement. No cost
        // reaches it, which is why hidesCosts isn't passed.
        const unit = { _id, name, contains };
        const statement = await this.loadStatementByDate(product._id, unit, branchId, range);
        documents.push(new StockStatementPdfTemplate({ ...heading, unit }, statement, OPTIONS));
      }
    }
    return documents;
  }

  private async loadStatementByDate(
    itemId: string,
    unit: UnitRecord,
    branchId: string,
    { start, end }: Range,
  ): Promise<StatementRow[]> {
    const card = { itemId, branchId, unitId: unit._id, unitName: unit.name };
    const snapshot = await this.snapshots.getOrCreateOpeningSnapshot({ ...card, startDate: start, endDate: end });
    // The snapshot already holds everything up to asOf. Reading from an earlier moment would count
    // those movements twice.
    const startAfter = StatementCalculator.toDate(snapshot.asOf);
    // The last day is taken to its end, even if the caller gives an earlier hour.
    const { docs } = await this.movements.getMovementsByDateRange({ ...card, startAfter, endAt: endOfDay(end) });
    const movements = docs.flatMap(doc => doc.data() ?? []);
    // Takes the same card as the two reads above, so that snapshot, movements and result speak of
    // one unit in one branch.
    return this.statements.getStatementWithOpeningSnapshot(movements, snapshot, card);
  }

  /**
   * One read serves the whole product; each card then filters the entries for its unit. If nothing
   * is found or the read fails, the product gets no older reports.
   */
  private async olderReports(
    { _id, units = [] }: StatementProduct,
    branchId: string,
    heading: Omit<CardHeading, 'unit'>,
  ): Promise<PdfTemplate[]> {
    const histories = await this.items
      .getItemHistoriesByOnline(_id, branchId, heading.range, undefined, false, [['sumInStock', '!=', null]])
      // It has been reported; the statements stand without them.
      .catch(() => []);
    if (!histories.length) return [];
    // The sums are written into the units, and these are the store's.
    const copy = { _id, units: units.map(unit => ({ ...unit })) };
    // Fills in the sumQuantity that the box for remaining stock prints, so it has to finish before
    // the cards are made.
    await this.stock.calculateSumQuantityItem(copy, { _id: branchId });
    const hidesCosts = !this.rights.seesCosts(heading.shop);
    // Every unit gets a card here, even one that no entry mentions; its table is then empty.
    return copy.units.map(
      unit => new ItemHistoryReportPdfTemplate({ ...heading, unit, hidesCosts }, histories, OPTIONS),
    );
  }
}
