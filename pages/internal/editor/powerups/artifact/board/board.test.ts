/*
 * Drives the board the way an application does, on a real editor page that holds one artifact tile
 * and three items of known place and content. A request goes through `handle`, and a refusal comes
 * back as its bare word, so that answers and refusals are compared alike. Where a right is needed,
 * a test starts the request without waiting, presses a button in the question, and only then
 * awaits the answer; awaiting first would hang, as the request waits for the press. What a request
 * leaves behind is read from the page, the undo steps and the grants and links on the tile.
 */
import '#styles/index.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { emptyArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import type { QZ_ImageComp } from '#editor/components/pictures/QZ_ImageComp.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { withPageOpen } from '#editor/model/services.ts';
import { mergeTexts } from '#editor/model/sharing/merge.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { ArtifactView } from '../ArtifactView.ts';
import type { QZ_Artifact_ID } from '../QZ_Artifact_ID.ts';
import { kindPhrase } from './kinds.ts';
import { MAX_LINKS, readLinks, withLinks } from './links.ts';

const lottery = writeArtifactRecord({
  ...emptyArtifact,
  pointer: { ...emptyArtifact.pointer, entry: 'index.html', token: 't', path: 'p', cid: 'k' },
});

/**
 * Makes the stored markup of one item. `eid` and `cid` are the same, so that a test can find the
 * item by the name it was given. Values go in as they are, so whoever calls this must escape them;
 * only an exact `true` or `false` is stored as a Boolean.
 */
const item = (type: string, id: string, x: number, properties: Readonly<Record<string, string>> = {}) =>
  `<component type="${type}" eid="${id}" cid="${id}" x="${x}" y="500" w="100" h="80"><settings>${Object.entries(properties)
    .map(([name, value]) => `<property name="${name}" type="${/^(true|false)$/.test(value) ? 'Boolean' : 'String'}">${value}</property>`)
    .join('')}</settings></component>`;

/**
 * One item for each case: a note with markup in its text, a text that is locked in its place, and
 * a picture from the library. With a width of 100 and steps of 120 they stand side by side without
 * touching.
 */
const things = [
  item('QZ_Note2', 'note', 20, { text: 'Call &lt;b&gt;Lin&lt;/b&gt;' }),
  item('QZ_Text', 'held', 140, { text: 'Stays', transformLock: 'true' }),
  item('QZ_ImageComp', 'photo', 260, { imageID: 'abc' }),
];

/** No application opens, as there is no service that has it. */
beforeEach(() => {
  vi.spyOn(ArtifactView.prototype, 'open').mockImplementation(() => {});
  // Both the question for a right and the pass that sends events give up at once when the view is
  // not open, so without this no question would appear.
  vi.spyOn(ArtifactView.prototype, 'isOpen', 'get').mockReturnValue(true);
});

async function open(role?: 'Owner' | 'Reviewer') {
  // The record holds quotes of its own, which must be escaped to stand within the markup of the
  // tile.
  const tile = storedPowerUp('QZ_Artifact_ID', 'artifactData', lottery.replaceAll('"', '&quot;'), { w: 400, h: 300 });
  const { editor, powerUp: artifact } = await openPowerUp<QZ_Artifact_ID>(tile + things.join(''), role);
  // Turns a thrown refusal into its message. `handle` lets a `Refused` through and makes every
  // other error `failed`, so a test that sees `failed` has met an unexpected error. The press
  // counts as absent unless a test says otherwise.
  const ask = (name: string, given: object = {}, gesture = false): Promise<unknown> =>
    artifact.board.handle(name, given, gesture).catch((error: Error) => error.message);
  const note = (cid: string) => editor.page?.getComponentByCID(cid);
  const answer = (name: 'Allow' | 'Not now') => page.getByRole('button', { name, exact: true }).click();
  return { editor, artifact, ask, note, answer };
}

