/*
 * Sends requests to the AI through a room whose socket merely records, feeds answers back by hand,
 * and checks what becomes of the page, the undo steps and the messages to co-editors. Most tests
 * follow one path: ask, wait until the request is recorded, change something meanwhile, answer,
 * then await the asking promise. Others hand a result straight to the AI tools, without a request.
 * The room is also set as the global one, so edits made by the tools turn up among the recorded
 * messages after the request itself.
 */
import '#styles/index.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { DataChart } from '../components/charts/DataChart.ts';
import type { QZ_ImageComp } from '../components/pictures/QZ_ImageComp.ts';
import type { QZ_CheckList_ID } from '../components/workshop/lists/QZ_CheckList_ID.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Artifact_ID } from '../powerups/artifact/QZ_Artifact_ID.ts';
import { RoomController } from '../room/RoomController.ts';
import { fakeService } from '../testing/fake-service.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { loadAITools } from './load-ai-tools.ts';

type Message = Record<string, unknown> & { cmd: string; data: Record<string, unknown> };

const savedPage = (components: string) =>
  `<component type="Page" w="800" h="600"><settings></settings><children>${components}</children></component>`;
const chartXML = `<component type="QZ_VerticalBarChart" eid="chart" cid="chart" x="40" y="40" w="300" h="200"><settings/></component>`;

/**
 * Opens page `one` with a chart, plus any components given as XML, and an empty page `two`, so
 * that a test can leave the first page while a request runs. The room is marked as connected,
 * loaded and in step, since requests are held back until then.
 */
async function open(more = '') {
  QZ_UserSession.setUser({ username: 'ada@example.com', company: 'company' } as never);
  const opened = await openTestEditor({ one: savedPage(chartXML + more), two: savedPage('') });
  const { editor, pageOf } = opened;
  const sent: Message[] = [];
  // Each message is copied as it is sent, so later changes to the same object cannot alter what
  // the tests compare.
  const socket = { connected: true, emit: (_event: string, message: Message) => sent.push(structuredClone(message)) };
  const room = Object.assign(new RoomController(editor), {
    socket: socket as never,
    sessionID: 'mine',
    projectloaded: true,
    isInStep: true,
    sessionCount: 2,
  });
  // Code that knows no room of its own, such as the filling of frames, reports its changes through
  // this global.
  qz_main.rtc = room;
  room.followTree();
  const chart = editor.getComponentById('chart') as DataChart;
  /** The service's answer to the last request. */
  const answer = (fields: object) => {
    // Changes to the page are recorded among the requests too. Looking for the last message whose
    // data has a `reqid` skips them, and the answer repeats that id and the command.
    const asked = sent.findLast(({ data }) => data?.reqid);
    room.handleMessage('', { cmd: asked?.cmd, sessionID: '', reqid: asked?.data.reqid, ...fields } as never);
  };
  return { ...opened, room, chart, sent, answer, first: pageOf('one'), second: pageOf('two') };
}

/**
 * The chart is JSON text within the message, and its data are comma-separated lines: a header with
 * May, then Oslo with 3.
 */
const rain = { generatedcharts: JSON.stringify({ title: 'Rain', data: 'Legends,May\nOslo,3' }) };

beforeEach(() => document.body.replaceChildren());

test('an answer reaches its component on the page that the user has left, where one undo takes it back', async () => {
  const { editor, room, chart, sent, answer, first, second } = await open();
  const before = chart.text;
  const asking = room.generateAIComp({ prompt: 'rain', charts: true }, 'chart', 'QZ_VerticalBarChart');
  await expect.poll(() => sent.length).toBe(1);
  expect(sent[0]).toMatchObject({ cmd: 'gencompdata', app: 'lattico', comptype: 'QZ_VerticalBarChart', compid: 'chart', charts: true });
  // While the request is pending, it is listed under its component's id and leaving the editor
  // brings a warning. Both are checked before the page is switched.
  expect([[...room.genPending.keys()], editor.leaveWarning()]).toEqual([['chart'], editor.leaveWarnings.generation]);
  await editor.viewPage(second);
  answer({ data: { ...rain, problem: 'The pictures are missing.' } });
  await asking;
  await expect.element(screen.getByText('The pictures are missing.').first()).toBeVisible();
  expect([chart.title, first.undo.length, second.undo.length, first.changed, editor.leaveWarning()]).toEqual(['Rain', 1, 0, true, '']);
  // The changes that follow the request must name the page of the component, not the one in view,
  // or co-editors would apply them to the wrong page.
  expect(sent.slice(1).map(({ pageid }) => pageid)).toEqual(expect.arrayContaining(['one']));
  expect(sent.slice(1).map(({ pageid }) => pageid)).not.toContain('two');
  await editor.viewPage(first);
  QZ_ChangeManager.execUndo();
  expect(chart.text).toBe(before);
});

