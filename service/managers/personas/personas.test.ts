/*
 * Runs the personas end to end: a real service, windows joined over sockets, and a test model
 * whose answers each test scripts. The service, its users and the board are shared by all tests,
 * so most use a persona id of their own to keep their memories apart. Tests look both at what the
 * windows hear and at what the model was asked.
 */
import { randomUUID } from 'node:crypto';
import { io, type Socket } from 'socket.io-client';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { type HeardOf, type PersonaHistory, personaEvents } from '#contract/rooms/personas.ts';
import { type ClientEvents, joinString, type ServerEvents } from '#contract/rooms/room.ts';
import { type Scripted, scriptedCall, startTestModel, type TestRequest } from '../../ai/model/startTestModel.ts';
import { startTestService } from '../../startTestService.ts';
import { PersonaMemory } from './PersonaMemory.ts';

const said = ({ messages }: TestRequest) => messages.map(({ content }) => String(content));
/**
 * Each test sets this to decide what the model says next. It is read anew at every request, so it
 * can change in the middle of a test.
 */
let script: (instructions: string, words: string) => unknown = () => 'Fine.';
const model = await startTestModel((request) => {
  const [instructions = '', ...rest] = said(request);
  const words = rest.at(-1) ?? '';
  const answer = script(instructions, words);
  // Strings and objects with a status or calls go to the test model as they are. Anything else,
  // such as notes with a summary and facts, is sent as JSON text.
  return typeof answer === 'string' || Object(answer).status || Object(answer).calls ? (answer as Scripted) : JSON.stringify(answer);
});
// Set before the service starts, so that it finds the test model.
Object.assign(process.env, { QZ_AI: model.url });
const service = await startTestService();
afterAll(() => service.close());
afterAll(() => model.close());
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const ada = await service.signUp('ada@example.com');
const [grace, rita] = [await service.signUp('grace@example.com', 'Grace'), await service.signUp('rita@example.com', 'Rita')];
// Ada owns the board, Grace may edit it, and Rita may only review: the three roles that the tests
// tell apart.
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'pinpage', drawingType: 'mindcove' });
await projects.addCollaborator(ada, 'board', grace.username, 'Editor');
await projects.addCollaborator(ada, 'board', rita.username, 'Reviewer');

beforeEach(() => {
  // Empties the same array that the model goes on filling; a new one would not be seen by it.
  model.asked.length = 0;
  script = () => 'Fine.';
});

/**
 * Opens a window of this user on the board and gathers what it hears. The helpers it returns speak
 * the same commands as a real window.
 */