test('an application makes notes once the user allows it, each one step to undo', async () => {
  const { editor, artifact, ask, answer } = await open();
  const first = ask('create', { type: 'sticky_note', text: 'One <two>' });
  await expect
    .element(page.getByText('This artifact wants to add items to this board. You can turn this off later in the artifact menu.'))
    .toBeVisible();
  await answer('Allow');
  expect(await first).toMatchObject({
    type: 'sticky_note',
    text: 'One <two>',
    x: 460,
    y: 60,
    width: 200,
    height: 200,
    edit: true,
    own: true,
  });
  // The first note starts at 60 and is 200 high, so the next item comes at 284, which leaves a gap
  // of 24. The offset of 99,999 is held to 5000, which gives 460 + 5000 = 5460, and the width of
  // 10 is raised to 40. No second question comes, as the right is already given.
  expect(await ask('create', { type: 'text', text: 'Below', width: 10, dx: 99_999 })).toMatchObject({ x: 5460, y: 284, width: 40 });
  expect(artifact.myGrants).toEqual(['create']);
  const count = editor.page?.childComponents.size() ?? 0;
  // Two steps take back two items. The grant outlives them because it is kept as no step of the
  // drawing.
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  expect(editor.page?.childComponents.size()).toBe(count - 2);
  expect(artifact.myGrants).toEqual(['create']);

  // A change leaves it that right; another application in its place has none, nor what the first has made.
  const written = { artifactEntry: 'index.html', cid: 'k', artifactRev: 2 };
  artifact.sendGenText({ data: { ...written, modify: true } });
  expect(artifact.myGrants).toEqual(['create']);
  artifact.sendGenText({ data: written });
  expect([artifact.myGrants, artifact.artifactLinks]).toEqual([[], '[]']);
});

test('an undo of what others have written again since takes nothing else back', async () => {
  const { editor, artifact, note } = await open();
  QZ_ChangeManager.edit([note('note')], (item) => Object.assign(item ?? {}, { x: 30 }));
  // Writes the same key with a higher version the second time: 1 for Ada, then 2 for Grace. Only a
  // write marked as undoable becomes a step.
  const write = (winner: string, undoable: boolean) => {
    const record = artifact.getDataObj();
    artifact.commitDataObj({ ...record, state: { winner }, stateVers: { winner: [record.stateVers ? 2 : 1, 'a', 0] } }, undoable);
  };
  write('Ada', true);
  write('Grace', false);
  // The newest step is Ada's write, but Grace's version has replaced it. The step is used up with
  // a message and the move to 30 stays; the next undo takes that move back to 20 and leaves no
  // steps.
  QZ_ChangeManager.execUndo();
  await expect.element(page.getByText('Somebody has changed this since, so it stays as it is.')).toBeVisible();
  expect([artifact.getDataObj().state, note('note')?.x]).toEqual([{ winner: 'Grace' }, 30]);
  QZ_ChangeManager.execUndo();
  expect([editor.page?.undo.length, note('note')?.x]).toEqual([0, 20]);
});

test('what was written just before the user went to another page is stored', async () => {
  const { artifact } = await open();
  artifact.view.live.write({ winner: 'Ada' });
  // Another page counts as the open one while the state is stored, so storing must go by the
  // tile's own page.
  withPageOpen(new QZ_Page(), () => artifact.view.live.store());
  expect(artifact.getDataObj().state).toEqual({ winner: 'Ada' });
});

test('a new item does not hide one that was made in another window', async () => {
  const { artifact, ask, answer } = await open();
  const made = ask('create', { type: 'sticky_note', text: 'A' });
  await answer('Allow');
  expect(await made).toMatchObject({ y: 60 });
  // Stands for a window that has not placed anything yet. The second note still comes at 60 + 200
  // + 24 = 284, so the place has to follow from what is on the page and not from this number
  // alone.
  artifact.board.placeY = 0;
  expect(await ask('create', { type: 'sticky_note', text: 'B' })).toMatchObject({ y: 284 });
});

