/*
 * Connects Slack as an app whose channels can be read, searched, watched for news and posted to.
 * Each call goes through `ask`, which turns Slack's error codes into the errors that the rest of
 * the service tells apart, and `askAll` follows the pages of long lists. Messages pass through
 * `itemsOf`, which looks up names and turns Slack's markup into plain text. Posts carry a mark in
 * their metadata, by which `news` leaves them out.
 */
import { matchesSearch } from '#contract/search.ts';
import type { ReadItem } from '../automations/apps.ts';
import { askTool, mapGently, ThingGone, TokenRefused, ToolUnreachable } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { tokenShape } from '../managers/outside-tools/shapes.ts';
import { Refusal } from '../Refusal.ts';
import { type AppAdapter, sendOnce } from './AppAdapter.ts';
import { slackTextOf } from './slack-text.ts';

/** What is read of Slack's answers. */
export interface SlackMessage {
  /**
   * The time in seconds, as text with a fraction. It also tells messages apart within a channel,
   * and serves as the place up to which news has been seen.
   */
  readonly ts: string;
  readonly text?: string;
  readonly user?: string;
  readonly username?: string;
  readonly subtype?: string;
  readonly metadata?: { readonly event_type: string };
}
interface Page {
  readonly response_metadata?: { readonly next_cursor?: string };
}
/**
 * Slack tells of failure in the body, so `ok` has to be checked before any field is used. `needed`
 * names the scope that is lacking.
 */
type Answer<Fields> = ({ readonly ok: true } & Fields & Page) | { readonly ok: false; readonly error: string; readonly needed?: string };

/** Marks what automations have posted, which must not start them again. */
const ownPost = 'quazel_board';
/**
 * Messages read where a query gives no count, and the pages that `askAll` fetches at most: with
 * 200 channels asked for on each, up to 2000 channels.
 */
const [usual, mostPages] = [30, 10];
/**
 * With these the token itself is of no use, whatever was asked. They become `TokenRefused`, which
 * `itemsOf` passes on instead of hiding.
 */
const refusals = new Set(['invalid_auth', 'not_authed', 'token_revoked', 'token_expired', 'account_inactive']);
/**
 * Codes without an entry here are shown to the user as they are.
 */
const reasons: Readonly<Record<string, string>> = {
  not_in_channel: 'Slack lets only members read or write there. Invite the app to this channel.',
  channel_not_found: 'This channel is no longer there, or the app is not in it.',
  is_archived: 'This channel is archived.',
  not_allowed_token_type: 'Only a user token can search. Connect Slack with one that begins with “xoxp-”.',
};

