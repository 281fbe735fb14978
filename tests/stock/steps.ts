import { MAIN_BRANCH, type StockLot } from '../../contracts/rules';
import { backAtCounter } from '../pos/steps';
import type { Till } from '../support/till';

export const ITEM = 'items:2026-01-05T03:00:00.000Z';
export const NAME = 'Amoxicillin 500 mg';
export const STOCK_TAB = `/inventory/view/${ITEM}/stocks`;
export const SECOND_BRANCH = { _id: 'contacts:second', type: 'contact', contactType: 'branch', name: 'สาขาตลาด' };

const unit = (name: string, contains: number, barcode: string) => ({
  _id: `item_units:${contains}`,
  name,
  contains,
  barcode,
  costPerUnit: 7 * contains,
  unitPOSDisplay: true,
});
export const TABLET = { ...unit('เม็ด', 1, '8850000000010'), isDefault: true };
export const BOX = unit('กล่อง', 10, '8850000000027');
type Unit = typeof BOX;

const branch = { _id: MAIN_BRANCH, branchId: MAIN_BRANCH };

/** A product in tablets and boxes at 10 baht a tablet, with these lots. */
export async function stockShop(till: Till, lots: [Unit, StockLot][] = [], box: object = {}): Promise<void> {
  const barcodes = [TABLET.barcode, BOX.barcode];
  await till.write<{ _id: string }>(
    {
      _id: ITEM,
      ...{ type: 'item', name: NAME, displayName: NAME, itemType: 'medicine', status: 'public', barcodes },
      ...{ units: [TABLET, { ...BOX, ...box }], noticeExpireBeforeDays: [90] },
    },
    SECOND_BRANCH,
    ...[TABLET, BOX].map(({ _id: unitId, name: unitName, contains }) => ({
      _id: `item_prices:${ITEM}:${MAIN_BRANCH}:${unitId}:0`,
      ...{ type: 'item_price', itemId: ITEM, unitId, unitName, branch, name: 'ราคาหน้าร้าน' },
      ...{ customerType: 'irregular_customer', isDefault: true, pricePerUnit: 10 * contains },
    })),
    ...lots.map(([{ _id: unitId, name: unitName }, lot], orderIndex) => ({
      ...{ type: 'inventory_stock', itemId: ITEM, unitId, unitName, branch, orderIndex },
      ...{ date: '2026-01-05T03:00:00.000Z', addedQuantity: lot.quantity, ...lot },
      _id: `inventory_stocks:${ITEM}:${MAIN_BRANCH}:${unitId}:${orderIndex}`,
    })),
  );
  await till.reload();
}

/** The table of a unit: the tablets' comes first. */
export const sectionOf = (unit: Unit): string => `sv-item-stocks > section:nth-of-type(${unit === BOX ? 2 : 1})`;

/** Such as ["0 เม็ด", "5 กล่อง"]: for `expect.poll`. */
export const totalsOf = (till: Till): Promise<string[]> => till.texts('sv-item-stocks .sv-sum');

export async function openStockTab(till: Till): Promise<void> {
  await till.goTo(STOCK_TAB);
  await till.sees('คงเหลือทั้งหมด');
}

/** Opens the dialog for a new lot, and types over its fields by their names. */
export async function typeLot(till: Till, unit: Unit, fields: Record<string, string>): Promise<void> {
  await till.press('เพิ่มสต๊อกใหม่', sectionOf(unit));
  await till.page.waitForSelector('[formcontrolname=addedQuantity] input:focus');
  await fillLot(till, fields);
}

export async function fillLot(till: Till, fields: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(fields))
    await till.fill({ [`input[formcontrolname=${name}], [formcontrolname=${name}] input`]: text });
}

/** Types over the number in the keypad, which is open or about to be. */
export async function keyIn(till: Till, quantity: string): Promise<void> {
  await till.page.waitForSelector('sv-numpad-modal', { visible: true });
  await till.key('Backspace', 'Backspace');
  await till.type(quantity);
  await till.key('Enter');
  await till.isGone('ion-popover');
}

/** In the list of branches that is open. */
export async function chooseSecondBranch(till: Till): Promise<void> {
  await till.press(SECOND_BRANCH.name, 'ion-alert');
  await till.press('ตกลง', 'ion-alert');
  await till.page.waitForFunction(() => !document.querySelector('ion-alert'));
}

/** Waits for the toast, and for the dialog to have gone. */
export async function done(till: Till, toast: string): Promise<void> {
  await till.sees(toast, '#toast-container');
  await backAtCounter(till);
}

/** The shop's records that lie in the cloud alone. */
export async function inCloud<Record>(till: Till, collection: string): Promise<Record[]> {
  const found = await till.savanto.call<{ data: Record }[]>('cloud', 'query', till.account, { collection });
  return found.map(({ data }) => data);
}
