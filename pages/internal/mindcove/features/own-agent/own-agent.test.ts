/*
 * Runs the agent bridge controller against a fake WebSocket, and the agent's tools against a test
 * board. The fake records the frames that the board sends and answers the greeting by itself, so a
 * test opens the socket, waits until the controller is connected and then speaks as the program.
 * Its sockets and its token are static, shared by the tests in this module, which is why
 * connecting empties the list and the cleanup restores the token. Later tests need no socket: they
 * stub fetch or the remote calls and look at what reaches the board.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { shared } from '#common/shell.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import type { AgentFrame } from '#contract/ai/agent-frames.ts';
import type { BoardFrame } from '#contract/ai/board-frames.ts';
import { prove, secretOf } from '#contract/ai/pairing-proof.ts';
import { emptyArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';
import type { BoardAssistant } from '../assistant/BoardAssistant.ts';
import { AgentBridgeController } from './AgentBridgeController.ts';
import { convertArtifact } from './convert-artifact.ts';
import { TOKEN_KEY } from './token-key.ts';
import { runTool } from './tools.ts';

/** The other end of a connection. */
class Bridge extends EventTarget {
  /**
   * The class stands in for the global WebSocket, so WebSocket.OPEN has to read as 1 here too.
   */
  static readonly OPEN = 1;
  static all: Bridge[] = [];
  /**
   * What the program's end believes the pairing token to be. It is read when a hello arrives, so a
   * test can change it before opening a socket.
   */
  static token = 'secret';
  /**
   * 0 until open() is called, then 1, and 3 after close(), as with a real socket.
   */
  readyState = 0;
  readonly heard: BoardFrame[] = [];
  onopen = () => {};
  onclose = () => {};
  onmessage: (event: { data: string }) => unknown = () => {};

  constructor() {
    super();
    Bridge.all.push(this);
  }

  static get last(): Bridge {
    return Bridge.all.at(-1) as Bridge;
  }

  open(): void {
    this.readyState = 1;
    this.onopen();
  }

  /**
   * A frame said before opening or after closing is dropped. The tests rely on this: they need not
   * check the state before speaking.
   */
  say(frame: AgentFrame): void {
    if (this.readyState === 1) this.onmessage({ data: JSON.stringify(frame) });
  }

  /**
   * Plays the program's half of the handshake: hello is answered with a proof, and the board's
   * proof with paired. The board's proof is not checked, so these tests cover the board's side of
   * the pairing.
   */
  send(text: string): void {
    const frame: BoardFrame = JSON.parse(text);
    this.heard.push(frame);
    if (frame.t === 'hello') void this.greet(frame.word);
    if (frame.t === 'proof') this.say(paired);
  }

  /** Greets as the program that this browser was paired with, or as one that only listens at its port. */
  private async greet(word = ''): Promise<void> {
    const secret = await secretOf(Bridge.token);
    // The proof covers the board's word and the program's own, here 'b', under the secret made
    // from the token. With another token it does not match what the board expects.
    this.say({ t: 'proof', proof: await prove(secret, 'program', shared.bridgePort, [word, 'b']), word: 'b' });
  }

  /**
   * Closing twice reports once. onclose runs within the call, so its synchronous effects are there
   * when close() returns.
   */
  close(): void {
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.onclose();
  }

  of<Name extends BoardFrame['t']>(name: Name): Extract<BoardFrame, { t: Name }>[] {
    return this.heard.filter((frame): frame is Extract<BoardFrame, { t: Name }> => frame.t === name);
  }
}

const agent = { artifactAi: true, hasLocalAgent: true, hasWorkspace: false, writes: ['QZ_CheckList_ID'], name: 'test' };
const paired: AgentFrame = { t: 'paired', agent };

/**
 * The stub has to stand before the controller opens a socket, and the token has to be stored
 * before autoConnect. The wait is needed because the proofs are computed asynchronously.
 */
