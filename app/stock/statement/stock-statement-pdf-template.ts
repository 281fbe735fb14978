/*
 * Turns the calculated rows of a statement into the shared card. The balances arrive ready, so
 * nothing is added up here but the totals of what came and went.
 */
import type { PdfTemplateOptions } from '../../documents';
import type { StatementRow } from '../../services/stock-card';
import { StockCardTemplate, type CardBody, type CardHeading } from './stock-card-template';

/** A unit's opening balance, then each movement with the balance after it. */
export class StockStatementPdfTemplate extends StockCardTemplate {
  constructor(
    heading: CardHeading,
    private readonly statement: readonly StatementRow[] = [],
    options?: PdfTemplateOptions,
  ) {
    super(heading, options);
  }

  /**
   * The balance goes through decimal, so 0 is printed. Costs and prices aren't given, which leaves
   * their columns empty and their sums as '-'.
   */
  protected render_tbody(): CardBody {
    return {
      rows: this.statement.map(row => ({
        date: this.time(row.date),
        type: row.isOpeningBalance ? 'ยอดยกมา' : row.movementType,
        detail: row.remark,
        inQuantity: this.figure(row.qtyIn),
        outQuantity: this.figure(row.qtyOut),
        amount: this.decimal(row.balance, '.0-2'),
      })),
      sumInQuantity: this.statement.reduce((sum, { qtyIn }) => sum + qtyIn, 0),
      sumOutQuantity: this.statement.reduce((sum, { qtyOut }) => sum + qtyOut, 0),
    };
  }
}