test('of too many changes in a minute the rest is refused', async () => {
  const { artifact, ask, answer } = await open();
  const first = ask('create', { type: 'text', text: 'A' });
  await answer('Allow');
  await first;
  // 61 removals are more than the 60 writes of a minute, even without the creation before them.
  // They are started together, and only the first and the last answer are looked at. No question
  // comes up, since the application made the item itself.
  const answers = await Promise.all(Array.from({ length: 61 }, () => ask('remove', { cid: artifact.board.links[0]?.cid })));
  expect([answers[0], answers.at(-1)]).toEqual([{ ok: true }, 'rate-limited']);
});

test('after "Not now" only a press in the application asks again', async () => {
  const { ask, answer } = await open();
  // Both requests pass the check for an earlier refusal before the user has answered, so each
  // brings its own question, one after the other. That is why "Not now" is pressed twice.
  const both = [ask('create', { type: 'text', text: 'A' }), ask('create', { type: 'text', text: 'B' })];
  await answer('Not now');
  await answer('Not now');
  expect(await Promise.all(both)).toEqual(['not-allowed', 'not-allowed']);
  expect(await ask('create', { type: 'text', text: 'C' })).toBe('not-allowed');
  // The press gets past the remembered refusal, and "Allow" then clears it.
  const pressed = ask('create', { type: 'text', text: 'D' }, true);
  await answer('Allow');
  expect(await pressed).toMatchObject({ text: 'D' });
});

test('a new item that cannot be finished leaves nothing on the board, and nothing to undo', async () => {
  const { editor, artifact, ask, answer } = await open();
  const before = [editor.page?.childComponents.size(), editor.page?.undo.length, artifact.artifactLinks];
  // Fails once in the middle of making the item, with an error that is no `Refused`; hence the
  // answer `failed`. By then the item, its step and its link must all be taken back, which the
  // comparison with `before` shows.
  vi.spyOn(editor, 'resizePage').mockImplementationOnce(() => {
    throw new Error('broken');
  });
  const made = ask('create', { type: 'text', text: 'A' });
  await answer('Allow');
  expect(await made).toBe('failed');
  expect([editor.page?.childComponents.size(), editor.page?.undo.length, artifact.artifactLinks]).toEqual(before);
});

test('what was selected before the user came into the application can be read, and changed once it is linked so', async () => {
  const { editor, artifact, ask, note, answer } = await open();
  editor.selectItems(['note', 'held', 'photo'].flatMap((cid) => note(cid) ?? []));
  // From here the artifact itself is all that is selected, so the answer must come from what was
  // selected before it.
  artifact.presence.enter();
  // The filter takes both the general name of a kind and the name of a component. The locked text
  // matches neither and is left out.
  const read = ask('selection', { kinds: ['sticky_note', 'QZ_ImageComp'] }, true);
  await answer('Allow');
  expect(await read).toMatchObject({
    items: [
      { cid: 'note', text: 'Call Lin', edit: false },
      { cid: 'photo', image: 'qzlib:abc' },
    ],
  });
  // Reading the selection has linked the note, but without the right to edit it.
  expect(await ask('update', { cid: 'note', text: 'Mine' })).toBe('not-editable');
  artifact.board.addLinks(
    ['note', 'held', 'photo'].flatMap((cid) => note(cid) ?? []),
    true,
    false,
  );
  // One unknown item refuses the whole update. The note's x is still 20 further down, so nothing
  // may be written before every entry has been checked.
  expect(
    await ask('update', {
      items: [
        { cid: 'note', x: 30 },
        { cid: 'gone', x: 1 },
      ],
    }),
  ).toBe('not-linked');
  // In turn: no change at all, a width for the note, a move of a locked item, a text of blanks,
  // and a property that is not offered. `__proto__: null` in a literal sets the prototype, so the
  // last object has none, and checks must not call methods on it.
  const refused = [
    { cid: 'note' },
    { cid: 'note', width: 90 },
    { cid: 'held', x: 1 },
    { cid: 'note', text: ' ' },
    { cid: 'note', __proto__: null, eid: 'x' },
  ];
  for (const change of refused) expect(await ask('update', change), JSON.stringify(change)).toBe('bad-change');
  expect(note('note')?.x).toBe(20);
  // The lock holds the place but not the words: the locked text takes new text here, though a move
  // of it was refused above. The x of 30.4 comes back rounded to 30.
  expect(
    await ask('update', {
      items: [
        { cid: 'note', text: 'Mine\n& yours', x: 30.4 },
        { cid: 'held', text: 'New' },
      ],
    }),
  ).toMatchObject({
    items: [{ text: 'Mine\n& yours', x: 30 }, { text: 'New' }],
  });
  expect(await ask('remove', { cid: 'note' })).toBe('not-own');
  // The lock is set after the request has begun and before it has finished. The refusal shows that
  // the lock is looked at again after the wait, just before the change.
  const late = ask('update', { cid: 'photo', x: 1 });
  Object.assign(note('photo') ?? {}, { transformLock: true });
  expect([await late, note('photo')?.x]).toEqual(['bad-change', 260]);
  expect(editor.inside).toBe(artifact);
  // One undo is enough to bring the note back to 20, so the refused updates have left no steps
  // behind.
  QZ_ChangeManager.execUndo();
  expect(note('note')?.x).toBe(20);
});