async function connect() {
  Bridge.all = [];
  vi.stubGlobal('WebSocket', Bridge);
  const { editor } = await openTestBoard(storedNote('a', 5000, 5000));
  writeStored(TOKEN_KEY, 'secret');
  const bridge = new AgentBridgeController(editor);
  bridge.autoConnect();
  Bridge.last.open();
  await soon(() => expect(bridge.isConnected()).toBe(true));
  return bridge;
}

/** What is loaded on first use takes its time on a busy machine. */
const soon = (check: () => unknown) => vi.waitFor(check, 30_000);

afterEach(() => {
  Bridge.token = 'secret';
  vi.unstubAllGlobals();
  vi.useRealTimers();
  localStorage.clear();
});

// Random steps run against one controller, and a connection may be lost between them. Tool calls
// are counted for each socket, since an id belongs to the connection on which it came.
test('whatever comes in whatever order, each call of a tool has one result, and nothing waits for a turn that is over', async () => {
  const bridge = await connect();
  // Ids run from 0 to 8 in up to 30 steps, so the same id often comes twice on one socket.
  const call = fc.record({ do: fc.constant('call' as const), id: fc.nat(8), name: fc.constantFrom('boardsearch', 'nonsense') });
  const turn = fc.constantFrom('chat', 'end chat', 'text', 'write', 'written', 'unknown', 'lose').map((name) => ({ do: name }) as const);
  await fc.assert(
    fc.asyncProperty(fc.array(fc.oneof(call, turn), { maxLength: 30 }), async (steps) => {
      // open rises with an accepted chat and falls with its onDone, so 0 at the end means that no
      // accepted chat was left hanging or ended twice. begun counts the writings asked for.
      let [open, begun] = [0, 0];
      const calls = new Map<Bridge, Set<number>>();
      const stop = new AbortController();
      const writing: Promise<unknown>[] = [];
      for (const step of steps) {
        const other = Bridge.last;
        // Without an earlier chat or writing the id is 'none', which tests an answer to a turn
        // that does not exist.
        const chat = other.of('chat').at(-1)?.id ?? 'none';
        const written = other.of('generate').at(-1)?.id ?? 'none';
        if ('id' in step) {
          // Just the calls that say() will deliver are expected to have a result.
          if (other.readyState === 1) calls.set(other, (calls.get(other) ?? new Set()).add(step.id));
          other.say({ t: 'query', id: step.id, name: step.name, query: {} });
        }
        if (step.do === 'chat' && bridge.sendChat('Hello', { onDone: () => open-- })) open++;
        if (step.do === 'text') other.say({ t: 'chat-text', id: chat, text: 'Hi' });
        if (step.do === 'end chat') other.say({ t: 'chat-end', id: chat, ok: true, reply: { answer: 'Hi' } });
        if (step.do === 'write') {
          begun++;
          const request = { cmd: 'gencompdata', comptype: 'QZ_CheckList_ID', data: { prompt: 'To do' } } as const;
          // A rejected writing counts as settled too; what matters is that it does not stay
          // pending.
          writing.push(bridge.generate(request, stop.signal).catch(() => {}));
        }
        if (step.do === 'written') other.say({ t: 'generated', id: written, ok: true, answer: { data: {} } });
        if (step.do === 'unknown') other.say({ t: 'generated', id: written, ok: false, isUnknown: true });
        // Results still under way could not be sent after the close, so they are awaited first.
        // Switching off and on again then makes a new socket.
        if (step.do === 'lose') {
          // What it has said is read before it is gone.
          await soon(() => expect(new Set(other.of('result').map(({ id }) => id))).toEqual(calls.get(other) ?? new Set()));
          other.close();
          bridge.disable();
          bridge.autoConnect();
          Bridge.last.open();
        }
        await soon(() => expect(bridge.isConnected()).toBe(true));
      }
      // Compares lists and not sets: if id 3 was called twice, the set of calls holds 3 once, and
      // a second result for it would fail here.
      await soon(() => {
        for (const [other, ids] of calls)
          expect(
            other
              .of('result')
              .map(({ id }) => id)
              .toSorted(),
          ).toEqual([...ids].toSorted());
      });
      // Chats have to end with the close itself, as open is checked without a wait. The abort
      // settles writings that would otherwise outlive the connection and hang Promise.all.
      Bridge.last.close();
      stop.abort();
      expect(open).toBe(0);
      expect((await Promise.all(writing)).length).toBe(begun);
      // The next of the 40 runs uses the same controller, so it has to find it connected.
      bridge.disable();
      bridge.autoConnect();
      Bridge.last.open();
      await soon(() => expect(bridge.isConnected()).toBe(true));
    }),
    { numRuns: 40 },
  );
});

