/*
 * Turns a person into labelled facts in groups, with translation keys built from the kind's name.
 * A customer gets four groups and any other kind three, as the remark belongs to customers alone.
 */
import type { Fact } from '../../widgets/page-parts';
import type { PartyKind, Person } from '../party-kinds';

export interface FactGroup {
  /** The key of its heading, without the ending "_title" or "_subtitle". */
  heading?: string;
  facts: Fact[];
}

/** What a view tells of somebody. `typeText` is the name of a customer's type. */
export function partyFacts({ name: kind }: Pick<PartyKind, 'name'>, person: Person, typeText?: string): FactGroup[] {
  const key = (name: string) => `database.${kind}.view.${name}`;
  // The property names become the ends of the label keys, and their order is the order on the
  // page. For a customer, `phone_number` gives "database.customer.view.phone_number".
  const facts = (values: Record<string, Fact['value']>) =>
    Object.entries(values).map(([name, value]) => ({ label: key(name), value }));
  const isCustomer = kind === 'customer';
  const who = isCustomer
    ? { customer_type: typeText, name: person.name }
    : { [person.contactType === 'user' ? 'staff_contact_type' : 'shop_contact_type']: person.name };
  // The first group has no heading, and `PartyInformation` puts the avatar there instead. The `||`
  // in the last group replaces an empty name as well as a missing one.
  return [
    { facts: facts({ ...who, phone_number: person.phoneNumber, email: person.email }) },
    {
      heading: key('contact'),
      facts: facts({
        address: person.address,
        province: person.province,
        postal_code: person.postalCode,
        tax_id: person.taxId,
        branch: person.branchName,
        branch_code: person.branchCode,
      }),
    },
    ...(isCustomer ? [{ heading: key('remark'), facts: facts({ remark: person.remark }) }] : []),
    {
      heading: key('user'),
      facts: facts({
        user_name: person.user?.name || 'เจ้าของบัญชี',
        branch_name: person.branch?.branchName || 'สาขาหลัก',
      }),
    },
  ];
}
