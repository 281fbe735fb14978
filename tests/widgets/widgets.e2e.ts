/*
 * Drives the shared widgets in a real browser, with mouse, keys and scanned barcodes, and checks
 * both what they draw and what they hand to the page. The gallery is built and opened once, and
 * the tests share that one page. Each test begins with `show`, which loads a page anew, so that no
 * form value or signed-in user is carried over. Since the widgets answer in their own time, most
 * results are polled through `holds` and `reads` instead of being read once.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { Gallery } from './gallery';

let user: Gallery;

// The build comes first because the server hands out the folder that it writes. The limit of ten
// minutes is for the build.
beforeAll(async () => {
  await Gallery.build();
  user = await Gallery.open();
}, 600_000);

/**
 * Compares the named properties and ignores others, but an array inside has to agree in length and
 * order.
 */
const holds = (state: object) => expect.poll(() => user.state()).toMatchObject(state);
const reads = (selector: string, text: string) => expect.poll(() => user.text(selector)).toBe(text);

describe('numbers', () => {
  const [price, cost] = ['#price input', '#cost input'];

  it('loses no key of a quick hand, and takes no barcode for an amount', async () => {
    await user.show('fields');
    await user.click(price);
    // All of it is typed before the keypad has come.
    await Promise.all((['1', '5', '.', '5', 'Enter'] as const).map(key => user.page.keyboard.press(key)));
    await holds({ form: { price: 15.5 } });

    // The first digit opens the keypad and is kept by it. The barcode scanned in between must
    // leave no digit behind, so 7 and 2 make 72; Escape then drops that and the field stays at
    // 15.5.
    await user.type('7');
    await user.popoverIsOpen();
    await user.scan('8851234567893', 'th');
    await user.type('2');
    await reads('sv-numpad-modal output', '72');
    await user.key('Escape');
    await user.popoverIsGone();

    await user.click(price);
    await user.scan('8851234567893');
    await user.popoverIsGone();
    expect(await user.typedIn(price)).toBe('15.5');
    await holds({ form: { price: 15.5 } });
  });

  it('reports every change of a field as a number, and clamps nothing', async () => {
    await user.show('fields');
    expect(await user.typedIn(cost)).toBe('2,000,000');
    await user.click(cost);
    await user.key('End', 'Backspace');
    await holds({ form: { cost: 200_000 } });
    // The caret stands after the 2 of 200,000, so 13 goes in there and makes 21,300,000. The x is
    // dropped.
    await user.key('Home', 'ArrowRight');
    await user.type('13x');
    expect(await user.typedIn(cost)).toBe('21,300,000');
    await user.fill({ [cost]: '' });
    await holds({ form: { cost: '' } });
    // Puts the whole text in at once, as a paste would, with the currency sign and the comma to be
    // stripped.
    await user.page.keyboard.sendCharacter('฿1,250.50');
    await holds({ form: { cost: 1250.5 } });
  });

  it('counts in halves up to the limit, by touch and by keys', async () => {
    const step = (sign: string) => user.tap(`sv-item-quantity [aria-label="${sign}"]`);
    const ask = () => user.tap('sv-item-quantity > :nth-child(2)');
    await user.show('fields', 'en-US');
    // Two steps down from 1 end at the question whether to cancel, not at a negative quantity.
    await step('-1');
    await step('-1');
    await reads('sv-item-quantity', 'ยกเลิก?');
    await ask();
    // The 7 is taken back, which leaves 2.5, and the step up afterwards makes 3.5.
    for (const key of ['2', 'dot', '7', 'backspace', '5']) await user.tap(`[data-key="${key}"]`);
    await user.tap('ion-button', 'Submit');
    await user.popoverIsGone();
    await step('+1');
    await reads('sv-item-quantity', '3.5x');

    // None of these may change the 3.5: the first is no half, the second is a half but above the
    // limit, and the third is given up with Escape.
    for (const [typed, key, toast] of [
      ['2.25', 'Enter', 'Only decimals of 0.5 are supported'],
      ['100000.5', 'Enter', 'The maximum value allowed is 100000'],
      ['9', 'Escape', ''],
    ] as const) {
      await ask();
      await user.type(typed);
      await user.key(key);
      await user.popoverIsGone();
      await user.sees(toast);
      await reads('sv-item-quantity', '3.5x');
    }
  });
});

