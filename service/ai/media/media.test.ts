import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { MadeMedia, MediaKind, MediaWish, SpokenWord } from '#contract/ai/media.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { joinString } from '#contract/rooms/room.ts';
import { startTestService } from '../../startTestService.ts';
import { Credits } from '../Credits.ts';
import { timeWords } from './speech.ts';
import { startTestMedia } from './startTestMedia.ts';

let answer: Buffer | string | undefined;
/** What the server waits for before it answers. */
let hold: Promise<void> | undefined;
const media = await startTestMedia(async () => {
  await hold;
  return answer;
});
afterAll(() => media.close());
process.env.QZ_AI_CREDITS = '50';
const service = await startTestService();
afterAll(() => service.close());
const [ada, grace] = [await service.signUp('ada@example.com'), await service.signUp('grace@example.com')];
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const credits = service.inside.use(Credits);
const library = service.manager<QZ_ImageManager>('QZ_ImageManager', ada);
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'wireframe' });
await projects.addCollaborator(ada, 'board', grace.username, 'Reviewer');

/** The server answers nobody until the function that this returns is called. */
function holdAnswers(): () => void {
  let goOn = () => {};
  hold = new Promise((resolve) => {
    goOn = resolve;
  });
  return goOn;
}

/** `sent` is called once the service has the wish. */
async function ask<Kind extends MediaKind>(
  aitype: Kind,
  wish: MediaWish<Kind>,
  { username, password }: UserRecord = ada,
  sent: () => void = () => {},
) {
  const socket: Socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), username, 'board'));
  const answer = new Promise<AIAnswer>((resolve) => {
    socket.on('updatemsg', (_name, message) => message.reqid === 'one' && resolve(message));
  });
  const { refused } = await socket.emitWithAck('sendmsg', { cmd: 'aitool', aitype, sessionID: '', data: { reqid: 'one', ...wish } });
  sent();
  return (refused ? { error: refused } : await answer) as Partial<AIAnswer> & { data?: MadeMedia[Kind] };
}

function setUp(settings: Record<string, string>): void {
  Object.assign(process.env, settings);
  onTestFinished(() => {
    for (const name of Object.keys(settings)) delete process.env[name];
  });
}

const line = 'Welcome to our school fair, everybody. It begins at noon.';

test('without a server each kind says what is missing', async () => {
  const said = [
    await ask('genvoice', { prompt: line }),
    await ask('genmusic', { prompt: 'A waltz' }),
    await ask('genclip', { prompt: 'A kite' }),
  ];
  expect(said.map(({ error }) => error)).toEqual(['voices', 'sounds', 'videos'].map((kind) => `No model for ${kind} is set up.`));
});

test('a line is read aloud into the library, with the time of each word', async () => {
  setUp({ ...media.settings, QZ_AI_VOICES: 'en-a, en-b' });
  const { data } = await ask('genvoice', { prompt: line, voice: 'david' });
  const { id = '', dur = 0, words = [] } = data ?? {};
  expect(media.asked.at(-1)?.wish).toEqual({ model: 'reader', input: line, voice: 'en-b' });
  expect(dur).toBeGreaterThan(2);
  expect(words.map(([, , word]) => word).join(' ')).toBe(line);
  expect(words.at(-1)?.[1]).toBeCloseTo(dur);
  expect(await library.list(ada.company, 'board')).toContainEqual(expect.objectContaining({ id, type: 'audio' }));

  const spoken = { audio: Buffer.from(await file(id)).toString('base64'), words: [{ word: 'Welcome', start: 0.1, end: 0.6 }] };
  answer = JSON.stringify(spoken);
  onTestFinished(() => {
    answer = undefined;
  });
  expect((await ask('genvoice', { prompt: 'Welcome' })).data).toMatchObject({ dur, words: [[0.1, 0.6, 'Welcome']] });
  answer = 'Sorry';
  expect(await ask('genvoice', { prompt: line })).toMatchObject({ error: expect.stringContaining('could not be used') });
});

test('of two who have the same line read at once, one pays', async () => {
  setUp(media.settings);
  const asked = media.asked.length;
  const [lin, left] = [await service.signUp('lin@example.com'), ({ username }: UserRecord) => credits.of(username).availableCredits];
  await projects.addCollaborator(ada, 'board', lin.username, 'Editor');
  const before = [left(ada), left(lin)] as const;
  const goOn = holdAnswers();
  const first = ask('genvoice', { prompt: line });
  await expect.poll(() => media.asked.length).toBe(asked + 1);
  const second = ask('genvoice', { prompt: line }, lin, goOn);
  const [{ data: one }, { data: two }] = await Promise.all([first, second]);
  expect(one).toHaveProperty('id');
  expect([two, media.asked.length]).toEqual([one, asked + 1]);
  expect([left(ada), left(lin)]).toEqual([before[0] - 1, before[1]]);
});

test('music is as long as was asked for, and a film has the form of its scene', async () => {
  setUp(media.settings);
  expect((await ask('genmusic', { prompt: 'A waltz', seconds: 7 })).data?.dur).toBeCloseTo(7, 0);
  expect((await ask('genclip', { prompt: 'A kite', w: 1080, h: 1920 })).data).toMatchObject({ dur: 1, width: 480, height: 848 });
});

test('who may only review has nothing made', async () => {
  setUp(media.settings);
  const before = media.asked.length;
  expect(await ask('genvoice', { prompt: line }, grace)).toHaveProperty('error');
  expect(media.asked).toHaveLength(before);
});

test('long words take longer, and a sentence ends with a pause', () => {
  const [[, short], [from, to], [next, end]] = timeWords('A lighthouse. Go', 5) as [SpokenWord, SpokenWord, SpokenWord];
  expect(to - from).toBeGreaterThan(4 * short);
  expect(next).toBeGreaterThan(to + 0.5);
  expect([from, end]).toEqual([short, 5]);
});

async function file(id: string): Promise<ArrayBuffer> {
  const address = `${service.url}files/app/lattico/company/${ada.company}/projects/board/images/${id}`;
  const response = await fetch(address, { headers: proofOf(ada) });
  return response.arrayBuffer();
}
