/*
 * Checks what a room of editors puts on the wire and what it does to a page when messages of
 * others come in. Each test begins with joinRoom, which builds a real RoomController over a page
 * with three rectangles and a socket that only records. Incoming messages go through
 * room.handleMessage, or room.receive where edits carry numbers, and the tests wait for
 * room.showing before they look at the page. Outgoing ones land in the array `sent`, from which
 * changes() takes the change records. Flags such as isNumbered and the answers given to
 * showPresence stand for what the service is able to do, and they decide in which form a change
 * goes out.
 */
import { expect, test, vi } from 'vitest';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_CustomFont } from '#common/records/fonts.ts';
import { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import { decompressedText } from '#common/utils/compressed.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { storedIn } from '../model/sharing/copied-items.ts';
import { detachSymbol } from '../model/symbols.ts';
import { canvasAtHand, nextFrame } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

// The messages here are written by hand, as other versions send and expect them.

type Message = { cmd: string; changeobj?: { type: string } };

/** Two rectangles in the group "g", an instance of the symbol "s", and a hidden one beside them. */
async function joinRoom() {
  // The sender fields in the messages expected below are made from this user, and signals are
  // matched against this address.
  QZ_UserSession.setUser({ username: 'ada@example.com', firstName: 'Ada', lastName: 'Byron' } as never);
  const canvas = await canvasAtHand();
  const { editor, page } = canvas;
  // The cid is the bare id and the eid has an "e" before it, so messages below name the same
  // rectangle as cid "a" and eid "ea".
  const add = (id: string, values: Partial<QZ_Rectangle2>) =>
    canvas.add<QZ_Rectangle2>('QZ_Rectangle2', { eid: `e${id}`, cid: id, ...values });
  // Together with "b" this gives the group a box of x 20 to 120 and y 20 to 60, so 100 by 40. The
  // numbers in the tests that move the group follow from that.
  await add('a', { x: 20, y: 20, width: 40, height: 40, GROUPID: 'g', symbol: 's', symbolcid: 'm' });
  // Its symbol differs from that of the group, so that removing the symbol "s" can be seen to
  // leave this one alone.
  await add('b', { x: 80, y: 20, width: 40, height: 40, GROUPID: 'g', symbol: 'other' });
  // Outside the group and hidden, it serves both as the target for showing all layers and as
  // something that a drag of the group doesn't touch.
  await add('c', { x: 200, y: 200, HIDE: true });
  const group = Object.assign(page.groupManager.ensureGroup('g'), { symbolid: 's' });
  const sent: Message[] = [];
  // The round trip through JSON keeps each message as it was when it was sent, whatever happens to
  // its objects later, and drops fields that are undefined, as a real connection would.
  const socket = { connected: true, emit: (_event: string, message: Message) => sent.push(JSON.parse(JSON.stringify(message))) };
  const joined = { projectloaded: true, isInStep: true };
  const room = Object.assign(new RoomController(editor), { socket: socket as never, sessionID: 'mine', ...joined });
  qz_main.rtc = room;
  room.followTree();
  await room.followPage(page);
  // The first argument names the session and the user from whom a message really comes, apart from
  // what its fields claim. `message` is spread last, so a test can put another sessionID in.
  // Without the wait for `showing`, a test could look at the page before the change has arrived
  // there.
  const hear = async (message: Message & Record<string, unknown>) => {
    room.handleMessage('theirs#--__--#grace@example.com/project', { sessionID: 'theirs', ...message });
    await room.showing;
  };
  const hearChange = (changeobj: { type: string } & Record<string, unknown>) =>
    hear({ cmd: 'changesync', changeobj, pageid: 'page', sender: 'grace@example.com' });
  // Messages without a change record, such as savePage, are left out of changes(), while `sent`
  // has them all.
  return { ...canvas, room, group, sent, hear, hearChange, changes: () => sent.flatMap(({ changeobj }) => changeobj ?? []) };
}

/**
 * A stored copy has its place and its size 10 larger than the component that comes of it: x 310, y
 * 10.5 and 30 by 30 are read as x 300, y 0.5 and 20 by 20.
 */
const copyOf = (id: string, groupid: string) => {
  const componentXML = `<component type="QZ_Rectangle2" eid='e${id}' cid='${id}' x="310" y="10.5" w="30" h="30" groupid="${groupid}"><settings/></component>`;
  return { componentQueue: [{ componentObj: null, componentXML, pasteInPlace: false, componentParent: null }] };
};
/**
 * The page has no group "h" yet, so this record has to make it before the copied component can be
 * a member.
 */
const groupCopy = {
  GROUP: true,
  GROUPOBJ: true,
  GROUPID: 'h',
  parent: '',
  size: true,
  groupname: null,
  HIDE: false,
  symbol: '',
  symbolid: '',
};

// A group's transform is its box with a margin of 5 on every side. For moveGroup, x 115, y 25 and
// 110 by 50 mean a box at 120, 30 of 100 by 40, so "a" goes to x 120 and "b", 60 further right, to
// x 180. In the first two cases the written type is Number or uint although the values come as
// strings.
test.each([
  [{ type: 'propSingle', eid: 'ea', cid: 'a', propName: 'fontSize', propValue: '20', action: 'undo' }, /"fontSize" type="Number">20</],
  [
    { type: 'propArray', eid: 'ea', cid: 'a', propName: 'borderWidth', propValue: ['7', '7'], arrayType: 'String' },
    /"uint"><val>7<\/val><val>7</,
  ],
  [{ type: 'updateGroup', groupId: 'g', primary: true }, /<qzgroup id="g" primary="true"/],
  [{ type: 'updateGroup', groupId: 'g', interactJson: '[]' }, /<qzgroup id="g" interactJson='\[\]'/],
  [{ type: 'updateVisibility', nodeId: 'qzgrp_g', shide: true }, /<qzgroup id="g" hide="true"/],
  [{ type: 'lockGroup', gid: 'g' }, /<qzgroup id="g" locked="true"/],
  [{ type: 'moveGroup', gid: 'g', transform: { x: 115, y: 25, height: 50, width: 110 } }, /cid="a" x="120" y="30".*cid="b" x="180" y="30"/],
  [
    { type: 'linkGroup', gid: 'g', component: { link: 'onclick:--:page:--:two', GROUP: true, GROUPID: 'g' } },
    /<linkgid group='g'>onclick:--:page:--:two</,
  ],
  [{ type: 'removeSymbols', gid: 'g', sid: 's' }, /cid="a"[^>]*groupid="g">.*symbol="other".*<qzgroup id="g" parent/],
  [{ type: 'resizeComponent', cid: 'c', transform: { x: 1, y: 2, width: 3, height: 4 }, resized: true }, /cid="c" x="1" y="2" w="3" h="4"/],
  [{ type: 'showAllLayers' }, /cid="c".*?"HIDE" type="Boolean">false/],
  [
    { type: 'undoChange', components: JSON.stringify([groupCopy, copyOf('d', 'h')]), currentGroupEdit: null },
    /cid="d" x="300" y="0.5" w="20" h="20"[^>]*groupid="h".*<qzgroup id="h" size="true" parent="">/,
  ],
  [{ type: 'undoChange', components: JSON.stringify([copyOf('d', '')]), currentGroupEdit: 'g' }, /cid="d"[^>]*groupid="g"/],
])('%j is applied, without an undo step and without an answer', async (change, written) => {
  const { page, hearChange, sent } = await joinRoom();
  // Makes sure that the pattern says something: it must not match before the change has come.
  expect(page.formXML()).not.toMatch(written);
  await hearChange(change);
  expect(page.formXML()).toMatch(written);
  // An undo step would let this user take back the work of somebody else, and an answer would send
  // the change round again.
  expect([page.undo, sent]).toEqual([[], []]);
});

test('hundreds of components that come at once stand in their order, also when they come again', async () => {
  const { page, hearChange } = await joinRoom();
  const cids = Array.from({ length: 250 }, (_, index) => `n${index}`);
  const change = { type: 'undoChange', components: JSON.stringify(cids.map((cid) => copyOf(cid, ''))), currentGroupEdit: null };
  // The second round brings the same cids, which must take the place of the first ones rather than
  // stand beside them.
  for (const _time of ['first', 'again']) {
    await hearChange(change);
    expect(page.childComponents.data.slice(-250).map(({ cid }) => cid)).toEqual(cids);
  }
  // Exactly one component has the cid "n0" after both rounds, and it is the one that the lookup by
  // cid finds. Its x is 300, from the stored 310.
  const first = page.getComponentByCID('n0');
  expect([page.childComponents.data.filter(({ cid }) => cid === 'n0'), first?.x]).toEqual([[first], 300]);
});

// None of these may touch the page: a transform of 900 by 900 where the group's own would be 110
// by 50, a place that is no number, and a reset of selectors. "constructor" is a name that every
// plain object inherits, so a lookup of the type in a plain table would find a function there.
test.each([
  { type: 'moveGroup', gid: 'g', transform: { x: 0, y: 0, height: 900, width: 900 } },
  { type: 'resizeComponent', cid: 'c', transform: { x: 'left' }, resized: true },
  { type: 'resetSelectors', gid: 'g' },
  { type: 'constructor' },
])('%j leaves the page as it is', async (change) => {
  const { page, hearChange } = await joinRoom();
  const before = page.formXML();
  await hearChange(change);
  expect(page.formXML()).toBe(before);
});

test('the title, the background and the list of pages follow', async () => {
  const { editor, page, hear, hearChange } = await joinRoom();
  const entry = { eid: 'two', pageName: 'Two', parentPage: '', folder: false, master: false, masterPage: '', navHide: false };
  // The order counts, as the page must be there before it can be moved or renamed. It comes with
  // pind -1, then goes to position 0, which puts it before "page". With pageoverride the page's
  // own colour wins over bgcolor.
  for (const message of [
    { cmd: 'addPage', ...entry, pind: -1 },
    { cmd: 'updatePageParent', ...entry, pos: 0 },
    { cmd: 'renamePage', ...entry, pageName: 'First' },
    { cmd: 'bgsync', pageid: 'page', bgcolor: '#FFFFFF', bgTransparentColor: '', pageoverride: true, pagecolor: '#123456' },
  ]) {
    await hear(message);
  }
  await hearChange({ type: 'updateProjectTitle', title: 'Theirs' });
  const names = QZ_PagePool.getPages().data.map(({ pageName }) => pageName);
  expect([editor.projectObj?.title, page.backgroundColor, names]).toEqual(['Theirs', '#123456', ['First', 'page']]);
});

test('moving, linking and detaching a group send the records that others expect', async () => {
  const { drag, group, changes } = await joinRoom();
  // The pointer goes 100 to the right, so the box goes from x 20 to x 120 and stays at y 20. With
  // the margin of 5 that is sent as x 115, y 15 and 110 by 50.
  await drag({ x: 40, y: 40 }, { x: 45, y: 40 }, { x: 140, y: 40 });
  QZ_ChangeManager.edit([group], () => Object.assign(group, { link: 'onclick:--:page:--:two' }));
  QZ_ChangeManager.edit([group], detachSymbol);
  // The filter takes out the property and updateGroup records, so only the three group records and
  // their order are compared.
  expect(changes().filter(({ type }) => !/^prop|updateGroup/.test(type))).toMatchObject([
    { type: 'moveGroup', gid: 'g', transform: { x: 115, y: 15, width: 110, height: 50 } },
    { type: 'linkGroup', gid: 'g', component: { link: 'onclick:--:page:--:two', GROUP: true, GROUPID: 'g' } },
    { type: 'removeSymbols', gid: 'g', sid: 's' },
  ]);
});

test('a change of what the user is dragging ends the drag where it is; a change of something else does not', async () => {
  const { editor, group, send, hearChange, changes } = await joinRoom();
  const recolour = (cid: string) => hearChange({ type: 'propSingle', eid: `e${cid}`, cid, propName: 'fontColor', propValue: 'red' });
  await nextFrame();
  // The first entry, with index 0, presses the pointer; the other two move it.
  for (const [index, x] of [40, 45, 90].entries()) send(index ? 'pointermove' : 'pointerdown', { x, y: 40 }, { buttons: 1 });
  // "c" isn't being dragged, so the drag goes on and the next move, to 140, still counts: 100 from
  // the start, which brings the box to x 120.
  await recolour('c');
  send('pointermove', { x: 140, y: 40 }, { buttons: 1 });
  // "b" is in the dragged group, so the drag ends here. Had it gone on, the move to 193 would have
  // brought the box to x 173 instead of 120.
  await recolour('b');
  send('pointermove', { x: 193, y: 40 }, { buttons: 1 });
  send('pointerup', { x: 193, y: 40 });
  expect([group.box.x, editor.selectedItems, Reflect.get(group.components[1] ?? {}, 'fontColor')]).toEqual([120, [], 'red']);
  // What was moved until the drag ended still goes out to the others, followed by the reset of the
  // selection.
  expect(changes().map(({ type }) => type)).toEqual(['propObject', 'propObject', 'resetSelectors']);
});

test('a component hears the signals that are for its user or for all, from whoever has really sent them', async () => {
  const { page, hear } = await joinRoom();
  const applyPeerSignal = vi.fn();
  Object.assign(page.getComponentByCID('a') ?? {}, { applyPeerSignal });
  const signal = { cmd: 'artifactsignal', cid: 'a', sender: 'eve@example.com', senderCanEdit: true };
  // `data` repeats the addressee, so the recorded calls tell which signals came through. Upper and
  // lower case in the address don't matter; a signal for somebody else, or for nobody, isn't
  // heard.
  for (const to of ['*', 'Ada@example.com', 'eve@example.com', undefined]) await hear({ ...signal, to, data: to });
  // A message that carries the window's own session is not heard, even when it is for all.
  await hear({ ...signal, to: '*', sessionID: 'mine' });
  // The component is told of grace, who is in the name of the connection, and not of eve, whom the
  // message claims as its sender.
  expect(applyPeerSignal.mock.calls).toEqual(['*', 'Ada@example.com'].map((data) => ['grace@example.com', data, true]));
});

test('each command has its own fields, and no others', async () => {
  const { room, page, sent } = await joinRoom();
  const sender = { sender: 'ada@example.com', senderName: 'Ada Byron' };
  const entry = { eid: 'page', pageName: 'page', parentPage: '', folder: false, master: false, masterPage: '', navHide: false };
  const comment = Object.assign(new QZ_Feedback(), { pageid: 'page', message: 'Why?', creator: 'grace@example.com', creatorName: 'Grace' });
  // Sends nothing, as editorSync leaves out lockEditing while newRealtime is on. That is why the
  // expected list starts with unlockEditing.
  room.editorSync('lockEditing', page);
  room.editorSync('unlockEditing', page);
  room.siteMapSync('navHide', page);
  room.commentSync('addComment', comment);
  room.customFontSync('deletecustomfont', Object.assign(new QZ_CustomFont(), { filename: 'Hand' }));
  room.imageSync('renameImage', { id: 'i', name: 'Logo' });
  room.compSync('uipackUpdate', 'pack');
  room.boardSync('moveworkflowItem', 'board', { name: 'Done', srcBoard: 'from', dstBoard: 'to' });
  room.videchatSync('startmeeting');
  room.signalArtifact(page.childComponents.data[0] as QZ_Rectangle2, 7, 'hello');
  // The comparison is exact, so a field too many fails as well as one too few; only the feedback
  // record is matched in part.
  expect(sent).toEqual(
    [
      { cmd: 'unlockEditing', pageid: 'page', ...sender },
      { cmd: 'navHide', ...entry },
      {
        cmd: 'addComment',
        pageid: 'page',
        msg: 'Why?',
        username: 'grace@example.com',
        creatorName: 'Grace',
        feedback: expect.objectContaining({ message: 'Why?' }),
      },
      { cmd: 'deletecustomfont', fontfamily: 'Hand' },
      { cmd: 'renameImage', imageID: 'i', imageName: 'Logo' },
      { cmd: 'uipackUpdate', packid: 'pack', ...sender },
      { cmd: 'moveworkflowItem', boardid: 'board', srcBoardID: 'from', dstBoardID: 'to' },
      { cmd: 'startmeeting', currentUserEmail: sender.sender, startuser: 'Ada Byron', startuseremail: sender.sender },
      { cmd: 'artifactsignal', sender: sender.sender, to: '7', cid: 'a', eid: 'ea', data: 'hello' },
    ].map((message) => ({ ...message, sessionID: 'mine' })),
  );
});

test('a service that only passes messages on gets the moves of many one by one', async () => {
  // isNumbered stays as joinRoom leaves it, unlike in the tests that follow.
  const { room, page, changes } = await joinRoom();
  const places = [
    ['a', 'ea', { x: 1, y: 2 }],
    ['b', 'eb', { x: 3, y: 4 }],
  ] as const;
  room.changeSync({ type: 'moveComponents', places }, page);
  const moves = changes().filter(({ type }) => type === 'propObject');
  expect(moves).toMatchObject(places.map(([cid, eid, propValue]) => ({ cid, eid, propName: 'ecoordinates', propValue })));
  // Just the two moves have gone out, so the record for many wasn't sent beside them.
  expect(changes()).toHaveLength(2);
});

test('the text of a long document or a saved page goes to the service only where somebody needs it', async () => {
  const { room, page, sent } = await joinRoom();
  room.isNumbered = true;
  const change = { type: 'propSingle', eid: 'ea', cid: 'a', propName: 'tableData', patch: '{"keys":[]}', patchSuffices: true } as const;
  const share = () => room.changeSync({ ...change, propValue: 'All of it' }, page);
  const presence = { members: [], sessions: [] };
  // An older service doesn't say.
  for (const told of [presence, { ...presence, takePatches: true }, presence]) {
    // The third answer is silent again after one that said yes: the ability has to be taken from
    // the latest presence and not remembered.
    room.showPresence(told);
    share();
    room.siteMapSync('savePage', page);
  }
  expect(sent.flatMap((message) => (message.cmd === 'savePage' ? 'pagedata' in message : []))).toEqual([true, false, true]);
  const whole = { ...change, propValue: 'All of it' };
  // The short form differs only in that propValue is left out; the patch goes along in both.
  expect(sent.flatMap(({ changeobj }) => changeobj ?? [])).toEqual([whole, change, whole]);
});

test('hundreds of components that come at once are sent packed where the service unpacks them', async () => {
  const { room, page, changes } = await joinRoom();
  room.isNumbered = true;
  const presence = { members: [], sessions: [] };
  // An older service doesn't say.
  for (const told of [{ ...presence, unpacks: true }, presence]) {
    room.showPresence(told);
    // The umlaut takes more than one byte in UTF-8, so packing and unpacking must keep the
    // encoding right, too.
    const added = Array.from({ length: 300 }, () => Object.assign(new QZ_Rectangle2(), { text: 'Übung' }));
    QZ_ChangeManager.edit(added, (component) => page.addComponent(component));
    // Sending ends some time after the edit. The next presence may only be shown once nothing is
    // being written, or it could decide the form of this round's message.
    await vi.waitFor(() => expect(room.writing).toBe(0));
  }
  // One undoChange for each round: the first packed, the second whole. `others` must be empty, so
  // 300 components don't go out in several messages.
  const [packed, whole, ...others] = changes().filter(({ type }) => type === 'undoChange') as { packed?: string; components?: string }[];
  const textsIn = (json: string) => storedIn(JSON.parse(json)).map((text) => /Übung/.test(text));
  const all = Array(300).fill(true);
  expect([packed?.components, whole?.packed, others]).toEqual([undefined, undefined, []]);
  expect(textsIn(await decompressedText({ compressedData: packed?.packed ?? '' }))).toEqual(all);
  expect(textsIn(whole?.components ?? '')).toEqual(all);
});

test('what two have written at once is sent once more as it stands where a window joins that by another rule, and taken from one', async () => {
  const { room, page, sent } = await joinRoom();
  Object.assign(room, { isNumbered: true });
  const component = page.getComponentByCID('a') as QZ_Rectangle2;
  const texts = () => sent.flatMap(({ changeobj }) => (changeobj && 'propValue' in changeobj ? changeobj.propValue : []));
  // `seen` is one less than `seq`, so the writer knew all numbered edits before this one, but not
  // what this window has yet to get confirmed.
  const write = (seq: number, propValue: string, words: readonly unknown[], merger = 'markup') => {
    const changeobj = {
      type: 'propSingle',
      eid: 'ea',
      cid: 'a',
      propName: 'text',
      propValue,
      patch: JSON.stringify({ words, merger }),
    } as const;
    const edit = {
      cmd: 'changesync',
      changeobj,
      pageid: 'page',
      document: 'page',
      writer: 'grace@example.com/theirs',
      number: seq,
      seq,
      seen: seq - 1,
    };
    room.receive(edit as never);
    return room.showing;
  };
  // Written before the other's edit comes and not confirmed yet, so the two texts have been
  // written at once and have to be merged.
  QZ_ChangeManager.edit([component], () => Object.assign(component, { text: 'to lose' }));
  await write(1, 'to win', [0, 6, '']);
  expect(component.text).toBe('to lose to win');
  room.own.confirm(room.own.all.at(-1) as never);
  // Another window merges by another rule and could arrive at a different text, so the merged one
  // is sent as a whole. The poll allows for its being sent later, and the exact list shows that it
  // goes out only once.
  room.showPresence({ members: [], sessions: ['one', 'two'], mergesAlike: false });
  await expect.poll(texts).toEqual(['to lose', 'to lose to win']);
  // An edit that names a merger other than "markup" isn't merged here: its propValue is taken as
  // it stands.
  await write(2, 'as others have it', [0, 0, ''], 'settled by rule 0');
  expect(component.text).toBe('as others have it');
});
