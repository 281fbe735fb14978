import { toNumber, withoutNoise } from '../../../contracts/rules';
import type {
  CustomerDisplayMessage,
  DisplayedBuyer,
  DisplayedLine,
  DisplayedPayment,
  DisplayedShop,
  DisplayedThanks,
} from './customer-display-message';

export interface DisplayState {
  shop?: DisplayedShop;
  lines: readonly DisplayedLine[];
  /** The line that was rung up or changed last. */
  newest?: string;
  grandTotal: number;
  buyer?: DisplayedBuyer;
  payment?: DisplayedPayment;
  thanks?: DisplayedThanks;
}

export const NO_SALE: DisplayState = { lines: [], grandTotal: 0 };

export const lineKey = (line: Pick<DisplayedLine, '_id' | 'unit'>): string => `${line._id}:${line.unit?.name ?? ''}`;

/** At the prices on the shelf. The line's own subtotal is net of VAT, and would match no price tag. */
export const lineAmount = ({ pricePerUnit, discountPrice, quantity }: DisplayedLine): number =>
  withoutNoise((toNumber(pricePerUnit) - toNumber(discountPrice)) * toNumber(quantity));

/** The display after a message. One that it doesn't know changes nothing. */
export function afterMessage(state: DisplayState, message: CustomerDisplayMessage): DisplayState {
  switch (message.module) {
    case 'shop':
      return { ...state, shop: message.data };
    case 'item':
      return message.action === 'add' ? withLine(state, message.data) : withoutLine(state, message.data);
    case 'receipt':
      return { ...state, grandTotal: toNumber(message.data?.grandTotal) };
    case 'customer':
      return { ...state, buyer: message.action === 'update' ? message.data : undefined };
    case 'pay':
      return { ...state, payment: message.action === 'present' ? message.data : undefined };
    case 'thankyou':
      // The sale is over: the next customer must not find it behind the thanks.
      return message.action === 'present'
        ? { ...NO_SALE, shop: state.shop, thanks: message.data }
        : { ...state, thanks: undefined };
    default:
      return state;
  }
}

function withLine(state: DisplayState, line: DisplayedLine | undefined): DisplayState {
  if (!line) return state;
  const newest = lineKey(line);
  const place = state.lines.findIndex(other => lineKey(other) === newest);
  return { ...state, newest, lines: place < 0 ? [...state.lines, line] : state.lines.with(place, line) };
}

function withoutLine(state: DisplayState, line: Pick<DisplayedLine, '_id' | 'unit'> | undefined): DisplayState {
  return { ...state, lines: line ? state.lines.filter(other => lineKey(other) !== lineKey(line)) : [] };
}
