/*
 * Checks how writtenDocument turns form values into a document: which side the branch takes, when
 * delivery days are kept, and what a merged note takes from its stored version. The cases share
 * one set of form values and differ in kind, ownParty and stored document.
 */
import { expect, it } from 'vitest';
import { documentModel } from '../../services/documents';
import type { DocumentFooterData } from '../form';
import { writtenDocument, type FormValues } from './written-document';

const party = (name: string) => ({ _id: `contacts:${name}`, name });
const BRANCH = party('branch');
const VAT = { slug: 'vat7', priceType: 1, value: 7, enabled: true, isInclude: false };

/**
 * Both parties and all delivery days are filled in, so a test can tell what was replaced or left
 * out.
 */
const VALUES: FormValues = {
  header: {
    ...{ date: '2026-05-04T03:00:00.000Z', refNo: 'A1', refNo2: '' },
    ...{ sentDate: '2026-05-05T00:00:00.000Z', dueDate: '2026-06-03T00:00:00.000Z', creditSaleDays: 30 },
    ...{ from: party('from'), to: party('to'), fromContact: {}, toContact: {}, shipTo: {}, shipBy: {} },
  },
  lines: [],
  footer: { billPrices: [VAT], documentRemark: 'Net', remark: null, hasVAT: true } as DocumentFooterData,
};

// The branch replaces the form's party on one side for branchIssues and branchReceives, while
// userIssues keeps both. dueDate is undefined because isDelivery is not set, although the header
// holds one.
it.each([
  ['quotation', 'branchIssues', 'branch', 'to'],
  ['billingNote', 'userIssues', 'from', 'to'],
  ['purchaseOrder', 'branchReceives', 'from', 'branch'],
] as const)('puts the shop on its side of a %s', (kind, ownParty, from, to) => {
  const document = writtenDocument({ kind, ownParty }, VALUES, BRANCH);
  expect([document.from?.name, document.to?.name, document.dueDate]).toEqual([from, to, undefined]);
});

it('gives a delivery note its days', () => {
  const { sentDate, dueDate } = VALUES.header;
  // The same header as above, but isDelivery now lets its days through.
  const note = writtenDocument({ kind: 'deliveryNote', ownParty: 'branchIssues', isDelivery: true }, VALUES, BRANCH);
  expect(note).toMatchObject({ sentDate, dueDate, creditSaleDays: 30, hasVAT: true });
});

it('keeps the notes and the sums of a merged note, whose form has no lines', () => {
  const note = (_id: string) => ({
    _id,
    subtotal: 100,
    grandTotal: 107,
    hasVAT: true,
    billPrices: [{ ...VAT, price: 7 }],
  });
  const items = [note('billing_notes:1'), note('billing_notes:2')];
  const stored = documentModel('billingNote', {
    _id: 'billing_notes:3',
    itemType: 'document',
    items,
    billPrices: [VAT],
  });
  const edited = writtenDocument({ kind: 'billingNote', ownParty: 'userIssues' }, VALUES, BRANCH, stored);
  expect(edited.getItemData()).toMatchObject(items);
  // The sums come from the two stored notes: 2 x 100 = 200, 2 x 107 = 214 and 2 x 7 = 14 VAT. The
  // remark still comes from the form.
  expect(edited).toMatchObject({ subtotal: 200, grandTotal: 214, billPrices: [{ price: 14 }], documentRemark: 'Net' });
});
