/*
 * Connects Notion as an app: it reads pages and database rows, offers things to pick, tells which
 * rows came or changed, and adds pages. Every request goes through `askNotion` with the token from
 * `tokenOf`. Pages and rows alike become items in `itemOf`, which writes columns with `writtenOf`;
 * the same wording is compared when an automation waits for a value, so `columns`, `writtenOf` and
 * `newsOf` have to agree. `newsOf` keeps nothing itself: its state is the JSON string `place`,
 * which the caller hands back.
 */
import type {
  BlockObjectResponse,
  DataSourceObjectResponse,
  ListBlockChildrenResponse,
  PageObjectResponse,
  QueryDataSourceResponse,
  SearchResponse,
} from '@notionhq/client';
import type { Idea } from '#contract/automations/catalogue.ts';
import { cutText } from '#contract/cut-text.ts';
import type { AppTrigger, News, ReadItem } from '../automations/apps.ts';
import { askNotion, notionTool } from '../managers/outside-tools/notion.ts';
import { mapGently } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { tokenShape } from '../managers/outside-tools/shapes.ts';
import { Refusal } from '../Refusal.ts';
import { type AppAdapter, sendOnce } from './AppAdapter.ts';

/** The sign-in that the import of pages has too, so that Notion is connected once. */
type SignIn = readonly { readonly token: string; readonly name: string }[];

const ideas: readonly Idea[] = [
  {
    label: 'Who does what',
    sub: 'A card for each piece of work',
    type: 'kanban',
    prompt: 'The work that this describes: a card for each piece, in columns for how far it is.',
  },
  {
    label: 'A short summary',
    sub: 'To read in a minute',
    type: 'document',
    prompt: 'What this says, for somebody who has not read it.',
  },
];
/**
 * A query of rows stops at 50 answers of 100, so 5000 rows. The text of a page is cut at 4000
 * characters.
 */
const [usual, mostPages, longestText] = [20, 50, 4000];
const database = { picker: 'databases' };
const api = 'Notion API 2025-09-03';