export const slack: AppAdapter<{ readonly token: string }> = {
  category: 'talk',
  app: {
    id: 'slack',
    name: 'Slack',
    item: 'message',
    items: 'messages',
    form: [
      {
        key: 'token',
        label: 'Token',
        required: true,
        isSecret: true,
        help: 'Of an app in your workspace with the scopes channels:read, channels:history, users:read and chat:write. It begins with “xoxb-” or “xoxp-”.',
      },
    ],
    events: [
      {
        id: 'message',
        label: 'a message is posted',
        api: 'conversations.history',
        often: true,
        reads: { say: 'that message', query: 'channel' },
        watch: { picker: 'channels', say: 'in {name}' },
      },
    ],
    queries: [
      {
        id: 'channel',
        name: 'Messages in a channel',
        line: 'The latest of a channel that you pick.',
        say: 'messages in {name}',
        isListed: true,
        pick: 'channels',
        api: 'conversations.history',
        ideas: [
          {
            label: 'Decisions and actions',
            sub: 'What was agreed, and who does what',
            type: 'decisions',
            prompt: 'What was decided in these messages, what has to be done and by whom, and what is still open.',
          },
          {
            label: 'What people talk about',
            sub: 'The themes, with the most important first',
            type: 'themes',
            prompt: 'The themes of these messages, with what was said about each.',
          },
        ],
      },
      {
        id: 'search',
        name: 'Messages about something',
        line: 'Those with the words that you type, in all channels.',
        say: 'messages about “{text}”',
        isListed: true,
        api: 'search.messages',
        ask: { label: 'Words', placeholder: 'launch', chips: ['launch', 'bug', 'feedback'] },
      },
    ],
    actions: [
      {
        id: 'post',
        label: 'post it in Slack',
        apis: ['chat.postMessage'],
        public: true,
        fields: [
          { key: 'channel', label: 'Channel', required: true, picker: 'channels' },
          { key: 'note', label: 'Message', long: true },
        ],
      },
    ],
    pickers: [{ id: 'channels', name: 'channel' }],
    guidance: {
      placeholder: 'Ask about a channel in Slack…',
      tips: ['What was decided in #general?', 'A mind map of what people talk about in #general', 'What is still open in #general?'],
    },
  },

  async signIn({ token = '' }) {
    // Checked before the first request, so text that cannot be a token is never sent.
    if (!tokenShape.safeParse(token).success) throw new Refusal('This is no token.');
    // Called only for its failure: a token that Slack refuses throws here, and nothing is returned
    // to keep.
    await ask(token, 'auth.test');
    return { token };
  },

  async read({ token }, { read, when }) {
    const query = read && 'query' in read ? read : undefined;
    // A query without a count gets 30 messages. Where no query is given, it is one, the newest of
    // the watched channel.
    const count = query?.count ?? (query ? usual : 1);
    if (query?.query === 'search') {
      // Needs no channel, as Slack searches all that the token can see. It takes words, so this
      // comes before a channel is demanded.
      const { messages } = await ask<{ messages: { matches: SlackMessage[] } }>(token, 'search.messages', {
        query: query.text ?? '',
        count: String(Math.min(count, 100)),
        sort: 'timestamp',
      });
      return itemsOf(token, messages.matches);
    }
    // A channel picked for the query wins over the one that the trigger watches.
    const channel = query?.value?.id ?? (when.kind === 'app' ? when.watch?.id : undefined);
    if (!channel) throw new Refusal('Pick a channel to read.');
    const { messages } = await ask<{ messages: SlackMessage[] }>(token, 'conversations.history', {
      channel,
      limit: String(Math.min(count, 200)),
    });
    // The limit counts before the filter, so fewer may remain: 30 messages with 4 joinings among
    // them give 26.
    return itemsOf(token, messages.filter(isSaid));
  },

  itemFields: async () => [
    { path: 'text', label: 'Text' },
    { path: 'from', label: 'From' },
    { path: 'day', label: 'Day' },
  ],

  async pick({ token }, { q }) {
    const channels = await askAll<{ id: string; name: string }>(token, 'conversations.list', 'channels', {
      exclude_archived: 'true',
      types: 'public_channel',
      limit: '200',
    });
    // The "#" belongs to the name from here on, for the search below as well as for finding a
    // channel that a prompt names.
    const named = channels.map(({ id, name }) => ({ id, name: `#${name}` }));
    return named.filter(({ name }) => matchesSearch(name, q));
  },

  async news({ token }, { watch }, place) {
    const channel = watch?.id;
    if (!channel) return { place: place ?? '', events: [] };
    // The first look reports nothing and only marks the newest message. An empty channel gets "0"
    // and not an empty text, which would count as no place again, so that its first message later
    // is news.
    if (!place) {
      const { messages } = await ask<{ messages: SlackMessage[] }>(token, 'conversations.history', { channel, limit: '1' });
      return { place: messages[0]?.ts ?? '0', events: [] };
    }
    // The metadata is needed for `isSaid` to recognise the posts of automations.
    const asked = { channel, oldest: place, limit: '100', include_all_metadata: 'true' };
    const found = await askAll<SlackMessage>(token, 'conversations.history', 'messages', asked);
    // Slack sends the newest first. Sorted by time, events come in the order in which they were
    // written, and the last message is the new place.
    const messages = found.filter(({ ts }) => Number(ts) > Number(place)).sort((one, other) => Number(one.ts) - Number(other.ts));
    // The place is taken before the filter, so joinings and own posts are passed over once and not
    // fetched again. Without new messages it stays as it was.
    return { place: messages.at(-1)?.ts ?? place, events: await itemsOf(token, messages.filter(isSaid)) };
  },

  async send({ token }, { config, board, key }) {
    const channel = String(config.channel ?? '');
    // An empty note drops out, which leaves the link alone. The title is escaped so that it cannot
    // end the link early: "Plan <A|B>" becomes "Plan &lt;A¦B&gt;".
    const text = [String(config.note ?? '').trim(), `<${slackTextOf(board.address)}|${slackTextOf(board.title)}>`]
      .filter(Boolean)
      .join('\n');
    const metadata = { event_type: ownPost, event_payload: { run: key } };
    const { ts } = await sendOnce(ask<{ ts: string }>(token, 'chat.postMessage', undefined, { channel, text, metadata }));
    // The message is already posted by now, so a failure here must not look like a failed sending.
    // It only costs the link.
    const { permalink } = await ask<{ permalink: string }>(token, 'chat.getPermalink', { channel, message_ts: ts }).catch(() => ({
      permalink: undefined,
    }));
    return permalink;
  },
};

