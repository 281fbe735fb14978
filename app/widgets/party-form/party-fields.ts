/*
 * Describes the fields of the contact and customer forms as data: text keys, limits and patterns.
 * sharedFields builds what both kinds have, with the kind as the prefix of the keys, and each
 * exported table spreads that and adds fields of its own. The lists at the end group shared fields
 * by property name.
 */
import type { FieldRules } from '../text-fields';

export type PartyKind = 'contact' | 'customer';

/**
 * Has no hyphen, so 1234-5678 fails as a tax id; the phone number has its own pattern, which
 * allows hyphen and comma.
 */
const DIGITS = /^[0-9*#+ ]+$/;

type Limits = Pick<FieldRules, 'min' | 'max'>;

/** The fields that contacts and customers share. Their texts and some of their limits differ. */
function sharedFields(kind: PartyKind, limits: Partial<Record<string, Limits>>) {
  // Later spreads win: rules replace the built keys, and limits replace the rules. Limits are
  // found by label, so the key is tax_id, not taxId, and a misspelt one is ignored without a type
  // error. A contact's tax id keeps min 8 from its rules and gains max 32 from its limits.
  const field = (label: string, rules: Partial<FieldRules> = {}, faults = label): FieldRules => ({
    label: `${kind}.form.${label}`,
    faults: `${kind}.form.invalid_form.*_${faults}`,
    ...rules,
    ...limits[label],
  });
  // The address passes its own faults key, so contacts show the customer's messages for it.
  return {
    name: field('name', { required: true, min: 4, max: 160 }),
    phoneNumber: field('phone_number', { kind: 'tel', pattern: /^[0-9*#+ ,-]+$/, max: 36 }),
    email: field('email', { kind: 'email' }),
    address: field('address', { max: 240, faults: 'customer.form.invalid_form.*_address' }),
    province: field('province'),
    postalCode: field('postal_code'),
    taxId: field('tax_id', { kind: 'digits', pattern: DIGITS, min: 8 }),
    branchName: field('branch', {}, 'branch_name'),
    branchCode: field('branch_code', { kind: 'digits', pattern: DIGITS }),
  };
}

const pharmacistField = (name: string, max: number): FieldRules => ({
  label: `contact.form.${name}_label`,
  min: 4,
  max,
  faults: `contact.form.invalid_form.*_${name}`,
});

/**
 * The address has a minimum only here: 9/1, three characters, is too short for a contact but
 * passes for a customer.
 */
export const CONTACT_FORM_FIELDS = {
  ...sharedFields('contact', {
    email: { max: 100 },
    address: { min: 4 },
    tax_id: { max: 32 },
    branch: { min: 4, max: 100 },
  }),
  pharmacistName: pharmacistField('pharmacist_name', 60),
  licenseNo: pharmacistField('license_no', 40),
};

export const CUSTOMER_FORM_FIELDS = {
  ...sharedFields('customer', {
    email: { max: 80 },
    province: { max: 60 },
    postal_code: { max: 24 },
    tax_id: { max: 24 },
    branch: { max: 60 },
    branch_code: { max: 60 },
  }),
  remark: {
    label: 'customer.form.remark',
    note: 'customer.form.remark_description',
    kind: 'lines',
    min: 4,
    max: 320,
    faults: 'customer.form.invalid_form.*_remark',
  } as FieldRules,
  drugAllergySymptom: {
    label: 'drug_allergy.form.symptom_label',
    min: 4,
    max: 160,
    faults: 'drug_allergy.form.invalid_form.*_symptom',
  } as FieldRules,
};

/**
 * The literal types let these names index the controls; fields that only one kind has are in
 * neither list.
 */
export const GENERAL_FIELDS = ['name', 'phoneNumber', 'email'] as const;
export const DOCUMENT_FIELDS = ['address', 'province', 'postalCode', 'taxId', 'branchName', 'branchCode'] as const;
