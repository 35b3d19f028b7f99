/*
 * Checks how calls to the service are batched, held back and settled, with `fetch` replaced by a
 * stub in each test. Replies are made with `encodeValue` and sent values read back with
 * `decodeValue`, so form fields count from zero: `c1-param1` is the second argument of a batch's
 * second call. The queue and the managers marked as storing belong to the imported module and
 * outlast a test, so a call left waiting would turn up in a later one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { decodeValue, encodeValue } from '#contract/remote-call.ts';
import { remote, Unanswered } from './remote.ts';
import { sendUnfinished } from './unfinished.ts';

interface Clock {
  add(user: unknown, date: Date, days: number): Promise<Date>;
}
const clock = remote<Clock>('QZ_Clock');
const day = new Date(0);

afterEach(() => vi.unstubAllGlobals());

/** The service: it answers each post with these replies, and what it was sent is kept. */
function answerWith(...replies: unknown[][]) {
  const posts: { address: string; form: URLSearchParams }[] = [];
  vi.stubGlobal('fetch', async (address: string, { body }: { body: URLSearchParams }) => {
    // `push` answers the new length, so the first post gets `replies[0]`. A post beyond the given
    // replies fails as `fetch` does without a network.
    const reply = replies[posts.push({ address, form: body }) - 1];
    if (!reply) throw new TypeError('Failed to fetch');
    return new Response(encodeValue(reply));
  });
  return posts;
}

test('calls of one tick travel together, and each has its own outcome', async () => {
  // The replies come in the wrong order and the third call has none: they are matched by `id`, not
  // by position.
  const posts = answerWith([
    { id: '1', error: 'No' },
    { id: '0', result: day },
  ]);
  const outcomes = await Promise.allSettled([clock.add(null, day, 1), clock.add(null, day, 2), clock.add(null, day, 3)]);
  expect(outcomes).toEqual([
    { status: 'fulfilled', value: day },
    { status: 'rejected', reason: new Error('No') },
    { status: 'rejected', reason: new Unanswered() },
  ]);
  expect(posts).toHaveLength(1);
  expect(posts[0]?.address).toMatch(/\/QZ_Clock\.add\.call$/);
  expect(decodeValue(posts[0]?.form.get('c1-param1') ?? '')).toEqual(day);
});

test('an order that changes again while the one before is on its way follows that, as it was when it was sent, also if that fails', async () => {
  const spaces = remote<{ updateAtelionSort(user: unknown, order: unknown): Promise<void> }>('QZ_AtelionManager');
  const arrived: unknown[] = [];
  const answers: (() => void)[] = [];
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: URLSearchParams }) => {
    arrived.push(decodeValue(body.get('c0-param1') ?? ''));
    await new Promise<void>((resolve) => answers.push(resolve));
    // The length is read when the answer goes out, not when the call came in.
    return new Response(encodeValue([{ id: '0', ...(arrived.length === 1 ? { error: 'No' } : { result: null }) }]));
  });
  const order = ['a', 'b'];
  const first = spaces.updateAtelionSort(null, order);
  await expect.poll(() => answers.length).toBe(1);
  // The first order has left by now. The second is encoded as `['b', 'a']` at its call, so the
  // `'c'` pushed afterwards must not travel with it.
  order.reverse();
  const second = spaces.updateAtelionSort(null, order);
  order.push('c');
  // Another call does not wait for them.
  void clock.add(null, day, 1);
  await expect.poll(() => arrived).toEqual([['a', 'b'], day]);
  // Drops the clock's date, so that the next poll compares orders only. It also makes the length 1
  // again, which is what turns the first answer into the error.
  arrived.length = 1;
  answers[0]?.();
  await expect(first).rejects.toThrow('No');
  await expect
    .poll(() => arrived)
    .toEqual([
      ['a', 'b'],
      ['b', 'a'],
    ]);
  for (const answer of answers.slice(1)) answer();
  await second;
});

test('what still waits for its turn when the page goes is sent at once, so that it arrives', async () => {
  const labels = remote<{ add(label: string): Promise<void>; update(label: string): Promise<void> }>('QZ_LabelManager');
  const posts: { sent: unknown[]; keepalive: boolean }[] = [];
  let answerFirst = () => {};
  vi.stubGlobal('fetch', async (_address: string, { body, keepalive = false }: { body: URLSearchParams; keepalive?: boolean }) => {
    // A batch here has two calls at most; a field that is missing adds nothing to the list.
    const sent = [0, 1].flatMap((index) => body.get(`c${index}-param0`) ?? []).map((text) => decodeValue(text));
    if (posts.push({ sent, keepalive }) === 1) await new Promise<void>((resolve) => (answerFirst = resolve));
    return new Response(encodeValue(sent.map((_, index) => ({ id: String(index), result: null }))));
  });
  const made = labels.add('a');
  await expect.poll(() => posts).toHaveLength(1);
  const later = [labels.update('b'), labels.update('c')];
  // Lets the queued send run, which holds the two updates back while `add` is unanswered. Without
  // this turn `pagehide` would find calls that were merely not sent yet.
  await Promise.resolve();
  dispatchEvent(new Event('pagehide'));
  // Awaited before the first post is answered: at the end of a page the held calls do not wait for
  // it.
  await Promise.all(later);
  answerFirst();
  await made;
  expect(posts).toEqual([
    { sent: ['a'], keepalive: false },
    { sent: ['b', 'c'], keepalive: true },
  ]);
});

test('whoever leaves waits for each change that is on its way, and for what follows its answer, but not for what is only read', async () => {
  const projects = remote<Record<'getPageData' | 'deleteProjectOnly' | 'deleteProject', () => Promise<unknown>>>('QZ_ProjectManager');
  const events: unknown[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    // The address ends in `.deleteProject.call`, so the last part but one is the method.
    const call = address.split('.').at(-2);
    if (call === 'getPageData') return new Promise(() => {});
    // Two deletions in a row take about 100 ms, well within the 2000 ms that `sendUnfinished`
    // waits at most.
    await new Promise((resolve) => setTimeout(resolve, 50));
    events.push(call);
    return new Response(encodeValue([{ id: '0', result: null }]));
  });
  void projects.getPageData();
  // Sends the read in a post of its own. In one batch with the deletion, the address would name
  // only `getPageData`, and the stub would leave both unanswered.
  await Promise.resolve();
  const deleted = projects.deleteProjectOnly().then(() => projects.deleteProject());
  await sendUnfinished();
  events.push('left');
  await deleted;
  expect(events).toEqual(['deleteProjectOnly', 'deleteProject', 'left']);
});

test('after a post that failed the next call still goes out', async () => {
  const posts = answerWith();
  await expect(clock.add(null, day, 1)).rejects.toThrow('Incomplete reply from server');
  await expect(clock.add(null, day, 2)).rejects.toThrow('Incomplete reply from server');
  expect(posts).toHaveLength(2);
});

// 65 * 2 ** 20 is 68,157,440 characters, more than `largestBatch`, so the call is refused before
// anything is posted. The single letter is posted, and status 413 brings the same words.
test.each([
  { _: 'that is as large as no form can be', length: 65 * 2 ** 20, posts: 0 },
  { _: 'whose form is too large', length: 1, posts: 1 },
])('a call $_ is refused with the reason', async ({ length, posts }) => {
  const post = vi.fn(async () => new Response('', { status: 413 }));
  vi.stubGlobal('fetch', post);
  await expect(clock.add('a'.repeat(length), day, 1)).rejects.toThrow('This is too large for the service.');
  expect(post).toHaveBeenCalledTimes(posts);
});
