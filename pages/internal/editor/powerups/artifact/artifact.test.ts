import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { keepFrameKey, withFrameKey } from '#common/frame-key.ts';
import { codePath, dataPath, emptyArtifact, readArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import { withArtifactRuntime } from '#service/managers/artifacts/page.ts';
import { QZ_ArtifactClock } from '../../components/base/service-clock.ts';
import { PrototypeView } from '../prototype/PrototypeView.ts';
import { ArtifactView } from './ArtifactView.ts';
import { embedRect } from './geometry.ts';
import { LIVE_GAP_MS, LIVE_SAVE_MS, LiveState, MAX_STATE_BYTES } from './LiveState.ts';
import { Placeholder } from './Placeholder.ts';
import { readFile, ToolDesk } from './ToolDesk.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openState(isReadonly = false) {
  const owner = { isReadonly, storeState: vi.fn(), sendLive: vi.fn(), showState: vi.fn(), refuse: vi.fn() };
  const live = new LiveState(owner);
  live.applyData(writeArtifactRecord({ ...emptyArtifact, state: { old: 1 }, stateVers: { old: [5, 'b', 0] } }));
  const saves = () => owner.storeState.mock.calls.map(([{ state }, keys]) => [state, [...keys]]);
  return { live, owner, saves };
}

test('a burst of writes is stored once, 300 ms after the first, and the next write begins another', () => {
  const { live, saves } = openState();
  for (const a of [1, 2, 3]) {
    live.write({ a });
    vi.advanceTimersByTime(99);
  }
  expect(saves()).toEqual([]);
  vi.advanceTimersByTime(3);
  expect(saves()).toEqual([[{ old: 1, a: 3 }, ['a']]]);
  vi.advanceTimersByTime(50);
  live.write({ b: 1 });
  vi.advanceTimersByTime(299);
  expect(saves()).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(saves()[1]).toEqual([{ old: 1, a: 3, b: 1 }, ['b']]);
});

test('live writes travel at once and are no step; only those by hand are stored by themselves', () => {
  const { live, owner, saves } = openState();
  for (const at of [1, 2, 3]) live.write({ at }, { undoable: false });
  vi.advanceTimersByTime(LIVE_GAP_MS);
  expect(owner.sendLive.mock.calls.map(([{ p }]) => p)).toEqual([{ at: 1 }, { at: 3 }]);
  vi.advanceTimersByTime(60_000);
  expect(saves()).toEqual([]);
  live.write({ at: 4 }, { undoable: false, isByHand: true });
  vi.advanceTimersByTime(LIVE_SAVE_MS);
  expect(saves()).toEqual([[{ old: 1, at: 4 }, []]]);
});

test('a state one letter too long is refused, and the application draws the one before', () => {
  const { live, owner } = openState();
  const room = MAX_STATE_BYTES - JSON.stringify({ old: 1, a: '' }).length;
  live.write({ a: 'x'.repeat(room) });
  expect(owner.refuse).not.toHaveBeenCalled();
  live.write({ a: 'x'.repeat(room + 1) });
  expect(owner.refuse).toHaveBeenCalledWith('This artifact tried to store too much data; the change was rejected.');
  expect(owner.showState.mock.lastCall?.[0].a).toHaveLength(room);
});

test.each<[string, unknown, unknown]>([
  ['a newer value', { p: { old: 2 }, v: { old: [6, 'a', 0] } }, { old: 2 }],
  ['one of the same version', { p: { old: 2 }, v: { old: [5, 'b', 0] } }, undefined],
  ['an older one', { p: { old: 2 }, v: { old: [5, 'a', 0] } }, undefined],
  ['a newer deletion', { p: {}, v: { old: [6, 'a', 0] }, d: ['old'] }, {}],
  ['no versions', { p: { old: 2 } }, undefined],
  ['no delta', 'text', undefined],
])('what a co-editor tells: %s', (_name, delta, shown) => {
  const { live, owner } = openState();
  live.applyLiveDelta(delta);
  expect(owner.showState.mock.lastCall?.[0]).toEqual(shown);
});

test('a record of a version without versions replaces the state, but for what the others have not heard yet', () => {
  const { live } = openState();
  live.write({ sent: 1 });
  live.write({ mine: 1 });
  live.applyData(JSON.stringify({ state: { theirs: 1 } }));
  expect(live.state).toEqual({ theirs: 1, mine: 1 });
});

test('whoever only looks writes nothing, and lists are no writes', () => {
  const looking = openState(true);
  looking.live.write({ a: 1 });
  const writing = openState();
  writing.live.write([1]);
  vi.advanceTimersByTime(1000);
  expect([looking.live.state, looking.owner.sendLive.mock.calls, writing.live.state]).toEqual([{ old: 1 }, [], { old: 1 }]);
});

