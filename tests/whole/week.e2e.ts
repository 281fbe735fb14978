/*
 * Plays a shop's week through its tills while a set of books records the same events by hand, then
 * compares the two. The shop object carries server, tills and books from step to step, so the
 * order matters: each audit expects the books as the steps before it left them. The audits are
 * repeated on a till restored from the backup, and a tour of all pages ends the story.
 */
import { expect, it } from 'vitest';
import { backUp, restore } from '../backup/steps';
import { SUBMIT, openSettings } from '../settings/steps';
import { Server, type Till } from '../support';
import { tourOfAllPages } from './tour';
import * as audit from './week/audit';
import { orderGoods, receiveGoods, transferToMarket, writeReturnOrder } from './week/buying';
import { openShop } from './week/opening';
import * as selling from './week/selling';
import { SHOP } from './week/shop';

const HALF_AN_HOUR = 30 * 60 * 1000;

/**
 * The week's work is done on one calendar day, and so within one month and year. In the last hour of the Thai day the
 * shop stands one time zone further west, with its tills and its server: midnight is always further off than the
 * story may last.
 */
function serverFarFromMidnight(): Promise<Server> {
  // At 23:10 in the usual zone the clock one zone west reads 22:10, which leaves more than an hour
  // to midnight.
  const offset = new Date().getHours() === 23 ? 6 : 7;
  // The sign in these zone names is reversed: Etc/GMT-7 lies seven hours ahead of UTC. The server
  // gets the same offset in minutes, 420 or 360.
  process.env['TZ'] = `Etc/GMT-${offset}`;
  return Server.open('--utc-offset', String(offset * 60));
}

async function switchToEnglish(till: Till): Promise<void> {
  await openSettings(till, 'ภาษาไทยและภาษาอังกฤษ');
  await till.press('English');
  await till.click(SUBMIT);
  await till.answer('รีสตาร์ท');
  await till.reaches('/pos');
  await till.isFree();
}

it(
  'keeps a week of a shop with two tills as its own books do, on a computer restored from a backup too',
  { timeout: HALF_AN_HOUR },
  async () => {
    const shop = await openShop(await serverFarFromMidnight());
    await orderGoods(shop);
    await receiveGoods(shop);
    await selling.sellOnline(shop);
    await selling.heedAllergy(shop);
    const mistake = await selling.sellOffline(shop);
    await selling.quote(shop);
    await selling.deliverAndBill(shop);
    const market = await transferToMarket(shop);
    await selling.takeBack(shop, mistake);
    await writeReturnOrder(shop);
    await audit.purchasesAndPricesAgree(shop, shop.back);

    // The till that the backup step hands back takes the place of the front till for all that
    // follows.
    shop.front = await backUp(shop.front);
    await selling.sellReturnedGoods(shop);
    await audit.stockTabsAgree(shop, shop.front);
    await selling.sellAtMarket(shop, market);
    await audit.registersAgree(market, shop.front, [11]);
    await audit.dailyReportAgrees(market, shop.front);
    await shop.front.savanto.stop();

    const third = await restore({ server: shop.server }, SHOP);
    await audit.receiptsAgree(shop, third);
    await audit.dailyReportAgrees(shop, third);
    await audit.productReportAgrees(shop, third);
    await audit.stockTabsAgree(shop, third);
    await audit.stockCardsAgree(shop, third);
    await audit.inventoryReportAgrees(shop, third);
    await audit.registersAgree(shop, third);

    await switchToEnglish(third);
    const tours = await Promise.all([
      tourOfAllPages(shop.back, 'full-th', SHOP),
      tourOfAllPages(third, 'full-en', SHOP),
    ]);
    // Soft, so that faults of the Thai tour do not hide those of the English one.
    for (const tour of tours) expect.soft(tour).toEqual({ faults: [], withoutRecord: [] });
  },
);
