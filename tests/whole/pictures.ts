/*
 * Stages a morning at a demo till and saves four pictures of it: the filled counter, the payment,
 * a product's lots and a sales report. One till goes through all the steps in order, and each
 * picture shows the screen that the steps before it have left.
 */
import { nextCustomer, opens, ringUp, sell } from '../pos/steps';
import { beginReport } from '../reports/steps';
import { openDesktop } from '../support/desktop';
import { closeOpened } from '../support/opened';
import { Till } from '../support/till';

const [PARACETAMOL, LORATADINE, SALTS] = ['8859990100373', '8859990102223', '8859990108140'];

/** A morning in the demo shop, as the README shows it. */
export async function takePictures(folder: string): Promise<void> {
  await openDesktop();
  try {
    const till = await Till.demo();
    const picture = async (name: string) => {
      // Takes the pointer off whatever was clicked last, so that no hover style gets into the
      // picture.
      await till.page.mouse.move(0, 0);
      await till.isGone('.ngx-toastr, ion-toast');
      await till.picture(`${folder}/${name}.png`);
    };
    // Paid before the first picture, so the report of today counts this sale besides the one at
    // the counter.
    await sell(till, [LORATADINE, SALTS], '100');

    await ringUp(till, PARACETAMOL, PARACETAMOL, LORATADINE, SALTS);
    await picture('counter');
    await till.key('F4');
    await opens(till, 'sv-calculator-modal');
    await till.type('500');
    await picture('payment');
    await till.key('Enter');
    await opens(till, 'sv-thankyou-modal');
    await nextCustomer(till);

    await till.click('#inventory-button');
    await till.page.waitForSelector('sv-item-inventory-list .sv-row', { visible: true });
    await till.click('sv-item-inventory-list .sv-row', 'ลอราทาดีน');
    await till.click('ion-segment-button, [role=tab]', 'สต๊อกสินค้า');
    await till.page.waitForSelector('sv-lot-table', { visible: true });
    await picture('stock');

    await beginReport(till, 'Sales Report', 'ยอดขายวันนี้', [new Date(), new Date()]);
    await till.click('#add-report');
    await till.page.waitForSelector('sv-pdf-preview iframe.whole');
    // Closes the preview, which would otherwise cover the report.
    await till.key('Escape');
    await till.isGone('sv-pdf-preview');
    await picture('report');
  } finally {
    await closeOpened();
  }
}
