/*
 * Checks the server's accounts from outside, by HTTP requests to a server started for each test:
 * signing in, the life of tokens, the walls between accounts and a forgotten password. Requests go
 * out either bare, with a token given by hand, or through a till that holds the session of one
 * account. Where time matters, the test moves a clock of its own that the server reads, so that an
 * hour passes without waiting. Codes that would be mailed land in an array. Within a test the
 * steps build on each other, so their order matters.
 */
import { describe, expect, it } from 'vitest';
import { ROUTES, type RestApi, type SignedIn } from '../../contracts/cloud-api';
import { Till, send, startServer } from '../testing/till';

/**
 * The capital letter is meant: the first test expects the account to come back in small letters.
 */
const owner = { email: 'Owner@shop.example', password: 'secret-1' };

/**
 * Gives the server a clock and a letter box that the test holds. The server asks for the time
 * through a function that reads clock.now anew, so a change to that field takes effect at once.
 * Pass an array to see the mailed codes.
 */
async function clockedServer(mails: string[] = []) {
  const clock = { now: Date.parse('2026-03-05T10:00:00.000Z') };
  const server = await startServer({
    now: () => new Date(clock.now),
    mail: async (_, code) => void mails.push(code),
  });
  return { clock, server };
}

describe('signing in', () => {
  it('knows an account by its e-mail address, in any case of letters', async () => {
    const server = await startServer();
    const created = await send<SignedIn>(server, 'POST', ROUTES.signUp, owner);
    expect(created.body.account).toMatchObject({ email: 'owner@shop.example', isAnonymous: false });
    expect(created.body.account.uid).toMatch(/^[a-z0-9]{20,}$/);
    // Other letters and spaces around the address must still lead to the same account, uid
    // included.
    const signedIn = await send<SignedIn>(server, 'POST', ROUTES.signIn, { ...owner, email: ' OWNER@shop.example ' });
    expect(signedIn.body.account).toEqual(created.body.account);
  });

  it('says why it refuses, in the codes that the pages have words for', async () => {
    const server = await startServer();
    await send(server, 'POST', ROUTES.signUp, owner);
    // The cases need the owner's sign-up above: without it, the first wouldn't find the address in
    // use and the wrong password would meet no account. The reset is refused here because this
    // server was started without a way to send mail; the last test passes one and gets an ok.
    for (const [route, body, code] of [
      [ROUTES.signUp, owner, 'auth/email-already-in-use'],
      [ROUTES.signUp, { ...owner, email: 'owner' }, 'auth/invalid-email'],
      [ROUTES.signUp, { email: 'new@shop.example', password: '12345' }, 'auth/weak-password'],
      [ROUTES.signIn, { ...owner, password: 'secret-2' }, 'auth/wrong-password'],
      [ROUTES.signIn, { ...owner, email: 'nobody@shop.example' }, 'auth/user-not-found'],
      [ROUTES.resetPassword, owner, 'auth/operation-not-allowed'],
    ] as const)
      expect((await send(server, 'POST', route, body)).body).toEqual({ code, message: expect.any(String) });
  });

  it('slows down whoever guesses, and lets the owner in after the pause', async () => {
    const { clock, server } = await clockedServer();
    await send(server, 'POST', ROUTES.signUp, owner);
    const guesses = Array.from({ length: 8 }, (_, n) => ({ ...owner, password: `guess-${n}` }));
    const answers = await Promise.all(guesses.map(guess => send(server, 'POST', ROUTES.signIn, guess)));
    // The eight guesses go out at once, so which of them is slowed down isn't fixed; sorting
    // leaves only the counts, five judged and three put off.
    expect(answers.map(({ status }) => status).sort()).toEqual([400, 400, 400, 400, 400, 429, 429, 429]);
    // During the pause the right password is refused too, so the answer doesn't tell a guesser
    // that it was right.
    expect(await send(server, 'POST', ROUTES.signIn, owner)).toMatchObject({
      status: 429,
      body: { code: 'auth/too-many-requests' },
    });
    clock.now += 2000;
    expect((await send(server, 'POST', ROUTES.signIn, owner)).status).toBe(200);

    // Brings the pause back before the clock jumps. A pause that ends at a fixed time would
    // otherwise last a whole day longer once the clock is set back.
    await Promise.all(guesses.map(guess => send(server, 'POST', ROUTES.signIn, guess)));
    clock.now -= 24 * 3_600_000; // The computer's clock was wrong and has been set back.
    expect((await send(server, 'POST', ROUTES.signIn, owner)).status).toBe(200);
  });

  it('turns the demo account into a registered one without its records, also when asked twice', async () => {
    const till = await Till.open(await startServer(), 3);
    await till.put({ _id: 'items:1' });
    const taken = { ...owner, email: 'taken@shop.example' };
    await send(till.server, 'POST', ROUTES.signUp, taken);
    // An address that is in use is a conflict, and a failed link must leave the demo account with
    // its record.
    expect((await till.send('POST', ROUTES.link, taken)).status).toBe(409);
    expect(await till.find('items')).toHaveLength(1);

    const linked = await till.send('POST', ROUTES.link, owner);
    // The uid stays the same, so the session that the till already holds belongs to the registered
    // account from now on.
    expect(linked.body).toMatchObject({ account: { uid: till.session.account.uid, isAnonymous: false } });
    const { body } = await send<SignedIn>(till.server, 'POST', ROUTES.signIn, owner);
    const shop = new Till(till.server, body);
    await shop.put({ _id: 'items:2' });
    // The second request comes after the shop has written a record of its own. Were the records
    // cleared again, items:2 would be lost; the expected list also shows that items:1 went with
    // the first link.
    await till.send('POST', ROUTES.link, owner);
    expect(await shop.find('items')).toMatchObject([{ _id: 'items:2' }]);
  });
});

