/*
 * Sends print jobs, questions about printers and cash drawer requests to a running program, and
 * checks its answers as well as what arrives in a print queue or at a drawer's port. One queue and
 * one program serve all the tests, so a test that prints also takes its jobs out of the queue. The
 * last test ends the program and has to stay last.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { CashDrawer, PrintQueue, Savanto } from '../support';

let savanto: Savanto;
let queue: PrintQueue;

beforeAll(async () => {
  // Opened before the program, which is started with the environment that the queue provides.
  queue = await PrintQueue.open('receipts');
  savanto = Savanto.start({ env: queue.env });
  await savanto.ready();
});

/**
 * Twenty lines of 13.5 points make 270 points, or 95.25 mm; one more line would make 100.01 mm.
 * The height limits of 95 and 100 rest on this, so they change with the count or the line height.
 */
const lines = '<p>น้ำ ที่ ก่อน ผู้ป่วย</p>'.repeat(20);
const receipt = {
  action: 'to-print',
  type: 'html',
  data: `<style>*{margin:0}@page{margin:0}body{font:9pt/13.5pt NotoSansThaiLooped}</style><div>${lines}</div>`,
  printerName: 'receipts',
  orientation: 'landscape',
  silent: true,
  width: 80,
  height: -1,
};

describe('silent printing', () => {
  it('lists the queues of the computer', async () => {
    const [answer] = await savanto.say('app-get-printers', undefined, 'app-printer');
    expect(answer).toMatchObject({ action: 'got-printers', message: [{ name: 'receipts', isDefault: false }] });
  });

  it('prints a receipt on one page of the paper, as long as its content, in as many copies as asked', async () => {
    const job = { ...receipt, copies: 2 };
    expect(await savanto.say('app-print', job, 'app-printer')).toEqual([{ action: 'printed' }]);
    const printed = await queue.take(2);
    for (const { pages, width, height } of printed) {
      expect(pages).toBe(1);
      // With 0 digits, the width may differ from 80 by less than 0.5.
      expect(width).toBeCloseTo(80, 0);
      // Twenty lines of 13.5 points, and less than one more.
      expect(height).toBeGreaterThan(95);
      expect(height).toBeLessThan(100);
    }
  });

  it('prints every one of several jobs sent at once, and answers each', async () => {
    const answers = await savanto.say('app-print', receipt, 'app-printer', 3);
    expect(answers).toEqual([{ action: 'printed' }, { action: 'printed' }, { action: 'printed' }]);
    await queue.take(3);
  });

  it('takes the page size of a label, and tells of a printer that is not there', async () => {
    // The style asks for 80 mm while the job below says 100, so a printed width of 80 shows that
    // the label's own page size wins.
    const data = '<style>@page{size:80mm 50mm}</style><p>1</p><p style="break-before:page">2</p>';
    const label = { ...receipt, data, width: 100, height: 50 };
    await savanto.say('app-print', label, 'app-printer');
    const [printed] = await queue.take(1);
    expect(printed).toMatchObject({ pages: 2 });
    expect(printed!.width).toBeCloseTo(80, 0);

    for (const [printerName, message] of [
      ['', { deviceName: '' }],
      ['unplugged', { message: 'lp: Error - The printer or class does not exist.' }],
    ]) {
      const [answer] = await savanto.say('app-print', { ...receipt, printerName }, 'app-printer');
      expect(answer).toMatchObject({ action: 'print-error', message });
    }
  });

  it('asks for the printer when it may not print silently', async () => {
    await savanto.say('app-language', { code: 'en-US' });
    // Not awaited yet: the answer comes only after the dialog has been cancelled, so waiting here
    // would block the test.
    const answer = savanto.say('app-print', { ...receipt, silent: false }, 'app-printer');
    expect(await savanto.answerMessage('Cancel')).toContain('receipts');
    expect(await answer).toEqual([{ action: 'print-error', message: expect.any(Object) }]);
  });
});

describe('the cash drawer', () => {
  // The second command shows that bad pieces are dropped: 27, 112 and 48 become 1b, 70 and 30,
  // while x, -1 and the empty piece leave no byte.
  it.each([
    [undefined, '1b700019fa'],
    ['27, 112,x,-1,,48', '1b7030'],
  ])('gets the pulse %s', async (command, bytes) => {
    const drawer = await CashDrawer.open();

    const request = { action: 'open', portName: drawer.port, byUSB: true, command };
    expect(await savanto.say('app-cash-drawer', request, 'app-cash-drawer')).toEqual([{ action: 'opened' }]);
    // Polled, since the bytes may be read at the other end only after the answer has come.
    await expect.poll(() => drawer.received).toBe(bytes);
  });

  it.each([
    ['a port that is not there', { portName: '/dev/ttyNothing', byUSB: true }, { action: 'error' }],
    ['a port without a name', { byUSB: true }, { action: 'error' }],
    ['a drawer behind the printer', { portName: '/dev/ttyS0', byUSB: false }, { action: 'error', message: {} }],
  ])('answers the error of %s', async (_, request, answer) => {
    const answers = await savanto.say('app-cash-drawer', { action: 'open', ...request }, 'app-cash-drawer');
    expect(answers).toEqual([answer]);
  });
});

it('prints the last receipt of the day before the program ends', async () => {
  // No answer from the printer is asked for here, so the job may still be under way when the
  // signal arrives.
  await savanto.say('app-print', receipt);
  savanto.signal('SIGTERM');
  expect(await savanto.ended()).toBe(0);
  await queue.take(1);
});
