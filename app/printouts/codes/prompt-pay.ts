import { anyId } from 'promptparse/generate';
import { toNumber, toSatang } from '../../../contracts/rules';

/** How a branch is paid by QR code. */
export interface PaymentQRAccount {
  /** The PromptPay id, as typed. */
  qrCode?: string | null;
  /** A bank's ready-made code. It goes before the id, and can't carry an amount. */
  rawQRCode?: string | null;
}

/** What the branch's payment code says; empty when it has none. An amount of 0 leaves the amount to the payer. */
export function paymentQRText(account: PaymentQRAccount | null | undefined, amount = 0): string {
  return account?.rawQRCode || promptPayPayload(account?.qrCode ?? '', amount);
}

/** Empty for an id that can't be one: padded to length, it would name an account that isn't the shop's. */
export function promptPayPayload(id: string, amount = 0): string {
  const target = id.replace(/\D/g, '');
  const type = /^(0|66)\d{9}$/.test(target)
    ? 'MSISDN'
    : target.length === 13
      ? 'NATID'
      : target.length === 15 && 'EWALLETID';
  return type ? anyId({ type, target, amount: Math.max(0, toSatang(toNumber(amount))) / 100 }) : '';
}
