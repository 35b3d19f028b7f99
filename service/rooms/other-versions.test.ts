import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { joinString } from '#contract/rooms/room.ts';
import { startTestModel } from '../ai/model/startTestModel.ts';
import { startTestService } from '../startTestService.ts';

// The messages here are written by hand, as windows of other versions send them.

const model = await startTestModel(() => 'nothing');
// Set before the service starts, since a value read at startup would otherwise be missed.
process.env.QZ_AI = model.url;
const service = await startTestService();
afterAll(() => service.close());
afterAll(() => model.close());
const ada = await service.signUp('ada@example.com');
const { company } = ada;
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
// The id `board` comes back in the join below, in `project` and in the `addboard` row, so it has
// to change in all of them together.
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove' });
/**
 * `forceNew` gives this socket a connection of its own instead of one that the client library has
 * cached for the same address.
 */
const socket: Socket = io(service.url, {
  auth: { username: ada.username, password: ada.password, company },
  transports: ['websocket'],
  forceNew: true,
});
afterAll(() => void socket.disconnect());
// Nothing is awaited between `io` and this listener, so the connect event cannot fire before
// someone listens.
await new Promise<void>((resolve) => socket.on('connect', resolve));
/**
 * The client picks the session id: the join announces it, and each later `sendmsg` has to carry
 * the same one.
 */
const sessionID = crypto.randomUUID();
// Such a window waits for no answer to its join.
socket.emit('adduser', joinString(sessionID, ada.username, 'board'));

const sender = { sender: ada.username, senderName: 'Ada Byron' };
const page = { pageName: 'One', eid: 'one', parentPage: '', folder: false, master: false, masterPage: '', navHide: false };
const comment = { pageid: 'one', msg: 'Why?', username: ada.username, creatorName: 'Ada', feedback: { id: 'f', message: 'Why?' } };
/**
 * The company goes by `clientid` here and by `projectclientid` in `project`; `ai` carries both.
 */
const account = { clientid: company, accountType: 'free', userobj: { username: ada.username } };
const project = { projectid: 'board', projectclientid: company };
const ai = { ...account, ...project, app: 'mindcove' };
const meeting = { currentUserEmail: ada.username };
/**
 * `createDate` travels as JSON, so the service receives an ISO string and not a Date.
 */
const chat = { id: 'message', message: 'Hello', creator: ada.username, creatorFirstName: 'Ada', createDate: new Date(), mentions: [] };
const timer = { title: '', totalTime: 60, originalTime: 60, settings: { sound: true, position: 'top-right' } };
/**
 * `data` is spread after `cid`, so even an empty call such as `cancelrequest` sends `{ cid: 'p'
 * }`.
 */
const persona = (calltype: string, data: object) => ({
  cmd: 'aiconceptbuilder',
  ...ai,
  source: 'mindcove',
  calltype,
  data: { cid: 'p', ...data },
});
/**
 * Unlike `persona`, this leaves `cmd` to the row, because several commands share the form, and it
 * adds no `cid`.
 */
const library = (cmd: string, calltype: string, data: object) => ({ cmd, ...ai, source: 'mindcove', calltype, data });
const change = (changeobj: object) => ({ cmd: 'changesync', pageid: 'one', changeobj, ...sender });
const property = { eid: 'e', cid: 'c', propName: 'text' };

