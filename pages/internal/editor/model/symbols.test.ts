/*
 * Checks how the instances of a symbol take over a changed master, and what they keep of their
 * own. Before each test a fresh page gets two instances of "button", and the tests read the shared
 * `page` through `instances`. A master goes the way it would when saved: `writeLibrary` turns
 * components into text, `continueHistory` adds what the former version was, and `read` makes of it
 * the copy that `updateInstances` or `followMaster` applies. So the order matters: each new
 * version has to be built from the text of the one before it.
 */
import '../components/base/kinds.ts';
import { beforeEach, expect, test } from 'vitest';
import { wordsOf } from '../components/base/box.ts';
import { QZ_Note2 } from '../components/notes/QZ_Note2.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { QZ_Text } from '../components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Group } from './QZ_Group.ts';
import { QZ_Page } from './QZ_Page.ts';
import { type Copy, readCopy, writeCopy, writeLibrary } from './saved/copy-document.ts';
import { continueHistory } from './symbol-history.ts';
import { followMaster } from './symbol-steps.ts';
import { detachSymbol, formSymbol, resetInstance, updateInstances } from './symbols.ts';

const read = async (text: string) => (await readCopy(text)) as Copy;
/**
 * The `cid` given here becomes the `symbolcid` when the symbol is formed, and by that a part of
 * the master finds its member in an instance.
 */
const rectangle = (cid: string, x: number, text: string, GROUPID = '') =>
  Object.assign(new QZ_Rectangle2(), { eid: cid, cid, x, text, GROUPID });

let page: QZ_Page;
/** What each instance shows, from left to right. */
const instances = () =>
  page.groupManager.groups.map(({ components }) => components.map((each) => `${Reflect.get(each, 'text')} ${each.x}`));

/** Two instances of the symbol "button", the second 500 to the right of the first. */
beforeEach(async () => {
  page = new QZ_Page();
  // Replaces the page of the previous test here as well, so that nothing global still points to
  // that one.
  Object.assign(globalThis, { qz_main: { editorController: { page } } });
  for (const component of [rectangle('label', 10, 'Label', 'first'), rectangle('icon', 60, 'Icon', 'first')]) page.addComponent(component);
  const first = page.groupManager.getGroupByID('first') as QZ_Group;
  // This has to come before the copying: the copy takes the marks of the symbol along, and by
  // these the second group counts as an instance.
  formSymbol(first, 'button', page);
  (await read(writeCopy([first], page))).addTo(page, { dx: 500 });
});

/** The symbol after its editing: another label, a badge in place of the icon. */
async function editedMaster(): Promise<Copy> {
  // "label" matches a member and changes it, "badge" matches none and is added, and the icon has
  // no master any more and is removed. The master starts at 0, the first instance at 10, so the
  // badge at 30 lands at 40.
  const library = new QZ_Page();
  for (const component of [rectangle('label', 0, 'Send'), rectangle('badge', 30, 'New')]) library.addComponent(component);
  return read(writeLibrary(library.childComponents.data, library));
}

test('all instances follow the master where they stand, as one step', async () => {
  const before = instances();
  expect(before).toEqual([
    ['Label 10', 'Icon 60'],
    ['Label 510', 'Icon 560'],
  ]);
  const master = await editedMaster();
  // The second run finds everything as the master wants it and must add no step, so the count of
  // undo steps stays 1.
  for (let times = 0; times < 2; times++) QZ_ChangeManager.edit([master], () => updateInstances('button', master, page));
  expect([...instances(), page.undo.length]).toEqual([['Send 10', 'New 40'], ['Send 510', 'New 540'], 1]);
  QZ_ChangeManager.execUndo();
  expect(instances()).toEqual(before);
});

