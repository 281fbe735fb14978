import { mkdirSync } from 'node:fs';
import { groupNames, readTexts } from '../../scripts/i18n';
import { OWNER, OWNER_PIN, until, type Till } from '../support';
import { addresses } from './addresses';

/** Steps of the start, and the page of another window. */
const PASSED = ['/preload', '/database_sync', '/customer_display'];

const OWNER_NAME = 'เจ้าของร้าน';
const BUTTON = 'profile.branch_component.button';

/** No address opens these: what is pressed on the staff page to come to them, and whether the password is given. */
const waysFromStaffPage = (branch: string): Record<string, { presses: string[]; staysLocked?: true }> => ({
  '/lock': { presses: [`${BUTTON}.add_new_staff`], staysLocked: true },
  '/profile/user': { presses: [`${BUTTON}.add_new_staff`] },
  '/profile/branch': { presses: [OWNER_NAME, `${BUTTON}.add_new_branch`] },
  '/user/manage/:contactId': { presses: [`${BUTTON}.manage_staff`, OWNER_NAME] },
  '/user/newpin/:userId': { presses: [OWNER_NAME, branch, 'profile.pin.button.forget_or_reset_pin'] },
});

const VALUES: [address: RegExp, values: string[]][] = [
  [/(?<=^\/inventory.*):tabSlug/, ['units', 'prices', 'stocks', 'histories']],
  [/(?<=^\/database\/customer.*):tabSlug/, ['drug_allergy', 'histories']],
  [/:reportSlug/, ['report9', 'report10', 'report11', 'report12', 'report13']],
];

const BUSY = 'ion-spinner, sv-loading, [aria-busy=true], [data-arriving]';
const DIALOG = ':is(ion-alert, ion-modal):not(.overlay-hidden)';
const LIST_ROW = '.sv-columns > :first-child .sv-row';

type Watched = Window & { unanswered?: Set<number> };

export interface Tour {
  /** A line for each page that has one. */
  faults: string[];
  /** The pages that show a record, and stayed closed because the shop has none. */
  withoutRecord: string[];
}

/**
 * Opens every page in the smallest window, as the owner, and reads it for what no user should see. With
 * `SAVANTO_PICTURES=FOLDER` a picture of each is left there.
 */
export async function tourOfAllPages(till: Till, name: string, branch = 'ร้านค้า'): Promise<Tour> {
  const tour: Tour = { faults: [], withoutRecord: [] };
  const pictures = process.env['SAVANTO_PICTURES'];
  if (pictures) mkdirSync(pictures, { recursive: true });
  const look = async (page: string) => {
    const faults = [...(await till.page.evaluate(faultsOfPage, groupNames())), ...till.savanto.takeErrors()];
    if (faults.length) tour.faults.push(`${page}: ${faults.join(', ')}`);
    if (pictures) await till.picture(`${pictures}/${name}${page.replace(/\W+/g, '-')}.png`);
  };
  await till.resize(1024, 600);
  await watchCalls(till);

  const ways = waysFromStaffPage(branch);
  const pages = (await addresses()).filter(page => ![...PASSED, '/profile'].includes(page) && !ways[page]);
  const ids = new Map<string, string | undefined>();
  for (const page of [...pages.flatMap(withValues), '/profile']) {
    const list = /^(\/promotion|.*?(?=\/view|\/edit)).*:/.exec(page)?.[1] ?? '';
    // A promotion is edited in the form of its own kind, which its row names.
    const kind = /^\/promotion\/(\w+)\/edit/.exec(page)?.[1].replace('_', '-').toUpperCase() ?? '';
    if (list && !ids.has(list + kind)) ids.set(list + kind, await firstRecord(till, list, kind));
    const id = ids.get(list + kind);
    if (list && !id) {
      tour.withoutRecord.push(page);
      continue;
    }
    await open(till, page.replace(/:\w+/, id ?? '$&'));
    await look(page);
  }

  const texts = readTexts((await till.page.$('html[lang=en]')) ? 'en-US' : 'th-TH');
  const say = (key: string) => String(texts.get(key) ?? key);
  for (const [page, { presses, staysLocked }] of Object.entries(ways)) {
    for (const key of presses) await till.press(say(key));
    await till.reaches('/lock');
    await (staysLocked ? isAtRest(till, page) : unlock(till));
    await look(page);
    await open(till, '/profile');
  }
  // The last way has led back to the owner's PIN.
  await till.enterPin(OWNER_PIN, say('profile.pin.title'));
  await till.reaches('/pos');
  await till.resize(1280, 720);
  return tour;
}