async function join(user: UserRecord) {
  const auth = { username: user.username, password: user.password };
  // Each call opens its own connection, so one user can have several windows.
  const socket: Socket<ServerEvents, ClientEvents> = io(service.url, { auth, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  const done: HeardOf<'conceptbuilder-done'>[] = [];
  const streamed: string[] = [];
  const answers: (PersonaHistory & { reqid?: string; memory?: string })[] = [];
  // Stands in for the board search of a real window and finds nothing.
  socket.on('qz-fetch-boardsearch', (_name, { requestId }) => socket.emit('qz-boardsearch-reply', { ok: true, components: [], requestId }));
  // Only the names of the events are gathered, to show what kind of news has reached this window.
  for (const event of personaEvents) socket.on(event, () => void streamed.push(event));
  socket.on('conceptbuilder-done', (_name, news) => void done.push(news));
  socket.on('updatemsg', (_name, message) => void answers.push(message as never));
  await socket.emitWithAck('adduser', joinString(randomUUID(), user.username, 'board'));
  const call = (calltype: string, data: object) =>
    socket.emitWithAck('sendmsg', { cmd: 'aiconceptbuilder', sessionID: '', calltype, data } as never);
  // Tries again until something is found, for at most 30 seconds. Undefined and null count as not
  // found yet.
  const until = <Found>(find: () => Found | undefined) => vi.waitFor(() => find() ?? Promise.reject(new Error('Not heard')), 30_000);
  const ask = async (
    cid: string,
    question: string,
    { sharedMemory = false, ...more }: { sharedMemory?: boolean; [field: string]: unknown } = {},
  ) => {
    // The reqid ties the question to its end, as the window also hears of turns that others have
    // asked.
    const reqid = randomUUID();
    const ids = [randomUUID(), randomUUID()];
    await call('chat', {
      reqid,
      sessionid: '',
      cid,
      question,
      ids,
      memoryConfig: { sharedMemory },
      can: ['answer', 'create', 'change', 'plan'],
      ...more,
    });
    // Returns once the question is accepted, not answered. A test can so do something in between,
    // such as cancel, before it waits for the end.
    return { reqid, end: () => until(() => done.find((news) => news.reqid === reqid)?.fulldata) };
  };
  const history = async (cid: string, sharedMemory = false) => {
    // Without this an earlier page of the same persona would be taken for the new one.
    answers.length = 0;
    await call('history', { cid, sharedMemory });
    return (await until(() => answers.find((answer) => answer.cid === cid))).messages.map(({ content }) => content);
  };
  const edit = (fields: object) =>
    socket.emitWithAck('sendmsg', {
      document: '',
      writer: `${user.username}/${randomUUID()}`,
      number: 1,
      sessionID: '',
      ...fields,
    } as never);
  return { done, streamed, call, ask, history, answers, until, edit };
}

test('everybody reads along with a shared memory and nobody with one’s own; who may only look asks nothing', async () => {
  const [asking, other, looking] = [await join(ada), await join(grace), await join(rita)];
  await (await asking.ask('p', 'Mine?')).end();
  await (await asking.ask('p', 'Ours?', { sharedMemory: true })).end();
  // Two questions were asked, one of them in Ada's own memory. A count of one for each of the
  // others shows that only the shared turn has reached them.
  await vi.waitFor(() => expect([other, looking].map(({ done }) => done.length)).toEqual([1, 1]), 30_000);
  // Tokens and steps stay with the window that has asked.
  expect(other.streamed).toEqual(['conceptbuilder-done']);
  expect([await asking.history('p'), await other.history('p'), await looking.history('p', true)]).toEqual([
    ['Mine?', 'Fine.'],
    [],
    ['Ours?', 'Fine.'],
  ]);
  await (await other.ask('p', 'And now?', { sharedMemory: true })).end();
  // In a shared memory the model reads who said what, and Grace's question comes with what Ada
  // asked before.
  expect(said(model.asked.at(-1) as TestRequest).join('\n')).toMatch(/Ada Byron: Ours\?[\s\S]*And now\?/);
  expect(said(model.asked.at(-1) as TestRequest).join('\n')).not.toContain('Mine?');
  // Rita may read along, but a chat needs an Editor.
  expect(await looking.call('chat', { ids: ['a', 'b'] })).toHaveProperty('refused');
  await other.call('resetmemory', { cid: 'p', sharedMemory: true });
  // The reset by Grace clears the shared memory for Ada as well, and leaves Ada's own as it was.
  expect([await asking.history('p'), await asking.history('p', true)]).toEqual([['Mine?', 'Fine.'], []]);
  await service.restart();
  // After the restart the answer can only come from what was stored.
  expect(await (await join(ada)).history('p')).toEqual(['Mine?', 'Fine.']);
});

test('a persona goes on seeing a picture that it was sent, until its memory is reset', async () => {
  const window = await join(ada);
  const dot = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  const sees = async (question: string, more: object = {}) => {
    await (await window.ask('eye', question, more as never)).end();
    // Looks at the latest request, to see whether it still carries a picture.
    return JSON.stringify(model.asked.at(-1)?.messages).includes('image_url');
  };
  // The second question is sent without a picture, so what the model sees there comes from memory.
  expect([await sees('What is this?', { attachedImageUrl: dot }), await sees('Which colour has it?')]).toEqual([true, true]);
  await window.call('resetmemory', { cid: 'eye', sharedMemory: false });
  expect(await sees('And now?')).toBe(false);
});

function fillDisk(written: 'ask' | 'answer') {
  // Replaces the method on the prototype, because the service makes a new PersonaMemory for each
  // call. Only the next write fails; later ones work again.
  const write = vi.spyOn(PersonaMemory.prototype, written).mockImplementationOnce(() => {
    throw Object.assign(new Error('database or disk is full'), { sqliteCodeName: 'SQLITE_FULL' });
  });
  onTestFinished(() => write.mockRestore());
}

test('the window hears that an answer could not be kept', async () => {
  const asking = await join(ada);
  fillDisk('answer');
  // The model has answered, but storing it fails, so the turn ends with an error instead of the
  // answer.
  expect(await (await asking.ask('full', 'Room?')).end()).toMatchObject({ error: expect.stringContaining('disk') });
  // The question was stored before the model was asked, and stays.
  expect(await asking.history('full')).toEqual(['Room?']);
});

test('on a full disk nothing is asked, and the window hears why', async () => {
  const asking = await join(ada);
  fillDisk('ask');
  const turn = { reqid: 'r', sessionid: '', cid: 'p', question: 'Room?', ids: ['a', 'b'], memoryConfig: {}, can: ['answer'] };
  // The question is stored before chat returns, so the failure comes back as the reply to the
  // command itself, not as later news.
  expect(await asking.call('chat', turn)).toMatchObject({ failed: expect.stringContaining('disk') });
  expect(model.asked).toEqual([]);
});

test('who is deleted from the sidebar has left nobody anything that was said', async () => {
  const [asking, other] = [await join(ada), await join(grace)];
  await (await asking.ask('parting', 'Mine?')).end();
  await (await asking.ask('staying', 'Mine?')).end();
  // Grace deletes the persona, yet it is Ada's own memory of it that has to go.
  expect(await other.edit({ cmd: 'sidebarConceptBuilder', op: 'delete', record: { cid: 'parting' } })).toHaveProperty('seq');
  // The second persona shows that nothing else was cleared.
  expect([await asking.history('parting'), await asking.history('staying')]).toEqual([[], ['Mine?', 'Fine.']]);
});

test('a stopped question stays without an answer, and is no part of what the persona remembers', async () => {
  const window = await join(ada);
  // This failure is kept as an answer marked as a problem, unlike the cancelled question below,
  // which gets none.
  script = () => ({ status: 500, error: 'Busy' });
  expect(await (await window.ask('q', 'Broken?')).end()).toHaveProperty('error');
  script = () => 'nothing';
  const { end } = await window.ask('q', 'Stopped?');
  // Waits for another request to the model before it cancels.
  await vi.waitFor(() => expect(model.asked.length).toBeGreaterThan(1), 30_000);
  await window.call('cancelrequest', { cid: 'q' });
  expect((await end()).error).toBe('cancelled');
  script = () => 'Fine.';
  await (await window.ask('q', 'Third?')).end();
  // Neither the failed nor the stopped question is told to the model again.
  expect(said(model.asked.at(-1) as TestRequest).join('\n')).not.toMatch(/Broken|Stopped/);
  // History also holds the answers, so the pattern leaves just the questions of one word. Both
  // unanswered ones are still there to read.
  expect((await window.history('q')).filter((content) => /^\w+\?$/.test(content))).toEqual(['Broken?', 'Stopped?', 'Third?']);
});

test('what is too long to be read each time is noted, with what stays true', async () => {
  const window = await join(ada);
  // The same model writes the notes and answers as the persona; the start of the instructions
  // tells which is wanted.
  script = (instructions) =>
    instructions.startsWith('You keep the memory') ? { summary: 'They rent out bikes.', facts: ['They never want red'] } : 'Fine.';
  // Twelve turns are just enough for notes: questions 0 to 7 are summed up, 8 to 11 stay word for
  // word.
  for (let turn = 0; turn < 12; turn++) await (await window.ask('n', `Question ${turn}`)).end();
  // Notes are written after the answer has gone out, so the end of the last turn does not mean
  // that they have begun.
  await vi.waitFor(() => expect(model.asked.some((request) => said(request)[0]?.startsWith('You keep the memory'))).toBe(true), 30_000);
  // Asks again until the notes are stored and turn up in what the persona is told.
  await vi.waitFor(async () => {
    await (await window.ask('n', 'What colour?')).end();
    // Skips requests for notes, which may come after the latest one to the persona.
    const told = said(model.asked.findLast((request) => said(request)[0]?.startsWith('You are a colleague')) as TestRequest).join('\n');
    expect(told).toMatch(/They rent out bikes\.\n- They never want red/);
    // Question 3 is among the eight turns that the notes have replaced.
    expect(told).not.toContain('Question 3');
  }, 30_000);
  // A model on the user's own machine gets the same notes.
  await window.call('localmemory', { reqid: 'r', cid: 'n', question: '', sharedMemory: false, memoryEnabled: true, conceptBuilderId: '' });
  expect((await window.until(() => window.answers.find(({ reqid }) => reqid === 'r'))).memory).toContain('They never want red');
});

/**
 * One title has a comma in it, so it has to be matched whole and not as two.
 */
const items = ['Login', 'Users, roles', 'Search'].map((title) => ({ kind: 'screen' as const, title, brief: title }));

test('what two take of a proposal at once is made once, and nobody writes into the answer to somebody else', async () => {
  const [one, other] = [await join(ada), await join(grace)];
  script = () => scriptedCall('plan', { title: 'Bikes', items }, 'These would help.');
  const shared = { sharedMemory: true };
  const [question, proposal] = (await (await one.ask('t', 'Draw them', shared)).end()).messages;
  expect([proposal?.content, proposal?.proposal?.items.length]).toEqual(['These would help.', 3]);
  // A confirmation is answered without the model. As nothing is ticked here, it takes all three
  // items.
  const take = async (window: typeof one) => (await window.ask('t', 'Login', { ...shared, confirms: true })).end();
  const [first, second] = await Promise.all([take(one), take(other)]);
  // Only one window gets the call that makes the things.
  expect([first, second].filter(({ functions }) => functions)).toHaveLength(1);
  // The other hears that the offer is closed, as an ordinary answer.
  expect([first, second].filter(({ messages }) => messages.at(-1)?.content.startsWith('This is no longer open'))).toHaveLength(1);
  // The question was Ada's, so what Grace reports about its answer is ignored, even in the shared
  // memory.
  await other.call('placed', { cid: 't', ...shared, id: question?.id, content: 'Forged', placed: [] });
  expect(await one.history('t', true)).not.toContain('Forged');
});

test('in words the model says what is taken, with what the user has set; a question back is answered by a click', async () => {
  const window = await join(ada);
  script = () => scriptedCall('plan', { title: 'Bikes', items });
  await (await window.ask('w', 'Draw them')).end();
  script = () => scriptedCall('take', { titles: ['Users, roles'] }, 'That one.');
  // The user has changed the kind from screen to poster and asked for pictures.
  const chosen = [{ title: 'Users, roles', kind: 'poster', withPictures: true }];
  const { functions } = await (await window.ask('w', 'Only the one about people', { chosen })).end();
  // The kind follows what the user has set. Pictures do not, because the plan did not say that it
  // can draw: true and false gives false.
  const taken = expect.objectContaining({ title: 'Users, roles', kind: 'poster', withPictures: false });
  expect(functions).toEqual([{ name: 'create', result: expect.objectContaining({ title: expect.stringMatching(/./), items: [taken] }) }]);
  // The model is told of the offer with the kinds as first proposed.
  expect(said(model.asked.at(-1) as TestRequest)[0]).toContain('“Login” (screen)');
  script = () => scriptedCall('choices', { by: { type: 'single', options: ['Schools', 'Teams'] } }, 'Who is it for?');
  const { messages } = await (await window.ask('w', 'Go on')).end();
  // The options are stored with the answer, so the window can show them as something to click.
  expect(messages.at(-1)).toMatchObject({ content: 'Who is it for?', interaction: { type: 'single', options: ['Schools', 'Teams'] } });
});
