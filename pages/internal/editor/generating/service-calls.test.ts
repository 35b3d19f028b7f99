/*
 * Runs calls of a room against a socket made by hand: what the room emits is collected in a list,
 * and replies are fed to the listeners it has registered. One table takes each kind of call
 * through a success, a refusal after a lost connection, and a timeout. Two further tests look at
 * the credit balance and at progress events. A request id ties a reply to its call, so the tests
 * read it from the sent message before they answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { GenerationProgress, ReplyEvent } from '#contract/rooms/replies.ts';
import { RoomController } from '../room/RoomController.ts';
import { canvasAtHand } from '../testing/canvas-at-hand.ts';
import { hearProgress } from './progress.ts';

// The replies here are written by hand, as other services send them.

type Sent = { readonly cmd: string; readonly data: { readonly reqid: string } };
type Listener = (...given: never[]) => void;

async function openRoom() {
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'company' } as never);
  const { editor, add } = await canvasAtHand();
  const [sent, heard]: [Sent[], Map<string, Set<Listener>>] = [[], new Map()];
  const socket = {
    connected: true,
    emit: (_event: string, message: Sent) => sent.push(message),
    on: (event: string, listener: Listener) => heard.set(event, (heard.get(event) ?? new Set()).add(listener)),
    off: (event: string, listener: Listener) => heard.get(event)?.delete(listener),
  };
  const room = Object.assign(new RoomController(editor), { socket: socket as never, sessionID: 'mine', projectloaded: true });
  // The room is also set as the global one, which other editor code reads; each opening replaces
  // the one before.
  qz_main.rtc = room;
  const hear = (event: string, ...given: object[]) => {
    // A listener may take itself off while it is being called, since a Set allows removal during
    // the loop.
    for (const listener of heard.get(event) ?? []) listener(...(given as never[]));
  };
  return { room, editor, add, sent, hear };
}

type Call = (room: RoomController) => Promise<unknown>;
const layers = [{ imageID: 'a', name: 'Subject', x: 0, y: 0, width: 4, height: 4 }];
const item = { imageID: 'a', name: 'a kite' };

/**
 * The sent object is compared only in part, so it names just what sets a call apart. The last two
 * columns are the messages after a refusal and after a timeout; undefined there means that the
 * test expects an empty string.
 */
const calls: readonly (readonly [
  name: string,
  ReplyEvent,
  Call,
  sent: object,
  reply: object,
  result: unknown,
  failed: unknown,
  late: unknown,
])[] = [
  [
    'artifactToolCall',
    'qz-artifacttool-reply',
    (room) => room.artifactToolCall('How many?', { json: true }),
    { cmd: 'aitool', aitype: 'genartifacttool', clientid: 'company', data: { prompt: 'How many?', opts: { json: true } } },
    { result: 3 },
    3,
    'ai-error',
    'timeout',
  ],
  [
    'artifactImageCall',
    'qz-artifactimage-reply',
    (room) => room.artifactImageCall({ prompt: 'a kite' }),
    { cmd: 'aitool', aitype: 'genartifactimage', data: { prompt: 'a kite' } },
    { item },
    item,
    'image-error',
    'timeout',
  ],
  [
    'imageLayersCall',
    'qz-imagelayers-reply',
    (room) => room.imageLayersCall({ fileid: 'a', layers: 4 }),
    { cmd: 'aitool', aitype: 'genimagelayers', data: { fileid: 'a', layers: 4 } },
    { layers },
    expect.objectContaining({ layers }),
    'image-error',
    'timeout',
  ],
  [
    'bridgeMediaFill',
    'qz-bridgemedia-reply',
    (room) => room.bridgeMediaFill([]),
    { cmd: 'aitool', aitype: 'genbridgemedia', data: { slots: [] } },
    {},
    { items: [], dropped: 0, creditsSkipped: 0 },
    'Image generation failed',
    'Image generation timed out.',
  ],
  [
    'connectorProxyCall',
    'qz-connectorproxy-reply',
    (room) => room.connectorProxyCall('read', ['mail'], { words: 'News?' }),
    { cmd: 'halvoro', calltype: 'connectorproxy', data: { op: 'read', sources: ['mail'], words: 'News?' } },
    { data: 'None.' },
    'None.',
    'Connector call failed',
    'The connected source did not answer in time.',
  ],
  [
    'summarizeContentCall',
    'qz-summarizecontent-reply',
    (room) => room.summarizeContentCall('All of it.'),
    { cmd: 'halvoro', calltype: 'summarizecontent', data: { content: 'All of it.' } },
    { summary: 'It.' },
    'It.',
    undefined,
    undefined,
  ],
  [
    'webExtractCall',
    'qz-webextract-reply',
    (room) => room.webExtractCall('fetch', 'example.com'),
    { cmd: 'halvoro', calltype: 'webextract', data: { op: 'fetch', url: 'example.com' } },
    { data: { title: 'Example' } },
    { title: 'Example' },
    'The site could not be read.',
    'The site did not answer in time.',
  ],
];