test('a component’s turn outlives its connection, and a program that was started anew gets it again', async () => {
  const bridge = await connect();
  const first = Bridge.last;
  const writing = bridge.generate({ cmd: 'gencompdata', comptype: 'QZ_CheckList_ID', data: { prompt: 'To do' } });
  // The generate frame is expected to be sent before generate() returns, as nothing is awaited
  // between the two.
  const [asked] = first.of('generate');
  first.close();
  // Nothing here asks for a new connection: the controller has to open one by itself.
  await soon(() => expect(Bridge.last).not.toBe(first));
  Bridge.last.open();
  // The register frame names the turn still waiting. The program answers that it does not know it,
  // and has to be sent the same frame again, with the same id.
  await soon(() => expect(Bridge.last.of('register')[0]).toMatchObject({ compturn: asked?.id, url: location.origin + location.pathname }));
  Bridge.last.say({ t: 'generated', id: asked?.id ?? '', ok: false, isUnknown: true });
  await soon(() => expect(Bridge.last.of('generate')).toEqual([asked]));
  Bridge.last.say({ t: 'generated', id: asked?.id ?? '', ok: true, answer: { data: { generatedtodo: '{}' } } });
  expect(await writing).toEqual({ data: { generatedtodo: '{}' } });
});

// The first connection just sets up the stub. The second controller then meets a program that
// proves itself with a wrong token.
test('a program that does not know what this browser was paired with hears nothing, and is not obeyed', async () => {
  await connect();
  Bridge.token = 'guess';
  const { editor } = await openTestBoard(storedNote('a', 5000, 5000));
  writeStored(TOKEN_KEY, 'secret');
  const bridge = new AgentBridgeController(editor);
  bridge.autoConnect();
  const stranger = Bridge.last;
  stranger.open();
  // One frame, the hello, is all that the stranger gets, and the token is not in it.
  await soon(() => expect(stranger.heard).toHaveLength(1));
  expect(JSON.stringify(stranger.heard)).not.toContain('secret');
  stranger.say({ ...paired, token: 'mine' } as AgentFrame);
  stranger.say({ t: 'query', id: 1, name: 'boardsearch', query: {} });
  // The window hears messages in turn, so after this one it has heard those before.
  stranger.say({ t: 'code' });
  // The link is a private field, hence Reflect. The status 'pairing' shows that the code frame was
  // handled, and with it the forged paired and the query before it.
  await soon(() => expect(Reflect.get(bridge, 'link').status).toBe('pairing'));
  // The count is still 1: the query got no result and the refused chat sent nothing.
  expect([bridge.isConnected(), bridge.sendChat('Hello', { onDone: () => {} }), stranger.heard.length]).toEqual([false, false, 1]);
  expect(readStored(TOKEN_KEY)).toBe('secret');
});

test('with the connection goes what waits for its next word', async () => {
  const bridge = await connect();
  const answer = bridge.artifactAi('A joke');
  Bridge.last.close();
  await expect(answer).rejects.toThrow('disconnected');
});