export const notion: AppAdapter<SignIn> = {
  category: 'knowledge',
  app: {
    id: 'notion',
    name: 'Notion',
    item: 'page',
    items: 'pages',
    form: [
      {
        key: 'token',
        label: 'Token',
        required: true,
        isSecret: true,
        help: 'Of an integration in your workspace. It sees the pages that are shared with it.',
      },
    ],
    events: [
      {
        id: 'row',
        label: 'a row is added',
        api,
        reads: { say: 'that row', ideas },
        watch: { ...database, say: 'in “{name}”' },
      },
      {
        id: 'changes',
        label: 'a row changes',
        api,
        only: true,
        often: true,
        reads: { say: 'that row', ideas },
        watch: { ...database, say: 'in “{name}”' },
      },
    ],
    queries: [
      {
        id: 'database',
        name: 'Rows of a database',
        line: 'Those that changed last.',
        say: 'rows of “{name}”',
        pick: 'databases',
      },
      { id: 'page', name: 'A page', line: 'All that it says.', say: 'the page “{name}”', pick: 'pages' },
      {
        id: 'search',
        name: 'Pages about something',
        line: 'Those with your words in the title.',
        say: 'pages about “{text}”',
        ask: { label: 'Words', placeholder: 'roadmap', chips: ['roadmap', 'meeting', 'research'] },
      },
      { id: 'latest', name: 'Latest pages', line: 'Those that changed last.', say: 'the latest pages' },
    ].map((query) => ({ ...query, isListed: true, api, ideas })),
    actions: [
      {
        id: 'page',
        label: 'add a page in Notion',
        apis: [api],
        fields: [
          { key: 'parent', label: 'Page above it', required: true, picker: 'pages' },
          { key: 'title', label: 'Title' },
          { key: 'note', label: 'Text', long: true },
        ],
      },
    ],
    pickers: [
      { id: 'databases', name: 'database' },
      { id: 'pages', name: 'page' },
    ],
    guidance: {
      placeholder: 'Ask about your pages in Notion…',
      tips: ['What do my latest pages say?', 'A mind map of my latest pages', 'What is still open in my latest pages?'],
    },
  },

  // The shape is checked first, so that something that is clearly no token is not sent to Notion.
  async signIn({ token = '' }) {
    if (!tokenShape.safeParse(token).success) throw new Refusal('This is no token.');
    return (await notionTool.check([{ token, name: 'Notion' }])) as SignIn;
  },

  // Three ways: rows of a database without their text, one page with its text, or a search whose
  // pages each cost one more request for their text.
  async read(signIn, { read, when }) {
    const token = tokenOf(signIn);
    const query = read && 'query' in read ? read : undefined;
    // A run without a query gets one item, the row or page that changed last.
    const count = query?.count ?? (query ? usual : 1);
    const watched = when.kind === 'app' ? when.watch?.id : undefined;
    // A query goes before the watched database: if it asks for something other than a database,
    // the watched one is ignored.
    const source = query?.query === 'database' ? query.value?.id : query ? undefined : watched;
    if (source) {
      const sorts = [{ timestamp: 'last_edited_time', direction: 'descending' }];
      return (await rowsOf(token, source, { sorts }, count)).map((row) => itemOf(row));
    }
    if (query?.query === 'page') {
      const page = await askNotion<PageObjectResponse>(token, `pages/${encodeURIComponent(query.value?.id ?? '')}`);
      return [itemOf(page, await textOf(token, page.id))];
    }
    // `latest` searches for nothing, which gives all pages, those that changed last first.
    const pages = await search<PageObjectResponse>(token, 'page', query?.query === 'search' ? (query.text ?? '') : '', count);
    return mapGently(pages, async (page) => itemOf(page, await textOf(token, page.id)));
  },

  // Chooses the source as `read` does, so that the fields offered are those that its items have.
  // `text` is left out for rows, since they are read without their blocks.
  async itemFields(signIn, { read, when }) {
    const source =
      read && 'query' in read ? (read.query === 'database' ? read.value?.id : undefined) : when.kind === 'app' ? when.watch?.id : undefined;
    const { properties = {} } = source ? await sourceOf(tokenOf(signIn), source) : {};
    // The title column has a name that people choose; it is offered under the fixed path `title`
    // instead.
    const columns = Object.values(properties).filter(({ type }) => type !== 'title');
    return [
      { path: 'title', label: 'Title' },
      ...columns.map(({ name }) => ({ path: `column:${name}`, label: name })),
      ...(source ? [] : [{ path: 'text', label: 'Text' }]),
      { path: 'edited', label: 'Last change' },
      { path: 'address', label: 'Address' },
    ];
  },

  // At most 100 are offered, those that changed last first. Somebody with more finds the others by
  // typing.
  async pick(signIn, { picker, q }) {
    const kind = picker === 'databases' ? 'data_source' : 'page';
    const found = await search<PageObjectResponse | DataSourceObjectResponse>(tokenOf(signIn), kind, q, 100);
    return found.map((each) => ({ id: each.id, name: titleOf(each) }));
  },

  // The columns whose value an automation can wait for: those with a fixed set of values. A select
  // or status without options is left out, as there would be nothing to choose.
  async columns(signIn, _event, watched) {
    const { properties } = await sourceOf(tokenOf(signIn), watched);
    return Object.values(properties).flatMap((column) => {
      const options = 'select' in column ? column.select : 'status' in column ? column.status : undefined;
      // These words must be the ones that `writtenOf` gives for a checkbox, or the value would
      // never match.
      if (column.type === 'checkbox') return [{ id: column.id, name: column.name, options: ['Yes', 'No'] }];
      const names = options && 'options' in options ? options.options.map(({ name }) => name) : [];
      return names.length > 0 ? [{ id: column.id, name: column.name, options: names }] : [];
    });
  },

  news: (signIn, when, place) => newsOf(tokenOf(signIn), when, place),

  async send(signIn, { config, board }) {
    // Notion refuses a text of more than 2000 characters, so it is cut here.
    const paragraph = (content: string, url?: string) => ({
      object: 'block',
      type: 'paragraph',
      paragraph: { rich_text: [{ type: 'text', text: { content: cutText(content, 2000), ...(url && { link: { url } }) } }] },
    });
    const note = String(config.note ?? '').trim();
    const title = String(config.title ?? '').trim() || board.title;
    // The note comes first if there is one, then the board's title as a link to it.
    const body = {
      parent: { page_id: String(config.parent ?? '') },
      properties: { title: { title: [{ text: { content: cutText(title, 2000) } }] } },
      children: [...(note ? [paragraph(note)] : []), paragraph(board.title, board.address)],
    };
    // The address of the new page is what the run can show as its result.
    return (await sendOnce(askNotion<PageObjectResponse>(tokenOf(signIn), 'pages', body))).url;
  },
};

/**
 * Only the first connection is used, even if the list has more.
 */
function tokenOf([first]: SignIn): string {
  if (!first) throw new Refusal('Connect Notion. You are not signed in to it.');
  return first.token;
}

const sourceOf = (token: string, id: string) => askNotion<DataSourceObjectResponse>(token, `data_sources/${encodeURIComponent(id)}`);