test('nobody can press anything in an application before it has what people share', async () => {
  const [around, frame] = [document.createElement('iframe'), document.createElement('iframe')];
  const said: string[] = [];
  const hear = ({ source, data }: MessageEvent) => source === frame.contentWindow && said.push(data.cmd);
  addEventListener('message', hear);
  onTestFinished(() => {
    around.remove();
    removeEventListener('message', hear);
  });
  document.body.append(around);
  around.contentDocument?.body.append(frame);
  // A document that is written has an address, as an application needs one.
  frame.contentDocument?.open();
  frame.contentDocument?.write(withArtifactRuntime('<p>Lottery</p>', { uses3d: false }));
  frame.contentDocument?.close();
  await expect.poll(() => said).toContain('ready');
  const inside = frame.contentWindow as Window;
  await expect.poll(() => inside.document.readyState).toBe('complete');
  for (const _ of [1, 2, 3, 4]) await new Promise((resolve) => inside.requestAnimationFrame(resolve));
  expect(said).not.toContain('painted');
  inside.postMessage({ cmd: 'start', users: [], state: {}, data: {}, readonly: false, clock: 0, ice: [] }, '*');
  await expect.poll(() => said).toContain('painted');
});

test('what runs goes on when the project is fetched anew, and its next version takes its place', () => {
  const pointer = { ...emptyArtifact.pointer, cid: 'a', path: 'artifact/a', entry: 'index.html', token: 't', rev: 1, dataRev: 0 };
  let version = 1;
  const url = () => withFrameKey(`${location.origin}/none/index.html?t=t&r=${version}`);
  const owner = { data: writeArtifactRecord({ ...emptyArtifact, pointer }), getArtifactURL: url, getDataURL: () => '', leaveBoard() {} };
  const artifact = new ArtifactView(owner as never);
  const prototype = new PrototypeView({ getDisplayURL: url } as never);
  onTestFinished(() => keepFrameKey());
  for (const view of [artifact, prototype]) {
    version = 1;
    keepFrameKey('first');
    view.open();
    const frame = view.element.querySelector('iframe');
    keepFrameKey('second');
    view.follow();
    expect(frame).not.toBeNull();
    expect(view.element.querySelector('iframe')).toBe(frame);
    version = 2;
    view.follow();
    expect(view.element.querySelector('iframe')?.src).toMatch(/r=2&k=second$/);
    view.close();
  }
});

test('what the AI has written is covered until it has loaded', () => {
  const holder = document.createElement('div');
  const placeholder = new Placeholder(holder);
  const shown = () => holder.querySelector('[role=status]:not([hidden], .is-leaving)')?.textContent?.trim();
  placeholder.startWriting('Writing');
  placeholder.show('Loading');
  expect(shown()).toBe('Writing');
  placeholder.endWriting();
  expect(shown()).toBe('Loading');
  placeholder.hide();
  expect(shown()).toBeUndefined();
  placeholder.startWriting('Changing');
  placeholder.endWriting();
  expect(shown()).toBeUndefined();
});

test('an application that loads anew may ask the AI as much as the first time, and hears no answers to what it asked before', async () => {
  const answers: string[] = [];
  const waiting: ((words: string) => void)[] = [];
  const askAI = () => new Promise((resolve) => waiting.push(resolve));
  const desk = new ToolDesk({ isReadonly: false, leaveBoard() {}, askAI } as never, ({ reqid, error }) =>
    answers.push(`${reqid} ${error}`),
  );
  const settled = () => vi.advanceTimersByTimeAsync(0);
  const ask = (...ids: string[]) => {
    for (const reqid of ids) desk.handle({ reqid, tool: 'ai', prompt: 'Why?', opts: {} });
    return settled();
  };
  await ask('a', 'b', 'c', 'd');
  expect(answers).toEqual(['d busy']);
  desk.forget();
  await ask('e', 'f', 'g');
  // Those of before end only now, and leave no room for others.
  for (const answer of waiting.splice(0, 3)) answer('Because.');
  await settled();
  await ask('h');
  waiting[0]?.('Because.');
  await settled();
  expect(answers).toEqual(['d busy', 'h busy', 'e null']);
});

const flat = { path: 'p', entry: 'index.html', token: 'a b', cid: 'c/1', rev: 0, dataRev: 0 };
const library = { ...flat, source: 'library', libId: 'l', version: '2', token: 't' };
test.each([
  ['one of the project', flat, 'artifact/c%2F1/index.html?t=a%20b&r=0', ''],
  ['with data', { ...flat, rev: 3, dataRev: 2 }, 'artifact/c%2F1/index.html?t=a%20b&r=3', 'artifact/c%2F1/data.json?t=a%20b&r=2'],
  ['a folder of a version', { ...flat, version: 'v1', dataRev: 2 }, 'artifact/c%2F1/v1/index.html?t=a%20b', ''],
  ['one of the library', library, 'artifact-lib/l/2/index.html?t=t', 'artifact-lib/l/2/data.json?t=t'],
  ['without data there', { ...library, hasData: false }, 'artifact-lib/l/2/index.html?t=t', ''],
  [
    'with data of the project',
    { ...library, hasData: false, dataRev: 1, dataToken: 'd' },
    'artifact-lib/l/2/index.html?t=t',
    'artifact/c%2F1/data.json?t=d&r=1',
  ],
  ['an incomplete one', { ...flat, token: '' }, '', ''],
])('the addresses of %s', (_name, pointer, code, data) => {
  expect([codePath(pointer), dataPath(pointer)]).toEqual([code, data]);
});