test.each(['the button', 'double clicks'])(
  'an artifact in a group, entered by %s, reads what was selected before and adds nothing to the group',
  async (way) => {
    const { editor, artifact, ask, note, answer } = await open();
    const [photo, first] = ['photo', 'note'].flatMap((cid) => note(cid) ?? []) as [QZ_Component, QZ_Component];
    // Puts the artifact two groups deep: an inner one with the picture, and an outer one that adds
    // the locked text.
    QZ_ChangeManager.edit([editor.page?.groupManager], (groups) =>
      groups?.join([groups.join([artifact, photo]), note('held') as QZ_Component]),
    );
    editor.selectItems([first]);
    if (way === 'double clicks') {
      editor.selectItems([artifact]);
      // Each round opens the group that still stands between the user and the artifact, until
      // `itemOf` gives the artifact itself. The selection changes on the way, yet the note chosen
      // first must still be the one that is read.
      for (let item = editor.itemOf(artifact); item && item !== artifact; item = editor.itemOf(artifact))
        editor.openItem(item, { target: artifact.element, clientX: 0, clientY: 0 } as unknown as MouseEvent);
    }
    artifact.presence.enter();
    expect(editor.inside).toBe(artifact);
    const read = ask('selection', {}, true);
    await answer('Allow');
    expect(await read).toMatchObject({ items: [{ cid: 'note' }] });
    const made = ask('create', { type: 'text', text: 'A' });
    await answer('Allow');
    const { cid } = Object(await made);
    // The artifact is in a group, but what it makes is not. The same is checked after a redo,
    // which must not put the item into the group either.
    expect(note(cid)?.GROUPID).toBe('');
    QZ_ChangeManager.execUndo();
    expect(note(cid)).toBeFalsy();
    QZ_ChangeManager.execRedo();
    expect(note(cid)?.GROUPID).toBe('');
    expect(await ask('remove', { cid })).toEqual({ ok: true });
  },
);

