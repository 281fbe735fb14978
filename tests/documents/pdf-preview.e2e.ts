/*
 * Takes one goods receipt through its print preview: to a print queue, to a choice of printers,
 * through a failed drawing and into a saved file. It is one long test on one till, and each part
 * leaves the preview as the next part needs it. The queue is opened first because the till is
 * given it at the start.
 */
import path from 'node:path';
import { expect, it } from 'vitest';
import { MAIN_BRANCH } from '../../contracts/rules';
import { PrintQueue, Server, Till, previewedPdf } from '../support';

const PREVIEW = 'sv-pdf-preview';
const GOODS_RECEIPT = {
  _id: 'goods_receipts:1',
  type: 'goods_receipt',
  documentNo: 'GR-26/001',
  date: '2026-03-12T05:00:00.000Z',
  branch: { name: 'ร้านยาสุขใจ' },
  from: { name: 'สยามเภสัช' },
  items: [{ displayName: 'วิตามินบี 12 500 µg', quantity: 4, pricePerUnit: 25, subtotal: 100 }],
  grandTotal: 100,
};

it('prints and saves a document from its preview, and says when it cannot be made', async () => {
  const queue = await PrintQueue.open('office');
  const till = await Till.newShop({ server: await Server.open(), queue });
  await till.write(GOODS_RECEIPT);
  await till.goTo(`/database/goods_receipt/view/${GOODS_RECEIPT._id}`);
  const open = async (paper = 'กระดาษ A4') => {
    await till.press('พิมพ์', 'sv-document-view');
    await till.press(paper, 'sv-print-options');
  };

  await open('กระดาษต่อเนื่อง');
  await till.page.waitForSelector(`${PREVIEW} iframe.whole`);
  await till.click('#print-pdf');
  const [printed] = await queue.take();
  // The continuous paper is as wide as A4 but shorter, 280 against 297.
  expect([printed.width, printed.height].map(Math.round)).toEqual([210, 280]);
  expect(printed.text()).toMatch(/สยามเภสัช.*500 µg.*หนึ่งร้อยบาทถ้วน/s);

  // Once the sole printer is the one for slips, nothing goes to it unasked.
  await till.write({ _id: `print:${MAIN_BRANCH}:receipt`, printer: { name: 'office' } });
  // The button is disabled for a while after a print, so the selector waits for it to be usable
  // again.
  await till.click('#print-pdf:not(.button-disabled)');
  await till.sees('เลือกเครื่องพิมพ์', 'ion-action-sheet');
  await till.key('Escape');
  await till.isGone('ion-action-sheet');
  expect(await queue.untaken()).toBe(0);
  await till.click('#print-pdf:not(.button-disabled)');
  await till.press('office (เครื่องพิมพ์ใบเสร็จหรือฉลาก)', 'ion-action-sheet');
  await queue.take();
  await till.isGone('ion-action-sheet');

  // Keys pressed inside an iframe stay in its document. The focus has to return to the preview, or
  // Escape wouldn't close it.
  await till.click(`${PREVIEW} iframe`);
  await till.page.waitForSelector(`${PREVIEW}:focus`);
  await till.key('Escape');
  await till.isGone(PREVIEW);

  // Spoils a single message: the first call puts the real postMessage back, then sends a draw
  // order without its content. Restoring first also keeps the inner call from calling itself for
  // ever, and lets the next preview succeed.
  await till.page.evaluate(() => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function () {
      Worker.prototype.postMessage = postMessage;
      this.postMessage({ kind: 'draw' });
    };
  });
  await open();
  await till.sees('ไม่สามารถสร้างเอกสารได้', PREVIEW);
  await till.press('ปิด', PREVIEW);
  await till.isGone(PREVIEW);

  await open();
  const saved = await previewedPdf(till);
  // The slash of the document number can't stand in a file name and becomes a hyphen there, while
  // the page keeps it.
  expect(path.basename(saved.file)).toBe('GR-26-001.pdf');
  expect(saved.text()).toContain('GR-26/001');
});