test.each(calls)(
  '%s settles on its own reply, or says why there is none',
  async (_name, event, call, message, reply, result, failed, late) => {
    const { room, sent, hear } = await openRoom();
    /** A call without a message to fail with resolves to nothing. */
    const ended = async (calling: Promise<unknown>) => calling.catch((error: Error) => error.message);
    const ask = async () => {
      const calling = ended(call(room));
      // The message may go out some time after the call, and the id can be read only once it is
      // there.
      await expect.poll(() => sent).toHaveLength(1);
      // Emptying the list lets the next round wait for exactly one message again, and leaves only
      // the cancelling to be found at the end.
      const [asked] = sent.splice(0);
      return { calling, asked, reqid: asked?.data.reqid ?? '' };
    };
    const first = await ask();
    expect(first.asked).toMatchObject({ sessionID: 'mine', ...message });
    expect(first.asked).not.toHaveProperty('app');
    expect(first.reqid).toMatch(/^[a-z]{2}_\d{13}_\d{1,5}$/);
    // If ids were not compared, this refusal would settle the call first, and the result below
    // would be an error message.
    hear(event, { reqid: 'of another window', ok: false });
    hear(event, { reqid: first.reqid, ok: true, ...reply });
    expect(await first.calling).toEqual(result);

    const second = await ask();
    // Another service may answer when the window is back.
    room.handleDisconnect('transport close');
    // The pending entry goes with the connection, yet the call still listens: the refusal that
    // follows must reach the caller.
    expect(room.genPending.size).toBe(0);
    hear(event, { reqid: second.reqid, ok: false });
    expect(await second.calling).toBe(failed ?? '');

    // Faked before the third call, so that its time limit is set on the fake clock and
    // runAllTimers ends it without waiting. Functions not named here, such as Date, stay real.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const third = await ask();
    vi.runAllTimers();
    // This reply comes too late: the call has already ended with its timeout, and a good answer
    // must not change that.
    hear(event, { reqid: third.reqid, ok: true, ...reply });
    expect(await third.calling).toBe(late ?? '');
    // Giving up also sends a cancellation with the id of that very call. The comparison covers the
    // whole list, so nothing else may have been sent since.
    expect(sent).toMatchObject([{ cmd: 'cancelai', reqid: third.reqid }]);
  },
);

test('what a picture has cost is taken from the balance, which never falls below nothing, also where there is none in the end', async () => {
  const { room, sent, hear } = await openRoom();
  room.aiCredits = { totalCredits: 10, availableCredits: 5 };
  // Both rounds cost 3: the balance goes from 5 to 2 although the first is refused, then from 2 to
  // 0 and not to -1.
  for (const [left, ok] of [
    [2, false],
    [0, true],
  ] as const) {
    const drawing = room.artifactImageCall({ prompt: 'a kite' }).catch(() => {});
    await expect.poll(() => sent).toHaveLength(1);
    // While a call waits for its reply, it is entered under its cmd and aitype, joined by a colon.
    expect([...room.genPending.keys()]).toEqual(['aitool:genartifactimage']);
    // Taking the message out of the list lets the poll of the second round see a length of one
    // again.
    hear('qz-artifactimage-reply', { reqid: sent.pop()?.data.reqid ?? '', ok, item, usedCredits: 3 });
    await drawing;
    expect(room.aiCredits?.availableCredits).toBe(left);
  }
});

test('a component hears how far its content is, and only in the window that has asked', async () => {
  const { room, add, hear } = await openRoom();
  const letters: number[] = [];
  const onGenProgress = (progress: GenerationProgress) => letters.push(progress.letters);
  await add('QZ_Rectangle2', { eid: 'e', cid: 'c' });
  Object.assign(room.editor.getComponentById('e') ?? {}, { onGenProgress });
  hearProgress(room);
  // Both events name the same component, so only the sessionID tells them apart: 1 is dropped and
  // 2 arrives.
  hear('comp-gen-progress', { sessionID: 'theirs', compid: 'e', letters: 1 });
  hear('comp-gen-progress', { sessionID: 'mine', compid: 'e', letters: 2 });
  expect(letters).toEqual([2]);
});