test('an artifact that the agent changes is the one that it has read, also when the user has gone to another page', async () => {
  const pointer = { ...emptyArtifact.pointer, entry: 'index.html', path: 'p', token: 't', cid: 'k', rev: 1 };
  const record = writeArtifactRecord({ ...emptyArtifact, pointer }).replaceAll('"', '&quot;');
  const { editor } = await openTestBoard(
    `<component type="QZ_Artifact_ID" eid="a" cid="a" x="9000" y="9000" w="400" h="300"><settings><property name="artifactData" type="String">${record}</property></settings></component>`,
  );
  const tile = editor.page?.getComponentByCID('a') as QZ_Artifact_ID;
  // The page is swapped while the files are being stored. convertArtifact must therefore go by the
  // tile it found before, not by the page that the editor shows afterwards.
  vi.stubGlobal('fetch', async () => {
    editor.page = Object.assign(new QZ_Page(), { loaded: true });
    return Response.json({ cid: 'k', artifactPath: 'p', artifactEntry: 'index.html', artifactToken: 't', artifactRev: 2 });
  });
  const draw = vi.fn();
  const files = { 'index.html': '<p>Hello</p>' };
  expect(await convertArtifact(editor, { t: 'artifact', id: 1, cid: 'a', merge: true, files }, draw)).toBe('It is changed.');
  // draw was not called, and the old tile went from revision 1 to the 2 of the reply.
  expect([draw.mock.calls, tile.getDataObj().pointer.rev]).toEqual([[], 2]);
});

test('an agent finds a component by either of its ids, and has all its pictures drawn, ten at a time', async () => {
  // The note gets cid c and eid e, so a lookup by e shows that the second id works and that the
  // answer names the cid.
  const { editor } = await openTestBoard(storedNote('c', 5000, 5000).replace('eid="c"', 'eid="e"'));
  const { signal } = new AbortController();
  const query = { t: 'query', id: 1, name: 'modifydata', query: { cid: 'e' } } as const;
  expect(await runTool(editor, query, signal)).toMatchObject({ ok: true, cid: 'c' });
  const bridgeMediaFill = vi.fn(async (slots: readonly { id: string }[]) => ({
    items: slots.map(({ id }) => ({ id, imageID: `${id}.png` })),
  }));
  Object.assign(qz_main, { rtc: { bridgeMediaFill, settled: async () => true } });
  const assistant = (await editor.use('hvoController')) as unknown as BoardAssistant;
  vi.spyOn(assistant, 'showLocalImageAsk').mockResolvedValue({ withPictures: true, isCancelled: false });
  const draw = vi.fn(async () => ({ cids: ['d'] }));
  // The real assistant is fetched above, before this spy replaces use().
  vi.spyOn(editor, 'use').mockImplementation((async (name: string) => (name === 'hvoController' ? assistant : { draw })) as never);
  const slots = Array.from({ length: 12 }, (_, index) => `prompt::bee ${index}`);
  await runTool(editor, { t: 'draw', id: 2, label: 'Bees', gdata: { slots } } as never, signal);
  // Twelve prompts make one request of ten and one of two; draw then gets the twelve in their
  // first order, each prompt replaced by its image id.
  expect(bridgeMediaFill.mock.calls.map(([asked]) => asked.length)).toEqual([10, 2]);
  expect(draw.mock.calls).toEqual([[{ slots: slots.map((_, index) => `bee ${index}.png`) }, undefined]]);
});

test('an agent has something else made of a component, by the names that the menu of the editor has', async () => {
  const { editor } = await openTestBoard(
    '<component type="QZ_CheckList_ID" eid="a" cid="a" x="5000" y="5000" w="300" h="300"><settings></settings></component>',
  );
  const aiToolSync = vi.fn(async () => ({ made: [{ cid: 'b' }] }));
  Object.assign(qz_main, { rtc: { aiCredits: { writes: ['QZ_Kanban_ID', 'QZ_Poll_ID'] }, aiToolSync, settled: async () => true } });
  const convert = (to: string) => runTool(editor, { t: 'convert', id: 1, cid: 'a', to, words: '' }, new AbortController().signal);
  // An empty target lists the choices and an unknown one is refused with the same list. Neither
  // reaches aiToolSync, which is called once, for 'kanban'.
  expect(await convert('')).toMatch(/^It can be converted into: .*Kanban/);
  await expect(convert('Ship')).rejects.toThrow('It can be converted into');
  expect(await convert('kanban')).toBe('It is on the board. Its ids: b');
  const asked = expect.objectContaining({ tocomptype: 'QZ_Kanban_ID', fromcomptype: 'QZ_CheckList_ID' });
  expect(aiToolSync).toHaveBeenCalledExactlyOnceWith(asked, 'genmindcove', expect.anything());
});