test('a record reads the same from its older form, and what is none is empty', () => {
  const text = writeArtifactRecord({ ...emptyArtifact, state: { a: '100 %' } });
  expect(readArtifact(encodeURIComponent(text))).toEqual(readArtifact(text));
  expect([readArtifact('%'), readArtifact('[1]'), readArtifact('')]).toEqual([emptyArtifact, emptyArtifact, emptyArtifact]);
});

test.each([
  [{ name: 'Plan: all!.csv', text: 'ä' }, 'Plan all.csv', 'text/csv;charset=utf-8'],
  [{ name: 'a.TXT', base64: 'YQ==' }, 'a.TXT', 'text/plain'],
  [{ name: 'run.exe', text: 'a' }, 'bad-name', ''],
  [{ name: 'notes', text: 'a' }, 'bad-name', ''],
  [{ name: 'a.txt' }, 'empty', ''],
  [{ name: 'a.txt', base64: '%' }, 'bad-data', ''],
])('a file %o is saved as %s', (file, name, type) => {
  const save = () => {
    try {
      const { name, content } = readFile(file);
      return [name, content.type];
    } catch (error) {
      return [(error as Error).message, ''];
    }
  };
  expect(save()).toEqual([name, type]);
});

test('an item that is laid over an application is cut to the page and to its clip', () => {
  const page = { w: 400, h: 300 };
  expect(embedRect({ x: -50, y: 10, w: 100, h: 500 }, { x: 0, y: 20, w: 20, h: 20 }, page)).toEqual({
    x: 0,
    y: 20,
    w: 20,
    h: 20,
    full: { x: -50, y: 10, w: 100, h: 500 },
  });
  expect(embedRect({ x: 'a', w: Number.NaN }, null, page)).toMatchObject({ x: 0, y: 0, w: 0, h: 0 });
});

test('the time is that of the quickest answer, and late ones and those that are no time count for nothing', async () => {
  vi.setSystemTime(1_000_000);
  const answers: readonly (readonly [takes: number, ahead: unknown])[] = [
    [80, 1],
    [40, 500],
    [40, 9],
    [4000, 7],
    [10, 'soon'],
  ];
  let sent = 0;
  const emit = (_event: string, answer: (time: unknown) => void) => {
    const [takes, ahead] = answers[sent++ % 5] ?? [0, 0];
    setTimeout(() => answer(typeof ahead === 'number' ? Date.now() + ahead : ahead), takes);
  };
  vi.stubGlobal('qz_main', { rtc: { socket: { connected: true, emit } } });
  const told: number[] = [];
  QZ_ArtifactClock.subs.push(
    () => {
      throw new Error('broken');
    },
    (offset) => told.push(offset),
  );
  QZ_ArtifactClock.sync();
  QZ_ArtifactClock.sync();
  await vi.advanceTimersByTimeAsync(20_000);
  QZ_ArtifactClock.sync();
  expect([sent, told, QZ_ArtifactClock.rtt]).toEqual([5, [520], 40]);
  vi.unstubAllGlobals();
});

test('what an undo takes back are new writes, and what others have changed since stays', async () => {
  const { mergeArtifacts } = await import('#contract/powerups/artifact/record.ts');
  const record = (state: object, stateVers: object, rev = 1) => JSON.stringify({ pointer: { rev }, state, stateVers });
  const before = record({ a: 1, b: 1 }, { a: [1, 'x', 0], b: [1, 'x', 0] });
  const after = record({ a: 2, b: 2, c: 2 }, { a: [2, 'x', 0], b: [2, 'x', 0], c: [2, 'x', 0] });
  const now = record({ a: 2, b: 3, c: 2, d: 4 }, { a: [2, 'x', 0], b: [3, 'y', 0], c: [2, 'x', 0], d: [9, 'y', 0] }, 7);
  const undone = readArtifact(mergeArtifacts(after, before, now, true));
  expect([undone.state, undone.pointer.rev]).toEqual([{ a: 1, b: 3, d: 4 }, 7]);
  expect([undone.stateVers?.a?.[0], undone.stateVers?.c?.[0]]).toEqual([10, 10]);
  // A save that was made before it brings nothing back.
  expect(readArtifact(mergeArtifacts(before, after, JSON.stringify(undone))).state).toEqual(undone.state);
});