test('only what has changed in the master follows, also of what was changed before: an instance keeps what it has of its own', async () => {
  const colours = () => page.childComponents.data.map((each) => (each as QZ_Rectangle2).fontColor);
  const [, second] = page.groupManager.groups as [QZ_Group, QZ_Group];
  const [label, icon] = second.components as [QZ_Rectangle2, QZ_Rectangle2];
  label.text = 'Cactus';
  // An icon deleted in one instance is something of its own: with a history, a missing part is
  // added only if that names it as added.
  page.removeComponent(icon.eid);
  const first = writeLibrary((page.groupManager.groups[0] as QZ_Group).components, page);
  /** The master after it was changed in the symbol's editor, where it lies elsewhere. */
  const edit = async (before: string, change: (label: QZ_Rectangle2, icon: QZ_Rectangle2) => unknown) => {
    // Moving the whole master must not count as a change, since only the distance from its corner
    // is used. After three edits the label lies at 280 and the icon, moved by 15 more, at 345; the
    // first instance stands at 10, so its icon comes to 345 - 270 = 75.
    const library = new QZ_Page();
    for (const component of (await read(before)).createComponents()) library.addComponent(component);
    for (const component of library.childComponents) component.moveBy(90, 90);
    change(...(library.childComponents.data as [QZ_Rectangle2, QZ_Rectangle2]));
    const data = writeLibrary(library.childComponents.data, library);
    return continueHistory(data, await read(data), await read(before));
  };
  const red = await edit(first, (label) => Object.assign(label, { fontColor: '#ff0000' }));
  const blue = await edit(red, (label) => Object.assign(label, { fontColor: '#0000ff' }));
  updateInstances('button', await read(red), page);
  expect([instances(), colours()]).toEqual([
    [['Label 10', 'Icon 60'], ['Cactus 510']],
    ['#ff0000', expect.anything(), '#ff0000'],
  ]);
  // A page that was not open meanwhile goes straight to the third version.
  const later = await edit(blue, (label, icon) => [Object.assign(label, { text: 'Send' }), icon.moveBy(15, 0)]);
  // The second label is still red, a value from two versions ago. The history has to know it as
  // the symbol's, or it would pass for a colour of the instance's own.
  updateInstances('button', await read(later), page);
  expect([instances(), colours()]).toEqual([
    [['Send 10', 'Icon 75'], ['Cactus 510']],
    ['#0000ff', expect.anything(), '#0000ff'],
  ]);
  // No history is passed on here, so every stored property is written and the deleted icon comes
  // back, at 510 + 65 = 575.
  resetInstance(second, await read(later), page);
  expect(instances()[1]).toEqual(['Send 510', 'Icon 575']);
});

test('instances have the new name of their symbol and all that is theirs; what somebody has called one stays', async () => {
  const [first, second] = page.groupManager.groups as [QZ_Group, QZ_Group];
  const data = writeLibrary(first.components, page);
  Object.assign(second.components[0] ?? {}, { text: 'Mine' });
  const before = instances();
  Object.assign(first, { groupname: 'Button' });
  Object.assign(second, { groupname: 'Way out' });
  // Old and new version are the same text, so nothing but the names can differ.
  const rename = async (text: string, ...names: string[]) => continueHistory(text, await read(text), await read(text), names);
  const twice = await rename(await rename(data, 'Button', 'Action'), 'Action', 'Main action');
  // "Button" is among the former names and gives way to the last one, though the page never saw
  // "Action". "Way out" is not among them.
  updateInstances('button', await read(twice), page);
  expect([first.groupname, second.groupname, instances()]).toEqual(['Main action', 'Way out', before]);
});

test('words of its own have room when the letters of the symbol become larger', async () => {
  const title = { eid: 'title', cid: 'title', x: 10, GROUPID: 'title', text: 'Plant', fontSize: 14 };
  page.addComponent(Object.assign(new QZ_Text(), title, { esize: { width: 33, height: 24 }, wordsWidth: 33 }));
  const group = page.groupManager.getGroupByID('title') as QZ_Group;
  formSymbol(group, 'heading', page);
  const first = writeLibrary(group.components, page);
  const [own] = group.components as [QZ_Text];
  // The width of the box equals that of the words, so `follow` does not go through
  // `keepRoomForWords` but writes the new letter size and then calls `followLetters`.
  Object.assign(own, { text: 'Cactus from the desert', esize: { width: 133, height: 24 }, wordsWidth: 133 });
  const library = new QZ_Page();
  for (const component of (await read(first)).createComponents()) library.addComponent(component);
  // Letters of twice the size take the symbol's width from 33 to 65, twice as much less one; the
  // 133 of the instance's own words become 265 likewise.
  Object.assign(library.childComponents.data[0] ?? {}, { fontSize: 28, esize: { width: 65, height: 37 }, wordsWidth: 65 });
  const data = writeLibrary(library.childComponents.data, library);
  updateInstances('heading', await read(continueHistory(data, await read(data), await read(first))), page);
  expect(own).toMatchObject({ text: 'Cactus from the desert', fontSize: 28, esize: { width: 265, height: 37 }, wordsWidth: 265 });
});

