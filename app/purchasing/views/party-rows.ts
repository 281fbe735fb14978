import type { TradeDocument } from '../../core/documents';
import type { ViewRow } from '../../documents';

/** The supplier's side, then the shop's. */
export const partyRows = ({ from, fromContact, toContact }: TradeDocument): ViewRow[][] => [
  [
    { label: 'from_name', value: from?.name },
    { label: 'from_contact_name', value: fromContact?.name },
  ],
  [{ label: 'to_contact_name', value: toContact?.name }],
];
