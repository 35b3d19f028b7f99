/*
 * Connects Google Calendar: signs in on Google's page, reads and adds events, and tells
 * automations what was added or has ended. Of a sign-in only the refresh token is kept; `ask`
 * trades it for short-lived access, which later calls share through the `access` map. Reading and
 * news both fetch through `eventsOf` and shape the result with `itemOf`; they differ in the times
 * they ask for. `page.address` and `page.finish` belong together: the first sends the challenge
 * whose verifier the second has to show.
 */
import type { Idea } from '#contract/automations/catalogue.ts';
import { matchesSearch } from '#contract/search.ts';
import type { AppTrigger, News, ReadItem } from '../automations/apps.ts';
import { askTool, TokenRefused } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { Refusal } from '../Refusal.ts';
import type { AppAdapter } from './AppAdapter.ts';

interface SignIn {
  readonly refreshToken: string;
}

/** What is read of Google's answers. A whole day has a date and no time. */
export interface GoogleEvent {
  readonly id: string;
  readonly status?: string;
  readonly summary?: string;
  readonly description?: string;
  readonly location?: string;
  readonly htmlLink?: string;
  /**
   * Tells an event that is new from one that was merely changed, which `updatedMin` brings as
   * well.
   */
  readonly created?: string;
  readonly start?: { readonly date?: string; readonly dateTime?: string };
  readonly end?: { readonly date?: string; readonly dateTime?: string };
  readonly attendees?: readonly { readonly displayName?: string; readonly email?: string }[];
}

const day = 86_400_000;
/**
 * The second scope is for `pick`, which lists the user's calendars; the first covers reading and
 * adding events.
 */
const scopes = ['calendar.events', 'calendar.calendarlist.readonly'].map((name) => `https://www.googleapis.com/auth/${name}`);
/**
 * Read anew at each call. An empty variable counts as one that is not set, so the usual value
 * holds.
 */
const setting = (name: string, usual = '') => process.env[`QZ_CALENDAR_${name}`] || usual;
/** How the ids begin that we give, of letters up to v: what automations add must not start them again. */
const ownIds = 'qlboard';

const ideas: readonly Idea[] = [
  {
    label: 'Notes for each meeting',
    sub: 'A place for what comes up in it',
    type: 'notes',
    prompt: 'Questions to prepare for these events: for each, what we want to reach and what has to be there.',
  },
  { label: 'A plan', sub: 'What comes when', type: 'timeline', prompt: 'These events in their order, each with what it is about.' },
];
const api = 'Calendar API v3';

