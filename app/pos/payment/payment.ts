import { toSatang, type PaymentSplit } from '../../../contracts/rules';

export type Channel = keyof PaymentSplit;

const CHANNELS: readonly Channel[] = ['cash', 'credit', 'qrcode', 'halfHalf'];

/** From so many baht on a payment is taken for a slip of the finger. */
export const CEILING = 10_000_000;

/** What the cashier has entered. */
export interface Payment {
  channel: Channel;
  /** The keypad's text for each channel. */
  texts: Readonly<Record<Channel, string>>;
  /** Nothing but zeros has been typed: the whole amount due is paid through the current channel. */
  initial: boolean;
}

export interface PaymentSums {
  payVia: PaymentSplit;
  due: number;
  received: number;
  /** Below 0 while money is missing. */
  change: number;
}

export const NEW_PAYMENT: Payment = {
  channel: 'cash',
  texts: { cash: '', credit: '', qrcode: '', halfHalf: '' },
  initial: true,
};

const satangOf = (text: string) => toSatang(Number.parseFloat(text) || 0);

export const typed = (payment: Payment, text: string): Payment => ({
  ...payment,
  texts: { ...payment.texts, [payment.channel]: text },
  initial: payment.initial && !satangOf(text),
});

export const channelAfter = (channel: Channel, step: 1 | -1): Channel =>
  CHANNELS.at((CHANNELS.indexOf(channel) + step) % CHANNELS.length)!;

/** Reckoned in whole satang: nobody can hand over less than one, and 0.7 + 0.1 must not fall short of 0.8. */
export function paymentSums({ channel, texts, initial }: Payment, grandTotal: number): PaymentSums {
  const due = toSatang(grandTotal);
  const amounts = CHANNELS.map(each => (initial ? (each === channel ? due : 0) : satangOf(texts[each])));
  const received = amounts.reduce((sum, amount) => sum + amount);
  const [cash, credit, qrcode, halfHalf] = amounts.map(amount => amount / 100);
  return {
    payVia: { cash, credit, qrcode, halfHalf },
    due: due / 100,
    received: received / 100,
    change: (received - due) / 100,
  };
}

export function refusalOf({ received, change }: PaymentSums): 'max' | 'min' | 'required' | undefined {
  if (received >= CEILING) return 'max';
  if (change < 0) return 'min';
  return received ? undefined : 'required';
}

/** The typed text with its thousands marked, and with its point and zeros as they were typed. */
export const groupedText = (text: string): string => text.replace(/^\d+/, whole => BigInt(whole).toLocaleString('en'));