test('an answer that a component can make nothing of is a failure, and changes nothing', async () => {
  const { room, chart, sent, answer, first } = await open();
  const before = chart.text;
  const asking = room.generateAIComp({ prompt: 'rain', charts: true }, 'chart', 'QZ_VerticalBarChart');
  // The expectation is attached before the answer is given, so the rejection has a handler by the
  // time it comes.
  const ending = expect(asking).rejects.toThrow('could not be used');
  await expect.poll(() => sent.length).toBe(1);
  answer({ data: { generatedcharts: 'Sorry, no chart' } });
  await ending;
  expect([chart.text, first.undo.length]).toEqual([before, 0]);
});

test('what is joined to the prompt of a component goes with all that is asked there', async () => {
  const { room, sent } = await open();
  // The function that joins gets the request and the id of the prompt it was typed into, and what
  // it returns is what goes out. Writing that id into `instructions` makes it visible in the
  // recorded message.
  room.joins.push((asked, prompt) => ({ ...asked, instructions: prompt }));
  const ending = new AbortController();
  const ask = (fields: object, aitype: string) => room.aiToolSync({ prompt: 'x', ...fields }, aitype, ending.signal);
  const asking = Promise.allSettled([
    room.generateAIComp({ prompt: 'x' }, 'chart', 'QZ_VerticalBarChart', ending.signal),
    ask({ fromconvert: 'box' }, 'genprompt'),
    ask({ component: 'screen' }, 'genwireframelite'),
    ask({}, 'gentext'),
  ]);
  // The id comes from a different place for each kind of request: the component's id,
  // `fromconvert`, `component`, or nothing at all for a plain text request.
  await expect.poll(() => sent.map(({ data }) => data.instructions)).toEqual(['chart', 'box', 'screen', '']);
  ending.abort();
  await asking;
});

test('a service that names no request is understood, and looks are no matter of the model', async () => {
  const { room, sent, chart } = await open();
  const asking = room.generateAIComp({ prompt: 'rain' }, 'chart', 'QZ_VerticalBarChart');
  const drawing = room.aiToolSync({ prompt: 'A Rough, hand-drawn way through a rough park' }, 'genui');
  await expect.poll(() => sent.length).toBe(2);
  // "Rough" and "hand-drawn" are taken out and their comma and spaces stay, while the "rough"
  // before "park" is kept. The `prompt` is in lower case as well, and `userPrompt` keeps its
  // capitals.
  expect(sent[1]?.data).toMatchObject({ prompt: 'a ,  way through a rough park', userPrompt: 'A ,  way through a rough park' });
  // Without a `reqid`, the first answer is matched by its component and the second by its
  // `aitype`. The error must therefore end the drawing and leave the chart's request alone.
  room.handleMessage('', { cmd: 'gencompdata', sessionID: '', compid: 'chart', data: rain } as never);
  room.handleMessage('', { cmd: 'aitool', sessionID: '', aitype: 'genui', error: 'Enough' } as never);
  await asking;
  expect(chart.title).toBe('Rain');
  await expect(drawing).rejects.toThrow('Enough');
});

test('a picture that the AI draws for a screen comes into its box, whichever page shows by then', async () => {
  const box = '<component type="QZ_ImageComp" eid="photo" cid="photo" x="400" y="40" w="80" h="60"><settings/></component>';
  const { editor, room, sent, answer, first, second } = await open(box);
  const photo = editor.getComponentById('photo') as QZ_ImageComp;
  const filling = room.reworkSelection('fillimage', [photo], '', new AbortController().signal);
  await expect.poll(() => sent.at(-1)?.cmd).toBe('gencompdata');
  await editor.viewPage(second);
  answer({ data: { imageID: 'dunes.png', width: 800, height: 600 } });
  await filling;
  // The picture is 800 wide, but the box keeps its 80, and the single undo step belongs to the
  // page that was left.
  expect([photo.imageID, photo.width, first.undo.length, first.changed, second.undo.length]).toEqual(['dunes.png', 80, 1, true, 0]);
});

