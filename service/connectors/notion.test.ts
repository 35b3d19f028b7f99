/*
 * Tests the Notion connector against a small server that answers the few paths it asks for. `put`
 * writes rows into the shared map, the fake query sorts and filters them by time, and `follow`
 * plays an automation that hands its place from call to call. The tests share `rows` and `made`
 * and run in order: the second reads the row that the first has left behind.
 */
import type { PageObjectResponse } from '@notionhq/client';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppTrigger } from '../automations/apps.ts';
import { ThingGone } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { notion } from './notion.ts';
import { startTestApp } from './startTestApp.ts';

let server: Awaited<ReturnType<typeof startTestApp>>;
const rows = new Map<string, PageObjectResponse>();
/**
 * The bodies of the pages that were asked to be created, in order.
 */
const made: Record<string, unknown>[] = [];

/** Notion rounds its times down to minutes. */
function put(id: string, status: string, minute: number) {
  // Minute 2 gives 2027-01-01T10:02:00.000Z. The minute has to stay below 60.
  const time = `2027-01-01T10:${String(minute).padStart(2, '0')}:00.000Z`;
  const properties = {
    Name: { id: 'title', type: 'title', title: [{ plain_text: id }] },
    Status: { id: 's', type: 'status', status: { id: status, name: status, color: 'green' } },
  };
  // Putting a row again keeps when it was created and moves only the last change. At the first put
  // both are equal, by which the connector knows a row that has not changed yet.
  const created_time = rows.get(id)?.created_time ?? time;
  const row = { object: 'page', id, parent: {}, url: `https://notion.example/${id}`, created_time, last_edited_time: time, properties };
  rows.set(id, row as unknown as PageObjectResponse);
}

/**
 * The parts of a query's body that the fake server looks at.
 */
interface Query {
  readonly sorts: readonly [{ readonly timestamp: 'created_time' | 'last_edited_time'; readonly direction: string }];
  readonly filter?: Record<string, { readonly on_or_after: string }>;
}

beforeAll(async () => {
  server = await startTestApp('secret', { status: 401, answer: {} }, ({ path, body }) => {
    if (path === 'v1/users/me') return { object: 'user' };
    // `push` returns the new length, so one less is the index of this body. The answer repeats the
    // body and adds an address.
    if (path === 'v1/pages') return { ...made[made.push(body) - 1], url: 'https://notion.example/new' };
    // The divider has no text.
    if (path === 'v1/blocks/Ship/children') {
      const paragraph = { rich_text: [{ plain_text: 'By boat' }] };
      return {
        results: [
          { object: 'block', type: 'paragraph', paragraph },
          { object: 'block', type: 'divider', divider: {} },
        ],
      };
    }
    if (path === 'v1/search') return { results: [...rows.values()], next_cursor: null };
    // A query of another database, such as `gone`, gets no answer here, which the first test
    // expects to end as ThingGone.
    if (path !== 'v1/data_sources/tasks/query') return undefined;
    const { sorts, filter } = body as unknown as Query;
    const [{ timestamp, direction }] = sorts;
    // Times of this one form sort as text. Without a filter the bound is empty, and every row
    // passes.
    const found = [...rows.values()]
      .filter((row) => row[timestamp] >= (filter?.[timestamp]?.on_or_after ?? ''))
      .sort((one, other) => one[timestamp].localeCompare(other[timestamp]));
    return { results: direction === 'descending' ? found.reverse() : found, next_cursor: null };
  });
  // Stubbed once the server is up, because its address is not known earlier.
  vi.stubEnv('QZ_NOTION_API', server.url);
});

afterAll(() => server.close());

const signIn = [{ token: 'secret', name: 'Notion' }];
const watch = { id: 'tasks', name: 'Tasks' };

/**
 * The first call has no place and so only marks the start. Each call of the returned function
 * tells the titles since the one before.
 */
async function follow(when: AppTrigger) {
  let { place } = (await notion.news?.(signIn, when, undefined)) ?? {};
  return async () => {
    const news = await notion.news?.(signIn, when, place);
    place = news?.place;
    return news?.events.map(({ fields }) => fields.title);
  };
}

test('a row that comes, that changes, and that gets a value is each told once, also within one minute', async () => {
  await expect(notion.signIn({ token: 'other' })).rejects.toThrow('does not accept this token');
  expect(await notion.signIn({ token: 'secret' })).toEqual(signIn);
  // Stands there before anybody follows, so it must not be told as added, nor as having become
  // Done.
  put('Old', 'Done', 1);
  const base = { kind: 'app', app: 'notion', watch } as const;
  await expect(follow({ ...base, event: 'row', watch: { id: 'gone', name: 'Gone' } })).rejects.toThrow(ThingGone);
  const added = await follow({ ...base, event: 'row' });
  const changed = await follow({ ...base, event: 'changes' });
  const done = await follow({ ...base, event: 'changes', only: { propertyId: 's', propertyName: 'Status', value: 'Done' } });
  // Created in the very minute at which the three places stand, so a comparison by “later than”
  // would miss it. It is no change, and it is not Done.
  put('Ship', 'Open', 1);
  expect([await added(), await changed(), await done()]).toEqual([['Ship'], [], []]);
  // Both rows change in minute 2. Only Ship is told as done, since Old had the value from the
  // start.
  put('Ship', 'Done', 2);
  put('Old', 'Done', 2);
  expect([await added(), await changed(), await done()]).toEqual([[], ['Old', 'Ship'], ['Ship']]);
  // The rows of minute 2 are found again, but they are noted as seen.
  expect([await added(), await changed(), await done()]).toEqual([[], [], []]);
  // Losing the value tells nothing, but it makes Ship count again when it returns to Done.
  put('Ship', 'Open', 3);
  expect(await done()).toEqual([]);
  put('Ship', 'Done', 4);
  expect(await done()).toEqual(['Ship']);
});

test('a page is read with what stands on it, and a new one leads to the board', async () => {
  const signal = new AbortController().signal;
  // Ship changed last, in minute 4, so a count of 1 gives that row.
  const [row] = await notion.read(signIn, {
    when: { kind: 'manual' },
    source: '',
    signal,
    read: { query: 'database', value: watch, count: 1 },
  });
  // Rows of a database come with their columns and without the blocks below them.
  expect(row?.text).toBe('Ship\nStatus: Done');
  const board = { title: 'Plan', address: 'http://localhost/#/board/1' };
  // No title is given, so the page takes that of the board, “Plan”.
  const sending = { action: 'page', config: { parent: 'above', note: 'See' }, key: 'run1', board, picture: undefined, signal };
  expect(await notion.send(signIn, sending)).toBe('https://notion.example/new');
  expect(made).toMatchObject([{ parent: { page_id: 'above' }, properties: { title: { title: [{ text: { content: 'Plan' } }] } } }]);
});