function withValues(address: string): string[] {
  const [place, values] = VALUES.find(([place]) => place.test(address)) ?? [];
  return place && values ? values.map(value => address.replace(place, value)) : [address];
}

/** As the list's first row with these words leads to it. */
async function firstRecord(till: Till, list: string, words: string): Promise<string | undefined> {
  await open(till, list);
  if (!(await till.texts(LIST_ROW)).some(row => row.includes(words))) return undefined;
  await till.click(LIST_ROW, words);
  return until(async () => /\/view\/([^/?]+)/.exec(till.page.url())?.[1], `a record of ${list}`);
}

async function open(till: Till, address: string): Promise<void> {
  for (let dialog; (dialog = await till.page.$(DIALOG));) {
    await till.key('Escape');
    await until(() => dialog!.evaluate(({ isConnected }) => !isConnected), `a dialog to go before ${address}`);
  }
  await till.goTo(address);
  // The router numbers the entry of the history once it has arrived.
  await until(() => till.page.evaluate(() => !!history.state), `the way to ${address}`);
  await isAtRest(till, address);
  if (!decodeURIComponent(till.page.url()).includes(`#${decodeURIComponent(address)}`))
    throw new Error(`${address} has led to ${till.page.url()}.`);
}

async function unlock(till: Till): Promise<void> {
  await till.fill({ 'sv-lock-page input': OWNER[1] });
  await till.key('Enter');
  await until(async () => !(await till.text('sv-lock-page')), 'the lock to open');
  await isAtRest(till, 'the page behind the lock');
}

/** For some frames on end nothing has changed, nothing turns, and the host owes no answer. */
async function isAtRest(till: Till, address: string): Promise<void> {
  const isQuiet = async (busy: string) => {
    let hasChanged = false;
    const changes = new MutationObserver(() => (hasChanged = true));
    changes.observe(document.body, { childList: true, subtree: true });
    for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame);
    changes.disconnect();
    const turns = [...document.querySelectorAll(busy)].some(sign => sign.checkVisibility({ visibilityProperty: true }));
    return !hasChanged && !turns && !(window as Watched).unanswered?.size;
  };
  await until(() => till.page.evaluate(isQuiet, BUSY), `${address} to stop loading`);
}

function watchCalls(till: Till): Promise<void> {
  return till.page.evaluate(() => {
    const unanswered = ((window as Watched).unanswered = new Set<number>());
    const hear = ({ data }: MessageEvent) => unanswered.delete(Number(/^{"kind":"answer","id":(\d+)/.exec(data)?.[1]));
    const { send } = WebSocket.prototype;
    WebSocket.prototype.send = function (data) {
      const call = /^{"kind":"call","id":(\d+)/.exec(String(data));
      if (call) unanswered.add(Number(call[1]));
      this.addEventListener('message', hear);
      send.call(this, data);
    };
  });
}

/** Runs in the page. */
function faultsOfPage(groups: string[]): string[] {
  const shown = (selector: string) =>
    [...document.querySelectorAll<HTMLElement>(selector)].filter(one =>
      one.checkVisibility({ visibilityProperty: true }),
    );
  const words = [
    document.body.innerText,
    ...shown('input, textarea').map(field => (field as HTMLInputElement).value),
    ...shown('input, textarea').map(field => (field as HTMLInputElement).placeholder),
    ...['title', 'aria-label'].flatMap(name => shown(`[${name}]`).map(one => one.getAttribute(name))),
  ].join('\n');
  const raw = new RegExp(
    `\\b(${groups.join('|')})(\\.\\w+)+|\\b(undefined|null|NaN|Invalid Date|INVALID DATE)\\b|{{|\\[object`,
    'g',
  );
  const tooWide = shown('html, body, .sv-columns, .sv-page, .sv-bar, .sv-body').filter(
    ({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1,
  );
  return [
    ...new Set(words.match(raw)),
    ...tooWide.map(({ localName, className }) => `${localName} (${className}) is too wide`),
    ...(shown('ion-router-outlet').some(({ innerText }) => innerText.trim()) ? [] : ['empty']),
  ];
}