describe('dates', () => {
  const day = 'sv-datepicker-input input';
  // Midnight of March 15 at UTC+7, which is still the 14th in UTC.
  const MARCH_15 = '2026-03-14T17:00:00.000Z';

  it('stores the same for a typed day and a picked one', async () => {
    await user.show('fields', 'en-US');
    await user.click('sv-datepicker-input button');
    await user.pickDay('March 15');
    await user.key('Enter');
    await holds({ form: { day: MARCH_15 } });
    expect(await user.typedIn(day)).toBe('15/03/2026');

    // There is no 31 February: such a day is stored as null, whereas a cleared field stores ''.
    await user.fill({ [day]: '31022026' });
    await holds({ form: { day: null } });
    await user.fill({ [day]: '15/03/2026' });
    await holds({ form: { day: MARCH_15 } });

    await user.key('Enter');
    // The calendar must have the focus before the arrow is pressed, or the key would go to the
    // text field.
    await user.page.waitForSelector('calendar-month:focus-within');
    await user.key('ArrowRight', 'Enter');
    await holds({ form: { day: '2026-03-15T17:00:00.000Z' } });
    await user.click('sv-datepicker-input button');
    await user.press('Clear');
    await holds({ form: { day: '' } });
  });

  it('refuses a period of 32 days and keeps the old one', async () => {
    const pick = async (...days: string[]) => {
      await user.click('sv-daterange-picker-input button');
      for (const name of days) await user.pickDay(name);
      await user.key('Enter');
    };
    await user.show('fields', 'en-US');
    // Both ends count: January 1 to February 1 is 32 days, one more than allowed.
    await pick('January 1', 'February 1');
    expect(await user.answer('OK')).toContain('no longer than 1 month or 31 days');
    await reads('sv-daterange-picker-input', '05/01/2026 - 09/01/2026');

    // Picked backwards, yet stored in order. The period of 31 days passes, and its end is the last
    // millisecond of January 31 at UTC+7.
    await pick('January 31', 'January 1');
    await holds({ form: { period: { startDate: '2025-12-31T17:00:00.000Z', endDate: '2026-01-31T16:59:59.999Z' } } });
    // One picked day is both the start and the end.
    await pick('February 3');
    await reads('sv-daterange-picker-input', '03/02/2026');
  });
});

it('ticks categories that arrive after the form, and item types', async () => {
  await user.show('fields', 'en-US');
  await user.press('Load categories');
  await user.press('ยาปฏิชีวนะ (1,250)');
  await user.press('No Product Category');
  await user.press('ยารักษาโรค');
  await user.press('Show ticked');
  await holds({ answer: [['categories:none', 'categories:1', 'categories:2'], ['medicine']] });
});

it('keeps the dragged order of lots while offline and after a failed save', async () => {
  const save = () => user.click('sv-stocks-modal ion-button', 'Sort Stock');
  await user.show('fields', 'en-US');
  await user.press('Lots');
  // The lot `c` is third because the sold-out one is not drawn. Letting go over the heading puts
  // it above the first row.
  await user.drag('.sv-row:nth-child(3) ion-reorder', 'sv-stocks-modal h1');
  await user.sees('<b>ของแถม</b>', '.sv-row:first-child');
  await save();
  await user.sees('online mode only');
  // Clicked through the DOM because the dialog lies over the page, where a mouse click would not
  // reach the chip. The save refused before this did not get as far as `PlayedStock`, so the next
  // one is its failing first write.
  await user.page.$eval('.sv-chip', online => (online as HTMLElement).click());
  await save();
  await user.sees('An error occurred');
  // Takes the expected complaint out of the list; left there, it would fail the test.
  expect(user.complaints.splice(0)).toEqual([expect.stringContaining('order of lots not saved')]);
  await save();
  await holds({ answer: ['c', 'a', 'b'].map((id, place) => [id, place]) });
});

it('shows the cost of a lot to the owner, and not to staff', async () => {
  await user.show('fields', 'en-US');
  await user.press('Lots');
  await user.sees('EXP: 1/6/26', 'sv-stocks-modal');
  expect(await user.text('sv-stocks-modal')).not.toContain('COST');
  await user.show('list', 'en-US');
  await user.press('Owner');
  // Moves within the loaded program, since `show` would start it anew and forget that the user is
  // the owner.
  await user.goTo('/fields');
  await user.press('Lots');
  await user.sees('EXP: 1/6/26, COST: ฿28.50', 'sv-stocks-modal');
});