/**
 * Asks once and follows no cursor, so it gives at most 100. It can give fewer than `count`,
 * because what lies in the trash, or came without its details, is dropped afterwards.
 */
async function search<Found>(token: string, value: 'page' | 'data_source', query: string, count: number): Promise<Found[]> {
  const sort = { direction: 'descending', timestamp: 'last_edited_time' };
  const body = { query: query.trim(), filter: { property: 'object', value }, sort, page_size: Math.min(count, 100) };
  const { results } = await askNotion<SearchResponse>(token, 'search', body);
  return results.filter((each) => 'parent' in each && !each.in_trash) as Found[];
}

/**
 * Follows the cursor until there is no more or `count` is reached.
 */
async function rowsOf(token: string, source: string, body: object, count = mostPages * 100): Promise<PageObjectResponse[]> {
  const rows: PageObjectResponse[] = [];
  let cursor: string | null = null;
  do {
    // Asks for no more than is still wanted: a count of 250 is fetched as 100, 100 and 50.
    const asked = { ...body, page_size: Math.min(100, count - rows.length), ...(cursor && { start_cursor: cursor }) };
    const answer: QueryDataSourceResponse = await askNotion(token, `data_sources/${encodeURIComponent(source)}/query`, asked);
    // Entries that are no pages or come without properties cannot be made into items.
    rows.push(...answer.results.filter((each): each is PageObjectResponse => each.object === 'page' && 'properties' in each));
    // An answer without results ends the loop even if it names a cursor.
    cursor = answer.results.length > 0 ? answer.next_cursor : null;
  } while (cursor && rows.length < count);
  return rows;
}

/** Up to where an automation knows a database. Notion's times are whole minutes, so what has happened in the last one is noted. */
interface Place {
  /**
   * The latest time seen so far, empty if the database had no rows.
   */
  readonly at: string;
  /**
   * Keys of an id and a time, for the rows whose time is exactly `at`. Older ones are not needed,
   * because the filter no longer finds them.
   */
  readonly seen: readonly string[];
  /** The rows that have the value that it waits for. */
  readonly has?: readonly string[];
}

/**
 * The first call notes the state and tells nothing. Later ones read from the last known minute on,
 * drop what is noted as seen, and pick the news from the rest.
 */
async function newsOf(token: string, { event, watch, only }: AppTrigger, place: string | undefined): Promise<News> {
  if (!watch) return { place: place ?? '', events: [] };
  const isAdded = event === 'row';
  // The creation time stays when a row is edited, so an edit is not taken for a new row.
  const timestamp = isAdded ? 'created_time' : 'last_edited_time';
  // The time is part of the key, so the same row counts afresh when it changes in a later minute.
  const keyOf = (row: PageObjectResponse) => `${row.id} ${row[timestamp]}`;
  // Goes by the column's id, so renaming the column does no harm. The split lets one option of
  // several match: “Red, Blue” has “Blue”.
  const hasValue = ({ properties }: PageObjectResponse) =>
    Object.values(properties).some((column) => column.id === only?.propertyId && writtenOf(column).split(', ').includes(only.value));
  const waits = !isAdded && Boolean(only?.value);
  // Makes the next place. If `at` is 10:01 and a row of 10:02 came, `at` becomes 10:02 and only
  // keys of 10:02 are kept. If no row came, time and keys stay as they were.
  const after = (at: string, rows: readonly PageObjectResponse[], seen: readonly string[], has: readonly string[]): string => {
    const latest = [at, ...rows.map((row) => row[timestamp])].sort().at(-1) ?? '';
    const keys = [...new Set([...seen, ...rows.map(keyOf)])].filter((key) => key.endsWith(latest));
    return JSON.stringify({ at: latest, seen: keys, ...(waits && { has }) } satisfies Place);
  };
  const known: Place | undefined = place ? JSON.parse(place) : undefined;
  if (!known) {
    // The newest 100 are enough to find the latest minute. To wait for a value, all rows are
    // needed up to the limit, or one that has long had it would be told as news at its next edit.
    const rows = await rowsOf(token, watch.id, { sorts: [{ timestamp, direction: 'descending' }] }, waits ? undefined : 100);
    return {
      place: after(
        '',
        rows,
        [],
        rows.filter(hasValue).map(({ id }) => id),
      ),
      events: [],
    };
  }
  // Includes the last minute itself, as more can happen in it after the call. What was already
  // told is sorted out by `seen`.
  const filter = { timestamp, [timestamp]: { on_or_after: known.at } };
  // Oldest first, so that a call that stops at the limit leaves the later rows to the next one. An
  // empty `at` means that there were no rows, and all are read.
  const rows = await rowsOf(token, watch.id, { sorts: [{ timestamp, direction: 'ascending' }], ...(known.at && { filter }) });
  const fresh = rows.filter((row) => !known.seen.includes(keyOf(row)));
  const had = new Set(known.has);
  // A new row has not changed yet.
  const isNews = (row: PageObjectResponse) =>
    isAdded || (waits ? hasValue(row) && !had.has(row.id) : row.created_time !== row.last_edited_time);
  // Has to come before `had` is updated below, or every row with the value would seem to have had
  // it already.
  const events = fresh.filter(isNews).map((row) => itemOf(row));
  // Within one minute a row can change twice.
  for (const row of rows)
    if (hasValue(row)) had.add(row.id);
    else had.delete(row.id);
  return { place: after(known.at, rows, known.seen, [...had]), events };
}

