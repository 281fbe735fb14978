import { toNumber, withoutNoise } from '../../../contracts/rules';
import type { Reduction } from '../promotion-kinds';
import { Figure, touch } from './figure';

const rounded = (value: number, decimals: number): number =>
  Math.round(withoutNoise(value * 10 ** decimals)) / 10 ** decimals;

/** A lower price, typed in baht or as a percentage. The other follows at once; what was typed is never recomputed. */
export class Offer {
  readonly pricePerUnit: number;
  readonly price: Figure;
  readonly percentage: Figure;

  constructor(start: { [Field in keyof Reduction]?: Reduction[Field] | null }) {
    this.pricePerUnit = toNumber(start.pricePerUnit);
    this.price = new Figure(0, this.pricePerUnit, start.discountedPrice ?? this.pricePerUnit);
    this.percentage = new Figure(1, 99, start.discountedPercentage);
  }

  typePrice(text: string): void {
    this.price.type(text);
    const share = (this.pricePerUnit - this.price.value()) / this.pricePerUnit;
    this.percentage.type(Number.isFinite(share) ? String(rounded(share * 100, 2)) : '');
  }

  typePercentage(text: string): void {
    this.percentage.type(text);
    this.price.type(String(rounded(this.pricePerUnit * (1 - this.percentage.value() / 100), 3)));
  }

  /** Gives the way back to both fields as they stand now. */
  remember(): () => void {
    const [price, percentage] = [this.price.text(), this.percentage.text()];
    return () => {
      this.price.text.set(price);
      this.percentage.text.set(percentage);
    };
  }

  /** Whether it takes something off, and not everything. From then on its fields show their faults. */
  check(): boolean {
    touch([this.price, this.percentage]);
    const { discountedPrice } = this.stored();
    const percentage = this.percentage.value();
    return percentage > 0 && percentage < 100 && discountedPrice > 0 && discountedPrice < this.pricePerUnit;
  }

  stored(): Reduction {
    return {
      pricePerUnit: this.pricePerUnit,
      discountedPrice: rounded(this.price.value(), 3),
      discountedPercentage: this.percentage.value(),
    };
  }
}
