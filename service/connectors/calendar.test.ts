/*
 * Tries the sign-in page, the adding of an event and the news of a calendar against an imitated
 * Google. Calendar requests go to `google`, token requests are caught by a replaced `fetch`, and
 * what they leave in `events` and `asked` is shared by both tests. The first test goes through the
 * service by HTTP, the second calls the adapter directly. Their order counts: the first expects
 * that no token was asked for before its `check`, and the second asks for some.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { automationsPath } from '#contract/automations/address.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../startTestService.ts';
import { type GoogleEvent, googleCalendar } from './calendar.ts';
import { startTestApp } from './startTestApp.ts';

let service: Awaited<ReturnType<typeof startTestService>>;
let google: Awaited<ReturnType<typeof startTestApp>>;
const events: GoogleEvent[] = [];
const asked: URLSearchParams[] = [];

/** Google gives tokens for a code, and for what lasts. */
function answerToken(fields: URLSearchParams) {
  asked.push(fields);
  const answer = { access_token: 'access', refresh_token: 'lasting', expires_in: 3600 };
  // The token `gone` plays a sign-in that was withdrawn: `invalid_grant` is what the adapter turns
  // into a `TokenRefused`.
  return fields.get('refresh_token') === 'gone' ? Response.json({ error: 'invalid_grant' }, { status: 400 }) : Response.json(answer);
}

/**
 * Kept before the replacement below, which would otherwise call itself for other addresses.
 */
const fetchOthers = globalThis.fetch;

beforeAll(async () => {
  google = await startTestApp('access', { status: 401, answer: {} }, ({ path, body }) => {
    if (path === 'calendars/primary') return { timeZone: 'Europe/Berlin' };
    if (path !== 'calendars/primary/events') return events.find(({ id }) => path === `calendars/primary/events/${id}`);
    // The whole list, whatever times were asked for: which events are told rests on the adapter's
    // own filter.
    if (!body.id) return { items: events };
    // An id that is taken adds nothing, so the second `send` has to find the first event by its
    // id.
    if (events.some(({ id }) => id === body.id)) return undefined;
    events.push({ ...body, created: new Date().toISOString(), htmlLink: 'https://calendar.example/1' } as unknown as GoogleEvent);
    return events.at(-1);
  });
  vi.stubGlobal('fetch', async (address: string | URL, options?: RequestInit) => {
    if (String(address) !== 'http://tokens.example/') return fetchOthers(address, options);
    return answerToken(options?.body as URLSearchParams);
  });
  // The adapter reads these at each use, so they can be set after its import. With a `CLIENT_ID`,
  // the page counts as set up.
  for (const [name, value] of Object.entries({ API: google.url, TOKENS: 'http://tokens.example/', CLIENT_ID: 'quazel' }))
    vi.stubEnv(`QZ_CALENDAR_${name}`, value);
  vi.stubEnv('QZ_AI', 'off');
  service = await startTestService();
});

afterAll(async () => {
  await service.close();
  google.close();
  vi.unstubAllGlobals();
});

async function ask(name: string, user: UserRecord, fields: object) {
  const headers = { 'content-type': 'application/json', ...proofOf(user) };
  const body = JSON.stringify({ appId: 'calendar', ...fields });
  return (await fetch(service.url + automationsPath.slice(1) + name, { method: 'POST', headers, body })).json();
}

test('a sign-in page connects who has begun it, with what their own browser brings back, once', async () => {
  const [ada, eve] = [await service.signUp('ada@example.com'), await service.signUp('eve@example.com')];
  // Plain http on this machine, as `begin` demands. The address has a query of its own, to which
  // the ticket is added.
  const begin = (user: UserRecord, back = 'http://127.0.0.1:9/signedin?state=mine') => ask('connect', user, { initParams: {}, back });
  expect(await begin(ada, 'https://eve.example/')).toMatchObject({ error: expect.stringContaining('on your computer') });
  const page = new URL((await begin(ada)).url);
  const redirect = page.searchParams.get('redirect_uri') as string;
  // Redirects are not followed, so that the ticket can be read from the `location` header.
  const comeBack = (query: string) => fetch(`${redirect}?${query}`, { redirect: 'manual' });
  const ticketOf = ({ headers }: Response) => new URL(headers.get('location') as string).searchParams.get('ticket');
  const code = `code=c1&state=${page.searchParams.get('state')}`;
  expect(await (await comeBack('code=c1&state=guessed')).text()).toContain('This sign-in is over.');
  const ticket = ticketOf(await comeBack(code));
  expect(await (await comeBack(code)).text()).toContain('This sign-in is over.');
  // Nothing counts before it has come back to the machine of the user who began.
  expect(asked).toEqual([]);
  expect(await ask('check', ada, {})).toEqual({ connected: false });
  // Somebody else's ticket is refused without being used up, so it still works for `ada` in the
  // next line.
  expect(await ask('check', eve, { ticket })).toEqual({ connected: false });
  expect(await ask('check', ada, { ticket })).toEqual({ connected: true, resumed: 0 });
  expect(await ask('check', ada, { ticket })).toEqual({ connected: false });
  // The verifier sent with the code has to hash to the challenge that the page was given.
  const proof = createHash('sha256').update(asked[0]?.get('code_verifier') as string);
  expect(proof.digest('base64url')).toBe(page.searchParams.get('code_challenge'));

  // Without a code there is still a ticket, but `finish` refuses before it asks for a token.
  const refused = new URL((await begin(eve)).url).searchParams.get('state');
  const none = ticketOf(await comeBack(`error=access_denied&state=${refused}`));
  expect(await ask('check', eve, { ticket: none })).toEqual({ connected: false, error: 'You have not given access.' });
});

test('events are told when they come and when they end; a second try adds none', async () => {
  const signIn = { refreshToken: 'lasting' };
  const when = { kind: 'app', app: 'calendar' } as const;
  // Negative minutes lie ahead: `ago(-60)` is in an hour.
  const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  const meeting = { created: ago(2), start: { dateTime: ago(30) } };
  events.push({ ...meeting, id: 'over', summary: 'Review', end: { dateTime: ago(1) } });
  // Created 90 minutes ago and ending in an hour, it is no news for somebody who last looked five
  // minutes ago.
  events.push({ ...meeting, id: 'long', summary: 'Workshop', created: ago(90), end: { dateTime: ago(-60) } });
  const board = { title: 'Plan', address: 'http://localhost/#/board/1' };
  // The id keeps `0a1b` of this key and drops `-xyz`, which makes `qlboard0a1b`.
  const sending = { action: 'event', config: {}, key: '0a1b-xyz', board, picture: undefined, signal: new AbortController().signal };
  expect(await googleCalendar.send(signIn, sending)).toBe('https://calendar.example/1');
  expect(await googleCalendar.send(signIn, sending)).toBe('https://calendar.example/1');
  expect(events).toHaveLength(3);
  const titles = async (event: string) =>
    (await googleCalendar.news?.(signIn, { ...when, event }, ago(5)))?.events.map(({ fields }) => fields.title);
  // The event sent above is just as new, but is left out for the start of its id. It is missing
  // below too, as a whole day has no time at which it ends.
  expect(await titles('added')).toEqual(['Review']);
  expect(await titles('ends')).toEqual(['Review']);
  await expect(googleCalendar.news?.({ refreshToken: 'gone' }, { ...when, event: 'ends' }, ago(5))).rejects.toThrow(
    'does not accept this sign-in',
  );
});
