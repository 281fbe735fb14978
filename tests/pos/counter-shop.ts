/*
 * Builds a till whose stock, prices and promotions are known in advance. Product and promotion
 * records are written first, then the shop's profile, and the reload makes the page start from
 * them. The function returns only when the first tile shows product a, so callers can use the grid
 * at once.
 */
import { Till, type TillOptions } from '../support/till';
import { runningPromotion, shelfProduct } from './shelf';

/**
 * STRIP and BOX are two units of product a, and DROPS is the bottle of product b. Product c has no
 * barcode, so it can't be scanned.
 */
export const [STRIP, BOX, DROPS] = ['8850000000017', '8850000000024', '8850000000031'];

const walkIn = (irregular_customer: number) => ({ irregular_customer });
/**
 * The key has to be the one passed to shelfProduct, and the name one of that product's units.
 * Without fields, nothing is added to the record.
 */
const promoted = (key: string, name: string, fields?: object) => ({ _id: `items:${key}`, unit: { name }, ...fields });

/** The demo shop, with three products that come first in the grid, and two promotions. */
export async function counterShop(options?: TillOptions): Promise<Till> {
  const till = await Till.demo(options);
  // The discount promotion takes the bottle from 180 to 162, which is 10 percent off. The bundle
  // covers c and b together, with 10 percent at a quantity of 3 and 15 percent at 12.
  await till.write<{ _id: string }>(
    ...shelfProduct('a', 'Aaa Amoxicillin 500 mg', [
      { name: 'เม็ด', unitPOSDisplay: false, sold: walkIn(3) },
      {
        ...{ name: 'แผง', contains: 10, barcode: STRIP, costPerUnit: 12, shelf: 'A2', rows: 3 },
        ...{
          sold: { ...walkIn(25), wholesale_customer: 20 },
          lots: [{ quantity: 1240, expiredDate: '2031-03-12T05:00:00Z' }],
        },
      },
      {
        name: 'กล่อง',
        contains: 100,
        barcode: BOX,
        sold: walkIn(200),
        lots: [{ quantity: 3, pricePerUnit: 210, lotNo: 'L1' }],
      },
    ]),
    ...shelfProduct('b', 'Aab หยอดตา', [{ name: 'ขวด', barcode: DROPS, sold: walkIn(180) }]),
    ...shelfProduct('c', 'Aac ผงเกลือแร่ รสส้ม', [{ name: 'ซอง', sold: walkIn(6), lots: [{ quantity: 210 }] }]),
    runningPromotion('discount', {
      ...{ name: 'ลดรับหน้าฝน', promotionType: 'discount', orderIndex: 0 },
      items: [
        promoted('b', 'ขวด', {
          prices: [{ customerType: 'irregular_customer', discountedPrice: 162, discountedPercentage: 10 }],
        }),
      ],
    }),
    runningPromotion('bundle', {
      ...{
        name: 'ยกโหล',
        promotionType: 'bundle',
        orderIndex: 1,
        customerTypes: ['irregular_customer', 'regular_customer'],
      },
      ...{
        items: [promoted('c', 'ซอง'), promoted('b', 'ขวด')],
        data: [
          { quantity: 3, percentage: 10 },
          { quantity: 12, percentage: 15 },
        ],
      },
    }),
  );
  await till.write({ _id: 'contacts:profile', qrCode: '0812345678', qrName: 'ร้านยาตัวอย่าง' });
  await till.reload();
  await till.sees('Aaa', '#item-selector-0');
  return till;
}