test('an application hears of what it has seen, and of the selection while it follows that', async () => {
  const { editor, artifact, ask, note, answer } = await open();
  const said = vi.spyOn(artifact.view, 'say');
  const heard = () => said.mock.calls.flatMap(([cmd, fields]) => (cmd === 'boardevent' ? [Reflect.get(fields, 'event')] : []));
  // A pass sends nothing until the application has loaded, and none loads here.
  vi.spyOn(artifact, 'embedLoaded', 'get').mockReturnValue(true);
  artifact.board.addLinks(
    [note('note')].flatMap((each) => each ?? []),
    false,
    false,
  );
  // The note has not changed, yet a change is expected. An item watched anew has an empty list as
  // its last known state, which differs from the real one at the next pass.
  await ask('can');
  await vi.waitFor(() => expect(heard()).toMatchObject([{ type: 'change', cid: 'note', item: { text: 'Call Lin' } }]), 30_000);
  const on = ask('watchSelection');
  await answer('Allow');
  expect(await on).toEqual({ on: true });
  editor.selectItems([note('photo')].flatMap((each) => each ?? []));
  await vi.waitFor(() => expect(heard()[1]).toMatchObject({ type: 'selection', items: [{ cid: 'photo', type: 'image' }] }), 30_000);
  // The application is still following the selection, but each pass also looks at the grants, so
  // taking the right back silences it without a further call.
  artifact.withdraw('selection');
  editor.selectItems([note('held')].flatMap((each) => each ?? []));
  // Long enough for two passes of 300 milliseconds. The next event is then expected at index 2,
  // which proves that selecting the locked text was not told.
  await new Promise((resolve) => setTimeout(resolve, 700));
  // The note stays on the page. For the application it is gone all the same, as a pass looks only
  // at items that are still linked.
  artifact.board.removeLink('note');
  await vi.waitFor(() => expect(heard()[2]).toEqual({ type: 'removed', cid: 'note' }), 30_000);
});

test('a long text comes cut between two letters, and the whole of it follows', async () => {
  const { artifact, note } = await open();
  // The limit is 300, and the astronaut takes up units 300 to 304, as five units joined into one
  // sign. A plain cut at 300 would split it, so the text ends after 299 letters. The full record
  // allows 20,000 and keeps all 311.
  const long = `${'a'.repeat(299)}👩‍🚀 and on`;
  const written = Object.assign(note('note') as QZ_Component, { text: long });
  expect(artifact.board.show([written])).toMatchObject([{ text: 'a'.repeat(299), textTruncated: true }]);
  expect(artifact.board.record(written, true).text).toBe(long);
});

test('what is allowed to an application does not count for another one that has come into its place meanwhile', async () => {
  const { artifact, ask, answer } = await open();
  const made = ask('create', { type: 'text', text: 'A' });
  // The question must be open before the application goes. Had it gone sooner, no question would
  // have come and there would be no button to press.
  await expect.element(page.getByRole('button', { name: 'Allow' })).toBeVisible();
  artifact.leaveBoard();
  await answer('Allow');
  expect([await made, artifact.myGrants]).toEqual(['not-allowed', []]);
});

test('the picture of an item may be one that the service has drawn, and one is made at a time', async () => {
  const { editor, artifact, ask, note } = await open();
  artifact.board.addLinks([note('note') as QZ_Component], false, false);
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 });
  // Read with the real `fetch`, so this has to come before the mock below.
  const picture = await (await fetch(canvas.toDataURL())).blob();
  const address = 'https://files.example.com/drawn.png';
  // Makes a new response for each call, because the body of one can be read only once.
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(picture));
  onTestFinished(() => fetched.mockRestore());
  // Gives the file's name back as the id, so that the address in the answer shows what the file
  // was called: the label of the note and `.png`.
  const storeBeside = async ({ name }: File) => ({ image: { id: name } });
  vi.spyOn(editor, 'use').mockResolvedValue({ drawItems: async () => address, storeBeside } as never);
  const first = ask('render', { cid: 'note' });
  expect(await ask('render', { cid: 'note' })).toBe('busy');
  expect(await first).toEqual({ url: 'qzlib:Call Lin.png', width: 30, height: 20 });
  expect(fetched).toHaveBeenCalledWith(address, { credentials: 'omit' });
  fetched.mockImplementation(async () => new Response('', { status: 404 }));
  // The answer is not `busy`, so the mark that a picture is being made was taken away after the
  // first one.
  expect(await ask('render', { cid: 'note' })).toBe('render-failed');
  expect(await ask('render', { cid: 'held' })).toBe('not-linked');
});

