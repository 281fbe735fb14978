import { record, text, type View } from './view';

export const receiptViews: Record<string, View> = {
  /** A receipt's id tells when it was rung up, which is another day when it was dated back or ahead. */
  receipts_by_payment: {
    version: 1,
    keys: doc => (doc['type'] === 'receipt' ? [`${text(record(doc['branch'])['_id'])}:${text(doc['paidAt'])}`] : []),
  },
};
