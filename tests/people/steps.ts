/*
 * Creates contacts and customers through the till's own screens. Both exported functions share
 * begin, which opens the right form and fills in the name, and save, which returns only once the
 * person bar shows that name.
 */
import type { Till } from '../support';

async function begin(till: Till, list: string, card: string, name: string): Promise<void> {
  await till.click('#database-button');
  await till.click('.sv-card', list);
  await till.press(card, 'sv-nav-card-component');
  await till.fill({ 'input[name=name]': name });
}

async function save(till: Till, name: string): Promise<void> {
  // Filling the allergy fields may have moved the focus, and Enter goes to whatever has it.
  await till.click('input[name=name]');
  await till.key('Enter');
  await till.sees(name, 'sv-person-bar');
}

/** From anywhere; the new contact's page stays open. */
export async function addContact(till: Till, name: string): Promise<void> {
  await begin(till, 'CONTACT', 'เพิ่มผู้ติดต่อ', name);
  await save(till, name);
}

export async function addCustomer(till: Till, name: string, allergy?: string): Promise<void> {
  await begin(till, 'CUSTOMER', 'สร้างลูกค้าใหม่', name);
  if (allergy) await till.fill({ '#allergic-drug': allergy, 'input[name=drugAllergySymptom]': 'ผื่นคัน' });
  await save(till, name);
}
