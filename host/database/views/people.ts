import { MAIN_BRANCH, collectionOf, partyMarks } from '../../../contracts/rules';
import { nameKey, text, type View } from './view';

const byName = (type: string): View => ({
  version: 2,
  keys: doc => (doc['type'] === type && doc['name'] && !doc['$deletedAt'] ? [`${type}s:${nameKey(doc['name'])}`] : []),
});

/** Customers and contacts: by name, and customers also by each thing they can be found by. */
export const peopleViews: Record<string, View> = {
  customer_name_index: byName('customer'),
  contact_name_index: byName('contact'),
  /** The shop's branches and staff among all its contacts, in id order. */
  shop_contacts: {
    version: 1,
    keys: doc => {
      if (doc['type'] !== 'contact') return [];
      if (doc['contactType'] === 'branch' || doc._id === MAIN_BRANCH) return [`branch:${doc._id}`];
      return doc['contactType'] === 'user' ? [`user:${doc._id}`] : [];
    },
  },
  /** What a new customer or contact must not have in common with a stored one. */
  party_marks: {
    version: 1,
    keys: doc => {
      const collection = collectionOf(doc._id);
      if ((collection !== 'contacts' && collection !== 'customers') || doc['$deletedAt']) return [];
      return partyMarks(collection, doc).map(({ key }) => key);
    },
  },
  find_customers: {
    version: 1,
    keys: doc => {
      if (doc['type'] !== 'customer' || !doc['name']) return [];
      const others = [doc['phoneNumber'], doc['email'], doc['taxId']].map(value => text(value).trim());
      return [nameKey(doc['name']), ...others.filter(Boolean)].map(key => `customers:${key}`);
    },
  },
};