test('what somebody else has written on the tile allows nothing in the name of this user', async () => {
  const { artifact, ask, note, answer } = await open();
  // Both grants carry another user's name in their keys, and `given` counts only those of the
  // current user.
  artifact.artifactGrants =
    '{"comments:ada@example.com":{"by":"ada@example.com","at":1},"chat:ada@example.com":{"by":"ada@example.com","at":1}}';
  expect([artifact.myGrants, await ask('can')]).toEqual([[], expect.objectContaining({ grants: [] })]);
  // Written straight onto the tile and not through `addLinks`, so this window has not entrusted
  // the item to the application. That is why the question comes although the link claims both
  // rights.
  artifact.artifactLinks = '[{"cid":"note","edit":true,"own":true,"by":"ada@example.com","at":1}]';
  const removed = ask('remove', { cid: 'note' });
  await expect.element(page.getByText(/wants to change and remove items on this board in your name/)).toBeVisible();
  await answer('Not now');
  // A single "Not now" settles both: the update comes without a press, so it is refused with no
  // second question.
  expect([await removed, await ask('update', { cid: 'note', text: 'Hers' })]).toEqual(['not-allowed', 'not-allowed']);
  expect(note('note')).toBeTruthy();
});

test('whoever only looks changes nothing, and is asked nothing', async () => {
  const { ask } = await open('Reviewer');
  // The right to write is checked before the arguments and before any grant, so even a request
  // with a press gets `readonly` and no question.
  for (const name of ['create', 'update', 'remove', 'selection']) expect(await ask(name, { type: 'text' }, true)).toBe('readonly');
  // Following the selection gets past that check and fails at the grant, which is not asked for
  // where the user cannot write.
  expect(await ask('watchSelection')).toBe('not-allowed');
  expect(await ask('can')).toEqual({ readonly: true, grants: [], links: [] });
  // The first two are names that every object inherits. Only own names of the table count as
  // operations.
  for (const name of ['toString', 'constructor', '']) expect(await ask(name)).toBe('unknown-op');
  Object.assign(qz_main, { PUBLIC: true });
  // `qz_main` is shared by the tests, so this must be set back, or every later request would get
  // `not-available`.
  onTestFinished(() => void Object.assign(qz_main, { PUBLIC: false }));
  for (const name of ['can', 'comments', 'create']) expect(await ask(name)).toBe('not-available');
});

test.each([
  [[], 'an item'],
  [['image'], 'a picture'],
  [['sticky_note', 'QZ_Note2', 'poll', 'QZ_VideoMaker_ID', 'org_chart'], 'a sticky note, a poll, a video maker or an org chart'],
])('kinds %j are asked for as %s', (kinds, phrase) => {
  // In the last case five kinds give four phrases, as `sticky_note` and `QZ_Note2` are the same to
  // a reader. Without kinds the phrase stays general.
  expect(kindPhrase(kinds)).toBe(phrase);
});

test('two who link items or allow something at the same moment both keep it', () => {
  const link = (cid: string) => ({ cid, edit: false, own: false, by: 'ada', at: 1 });
  // Both start from the same empty list and each adds one link. The order after merging is left
  // open, so only the presence of both is checked.
  const links = mergeTexts('[]', JSON.stringify([link('one')]), JSON.stringify([link('two')]));
  expect(readLinks(links).map(({ cid }) => cid)).toEqual(expect.arrayContaining(['one', 'two']));
  const grants = mergeTexts('{}', '{"chat:ada":{"by":"ada","at":1}}', '{"chat:grace":{"by":"grace","at":1}}');
  expect(Object.keys(JSON.parse(grants))).toHaveLength(2);
});

test('a link only gains rights, and of too many the oldest goes that was not made by the application', () => {
  const link = (cid: string, edit = false, own = false) => ({ cid, edit, own, by: '', at: 0 });
  // The later link has neither right, yet those of the earlier one stay.
  expect(withLinks([link('a', true, true)], [link('a')])).toEqual([link('a', true, true)]);
  // The list is full, and only the link at index 3 was not made by the application. It makes room
  // for the new one although 0 stands before it; where all are the application's own, the first
  // one goes.
  const full = Array.from({ length: MAX_LINKS }, (_, index) => link(`${index}`, true, index !== 3));
  const after = withLinks(full, [link('new', true, true)]).map(({ cid }) => cid);
  expect([after.length, after.includes('3'), after.includes('0')]).toEqual([MAX_LINKS, false, true]);
  const own = full.map((each) => ({ ...each, own: true }));
  expect(withLinks(own, [link('new', true, true)])[0]?.cid).toBe('1');
});

