/*
 * Turns a receipt into labelled facts for the view, in three groups. receiptFacts picks the values
 * and colours, with helpers that word the payment and the device. Translation and the formatting
 * of times and amounts come in through the wording argument, so nothing here depends on a service
 * or keeps state.
 */
import { toNumber, type PaymentSplit } from '../../../contracts/rules';
import type { Receipt } from '../../core/documents';
import { PaymentChannel } from '../../core/records';
import type { Fact } from '../../widgets/page-parts';

/** How texts, times and amounts are put into words. */
export interface Wording {
  /**
   * Takes a text key and returns the words to show.
   */
  text(key: string): string;
  time(time: string): string;
  money(amount: number): string;
}

/**
 * Ties each channel to its part of a split payment and to its text key. The order here is the
 * order of the lines shown.
 */
const CHANNELS: [channel: PaymentChannel, part: keyof PaymentSplit, key: string][] = [
  [PaymentChannel.CASH, 'cash', 'payment_channels.cash'],
  [PaymentChannel.CREDIT, 'credit', 'payment_channels.credit'],
  [PaymentChannel.QRCODE, 'qrcode', 'payment_channels.qrcode'],
  [PaymentChannel.HALFHALF, 'halfHalf', 'payment_channels.half_half'],
];

/** One channel by its name; a split payment with a line and an amount for each. */
function paymentText(paid: Receipt['paymentChannel'], { text, money }: Wording): string {
  // A single channel has no amounts, so it gives 0. The optional access is needed because typeof
  // null is also 'object'.
  const amountOf = (part: keyof PaymentSplit) => (typeof paid === 'object' ? toNumber(paid?.[part]) : 0);
  // A single channel matches by equality, a split one by each amount that is not zero. { cash:
  // 100, credit: 0, qrcode: 50 } gives two lines with amounts; { cash: 100 } gives just the name
  // of cash.
  const used = CHANNELS.filter(([channel, part]) => paid === channel || amountOf(part));
  return used
    .map(([, part, key]) => (used.length > 1 ? `${text(key)} ${money(amountOf(part))}` : text(key)))
    .join('\n');
}

function deviceText({ model, operatingSystem, osVersion, deviceId }: NonNullable<Receipt['info']>): string {
  // Missing parts drop out with their brackets or dash: a model 'T1' with system 'Android' and no
  // version gives 'T1 (Android)'. The device id follows on its own line.
  const machine = [model, operatingSystem && `(${operatingSystem})`, osVersion && `— ${osVersion}`];
  return [machine.filter(Boolean).join('\u00a0'), deviceId].filter(Boolean).join('\n');
}

const fact = (label: string, value: Fact['value'], tag?: string): Fact => ({
  label: `database.receipt.view.${label}`,
  value,
  tag,
});

/** What the view tells of a receipt besides its totals, in groups. */
export function receiptFacts(receipt: Receipt, wording: Wording): Record<'head' | 'remarks' | 'author', Fact[]> {
  const { status, branch, info } = receipt;
  const withTime = (words: string, time?: string | null) => (time ? `${words} (${wording.time(time)})` : words);
  // Returns a list to be spread into the group, so a step without a time adds no fact at all.
  const done = (label: string, time?: string | null) => (time ? [fact(label, withTime('สำเร็จ', time), 'sv-good')] : []);
  // Any status that begins with 'canceled' takes the cancelling time. Other statuses leave both
  // names undefined and are shown without time or colour.
  const [since, colour] =
    status === 'paid'
      ? [receipt.paidAt, 'sv-good']
      : status?.startsWith('canceled')
        ? [receipt.canceledAt, 'sv-bad']
        : [];
  // A missing status, branch id or info is passed on as the empty value, so no text is built from
  // undefined parts.
  return {
    head: [
      fact('document_no', receipt.documentNo, 'sv-accent'),
      fact('ref_no', receipt.refNo),
      fact('ref_no2', receipt.refNo2),
      fact('status', status && withTime(wording.text(`receipt.status.${status}`), since), colour),
      ...done('inventory_updated_at', receipt.inventoryUpdatedAt),
      ...done('report_updated_at', receipt.reportUpdatedAt),
      fact('payment_channel', paymentText(receipt.paymentChannel, wording)),
      fact('branch_name', branch?._id && [branch.name, branch.branchName].filter(Boolean).join(' สาขา ')),
      fact('from_name', receipt.from?.name),
      fact('to_name', receipt.to?.name),
    ],
    remarks: [fact('document_remark', receipt.documentRemark), fact('shop_remark', receipt.remark)],
    author: [
      fact('user_name', receipt.user?.name),
      fact('shop_name', branch?.name),
      fact('device_info', info && deviceText(info)),
    ],
  };
}