export const googleCalendar: AppAdapter<SignIn> = {
  category: 'time',
  app: {
    id: 'calendar',
    name: 'Google Calendar',
    item: 'event',
    items: 'events',
    events: [
      {
        id: 'added',
        label: 'an event is added',
        api,
        reads: { say: 'that event', ideas },
        watch: { picker: 'calendars', say: 'to “{name}”', any: true },
      },
      {
        id: 'ends',
        label: 'an event ends',
        api,
        often: true,
        reads: { say: 'that event', ideas },
        watch: { picker: 'calendars', say: 'in “{name}”', any: true },
      },
    ],
    queries: [
      { id: 'next', name: 'The next seven days', line: 'What is coming in your calendar.', say: 'the events of the next seven days' },
      { id: 'last', name: 'The last seven days', line: 'What has been.', say: 'the events of the last seven days' },
      {
        id: 'search',
        name: 'Events about something',
        line: 'Those with your words, from a month ago on.',
        say: 'events about “{text}”',
        ask: { label: 'Words', placeholder: 'interview', chips: ['interview', 'review', 'workshop'] },
      },
    ].map((query) => ({ ...query, isListed: true, api, ideas })),
    actions: [
      {
        id: 'event',
        label: 'put it into Google Calendar',
        apis: [api],
        fields: [
          { key: 'title', label: 'Title' },
          { key: 'note', label: 'Description', long: true },
        ],
      },
    ],
    pickers: [{ id: 'calendars', name: 'calendar' }],
    guidance: {
      placeholder: 'Ask about your calendar…',
      tips: ['What is coming in the next seven days?', 'A timeline of my next seven days', 'What should I prepare for this week?'],
    },
  },

  // `Connections.connect` ends here if it is called for this app; the way in is `page`, whose
  // result goes to `Connections.keep`.
  signIn: async () => {
    throw new Refusal('Google Calendar has a page of its own to sign in.');
  },

  page: {
    isSetUp: () => setting('CLIENT_ID') !== '',
    // Google gives a refresh token only for `offline` access, and to somebody who has agreed
    // before only if `consent` is asked for again. Without these two, `finish` would refuse a
    // second sign-in.
    address({ state, redirect, challenge }) {
      const fields = {
        client_id: setting('CLIENT_ID'),
        redirect_uri: redirect,
        response_type: 'code',
        scope: scopes.join(' '),
        state,
        access_type: 'offline',
        prompt: 'consent',
        code_challenge: challenge,
        code_challenge_method: 'S256',
      };
      return `${setting('SIGN_IN', 'https://accounts.google.com/o/oauth2/v2/auth')}?${new URLSearchParams(fields)}`;
    },
    // The `redirect` has to be the one that `address` was given, or Google refuses the code. The
    // access token that comes along is not used: the first `ask` gets its own.
    async finish({ code, redirect, verifier }) {
      const answer = await askForToken({ grant_type: 'authorization_code', code, redirect_uri: redirect, code_verifier: verifier });
      if (!answer.refresh_token) throw new Refusal('Google has given no lasting access. Try again.');
      return { refreshToken: answer.refresh_token };
    },
  },

  // Without a query, this reads the latest event of the past seven days, from the watched calendar
  // if there is one. Queries read the primary calendar.
  async read(signIn, { read, when }) {
    const now = Date.now();
    const query = read && 'query' in read ? read : undefined;
    const time = (value: number) => new Date(value).toISOString();
    const upcoming = { timeMin: time(now), timeMax: time(now + 7 * day) };
    const past = { timeMin: time(now - 7 * day), timeMax: time(now) };
    // A search has no end, so it also finds what is still to come. `past` serves both the query
    // `last` and the reading without a query.
    const asked =
      query?.query === 'search' ? { timeMin: time(now - 30 * day), q: query.text ?? '' } : query?.query === 'next' ? upcoming : past;
    const found = await eventsOf(signIn, (!query && when.kind === 'app' && when.watch?.id) || 'primary', asked);
    if (!query) return found.slice(-1).map(itemOf);
    // Events come by their start, the earliest first. So the nearest ones are at the end for
    // `last` and at the beginning for `next`: with a count of 5, the last five or the first five.
    return (query.query === 'last' ? found.slice(-(query.count ?? 100)) : found.slice(0, query.count ?? 100)).map(itemOf);
  },

  itemFields: async () => [
    { path: 'title', label: 'Title' },
    { path: 'day', label: 'Day' },
    { path: 'end', label: 'Last day' },
    { path: 'description', label: 'Description' },
    { path: 'location', label: 'Location' },
    { path: 'people', label: 'People' },
  ],

  // Google is asked for the list as it is, and the search is done here, on the names.
  async pick(signIn, { q }) {
    const { items = [] } = await ask<{ items?: { id: string; summary: string }[] }>(signIn, 'users/me/calendarList?maxResults=250');
    const named = items.map(({ id, summary }) => ({ id, name: summary }));
    return named.filter(({ name }) => matchesSearch(name, q));
  },

  news: (signIn, when, place) => newsOf(signIn, when, place),

  async send(signIn, { config, key, board }) {
    // The same id each time, so that a second try adds nothing.
    const id = ownIds + key.replace(/[^a-v\d]/g, '');
    const { timeZone } = await ask<{ timeZone: string }>(signIn, 'calendars/primary');
    // Today where the calendar is, which may be another day than on the server. The Swedish form
    // is year, month, day with hyphens, as Google wants a date.
    const date = new Date().toLocaleDateString('sv', { timeZone });
    // The end of a whole day is the day after it: an event on the 31st ends on the 1st. A date
    // alone is parsed as UTC, so adding 24 hours gives the next day even when clocks change.
    const end = new Date(Date.parse(date) + day).toISOString().slice(0, 10);
    const summary = String(config.title ?? '').trim() || board.title;
    const description = [String(config.note ?? '').trim(), board.title, board.address].filter(Boolean).join('\n\n');
    // `transparent` leaves the user free at that time, so the entry blocks no day.
    const event = { id, summary, description, start: { date }, end: { date: end }, transparency: 'transparent' };
    // The event may be there although adding it failed: from an earlier try, or because the answer
    // was lost. If its id is found, that counts as success. Otherwise the first error is thrown,
    // not that of the lookup.
    const added = await ask<GoogleEvent>(signIn, 'calendars/primary/events', event).catch(async (error) => {
      const known = await ask<GoogleEvent>(signIn, `calendars/primary/events/${id}`).catch(() => undefined);
      if (!known) throw error;
      return known;
    });
    return added.htmlLink;
  },
};