// Each row is a plain object, so it reaches the test whole as `message`. `addPage` stands before
// the rows that rename, save and finally delete page `one`. Rows before and after that span name
// the page too, and are expected to be taken all the same. `teamchathistory` appears both without
// `before` and with null, as both forms must pass.
test.each([
  change({ type: 'propSingle', ...property, propValue: 'Hello', action: null }),
  change({ type: 'propArray', ...property, propValue: ['1'], arrayType: 'String' }),
  change({ type: 'updateGroup', groupId: 'g', size: true }),
  change({ type: 'moveGroup', gid: 'g', transform: { x: 1, y: 2, width: 3, height: 4 } }),
  change({ type: 'updateConnectorLabel', cid: 'c', lcid: 'l', labelObj: '{}' }),
  change({ type: 'updateDraw', event: 'mouseup', drawOpacity: 1 }),
  change({ type: 'updateProjectTitle', title: 'Board' }),
  change({ type: 'loadScripts', scripts: ['QZ_Clip_ID?v=5'] }),
  change({
    type: 'showCursor',
    firstName: 'Ada',
    profileImage: '',
    clientid: company,
    left: 1,
    top: 2,
    isPresenter: false,
    inFrame: false,
  }),
  change({ type: 'hideCursor' }),
  change({ type: 'locateCursor', to: { userid: 'grace@example.com' }, reqid: 'r' }),
  { cmd: 'lockEditing', pageid: 'one', ...sender },
  { cmd: 'unlockEditing', pageid: 'one', ...sender },
  { cmd: 'addPage', ...page, pind: -1 },
  { cmd: 'renamePage', ...page },
  { cmd: 'masterPage', ...page },
  { cmd: 'navHide', ...page },
  { cmd: 'updatePageParent', ...page, pos: 0 },
  { cmd: 'savePage', ...page, pagedata: '<component/>' },
  { cmd: 'delPage', ...page },
  { cmd: 'addComment', ...comment },
  { cmd: 'bgsync', pageid: 'one', bgcolor: '#fff', bgTransparentColor: '', pageoverride: true, pagecolor: '#fff' },
  { cmd: 'addcustomfont', forceLoadCustomFont: true, customFontObj: {} },
  { cmd: 'deletecustomfont', fontfamily: 'Hand.ttf' },
  { cmd: 'addImage' },
  { cmd: 'renameImage', imageID: 'i', imageName: 'Logo' },
  { cmd: 'uipackUpdate', packid: 'p', ...sender },
  { cmd: 'addboard', boardid: 'b', name: 'To do', clientid: company, projectId: 'board', sortDate: 1 },
  { cmd: 'moveworkflowItem', boardid: 'b', srcBoardID: 'a', dstBoardID: 'b' },
  { cmd: 'ismeetingexist', ...meeting },
  { cmd: 'livemeetings', ...meeting },
  { cmd: 'leavemeeting', ...meeting },
  { cmd: 'textmsg', ...chat },
  { cmd: 'teamchathistory' },
  { cmd: 'teamchathistory', before: null },
  { cmd: 'teamchattyping', creator: ada.username, creatorFirstName: 'Ada', typing: true },
  { cmd: 'teamchathandoff', handoff: 'h', state: 'done', components: [{ cid: 'c', type: 'QZ_Note2', label: 'Milk' }] },
  { cmd: 'timersync', data: { type: 'starttimer', timerObj: timer }, ...sender },
  { cmd: 'artifactsignal', sender: ada.username, to: '*', cid: 'c', eid: 'e', data: {} },
  { cmd: 'presencetz', timeZone: 'Asia/Tokyo' },
  { cmd: 'getaicredits', ...account },
  { cmd: 'halvoro', ...ai, source: 'mindcove', calltype: 'cancelrequest', data: {} },
  { cmd: 'halvoro', ...ai, source: 'mindcove', calltype: 'resetmemory', data: { sessionid: 's' } },
  { cmd: 'halvoro', ...ai, source: 'mindcove', calltype: 'summarizecontent', data: { content: 'Long.', reqid: 'sc_1_1' } },
  { cmd: 'halvoro', ...ai, source: 'mindcove', calltype: 'webextract', data: { op: 'fetch', url: 'localhost', reqid: 'wx_1_1' } },
  {
    cmd: 'halvoro',
    ...ai,
    source: 'mindcove',
    calltype: 'connectorproxy',
    data: { op: 'read', sources: [], words: 'News?', reqid: 'cp_1_1' },
  },
  { cmd: 'aitool', ...ai, aitype: 'genwhiteboard', data: { prompt: 'A party' } },
  { cmd: 'aitool', ...ai, aitype: 'genartifacttool', data: { reqid: 'at_1_1', prompt: 'Why?', opts: {} } },
  { cmd: 'aitool', ...ai, aitype: 'genartifactimage', data: { reqid: 'ai_1_1', prompt: 'A kite' } },
  { cmd: 'aitool', ...ai, aitype: 'genimagelayers', data: { reqid: 'il_1_1', fileid: 'i', layers: 4 } },
  { cmd: 'aitool', ...ai, aitype: 'genbridgemedia', data: { reqid: 'bm_1_1', slots: [] } },
  { cmd: 'aitool', ...ai, aitype: 'genideaskill', data: { prompt: 'Notes', outputType: 'document' } },
  { cmd: 'gencompdata', ...ai, comptype: 'QZ_CheckList_ID', creator: ada.username, compid: 'c', data: { prompt: 'A trip' } },
  { cmd: 'exportdocpdf', ...account, data: {} },
  { cmd: 'exportmdpdf', ...account, data: {} },
  { cmd: 'gendoctext', ...ai, compid: 'c', data: { aitext: 'A brief' } },
  persona('chat', { question: 'Why?', memoryConfig: {}, recentPlacements: {} }),
  persona('cancelrequest', {}),
  persona('resetmemory', { sharedMemory: false }),
  library('conceptbuilderlibrary', 'list', { tab: 'team', category: 'all', search: '', limit: 100, offset: 0, matchFetch: true }),
  library('conceptbuilderlibrary', 'generateIcon', { conceptBuilderId: 'new', styleGuide: 'A bee' }),
  library('artifactlibrary', 'list', { tab: 'all', limit: 24, offset: 0, reqSeq: 1, search: 'timer', searchCats: [] }),
  library('artifactlibrary', 'genmeta', { name: 'Timer', purpose: 'Counts' }),
  library('connectormanager', 'check', { appId: 'mail' }),
  library('connectormanager', 'read', { appId: 'mail', words: 'News?', reqid: 'con_1_1' }),
])('the service takes %j', async (message) => {
  // Silence fails as well: without an acknowledgement in 20 seconds the promise rejects.
  const reply = await socket.timeout(20_000).emitWithAck('sendmsg', { sessionID, ...message });
  // Only the refusal is looked at; what the command went on to do is not checked here.
  expect(reply.refused).toBeUndefined();
});