type Column = PageObjectResponse['properties'][string];

/** The value of a column as a person would write it. */
function writtenOf(column: Column): string {
  // The words serve for reading and for comparing. An empty value gives an empty string, which
  // `itemOf` leaves out.
  switch (column.type) {
    case 'title':
      return plain(column.title);
    case 'rich_text':
      return plain(column.rich_text);
    case 'select':
      return column.select?.name ?? '';
    case 'status':
      return column.status?.name ?? '';
    case 'multi_select':
      // `newsOf` splits at this same separator to find a single option.
      return column.multi_select.map(({ name }) => name).join(', ');
    case 'people':
      // Notion may give a person with no more than an id, who then stands here as an empty name.
      return column.people.map((person) => ('name' in person ? person.name : '')).join(', ');
    case 'date':
      // A span gives “2027-01-01 to 2027-01-03”, a single day just its start.
      return column.date ? [column.date.start, column.date.end].filter(Boolean).join(' to ') : '';
    case 'checkbox':
      return column.checkbox ? 'Yes' : 'No';
    case 'number':
      // Zero is written as “0” and so is kept; only a missing number becomes empty.
      return String(column.number ?? '');
    case 'url':
      return column.url ?? '';
    case 'email':
      return column.email ?? '';
    case 'phone_number':
      return column.phone_number ?? '';
    default:
      // Other kinds of columns, such as formulas and relations, count as empty.
      return '';
  }
}

/**
 * Notion splits a text where its formatting changes, so the parts are joined without a space.
 */
const plain = (parts: readonly { readonly plain_text: string }[]) => parts.map(({ plain_text }) => plain_text).join('');

/**
 * The title column can have any name, so it is found by its type.
 */
const titleOf = (found: PageObjectResponse | DataSourceObjectResponse): string =>
  (found.object === 'page'
    ? Object.values(found.properties)
        .map((column) => (column.type === 'title' ? plain(column.title) : ''))
        .join('')
    : plain(found.title)) || 'Untitled';

/**
 * `body` is empty for rows that are read without their blocks.
 */
function itemOf(page: PageObjectResponse, body = ''): ReadItem {
  const title = titleOf(page);
  // The title is left out, as it already stands in the first line.
  const columns = Object.entries(page.properties).flatMap(([name, column]) => {
    const value = column.type === 'title' ? '' : writtenOf(column);
    return value ? [[name, value] as const] : [];
  });
  // Only the day: 2027-01-01T10:02:00.000Z gives 2027-01-01.
  const edited = page.last_edited_time.slice(0, 10);
  // The prefix `column:` keeps a column that somebody named “title” or “text” from clashing with
  // the fixed fields.
  return {
    text: [title, ...columns.map(([name, value]) => `${name}: ${value}`), body && `\n${body}`].filter(Boolean).join('\n'),
    fields: {
      ...Object.fromEntries(columns.map(([name, value]) => [`column:${name}`, value])),
      title,
      edited,
      address: page.url,
      text: body,
    },
  };
}

/** What stands on a page. Its pages below are pages of their own. */
async function textOf(token: string, id: string): Promise<string> {
  // Reads the first 100 blocks and does not go into blocks that are nested in them.
  const { results } = await askNotion<ListBlockChildrenResponse>(token, `blocks/${encodeURIComponent(id)}/children?page_size=100`);
  const lines = results.flatMap((block) => ('type' in block ? lineOf(block) : []));
  return lines.join('\n').slice(0, longestText);
}

/**
 * Notion keeps the content of a block under the name of its type, so a paragraph has it in
 * `paragraph`. `Object` turns a missing content into an empty object, and blocks without text,
 * such as a divider or an empty paragraph, give no line.
 */
function lineOf(block: BlockObjectResponse): string[] {
  const content: unknown = Object(block)[block.type];
  const parts = Object(content).rich_text;
  return Array.isArray(parts) && parts.length > 0 ? [plain(parts)] : [];
}
