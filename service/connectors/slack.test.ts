/*
 * Checks the Slack adapter directly against a local server that answers like Slack's web API. The
 * array `messages` is the channel that both sides share: the test adds to it, and so does each
 * successful post. The first test is one sequence, in which every step needs the place and the
 * messages that the earlier ones left.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppTrigger, Reading } from '../automations/apps.ts';
import { ThingGone } from '../managers/outside-tools/OutsideToolAdapter.ts';
import { type SlackMessage, slack } from './slack.ts';
import { startTestApp } from './startTestApp.ts';

let server: Awaited<ReturnType<typeof startTestApp>>;
/** The latest last. */
const messages: SlackMessage[] = [{ ts: '100.000001', user: 'U1', text: 'Old' }];
/**
 * The bodies that arrived at `chat.postMessage`, to compare exactly what was sent.
 */
const posted: Record<string, unknown>[] = [];

beforeAll(async () => {
  server = await startTestApp('xoxb-1', { status: 200, answer: { ok: false, error: 'invalid_auth' } }, ({ path, query, body }) => {
    // As in Slack, `oldest` itself is left out and the newest comes first, so the adapter has to
    // put them in order.
    const after = messages.filter(({ ts }) => Number(ts) > Number(query.get('oldest') ?? 0)).reverse();
    // Two at a time, as the real ones come a hundred at a time.
    const start = Number(query.get('cursor') ?? 0);
    // Four new messages thus take two pages: the first ends with cursor "2", the second with an
    // empty one.
    const size = Math.min(2, Number(query.get('limit')));
    const more = start + size < after.length ? String(start + size) : '';
    switch (path) {
      case 'auth.test':
        return { ok: true };
      case 'conversations.history':
        return query.get('channel') === 'C1'
          ? { ok: true, messages: after.slice(start, start + size), response_metadata: { next_cursor: more } }
          : { ok: false, error: query.get('channel') === 'C0' ? 'channel_not_found' : 'not_in_channel' };
      case 'conversations.list':
        return { ok: true, channels: [{ id: 'C1', name: 'launch' }] };
      case 'users.info':
        // U2 has an empty real name, so the adapter must fall back on "eve".
        return { ok: true, user: { name: 'eve', real_name: query.get('user') === 'U1' ? 'Eve Moss' : '' } };
      case 'chat.postMessage': {
        // Fails before anything is recorded, though a sender cannot know that.
        if (body.channel === 'C9') return { ok: false, error: 'internal_error' };
        posted.push(body);
        const message = { ...body, ts: '900.000001', user: 'U1' } as SlackMessage & { ts: string };
        // The post joins the channel with the metadata it was sent with, so the next look for news
        // meets it.
        messages.push(message);
        return { ok: true, ts: message.ts };
      }
      default:
        return path === 'chat.getPermalink' ? { ok: true, permalink: 'https://slack.example/p900' } : undefined;
    }
  });
  vi.stubEnv('QZ_SLACK_API', server.url);
});

afterAll(() => server.close());

const signIn = { token: 'xoxb-1' };
const when: AppTrigger = { kind: 'app', app: 'slack', event: 'message', watch: { id: 'C1', name: '#launch' } };
const signal = new AbortController().signal;

test('only what somebody says is news, once, in its order; what an automation posts starts none', async () => {
  await expect(slack.signIn({ token: 'xoxb-2' })).rejects.toThrow('does not accept this token');
  expect(await slack.signIn({ token: 'xoxb-1' })).toEqual(signIn);
  // Without a place, the first look only remembers where the channel ends. "Old" is therefore no
  // news.
  const { place = '', events = [] } = (await slack.news?.(signIn, when, undefined)) ?? {};
  expect(events).toEqual([]);
  messages.push(
    { ts: '200.000001', user: 'U1', text: 'Ready &lt;soon&gt;, <@U2>? <https://acme.example|Here>' },
    { ts: '200.000002', user: 'U2', subtype: 'channel_join', text: 'joined' },
    { ts: '200.000003', user: 'U2', text: 'Yes' },
  );
  // The title has the characters that would break a link in Slack.
  const board = { title: 'Plan <A|B>', address: 'http://localhost/#/board/1' };
  const sending = { action: 'post', config: { channel: 'C1', note: 'New:' }, key: 'run1', board, picture: undefined, signal };
  expect(await slack.send(signIn, sending)).toBe('https://slack.example/p900');
  expect(posted).toMatchObject([{ channel: 'C1', text: 'New:\n<http://localhost/#/board/1|Plan &lt;A¦B&gt;>' }]);
  await expect(slack.send(signIn, { ...sending, config: { channel: 'C9' } })).rejects.toThrow('it may have arrived');
  const news = await slack.news?.(signIn, when, place);
  expect(news?.events.map(({ fields }) => fields)).toEqual([
    { text: 'Ready <soon>, @eve? Here', from: 'Eve Moss', day: '1970-01-01' },
    { text: 'Yes', from: 'eve', day: '1970-01-01' },
  ]);
  // The place has moved past the automation's own post, although that post was no event, so
  // nothing is left to find.
  expect(await slack.news?.(signIn, when, news?.place)).toEqual({ place: '900.000001', events: [] });
});

test('a channel that the token may not read says what to do', async () => {
  const read: Reading['read'] = { query: 'channel', value: { id: 'C2', name: '#secret' } };
  await expect(slack.read(signIn, { when, read, source: '', signal })).rejects.toThrow('Invite the app to this channel.');
  // C0 is answered with `channel_not_found`, which has an error class of its own, unlike the
  // refusal for C2.
  await expect(slack.news?.(signIn, { ...when, watch: { id: 'C0', name: '#old' } }, '1')).rejects.toThrow(ThingGone);
});
