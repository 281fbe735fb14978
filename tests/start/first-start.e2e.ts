import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type CloudServerReady, ROUTES } from '../../contracts/cloud-api';
import { Savanto } from '../support/savanto';
import { Counter } from './steps';

const SERVER = path.resolve(import.meta.dirname, '../../dist/cloud/index.js');
const OWNER = ['malee@shop.test', 'opensesame'] as const;

const running: Savanto[] = [];
let folder: string;
let server: ChildProcess;
let address: string;

/** A server of its own, as several computers of a shop share one. */
function startServer(port = '0'): Promise<void> {
  server = spawn(process.execPath, [SERVER, '--data', folder, '--port', port], {
    stdio: ['ignore', 'ignore', 2, 'ipc'],
  });
  return new Promise(done =>
    server.once('message', message => {
      address = `http://127.0.0.1:${(message as CloudServerReady).port}`;
      done();
    }),
  );
}

async function stopServer(): Promise<void> {
  const ended = new Promise(done => server.once('exit', done));
  server.kill('SIGKILL');
  await ended;
}

/** For the scenes that begin after the registration. */
async function register(email: string, password: string): Promise<void> {
  const headers = { 'content-type': 'application/json' };
  const body = JSON.stringify({ email, password });
  expect(await fetch(address + ROUTES.signUp, { method: 'POST', headers, body })).toMatchObject({ ok: true });
}

async function open(dataFolder?: string): Promise<{ savanto: Savanto; counter: Counter }> {
  const savanto = Savanto.start({ dataFolder, env: { SAVANTO_SERVER: address } });
  running.push(savanto);
  return { savanto, counter: new Counter(await savanto.ready()) };
}

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'savanto-server-'));
  await startServer();
});

afterEach(async () => {
  for (const savanto of running.splice(0)) await savanto.stop();
  await stopServer();
  rmSync(folder, { recursive: true, force: true });
});

it('leads a new shop to the sale screen, at the next start without a question, and on a second computer', async () => {
  const { savanto, counter } = await open();
  await counter.register(...OWNER);
  await counter.signIn(...OWNER);
  await counter.beginAsOwner('4821');
  await savanto.stop({ keepData: true });

  const again = await open(savanto.dataFolder);
  await again.counter.reaches('/pos');
  expect(await again.counter.page.title()).toContain('เจ้าของร้าน — ร้านค้า');

  const second = await open();
  await second.counter.signIn(...OWNER);
  await second.counter.pick('เจ้าของร้าน', 'ร้านค้า');
  // The PIN was set on the other computer.
  await second.counter.enterPin('4821', 'ระบุรหัส PIN');
  await second.counter.reaches('/pos');
});

it('says in Thai why nobody gets in, and keeps what was typed', async () => {
  await register(...OWNER);
  const { counter } = await open();
  await counter.signIn(OWNER[0], 'opensesami');
  await counter.sees('รหัสผ่านไม่ถูกต้อง');
  await counter.signIn('somsri@shop.test', OWNER[1]);
  await counter.sees('ไม่พบบัญชีที่ใช้อีเมลนี้');
  const port = new URL(address).port;
  await stopServer();
  await counter.signIn(...OWNER);
  await counter.sees('ติดต่อเซิร์ฟเวอร์ไม่ได้');
  const typed = await counter.page.$$eval('sv-auth-modal input', fields => fields.map(({ value }) => value));
  expect(typed).toEqual(OWNER);

  await startServer(port);
  await counter.press('เข้าสู่ระบบ');
  await counter.reaches('/profile');
});

it('lets a new member of staff in after the account’s password, and with the right PIN only', async () => {
  await register(...OWNER);
  const { counter } = await open();
  await counter.signIn(...OWNER);
  await counter.reaches('/profile');
  // An address alone opens nothing that is behind the lock.
  await counter.page.evaluate(() => (location.hash = '#/profile/user'));
  await counter.press('เพิ่มโปรไฟล์พนักงานใหม่');
  await counter.fill({ 'sv-lock-page input': 'opensesami' });
  await counter.page.keyboard.press('Enter');
  await counter.sees('รหัสผ่านผู้ใช้งานไม่ถูกต้อง');
  await counter.fill({ 'sv-lock-page input': OWNER[1] });
  await counter.page.keyboard.press('Enter');
  await counter.page.waitForFunction(() => document.activeElement?.matches('sv-profile-form-component input'));
  await counter.page.keyboard.type('Somsri');
  await counter.page.keyboard.press('Enter');
  await counter.enterPin('7777', 'Somsri');
  await counter.pick('Somsri', 'ร้านค้า');
  await counter.enterPin('7778', 'ระบุรหัส PIN');
  await counter.sees('รหัส PIN ไม่ถูกต้อง');
  await counter.enterPin('7777', 'ระบุรหัส PIN');
  await counter.reaches('/pos');
});

it('gives the keyboard to a dialog and takes it back', async () => {
  const { counter } = await open();
  const { page } = counter;
  await counter.press('หรือทดลองใช้งานก่อน');
  await page.waitForSelector('ion-alert .alert-button:focus');
  await page.keyboard.press('Escape');
  await page.waitForSelector('ion-alert', { hidden: true });
  await counter.press('หรือทดลองใช้งานก่อน');
  await page.waitForSelector('ion-alert .alert-button:focus');
  await page.keyboard.press('Enter');
  await counter.pick('เจ้าของร้าน', 'ร้านยาตัวอย่าง');
  await counter.enterPin('1234', 'ระบุรหัส PIN');
  await counter.reaches('/pos');
  await counter.isFree();
  await page.click('#setting-button');
  await page.waitForSelector('sv-guest-modal', { visible: true });
  await page.keyboard.press('Escape');
  await page.waitForSelector('sv-guest-modal', { hidden: true });
  // F9 belongs to the sidebar again, and F5 reloads nothing.
  await page.evaluate(() => Object.assign(window, { isTheSamePage: true }));
  await page.keyboard.press('F5');
  await page.keyboard.press('F9');
  await page.waitForSelector('sv-sidebar .marked');
  expect(await page.evaluate(() => 'isTheSamePage' in window)).toBe(true);
});