test('a picture keeps its proportions, or is cut to the height that is asked for', async () => {
  const { ask, answer, note } = await open();
  const canvas = Object.assign(document.createElement('canvas'), { width: 80, height: 60 });
  const address = canvas.toDataURL();
  // Whatever address is set, the picture loads the small canvas instead. `setAttribute` is needed
  // because the property itself has been replaced. It has to be a `function`, as an arrow function
  // cannot be called with `new`.
  const images = vi.spyOn(globalThis, 'Image').mockImplementation(function (this: unknown) {
    const picture = document.createElement('img');
    Object.defineProperty(picture, 'src', { set: () => picture.setAttribute('src', address) });
    return picture;
  } as never);
  onTestFinished(() => images.mockRestore());
  const made = ask('create', { type: 'image', image: 'qzlib:abc', width: 400 });
  await answer('Allow');
  expect(await made).toMatchObject({ width: 400, height: 300, image: 'qzlib:abc' });
  const cut = Object(await ask('create', { type: 'image', image: 'qzlib:abc', width: 400, height: 100 }));
  expect(cut).toMatchObject({ width: 400, height: 100 });
  // 80 by 60 at a width of 400 is 300 high. With a height of 100 the surplus of 200 is cut evenly,
  // so the picture begins 100 above the frame.
  const { x, y, width, height } = (note(cut.cid) as QZ_ImageComp).shown;
  expect([x, y, width, height].map(Math.round)).toEqual([0, -100, 400, 300]);
  for (const image of ['abc', 'qzlib:../abc', 'qzlib:', 7]) expect(await ask('create', { type: 'image', image })).toBe('bad-image');
});

test('every picture of an application is kept as a PNG, and nothing else is', async () => {
  const { editor, ask, answer } = await open();
  const kept: File[] = [];
  // `push` gives the new length, so the files get the ids `id1`, `id2` and so on, in the order in
  // which they are stored.
  const storeBeside = async (file: File) => ({ image: { id: `id${kept.push(file)}` } });
  vi.spyOn(editor, 'use').mockResolvedValue({ storeBeside } as never);
  const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 });
  canvas.getContext('2d')?.fillRect(0, 0, 9, 9);
  const webp = canvas.toDataURL('image/webp');
  const first = ask('upload', { base64: webp, name: 'Plan: “A”!' });
  await answer('Allow');
  expect(await first).toEqual({ url: 'qzlib:id1', width: 30, height: 20 });
  // The data may also come without its `data:` prefix. A name with no usable letters becomes
  // `picture`.
  expect(await ask('upload', { base64: webp.replace(/.*,/, ''), name: '?!' })).toMatchObject({ url: 'qzlib:id2' });
  expect(kept.map(({ name, type }) => [name, type])).toEqual([
    ['Plan A.png', 'image/png'],
    ['picture.png', 'image/png'],
  ]);
  // Bytes 1 to 3 of a PNG spell its name, so the content has really been converted and not just
  // given another type.
  expect(new TextDecoder('latin1').decode(await kept[0]?.slice(1, 4).arrayBuffer())).toBe('PNG');
  expect(await ask('upload', { base64: btoa('<svg xmlns="http://www.w3.org/2000/svg"/>') })).toBe('upload-failed');
  expect(await ask('upload', { base64: '***' })).toBe('bad-data');
  expect(await ask('upload', { base64: '' })).toBe('empty');
  // The right was granted above and the user has pressed, but the sharing rules of the project
  // still come first. The final count shows that none of the refused uploads was stored.
  Object.assign(editor.projectObj ?? {}, { permissionType: 'Editor', sharePerm: { canUploadImage: false } });
  expect(await ask('upload', { base64: webp }, true)).toBe('not-allowed');
  expect(kept).toHaveLength(2);
});