describe('tokens', () => {
  // Follows two tokens of one session: the idToken from signing in and the access token that
  // user/init gives for it. They open different routes and last differently, but signing out ends
  // both.
  it('end after an hour and with the session; a refused one is a 403', async () => {
    const { clock, server } = await clockedServer();
    const till = await Till.open(server);
    const { refreshToken, idToken } = till.session;
    const init = await send<RestApi['user/init']['answer']>(server, 'POST', `${ROUTES.api}user/init`, {
      token: idToken,
    });
    const access = init.body.access_token;
    const status = async (token?: string, route: string = ROUTES.status) =>
      (await send(server, 'GET', route, undefined, token)).status;
    const stocks = async (token: string) =>
      (await send(server, 'POST', `${ROUTES.api}inventory/stocks`, { branchId: '', items: [] }, token)).status;

    // The status route refuses a missing, an unknown and an access token alike and takes the
    // idToken only, whereas the stocks route below takes either.
    expect(await Promise.all([status(), status('x'), status(access), status(idToken)])).toEqual([403, 403, 403, 200]);
    expect([await stocks(access), await stocks(idToken)]).toEqual([200, 200]);
    // One second past the hour: the idToken has ended, while the access token still works.
    clock.now += 3_601_000;
    expect([await status(idToken), await stocks(access)]).toEqual([403, 200]);

    const renewed = await send<SignedIn>(server, 'POST', ROUTES.refresh, { refreshToken });
    // Renewing gives a new idToken but keeps the refresh token, so a till needn't store another
    // one.
    expect(renewed.body.refreshToken).toBe(refreshToken);
    expect(await status(renewed.body.idToken)).toBe(200);
    expect((await send(server, 'POST', ROUTES.refresh, { refreshToken: `${refreshToken}x` })).status).toBe(403);

    await send(server, 'POST', ROUTES.signOut, undefined, renewed.body.idToken);
    // The renewed idToken and the access token still had time left, so it is the end of the
    // session that shuts them out.
    expect([await status(renewed.body.idToken), await stocks(access)]).toEqual([403, 403]);
    expect((await send(server, 'POST', ROUTES.refresh, { refreshToken })).status).toBe(403);
  });

  it('open one account only, whatever is asked for', async () => {
    const server = await startServer();
    const [mine, theirs] = [await Till.open(server), await Till.register(server)];
    const root = `userData/${theirs.session.account.uid}`;
    await theirs.put({ _id: 'contacts:profile' });
    await theirs.send('PUT', `${ROUTES.files}?path=contacts/profile/avatar.jpg`, 'picture');

    // Three ways to name the other shop's record: by the same id, with the path of its account in
    // front, and by climbing out of one's own folder. Each must find nothing before the write; the
    // write then succeeds, but has to land in the writer's own account.
    for (const id of ['contacts:profile', `${root}/contacts:profile`, `contacts:../../${root}/contacts/profile`]) {
      expect(await mine.get(id)).toBeUndefined();
      expect((await mine.put({ _id: id })).status).toBe(200);
    }
    // Encoded, so that the slashes and dots reach the server as the value of one parameter and
    // aren't changed on the way as part of the address.
    const file = encodeURIComponent(`../${theirs.session.account.uid}/contacts/profile/avatar.jpg`);
    expect((await mine.send('GET', `${ROUTES.files}?path=${file}`)).status).toBe(404);
    expect((await mine.send('GET', `${ROUTES.files}?path=contacts/profile/avatar.jpg`)).status).toBe(404);
    // Still one contact: none of the three writes above has added anything to the other account.
    expect(await theirs.find('contacts')).toHaveLength(1);
  });
});

// Asks for two codes in a row, so that the test can show what happens to the unused one when the
// other is redeemed. The clock stands still until the last step; up to there, nothing is refused
// for its age.
it('a forgotten password is set anew once, through the address in the mail, and ends all sessions', async () => {
  const mails: string[] = [];
  const { clock, server } = await clockedServer(mails);
  const { body: session } = await send<SignedIn>(server, 'POST', ROUTES.signUp, owner);
  for (let times = 0; times < 2; times++)
    expect((await send(server, 'POST', ROUTES.resetPassword, { email: owner.email })).body).toEqual({ ok: true });

  const choose = async (code: string, password: string) => {
    const answer = await fetch(`${server.address}/accounts/new-password`, {
      method: 'POST',
      body: new URLSearchParams({ code, password }),
    });
    return answer.status;
  };
  const [code = '', secondCode = ''] = mails;
  // The code in the address can be any text. If the page shows it, it must not become markup.
  expect(await (await fetch(`${server.address}/accounts/new-password?code="><script>`)).text()).not.toContain(
    '<script>',
  );
  expect(await choose('wrong', 'secret-2')).toBe(400);
  expect(await choose(code, 'secret-2')).toBe(200);
  // Choosing a password uses up the mailed code and also voids the second one, though nobody has
  // used it.
  for (const old of [code, secondCode]) expect(await choose(old, 'secret-3')).toBe(400);
  expect((await send(server, 'GET', ROUTES.status, undefined, session.idToken)).status).toBe(403);
  expect((await send(server, 'POST', ROUTES.signIn, { ...owner, password: 'secret-2' })).status).toBe(200);

  await send(server, 'POST', ROUTES.resetPassword, { email: owner.email });
  clock.now += 3_601_000;
  // The third mail, since the loop above has caused the first two. Its code is unused but a second
  // more than an hour old, and is refused like a wrong one.
  expect(await choose(mails[2] ?? '', 'secret-4')).toBe(400);
});
