/*
 * Takes one shop through three updates while its cloud server is down: a damaged archive, the same
 * one made whole, and one whose code throws at once. The feed is a second server, so updates stay
 * reachable during the outage. A cart left open is compared after each restart, and a receipt sold
 * offline must reach the cloud once the server is back.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { expect, it } from 'vitest';
import { PARACETAMOL, stockPharmacy } from '../pos/pharmacy';
import { cartOf, ringUp, sell } from '../pos/steps';
import { Server } from '../support/server';
import { Till } from '../support/till';
import { until } from '../support/until';
import { acceptUpdate, OWN_VERSION, Publisher, versionOf } from './steps';

it('refuses a tampered release, takes a good one and drops one that crashes, and loses no sale over it', async () => {
  const [server, feed] = await Promise.all([Server.open(), Server.open()]);
  const publisher = new Publisher(path.join(feed.folder, 'updates'));
  await publisher.release('900.1.0');
  publisher.tamper('900.1.0');
  const env = { ...publisher.env, SAVANTO_UPDATE_FEED: `${feed.address}/updates` };
  let till = await stockPharmacy(await Till.newShop({ server, starter: true, env }));
  // Registering the shop needed this server, so it goes down only now.
  await server.stop();
  till.savanto.expectErrors(/not the one that was signed/, /server cannot be reached/);
  const receipt = await sell(till, [PARACETAMOL]);
  await ringUp(till, PARACETAMOL, PARACETAMOL);
  const cart = await cartOf(till);

  expect(await acceptUpdate(till)).toContain(`จากเวอร์ชัน ${OWN_VERSION} เป็น 900.1.0`);
  await till.sees('โปรดลองใหม่อีกครั้ง', 'ion-alert');
  expect(await versionOf(till)).toBe(OWN_VERSION);

  publisher.tamper('900.1.0');
  till = await till.restartsAfter(async () => {
    await till.click('ion-alert .alert-button', 'อัพเดทอีกครั้ง');
    await until(() => till.savanto.log().includes('900.1.0 is installed'), 'the installation', 120_000);
    // The new version finds it when it looks for updates.
    await publisher.release('900.2.0', 'throw new Error("Broken");');
  });
  expect(await versionOf(till)).toBe('900.1.0');
  await expect.poll(() => cartOf(till)).toEqual(cart);

  till = await till.restartsAfter(() => acceptUpdate(till));
  expect(await till.savanto.answerMessage('ตกลง')).toContain('เวอร์ชัน 900.2.0 เปิดใช้งานไม่สำเร็จ');
  expect(await versionOf(till)).toBe('900.1.0');
  await expect.poll(() => cartOf(till)).toEqual(cart);
  await expect
    .poll(() => readdirSync(path.join(till.savanto.dataFolder, 'versions')))
    .toEqual(['900.1.0', 'current.json']);
  // The log covers both restarts, so it holds one closing for each of the two.
  expect(till.savanto.log().match(/renderer confirmed database closed/g)).toHaveLength(2);

  // It comes back on the port it was given at first, so the address in the till's environment
  // still holds.
  await server.start();
  const arrived = () => till.savanto.call('cloud', 'query', till.account, { collection: 'receipts', where: [] });
  // The lists must match in length too, so a receipt stored twice would fail here.
  await expect.poll(arrived).toMatchObject([{ data: { _id: receipt._id } }]);
});