// These rows are arrays, so they are spread over the three parameters. An empty `expected` still
// demands the error, and the `reqid` if the message had one.
test.each([
  [
    'qz-webextract-reply',
    { cmd: 'halvoro', calltype: 'webextract', data: { op: 'guess', url: 'localhost', reqid: 'wx_1_2' } },
    { ok: false },
  ],
  ['qz-bridgemedia-reply', { cmd: 'aitool', aitype: 'genbridgemedia', data: { reqid: 'bm_1_2', prompt: 1 } }, { ok: false }],
  ['updatemsg', { cmd: 'gendoctext', compid: 'c', data: { bridgeGenId: 'b' } }, { sessionID, compid: 'c', data: { bridgeGenId: 'b' } }],
  ['updatemsg', { cmd: 'aiconceptbuilder', calltype: 'guess', data: { reqid: 'cbf_1_2' } }, {}],
])('who waits for %s alone hears there why %j is refused', async (event, message, expected) => {
  // Listens before sending, so that the answer cannot slip by. The body is the last argument, as
  // `updatemsg` puts a connection name before it. `Object` makes a null or missing body readable,
  // and events without an error are passed over, so other traffic on the shared socket does not
  // end the wait.
  const heard = new Promise<unknown[]>((resolve) => socket.on(event, (...given) => Object(given.at(-1)).error && resolve(given)));
  socket.emit('sendmsg', { sessionID, ...message });
  const { reqid } = message.data as { reqid?: string };
  const error = expect.stringContaining('cannot understand');
  // Extra fields in the answer are allowed. The first row must bring `ok: false`, the error and
  // `reqid: 'wx_1_2'`; the `gendoctext` row has no `reqid`, so the spread adds nothing.
  expect((await heard).at(-1)).toMatchObject({ ...expected, error, ...(reqid && { reqid }) });
  // Two rows listen for `updatemsg` on the same socket, so each clears its listener before the
  // next begins.
  socket.off(event);
});
