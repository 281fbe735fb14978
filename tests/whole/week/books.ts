// The shop's books as its owner would keep them on paper. They borrow no rule from the program that they check.

/** One unit of one product. Prices hold VAT. */
export interface Goods {
  name: string;
  unit: string;
  barcode: string;
  price: number;
  isFreeOfVat?: boolean;
  /** The forms ข.ย. that it is entered in. */
  registers?: number[];
}

export interface Lot {
  goods: Goods;
  lotNo: string;
  cost: number;
  quantity: number;
}

export type Line = [goods: Goods, quantity: number, agreedPrice?: number];

export interface Order {
  buyer?: string;
  lines: Line[];
  percentOff?: number;
  /** Handed over. */
  cash?: number;
  card?: number;
}

/** What a sale took from one lot. */
interface Sold extends Lot {
  /** At the usual or the agreed price, and after all discounts. */
  worth: number;
  paid: number;
}

export interface Sale extends Order {
  number: string;
  sold: Sold[];
  total: number;
  change: number;
  isCancelled: boolean;
}

/** To the satang. */
const baht = (amount: number): number => Math.round(amount * 100) / 100;

export const sum = <Entry>(entries: Entry[], amount: (entry: Entry) => number): number =>
  entries.reduce((all, entry) => all + amount(entry), 0);

export class Books {
  readonly sales: Sale[] = [];
  /** What came from suppliers. */
  readonly purchases: Lot[] = [];
  /** In the order in which they are sold. */
  private readonly shelves: Lot[] = [];
  private readonly moves: [Goods, number][] = [];
  private readonly offers = new Map<Goods, { price: number; from: number }>();

  stock(lot: Lot): void {
    this.shelves.push({ ...lot });
    this.moves.push([lot.goods, lot.quantity]);
  }

  buy(lot: Lot): void {
    this.purchases.push(lot);
    this.stock(lot);
  }

  /** The price of each piece for whoever buys at least so many. */
  offer(goods: Goods, price: number, from = 1): void {
    this.offers.set(goods, { price, from });
  }

  /** The receipt's number is filled in when it is known. */
  sell(order: Order): Sale {
    const { lines, percentOff = 0, cash, card = 0 } = order;
    const sold = lines.flatMap(([goods, quantity, agreed]) => {
      const [price, offer] = [agreed ?? goods.price, this.offers.get(goods)];
      const each = (offer && quantity >= offer.from ? offer.price : price) * (1 - percentOff / 100);
      return this.take(goods, quantity).map(lot => ({
        ...lot,
        worth: price * lot.quantity,
        paid: each * lot.quantity,
      }));
    });
    const total = baht(sum(sold, ({ paid }) => paid));
    const change = cash === undefined ? 0 : baht(cash + card - total);
    const sale = { ...order, number: '', sold, total, change, isCancelled: false };
    this.sales.push(sale);
    return sale;
  }

  /** The goods go back to the lots that they came from. */
  cancel(sale: Sale): void {
    sale.isCancelled = true;
    for (const { goods, lotNo, quantity } of sale.sold) {
      this.shelves.find(lot => lot.goods === goods && lot.lotNo === lotNo)!.quantity += quantity;
      this.moves.push([goods, quantity]);
    }
  }

  /** Takes goods off the shelf, the oldest lot first. */
  take(goods: Goods, quantity: number): Lot[] {
    const taken: Lot[] = [];
    let wanted = quantity;
    for (const lot of this.lotsOf(goods)) {
      const part = Math.min(wanted, lot.quantity);
      if (part) taken.push({ ...lot, quantity: part });
      lot.quantity -= part;
      wanted -= part;
    }
    if (wanted) throw new Error(`The books lack ${wanted} of ${goods.name}.`);
    this.moves.push([goods, -quantity]);
    return taken;
  }

  lotsOf(goods: Goods): Lot[] {
    return this.shelves.filter(lot => lot.goods === goods && lot.quantity);
  }

  stockOf(goods: Goods): number {
    return sum(this.lotsOf(goods), ({ quantity }) => quantity);
  }

  /** What has come in and gone out. */
  cardOf(goods: Goods): { came: number; went: number; left: number } {
    const moves = this.moves.filter(([moved]) => moved === goods).map(([, quantity]) => quantity);
    const [came, went] = [1, -1].map(sign => sum(moves, quantity => Math.max(0, sign * quantity)));
    return { came, went, left: came - went };
  }

  get standing(): Sale[] {
    return this.sales.filter(({ isCancelled }) => !isCancelled);
  }

  get card(): number {
    return sum(this.standing, ({ card = 0 }) => card);
  }

  get cash(): number {
    return baht(sum(this.standing, ({ total }) => total) - this.card);
  }

  /** Of the sales that stand: of all goods, or of some. */
  takings(only?: Goods) {
    const sold = this.standing.flatMap(({ sold }) => sold).filter(({ goods }) => !only || goods === only);
    const [worth, total] = [sum(sold, ({ worth }) => worth), sum(sold, ({ paid }) => paid)];
    const cost = sum(sold, ({ cost, quantity }) => cost * quantity);
    const vat = sum(sold, ({ goods, paid }) => (goods.isFreeOfVat ? 0 : (paid * 7) / 107));
    const quantity = sum(sold, ({ quantity }) => quantity);
    return { quantity, worth, discount: worth - total, total, vat, cost, profit: total - cost };
  }

  /** The lines of a register of sales, lot by lot. */
  register(form: number): (Lot & { buyer?: string })[] {
    return this.standing.flatMap(({ buyer, sold }) =>
      sold.filter(({ goods }) => goods.registers?.includes(form)).map(lot => ({ ...lot, buyer })),
    );
  }
}