describe('lists', () => {
  it('scrolls through 10,000 rows page by page, drawing few, and jumps to a letter', async () => {
    await user.show('list');
    await user.page.hover('.sv-row');
    // Each poll turns the wheel once more, as the bottom moves away whenever another portion is
    // loaded.
    const scrolled = async () => {
      await user.page.mouse.wheel({ deltaY: 200_000 });
      return (await user.texts('.sv-row')).at(-1);
    };
    await expect.poll(scrolled).toBe('ก 9999');
    // Of all the rows loaded by now, fewer than 60 may stand in the document.
    expect((await user.texts('.sv-row')).length).toBeLessThan(60);

    await user.click('.sv-index button', 'C');
    await reads('.sv-row:first-child', 'C 5000');
    await user.click('.sv-index button', '...');
    await user.click('.sv-index button', 'ก');
    await reads('.sv-row:first-child', 'ก 7500');
    // Pressing the chosen letter again lifts the choice and returns to the first row.
    await user.click('.sv-index button', 'ก');
    await reads('.sv-row:first-child', 'A 0');
  });

  it('keeps the marked row in view, and reports swept rows', async () => {
    await user.show('list');
    await user.drag('[data-item-id="1"]', '[data-item-id="3"]');
    await holds({ swept: ['1', '2', '3'] });
    // No row is marked at first, so 40 steps down mark row 39 and the step up marks row 38.
    await user.key(...Array<'ArrowDown'>(40).fill('ArrowDown'), 'ArrowUp');
    await reads('[aria-current=true]', 'A 38');
    // A threshold of 1 asks for the whole row to be in view, not just an edge of it.
    expect(await (await user.page.$('[aria-current=true]'))!.isIntersectingViewport({ threshold: 1 })).toBe(true);
  });

  it("shows the owner's cards once the owner is at the main branch", async () => {
    await user.show('list');
    // The owner's card is absent, and a count of 100 is shown as 99+.
    expect(await user.texts('.sv-cards')).toEqual(['Owner สินค้าใกล้หมดอายุ 99+ แจ้งเตือน']);
    await user.press('Owner');
    await user.press('นำเข้าสินค้า');
    await user.reaches('/fields');
  });
});

describe('imports', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'savanto-csv-'));
  afterAll(() => rmSync(folder, { recursive: true }));

  async function choose(name: string, content: string | Buffer): Promise<void> {
    writeFileSync(path.join(folder, name), content);
    // The wait for the chooser has to be in place before the press that opens it, so both are
    // started together.
    const [chooser] = await Promise.all([user.page.waitForFileChooser(), user.press('Choose')]);
    await chooser.accept([path.join(folder, name)]);
  }

  it('splits a file of almost 5 MB in the worker, and says what is wrong with others', async () => {
    const line = '"ยา, ก",=""0885"",12\r\n';
    // Counted in bytes, as a Thai letter takes three in UTF-8. A line is 28 bytes, so 187,214 of
    // them and the header come to just under the limit of 5,242,880.
    const count = Math.floor(5_242_000 / Buffer.byteLength(line));
    await user.show('import', 'en-US');
    await choose('large.csv', `\uFEFFname,barcode,price\r\n${line.repeat(count).trim()}`);
    // The header counts as a row, hence the one more. The comma within quotes does not split the
    // name, and the barcode keeps its leading zero.
    await holds({
      message: '',
      read: { count: count + 1, first: ['name', 'barcode', 'price'], last: ['ยา, ก', '0885', '12'] },
    });
    expect(user.page.workers()).toHaveLength(1);

    // The first file is exactly as long as the limit and is already refused. Every message differs
    // from the one before, so a message left standing cannot pass for the next.
    for (const [name, content, message] of [
      ['too-large.csv', 'a'.repeat(5_242_880), 'exceeds the 5MB limit'],
      ['items.xlsx', 'a', 'Only CSV files'],
      ['thai-code-page.csv', Buffer.from([0xc2, 0xd2, 0x2c, 0x31]), 'not in UTF-8'],
      ['empty.csv', '', 'is empty'],
      ['open-quote.csv', 'name\n"a,1\nb,2', 'in row 2'],
    ] as const) {
      await choose(name, content);
      await holds({ message: expect.stringContaining(message) });
    }
  });

  it('edits a cell from a list, by keys and by mouse', async () => {
    const cell = '.ag-cell[col-id=unit]';
    await user.show('import');
    await user.page.locator('.ag-cell[col-id=name]').hover();
    await reads('sv-tooltip-component', 'items:<i>1</i>');
    await user.click(cell);
    // The cases build on one another, as each starts from the value the last one left. "z" after
    // "b" fits no unit, Escape gives up, and going down and up again picks nothing, so Vial stays
    // three times. Two steps down reach Box, behind "Box of 10", and Tab takes it. An emptied
    // editor empties the cell.
    for (const [opening, keys, value] of [
      ['Enter', ['Enter'], 'Box'],
      ['v', ['Enter'], 'Vial'],
      ['b', ['z', 'Enter'], 'Vial'],
      ['b', ['ArrowDown', 'Escape'], 'Vial'],
      ['b', ['ArrowDown', 'ArrowUp', 'Enter'], 'Vial'],
      ['b', ['ArrowDown', 'ArrowDown', 'Tab'], 'Box'],
      ['Enter', ['Backspace', 'Enter'], ''],
    ] as const) {
      await user.key(opening);
      // The editor opens as a popup; keys sent before it has the focus would miss it.
      await user.page.waitForSelector('[role=combobox]:focus');
      await user.key(...keys);
      // The cell must have the focus back, since the next case opens the editor by a key pressed
      // there.
      await user.page.waitForSelector(`${cell}:focus`);
      await reads(cell, value);
    }
    await user.key('Enter');
    await user.click('[role=option]', 'ขวด');
    await reads(cell, 'ขวด');
  });
});