test('a page that was forgotten meanwhile is fetched for the answer', async () => {
  const { editor, room, sent, answer, first, second } = await open();
  const asking = room.generateAIComp({ prompt: 'rain' }, 'chart', 'QZ_VerticalBarChart');
  await expect.poll(() => sent.length).toBe(1);
  await editor.viewPage(second);
  first.remove();
  answer({ data: rain });
  await asking;
  // The chart is looked up again by its cid, as the page was removed after the test began.
  expect(first.getComponentByCID('chart')).toMatchObject({ title: 'Rain' });
});

test('a request ends that the service has lost, but not one that it was slow to take on', async () => {
  const { room } = await open();
  const replies: ((reply: object) => void)[] = [];
  // Replies are collected rather than given, so the test decides when the service acknowledges a
  // message, and which one.
  const emit = (_event: string, _message: object, reply?: (reply: object) => void) => reply && replies.push(reply);
  Object.assign(room, { isNumbered: true, socket: { connected: true, emit } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const ended: string[] = [];
  for (const name of ['slow', 'lost']) void room.askAI('aitool', { data: { prompt: '' } }, name).catch(() => ended.push(name));
  await expect.poll(() => replies.length).toBe(2);
  // Running the timers out makes the room ask after both requests, which adds two replies to the
  // first two. Silence alone must not end either of them.
  vi.runAllTimers();
  // The second reply, that of `lost`, is skipped and never given. `slow` is acknowledged late but
  // before the answers to the questions about both, so the same empty answer ends `lost` and
  // leaves `slow` pending.
  const [slow, , ...later] = replies;
  expect([later.length, ended]).toEqual([2, []]);
  slow?.({});
  for (const reply of later) reply({});
  await expect.poll(() => ended).toEqual(['lost']);
  expect([...room.genPending.keys()]).toEqual(['slow']);
});

test.each([
  { what: 'its error', end: ({ answer }: Opened) => answer({ error: 'No model' }), message: 'No model' },
  {
    what: 'a lost connection',
    end: ({ room }: Opened) => room.handleDisconnect('transport close'),
    message: 'The connection was lost before the AI had answered.',
  },
  { what: 'a cancel', end: ({ job }: Opened) => job.abort(new Error('enough')), message: 'enough' },
])('a request ends with $what', async ({ end, message }) => {
  const opened = await open();
  const job = new AbortController();
  const asking = opened.room.generateAIComp({ prompt: 'rain' }, 'chart', 'QZ_VerticalBarChart', job.signal);
  await expect.poll(() => opened.sent.length).toBe(1);
  end({ ...opened, job });
  await expect(asking).rejects.toThrow(message);
  expect([opened.room.genPending.size, opened.editor.genPending.size]).toEqual([0, 0]);
  // Just the user's own cancel is passed on to the service, with the id of the request. After an
  // error or a lost connection there is nothing left to call off.
  const cancels = opened.sent.filter(({ cmd }) => cmd === 'cancelai').map(({ reqid }) => reqid);
  expect(cancels).toEqual(message === 'enough' ? [opened.sent[0]?.data.reqid] : []);
});

/**
 * What `open` gives, along with the controller that can cancel the request, so that each way of
 * ending can pick what it needs.
 */
type Opened = Awaited<ReturnType<typeof open>> & { job: AbortController };

test.each([
  ['among what it was asked', (reqid: unknown) => ({ data: { ...rain, reqid } })],
  ['by its component', () => ({ compid: 'chart', data: rain })],
])('an answer of another service names its request %s', async (_how, answerOf) => {
  const { room, chart, sent } = await open();
  const asking = room.generateAIComp({ prompt: 'rain' }, 'chart', 'QZ_VerticalBarChart');
  await expect.poll(() => sent.length).toBe(1);
  // The service may pass the request on to all, and its answer names the window.
  room.handleMessage('', sent[0] as never);
  // Neither form has a `reqid` at the top level: one carries it inside `data`, the other has just
  // the component's id. The session id is the window's own, which must not make the room ignore
  // the answer as an echo.
  room.handleMessage('', { cmd: 'gencompdata', sessionID: 'mine', ...answerOf(sent[0]?.data.reqid) } as never);
  await asking;
  expect(chart.title).toBe('Rain');
});

test('a request that is cancelled while its picture goes out is not sent', async () => {
  const { room, sent } = await open();
  const ending = new AbortController();
  // The request is aborted while the picture is on its way, and the upload still succeeds. The
  // signal therefore has to be looked at again afterwards, or the request would go out all the
  // same.
  room.sendPicture = async () => {
    ending.abort();
    return 'picture.png';
  };
  const asked = { prompt: 'rain', imageurl: 'data:image/png;base64,' };
  await expect(room.aiToolSync(asked, 'gentext', ending.signal)).rejects.toThrow('abort');
  expect(sent.map(({ cmd }) => cmd)).not.toContain('aitool');
});

test('without credits nothing is sent, and the caller does not wait', async () => {
  const { room, sent } = await open();
  room.handleMessage('', { cmd: 'getaicredits', sessionID: '', totalCredits: 5, availableCredits: 0 } as never);
  // The promise is rejected as an abort rather than left pending, so a caller that waits for it
  // can go on. The user learns the reason from the notice.
  await expect(room.aiToolSync({ prompt: 'x' }, 'gentext')).rejects.toMatchObject({ name: 'AbortError' });
  await expect.element(screen.getByText('You have exhausted your AI credits for the current period. Try again later')).toBeVisible();
  expect(sent).toEqual([]);
});

test('what an envelope makes lies in free space, filled, as one undo step', async () => {
  const { editor, first, chart } = await open();
  // What is selected is not covered either, though nothing else in sight is free.
  chart.esize = { width: 740, height: 540 };
  editor.selectItems([chart]);
  const data = { generatedtodo: '{"title":"Trip","data":[{"item":"Pack","checked":false}]}' };
  const tools = await loadAITools(editor);
  const [list] = (await tools.showResults({ aitype: 'gencomp', comp: 'QZ_CheckList_ID', data })) as QZ_CheckList_ID[];
  expect(list).toMatchObject({ text: 'Trip', tasks: [{ item: 'Pack', checked: false }], onPage: first });
  // The chart starts at 40 and is 740 wide, so it reaches 780 on a page of 800. The list has to
  // begin there or further right, even though that leaves the page.
  expect([first.undo.length, (list?.x ?? 0) >= 780]).toEqual([1, true]);
  QZ_ChangeManager.execUndo();
  expect(first.childComponents.size()).toBe(1);
  // Every plain object inherits a `constructor`, so a kind looked up carelessly by name would be
  // found here. It must be refused like any unknown kind.
  await expect(tools.showResults({ aitype: 'constructor' })).rejects.toThrow('cannot show');
});

test('a frame that grows around what the AI has put into it tells its new box to those who expect it', async () => {
  const frame = '<component type="QZ_DesignFrame_ID" eid="f" cid="f" x="40" y="300" w="200" h="100"><settings/></component>';
  const { editor, sent } = await open(frame);
  const generatedui = JSON.stringify({ c: [{ t: 'QZ_Rectangle2', x: 0, y: 0, w: 500, h: 300 }] });
  await (await loadAITools(editor)).showResults({ aitype: 'gendesigner2', data: { frame: 'f', generatedui } });
  const grown = { type: 'resizeComponent', cid: 'f', transform: expect.objectContaining({ x: 40, width: 500 }), resized: true };
  // The frame was already on the page, so its new box is sent as a change of its own. The width is
  // the 500 of the rectangle, since a design frame adds no margin, and its x stays at 40.
  expect(sent.map(({ changeobj }) => changeobj)).toContainEqual({ ...grown, repeats: true });
});

test('whoever asks before the window has reached the service, or before its project has come, is heard once it is in the room', async () => {
  const { room, sent } = await open();
  const socket = Object.assign(room.socket as object, { connected: false });
  room.projectloaded = false;
  void room.halvoroCall({ prompt: 'two pages' }, 'ask');
  void room.offeredModels().catch(() => {});
  const given = new AbortController();
  const givenUp = room.askAI('getaimodels', { data: { prompt: '' } }, '', given.signal).catch(({ name }: Error) => name);
  const pause = () => new Promise((resolve) => setTimeout(resolve, 200));
  // Two pauses test the two conditions apart: in the first there is no connection, and in the
  // second there is one but the project has not come. Nothing may be sent in either.
  await pause();
  socket.connected = true;
  await pause();
  given.abort();
  expect(await givenUp).toBe('AbortError');
  expect(sent).toEqual([]);
  room.projectloaded = true;
  const asked = ['halvoro', 'getaimodels'];
  // `getaimodels` was asked for twice, but the request given up while waiting must not be sent
  // later, so it appears once. The order is that of asking.
  await expect.poll(() => sent.flatMap(({ cmd }) => (asked.includes(cmd) ? cmd : []))).toEqual(asked);
  // Nobody who leaves loses what was only asked about.
  expect([room.asked.size, room.genPending.size]).toEqual([1, 0]);
});

test('an artifact comes onto the page once, and what is made of it later goes into the same tile', async () => {
  const { editor, first } = await open();
  Object.assign(qz_main.rtc ?? {}, { socket: null });
  const tools = await loadAITools(editor);
  const stored = { cid: 'made', artifactCid: 'made', artifactPath: 'p', artifactEntry: 'index.html', artifactToken: 't', artifactRev: 1 };
  const show = (data: object) => tools.showResults({ aitype: 'genartifact', comp: 'QZ_Artifact_ID', data: { ...stored, ...data } });
  const [tile] = (await show({ artifactTitle: 'Vote', artifactWidth: 400, artifactHeight: 300 })) as QZ_Artifact_ID[];
  // The tile is 2 wider and 30 higher than the artifact itself: 400 by 300 becomes 402 by 330.
  expect(tile).toMatchObject({ text: 'Vote', onPage: first, esize: { width: 402, height: 330 } });
  expect(await show({ artifactDataOnly: true, artifactDataRev: 2 })).toEqual([tile]);
  // An answer with data alone moves `dataRev` and leaves `rev` at 1, so the two count separately.
  expect(tile?.getDataObj().pointer).toMatchObject({ cid: 'made', rev: 1, dataRev: 2 });
  // Data for an artifact that has no tile makes nothing and adds no undo step. The two steps are
  // the placing of the tile and its new data.
  expect([await show({ artifactCid: 'gone', cid: 'gone', artifactDataOnly: true }), first.undo.length]).toEqual([[], 2]);
  QZ_ChangeManager.execUndo();
  expect(tile?.getDataObj().pointer.dataRev).toBe(0);
});

test('what another program has stored is shown once, also when the window is loaded anew', async () => {
  const { editor, first } = await open();
  const { href } = location;
  // The imports rewrite the address of the window that all tests in this file share, so it is put
  // back even if the test fails.
  onTestFinished(() => history.replaceState(null, '', href));
  const stored: Record<string, object> = {
    list: { type: 'checklist', json: '{"title":"Trip","data":[{"item":"Pack","checked":false}]}' },
    unknown: { type: 'hologram', json: '{}' },
    plain: { type: 'chart', json: '{"componentType":"QZ_Rectangle2","chartData":"A,1"}' },
  };
  const calls = fakeService({ getGPTActionObj: (id: string) => stored[id] ?? null });
  const tools = await loadAITools(editor);
  Object.assign(editor, { projectObj: { id: 'board' } });
  const importAction = async (MCPACTION: string) => {
    history.replaceState(null, '', `?mcpaction=${MCPACTION}&kept=1`);
    Object.assign(qz_main, { MCPACTION });
    // The second call stands for a window loaded anew. It must find nothing to do, as the first
    // has cleared both the global and the parameter in the address, while `kept=1` stays.
    await tools.importMCPAction();
    await tools.importMCPAction();
    expect([qz_main.MCPACTION, location.search]).toEqual([null, '?kept=1']);
  };
  await importAction('list');
  expect(first.childComponents.data.at(-1)).toMatchObject({ text: 'Trip', tasks: [{ item: 'Pack', checked: false }] });
  await importAction('gone');
  await expect.element(screen.getByText('What was made for this board is no longer there.')).toBeVisible();
  await importAction('unknown');
  await expect.element(screen.getByText('This version cannot show what was made for this board.')).toBeVisible();
  await expect(importAction('plain')).rejects.toThrow('cannot show');
  // Each of the four ids is fetched once despite the double import, also where showing it fails.
  // The page holds the chart and the one list that could be made.
  expect([first.childComponents.size(), calls.filter(([name]) => name === 'getGPTActionObj')]).toEqual([
    2,
    expect.objectContaining({ length: 4 }),
  ]);
});

test('a generated text stands as it is written', async () => {
  const { editor, first } = await open();
  const note = await editor.createComponent('QZ_Note2', 500, 10);
  const data = { component: note?.eid, generatedtext: ' 1 < 2 & "so"\n<b>on</b> ' };
  await (await loadAITools(editor)).showResults({ aitype: 'gentext', data });
  // The outer spaces are trimmed, the line break becomes a `br`, and characters with a meaning in
  // HTML are escaped, so the tags in the answer show as text instead of taking effect.
  expect(note).toMatchObject({ text: '1 &lt; 2 &amp; &quot;so&quot;<br>&lt;b&gt;on&lt;/b&gt;' });
  expect(first.undo).toHaveLength(2);
  onTestFinished(() => editor.clearSelection());
});

test.each([
  ['gentext', 'QZ_Text', 'height', 'Everybody is invited to the summer party on the roof'],
  ['gentext', 'QZ_ButtonBar', 'width', 'Every single day, Every single week, Every single month'],
  ['genselection', 'QZ_Label', 'width', 'Everybody is invited to the party'],
] as const)('what %s writes into a %s gets the room that a typed text would, in the same step', async (aitype, kind, side, words) => {
  const { editor } = await open();
  const component = await editor.createComponent(kind, 500, 10);
  if (!component) throw new Error(`There is no ${kind}`);
  const before = component[side];
  const written = { component: component.eid, generatedtext: words };
  const changed = { generatedui: JSON.stringify({ c: [{ id: component.cid, text: words }] }) };
  await (await loadAITools(editor)).showResults({ aitype, data: aitype === 'gentext' ? written : changed });
  expect(component[side]).toBeGreaterThan(before);
  // One undo must bring back the old size together with the old words. If the growth were a step
  // of its own, the size would be right but the text would remain changed.
  QZ_ChangeManager.execUndo();
  expect(component[side]).toBe(before);
});

test('what a co-editor writes while the AI changes a list stays, and one undo takes back the change alone', async () => {
  const { editor, room, sent, answer } = await open();
  const list = (await editor.createComponent('QZ_CheckList_ID', 500, 10)) as QZ_CheckList_ID;
  const tasks = (...items: string[]) => items.map((item) => ({ item, checked: false }));
  const saved = (...items: string[]) => JSON.stringify({ items: tasks(...items) });
  list.checklistObjJson = saved('Pack', 'Leave');
  const asking = room.generateAIComp({ prompt: 'and eat', present: { title: list.text, data: list.tasks } }, list.eid, list.NAME);
  await expect.poll(() => sent.some(({ cmd }) => cmd === 'gencompdata')).toBe(true);
  // The list is merged from three versions. Against the Pack and Leave sent as `present`, the
  // co-editor adds Call Grace and the AI adds Eat, so all four remain, and undo takes out Eat
  // alone.
  list.checklistObjJson = saved('Pack', 'Leave', 'Call Grace');
  answer({ data: { generatedtodo: JSON.stringify({ title: list.text, data: tasks('Pack', 'Eat', 'Leave') }) } });
  await asking;
  expect(list.tasks.map(({ item }) => item).sort()).toEqual(['Call Grace', 'Eat', 'Leave', 'Pack']);
  QZ_ChangeManager.execUndo();
  expect(list.tasks.map(({ item }) => item)).toEqual(['Pack', 'Leave', 'Call Grace']);
});

test('who has turned to something else while a chart was written keeps it', async () => {
  const { editor, room, sent, answer } = await open();
  const note = await editor.createComponent('QZ_Note2', 500, 10);
  const asking = room.generateAIComp({ prompt: 'rain', charts: true }, 'chart', 'QZ_VerticalBarChart');
  // Creating the note may already have sent messages, so the wait is for the command and not for a
  // number of messages.
  await expect.poll(() => sent.some(({ cmd }) => cmd === 'gencompdata')).toBe(true);
  editor.selectItems(note ? [note] : []);
  answer({ data: rain });
  await asking;
  expect(editor.selectedItems).toEqual([note]);
  editor.clearSelection();
});

test('who writes in a text while it is rewritten keeps the words, and sees the new ones', async () => {
  const { editor } = await open();
  const note = await editor.createComponent('QZ_Note2', 500, 10);
  if (!note) throw new Error('There is no note');
  Object.assign(note, { text: 'Open daily' });
  editor.selectItems([note]);
  editor.editText();
  await userEvent.keyboard('{End} Ring');
  // `existingText` is what the AI was given. Comparing it with the text now in the editor shows
  // that " Ring" was typed since, so this is kept behind the new sentence, and the caret stays
  // where " twice" can follow.
  const data = { component: note.eid, existingText: 'Open daily', generatedtext: 'We open every day' };
  await (await loadAITools(editor)).showResults({ aitype: 'gentext', data });
  await userEvent.keyboard(' twice');
  editor.stopEditingText();
  expect(note).toMatchObject({ text: 'We open every day Ring twice' });
  editor.clearSelection();
});

test('two people have one chart written: undoing the first answer leaves the second', async () => {
  const { room, chart, sent, answer } = await open();
  const asking = room.generateAIComp({ prompt: 'rain', charts: true }, 'chart', 'QZ_VerticalBarChart');
  await expect.poll(() => sent.length).toBe(1);
  answer({ data: rain });
  await asking;
  const sun = { title: 'Sun in Rome', text: 'Legends,Q1,Q2\nSun,5,6\nShade,2,1' };
  // These values come from elsewhere, after the answer. Undo may restore a property only while it
  // still has the value that the answer wrote, or it would wipe out the later chart.
  Object.assign(chart, sun);
  QZ_ChangeManager.execUndo();
  expect(chart).toMatchObject(sun);
});

test('of two who have one text rewritten the later answer stands, and undoing it brings the other back', async () => {
  const { editor } = await open();
  const note = await editor.createComponent('QZ_Note2', 500, 10);
  const existingText = 'Open every day except Sunday, from nine to five.';
  const other = 'Open Monday through Saturday, from nine to five.';
  Object.assign(note ?? {}, { text: other });
  // The note no longer has the text that the AI was given, as somebody else's version has replaced
  // it. Undo must return to that version, not to `existingText`.
  const data = { component: note?.eid, existingText, generatedtext: 'We open at nine, never on Sunday.' };
  await (await loadAITools(editor)).showResults({ aitype: 'gentext', data });
  expect(note).toMatchObject({ text: data.generatedtext });
  QZ_ChangeManager.execUndo();
  expect(note).toMatchObject({ text: other });
});

test('a text goes into those that were selected when it was asked for, as one step that co-editors see; without any it is a new one', async () => {
  const text = (id: string) =>
    `<component type="QZ_Text" eid="${id}" cid="${id}" x="40" y="40" w="160" h="24"><settings><property name="text" type="String">${id}</property></settings></component>`;
  const { editor, room, sent, answer, first } = await open(text('a') + text('b') + text('c'));
  const texts = () => first.childComponents.data.map((component) => Reflect.get(component, 'text')).filter((text) => text !== undefined);
  const asking = room.aiToolSync({ prompt: 'party', components: ['a', 'b'] }, 'gentext');
  await expect.poll(() => sent.length).toBe(1);
  // The selection moves to `c` before the answer comes, yet `a` and `b` get the text, because the
  // request named them when it was made.
  editor.selectItems([editor.getComponentById('c') as never]);
  answer({ aitype: 'gentext', data: { generatedtext: 'Come <all>' } });
  await asking;
  expect([texts().slice(-3), first.undo.length]).toEqual([['Come &lt;all&gt;', 'Come &lt;all&gt;', 'c'], 1]);
  await expect.poll(() => JSON.stringify(sent.slice(1))).toContain('Come &lt;all&gt;');
  QZ_ChangeManager.execUndo();
  expect(texts().slice(-3)).toEqual(['a', 'b', 'c']);
  const another = room.aiToolSync({ prompt: 'party', components: [] } as never, 'gentext');
  // The earlier request named `a` and `b`, so waiting for an empty list makes sure that the answer
  // below goes to the second one.
  await expect.poll(() => sent.findLast(({ data }) => data?.reqid)?.data.components).toEqual([]);
  answer({ aitype: 'gentext', data: { generatedtext: 'New' } });
  await another;
  expect(texts().slice(-2)).toEqual(['c', 'New']);
});
