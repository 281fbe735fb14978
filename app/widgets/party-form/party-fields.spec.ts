/*
 * Types samples into real controls built from the contact and customer rules, and then looks up
 * the label and fault keys in the Thai and English tables. Both parts rely on faultFor, which
 * gives the broken rule's key and limit, or nothing when the text passes.
 */
import '@angular/compiler';
import { describe, expect, it } from 'vitest';
import { TranslationTables } from '../../platform/texts';
import { valueAt } from '../../platform/texts/interpolate';
import { type FieldRules, faultOf, textControl } from '../text-fields';
import { CONTACT_FORM_FIELDS as contact, CUSTOMER_FORM_FIELDS as customer } from './party-fields';

function faultFor(rules: FieldRules, typed: string) {
  const control = textControl(rules);
  control.setValue(typed);
  return faultOf(control, rules);
}

it.each<[FieldRules, string, string?, number?]>([
  [contact.name, '     ', 'required_name'],
  [contact.name, 'สมร', 'minlength_name', 4],
  [contact.phoneNumber, '02-123 4567, +66 #1'],
  [contact.taxId, '1234567', 'minlength_tax_id', 8],
  [contact.taxId, '1234-5678', 'pattern_tax_id'],
  [contact.taxId, '1'.repeat(25)],
  [customer.taxId, '1'.repeat(25), 'maxlength_tax_id', 24],
  [contact.email, 'malee@', 'pattern_email'],
  [contact.address, '9/1', 'minlength_address', 4],
  [customer.address, '9/1'],
  [customer.remark, ''],
])('checks what was typed (%#)', (rules, typed, message, limit) => {
  const fault = faultFor(rules, typed);
  // The last part of a key names rule and field, as in required_name. Without a fault the left
  // side is undefined, which matches the rows that give no message.
  expect(fault?.key.split('.').at(-1)).toBe(message);
  if (limit) expect(fault?.value).toBe(limit);
});

// These keys are put together, so the search for missing texts doesn't see them.
describe.each(['th-TH', 'en-US'])('in %s', language => {
  it('has words for every label and every broken rule', async () => {
    const table = await TranslationTables.table(language);
    // The samples aim at missing, short, malformed and long texts. 400 characters exceed the
    // highest limit in the tables, 320; a higher limit needs a longer sample.
    const keys = [...Object.values(contact), ...Object.values(customer)].flatMap(rules => [
      rules.label,
      ...['', '1', 'x', '1'.repeat(400)].flatMap(typed => faultFor(rules, typed)?.key ?? []),
    ]);
    // Comparing the list itself makes a failure print the missing keys.
    expect(keys.filter(key => typeof valueAt(table, key) !== 'string')).toEqual([]);
  });
});