/** Joining, leaving and new topics are no messages of somebody. */
const isSaid = ({ subtype, metadata }: SlackMessage): boolean =>
  (!subtype || ['bot_message', 'file_share', 'thread_broadcast', 'me_message'].includes(subtype)) && metadata?.event_type !== ownPost;

async function ask<Fields>(token: string, method: string, query: Record<string, string> = {}, body?: object): Promise<Fields & Page> {
  // The address is read at each call, so a test can set it after this module has been loaded.
  const address = `${process.env.QZ_SLACK_API ?? 'https://slack.com/api'}/${method}?${new URLSearchParams(query)}`;
  const answer = await askTool<Answer<Fields>>('Slack', address, { Authorization: `Bearer ${token}` }, body);
  if (answer.ok) return answer;
  if (refusals.has(answer.error)) throw new TokenRefused('Slack does not accept this token.');
  // These are failures of Slack and not answers to the request, so they are kept apart from
  // refusals.
  if (answer.error === 'fatal_error' || answer.error === 'internal_error') throw new ToolUnreachable('Slack has failed at this.');
  if (answer.error === 'missing_scope') throw new Refusal(`Slack does not let this token do that. It lacks the scope ${answer.needed}.`);
  // A channel that is gone gets its own class, so that callers can tell it from a refusal that the
  // user can settle.
  throw new (answer.error === 'channel_not_found' ? ThingGone : Refusal)(reasons[answer.error] ?? `Slack refused it: ${answer.error}.`);
}

async function askAll<Entry>(token: string, method: string, field: string, query: Record<string, string>): Promise<Entry[]> {
  const all: Entry[] = [];
  let cursor = '';
  // The first page is fetched without a cursor. After it, an empty cursor or the tenth page ends
  // the loop.
  for (let pages = 0; pages === 0 || (cursor && pages < mostPages); pages++) {
    const answer = await ask<Record<string, Entry[]>>(token, method, { ...query, ...(cursor && { cursor }) });
    all.push(...(answer[field] ?? []));
    cursor = answer.response_metadata?.next_cursor ?? '';
  }
  return all;
}

/** The messages as items, with the names of their authors and of those they mention. */
async function itemsOf(token: string, messages: readonly SlackMessage[]): Promise<ReadItem[]> {
  const mentioned = messages.flatMap(({ user, text = '' }) => [
    user,
    ...Array.from(text.matchAll(/<@(\w+)(?!\w)[^<>]*>/g), ([, id]) => id),
  ]);
  // Each person is asked for once, however often they appear. Messages without a user add nothing.
  const ids = [...new Set(mentioned)].filter((id) => id !== undefined);
  const names = new Map(
    await mapGently(ids, async (user): Promise<[string, string]> => {
      const found = await ask<{ user: { real_name?: string; name: string } }>(token, 'users.info', { user }).catch((error) => {
        // A refused token would fail for every name, so it ends the reading. Any other failure
        // costs only this one name.
        if (error instanceof TokenRefused) throw error;
        return undefined;
      });
      // An empty real name counts as none, hence `||` and not `??`.
      return [user, found?.user.real_name || found?.user.name || 'Somebody'];
    }),
  );
  return messages.map(({ ts, user = '', username, text = '' }) => {
    // A message without a user, as some bots post, goes by the name that it carries itself.
    const from = names.get(user) ?? username ?? 'Somebody';
    const words = text
      .replace(/<@(\w+)(?!\w)[^<>]*>/g, (_, id) => `@${names.get(id) ?? 'somebody'}`)
      .replace(/<[#!][^<|>]*\|([^<>]*)>/g, '$1')
      .replace(/<(https?:[^<|>]*)(?:\|([^<>]*))?>/g, (_, address, label) => label ?? address)
      .replace(/&lt;/g, '<')
      .replace(/&gt;/g, '>')
      .replace(/&amp;/g, '&');
    // The day is that of UTC, whatever the time zone of the reader: "200.000001" gives 1970-01-01.
    const day = new Date(Number(ts) * 1000).toISOString().slice(0, 10);
    return { text: `${from}, ${day}: ${words}`, fields: { text: words, from, day } };
  });
}