test.each([
  { words: 'own words', text: 'Water the cactus only when the earth is quite dry, and never at noon', size: 180, grown: true },
  { words: 'own lines', text: 'Monday<div>Tuesday</div><div>Wednesday</div><div>Thursday</div>', size: 180, grown: true },
  { words: 'few own words in much room', text: 'Fern', size: 180, grown: false },
  { words: 'the words of the symbol in a box of its own', text: 'Water the plants', size: 90, grown: true },
])('a note with $words has room for them when the letters of the symbol become larger, and until then', async ({ text, size, grown }) => {
  const values = { eid: 'note', cid: 'note', x: 10, GROUPID: 'note', text: 'Water the plants', fontType: 'arial' };
  const note = Object.assign(new QZ_Note2(), values);
  page.addComponent(note);
  const group = page.groupManager.getGroupByID('note') as QZ_Group;
  formSymbol(group, 'reminder', page);
  const first = writeLibrary(group.components, page);
  Object.assign(note, { text, esize: { width: 180, height: size } });
  // Returns the text of the new master, so that the next call can continue its history.
  const follow = async (before: string, fontSize: number) => {
    const library = new QZ_Page();
    for (const component of (await read(before)).createComponents()) library.addComponent(Object.assign(component, { fontSize }));
    const data = writeLibrary(library.childComponents.data, library);
    const next = continueHistory(data, await read(data), await read(before));
    updateInstances('reminder', await read(next), page);
    return next;
  };
  const larger = await follow(first, 32);
  expect([note.fontSize, note.height > size]).toEqual([32, grown]);
  // Outside the document both heights would be 0, and the comparison below would hold whatever the
  // note shows.
  document.body.append(note.element);
  note.renderNow();
  const { scrollHeight, clientHeight } = wordsOf(note);
  expect(scrollHeight).toBe(clientHeight);
  // With small letters again all four cases end at 180, also the one that began at 90.
  await follow(larger, 18);
  expect([note.fontSize, note.height]).toEqual([18, 180]);
});

test('a part that comes back goes to where its instance has been moved since, with what it had of its own', async () => {
  const [first, second] = page.groupManager.groups as [QZ_Group, QZ_Group];
  const before = writeLibrary(first.components, page);
  Object.assign(second.components[1] ?? {}, { text: 'Mine' });
  const ids = () => page.childComponents.data.map(({ cid }) => cid).sort();
  // The same ids at the end prove that the very component came back: one made anew from the master
  // would say "Icon", not "Mine".
  const known = ids();
  const edited = await editedMaster();
  const followed = followMaster('button', edited, page);
  expect(instances()).toEqual([
    ['Send 10', 'New 40'],
    ['Send 510', 'New 540'],
  ]);
  // `followed` has this instance at 510, and now it stands at 610. Undoing brings the icon back at
  // 560, and `takeBack` moves it by the difference of 100 to 660.
  second.moveBy(100, 0);
  followMaster('button', await read(continueHistory(before, await read(before), edited)), page, followed);
  expect([...instances(), ids()]).toEqual([['Label 10', 'Icon 60'], ['Label 610', 'Mine 660'], known]);
});

test('a detached instance stays as it is', async () => {
  const [first] = page.groupManager.groups as [QZ_Group];
  QZ_ChangeManager.edit([first], detachSymbol);
  const master = await editedMaster();
  // This runs outside `QZ_ChangeManager.edit`, so that the undo below takes back the detaching and
  // not the update.
  updateInstances('button', master, page);
  expect(instances()).toEqual([
    ['Label 10', 'Icon 60'],
    ['Send 510', 'New 540'],
  ]);
  QZ_ChangeManager.execUndo();
  expect([first.symbolid, ...first.components.map(({ symbolcid }) => symbolcid)]).toEqual(['button', 'label', 'icon']);
});