/** Access lasts an hour, and is asked for again with what lasts. */
const access = new Map<string, { readonly token: string; readonly until: number }>();

async function ask<Answer>(signIn: SignIn, path: string, body?: object): Promise<Answer> {
  const { refreshToken } = signIn;
  let known = access.get(refreshToken);
  if (!known || known.until < Date.now()) {
    const { access_token, expires_in = 3600 } = await askForToken({ grant_type: 'refresh_token', refresh_token: refreshToken });
    // Given up two minutes early, so that it does not run out on the way: 3600 seconds count as
    // 3480.
    known = { token: access_token, until: Date.now() + (expires_in - 120) * 1000 };
    access.set(refreshToken, known);
  }
  const address = `${setting('API', 'https://www.googleapis.com/calendar/v3')}/${path}`;
  try {
    return await askTool<Answer>('Google Calendar', address, { Authorization: `Bearer ${known.token}` }, body);
  } catch (error) {
    // A refused token must not be used again until its time is over. This call still fails; the
    // next one asks for new access.
    if (error instanceof TokenRefused) access.delete(refreshToken);
    throw error;
  }
}

interface TokenAnswer {
  readonly access_token: string;
  readonly refresh_token?: string;
  readonly expires_in?: number;
}

/**
 * Serves both grants, the code of a new sign-in and the refresh token of a kept one. Only
 * `invalid_grant` becomes a `TokenRefused`; other trouble is a plain `Refusal`, which does not say
 * that the sign-in is over.
 */
async function askForToken(fields: Record<string, string>): Promise<TokenAnswer> {
  const body = new URLSearchParams({ ...fields, client_id: setting('CLIENT_ID'), client_secret: setting('CLIENT_SECRET') });
  // The body carries secrets, so a redirect is an error and they are not passed on to another
  // address.
  const options = { method: 'POST', body, redirect: 'error', signal: AbortSignal.timeout(30_000) } as const;
  const response = await fetch(setting('TOKENS', 'https://oauth2.googleapis.com/token'), options).catch(() => undefined);
  if (!response) throw new Refusal('Google cannot be reached.');
  // An answer that is no JSON becomes an empty one, and ends in the refusal with its status.
  const answer = await response.json().catch(() => ({}));
  if (response.ok && answer.access_token) return answer;
  if (answer.error === 'invalid_grant') throw new TokenRefused('Google does not accept this sign-in.');
  throw new Refusal(`Google answers with status ${response.status}.`);
}

async function eventsOf(signIn: SignIn, id: string, asked: Record<string, string>): Promise<GoogleEvent[]> {
  const events: GoogleEvent[] = [];
  let pageToken = '';
  do {
    // `asked` comes after the usual values so that it can replace them, as `newsOf` does with the
    // order and `singleEvents`. The page token stays out of the first request.
    const query = new URLSearchParams({
      singleEvents: 'true',
      orderBy: 'startTime',
      maxResults: '250',
      ...asked,
      ...(pageToken && { pageToken }),
    });
    const answer = await ask<{ items?: GoogleEvent[]; nextPageToken?: string }>(
      signIn,
      `calendars/${encodeURIComponent(id)}/events?${query}`,
    );
    events.push(...(answer.items ?? []));
    // Goes on until there is no further page or 1000 events are reached, which full pages of 250
    // do after four requests.
    pageToken = answer.nextPageToken ?? '';
  } while (pageToken && events.length < 1000);
  return events.filter(({ status }) => status !== 'cancelled');
}

/** The place is a time: all until then has been told. */
async function newsOf(signIn: SignIn, { event, watch }: AppTrigger, place: string | undefined): Promise<News> {
  // Taken before Google is asked: what is added during the request lies after `now` and is left
  // for the next look.
  const now = new Date().toISOString();
  // The first look only sets the place, so nothing older is told.
  if (!place) return { place: now, events: [] };
  const id = watch?.id ?? 'primary';
  // After the place, up to and including `now`. As `now` is the next place, a moment on the border
  // belongs to one look alone. A missing time is never within.
  const isWithin = (time = '') => time !== '' && Date.parse(time) > Date.parse(place) && Date.parse(time) <= Date.parse(now);
  if (event === 'ends') {
    // Google's bounds find what was going on in between, so the end is checked again. Whole days
    // have no `dateTime` and are not told as ended.
    const found = await eventsOf(signIn, id, { timeMin: place, timeMax: now });
    return { place: now, events: found.filter(({ end }) => isWithin(end?.dateTime)).map(itemOf) };
  }
  // An event that repeats is told once, and not for each of its times.
  const found = await eventsOf(signIn, id, { updatedMin: place, singleEvents: 'false', orderBy: 'updated' });
  // Changed events come too, so `created` decides. Those with our own ids are left out, or an
  // automation that adds events could start itself.
  const added = found.filter(({ id, created }) => isWithin(created) && !id.startsWith(ownIds));
  return { place: now, events: added.map(itemOf) };
}

function itemOf({ summary = 'Untitled', description = '', location = '', start, end, attendees = [] }: GoogleEvent): ReadItem {
  // A time is shown as Google writes it, without its offset: `T09:30:00+02:00` becomes ` 09:30`
  // after the date.
  const written = (time: GoogleEvent['start']) => time?.date ?? time?.dateTime?.slice(0, 16).replace('T', ' ') ?? '';
  // A whole day ends where the next begins.
  const last = end?.date ? new Date(Date.parse(end.date) - day).toISOString().slice(0, 10) : written(end);
  const people = attendees.map(({ displayName, email = '' }) => displayName ?? email).join(', ');
  // Line breaks are kept before the other tags go, and the cut comes last, so the 4000 characters
  // are counted without markup.
  const body = description
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<[^<>]*>/g, '')
    .slice(0, 4000);
  // A single whole day shows one date: starting on the 3rd and ending on the 4th, its last day is
  // the 3rd again. Empty lines are dropped from the text, while the fields keep their empty
  // values.
  const lines = [
    `${summary}, ${written(start)}${last === written(start) ? '' : ` to ${last}`}`,
    location && `At: ${location}`,
    people && `With: ${people}`,
    body,
  ];
  return {
    text: lines.filter(Boolean).join('\n'),
    fields: { title: summary, day: written(start).slice(0, 10), end: last.slice(0, 10), description: body, location, people },
  };
}
