/*
 * Runs the editing commands on a real page in the browser, from order and alignment to copying,
 * grouping, locking and styles. `open` makes five small rectangles and selects some of them; a
 * test then calls the edit manager and compares places, order, groups or the number of undo steps.
 * Several also undo, which must bring back the start. Tests about waiting use over a thousand
 * components, a clock that runs ahead or a promise that they resolve themselves, and change the
 * page or the selection before the copy has come.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import { holdPages, openTestEditor } from '../../testing/openTestEditor.ts';
import type { EditManager } from './EditManager.ts';
import { groupComponents, ungroupComponents } from './grouping.ts';

/** A page with the rectangles a to e, 40 by 20 and 100 apart; `a` and `b` lie in the group `g`. */
async function open(...selected: string[]) {
  // The clipboard of the system outlasts a test and may refuse. Pasting without a text works from
  // `copied` in the manager, so nothing here needs the real one.
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const { editor } = await openTestEditor({});
  const page = editor.page as QZ_Page;
  for (const [index, id] of [...'abcde'].entries()) {
    const fields = { eid: id, cid: id, text: id, x: index * 100, width: 40, height: 20, GROUPID: 'ab'.includes(id) ? 'g' : '' };
    // Added straight to the page and not through `QZ_ChangeManager.edit`, so that the undo list is
    // still empty when a test begins to count steps.
    page.addComponent(Object.assign(new QZ_Rectangle2(), fields));
  }
  // What is no component is looked up as a group, so that `g` can stand beside `c` in a list of
  // ids.
  const find = (id: string) => (page.getComponentByCID(id) ?? page.groupManager.getGroupByID(id)) as Owner;
  const select = (...ids: string[]) => editor.selectItems(ids.map(find));
  select(...selected);
  return { editor, page, edit: editor.editManager, find, select };
}

/**
 * Reads `text` by reflection, as the type of the items need not declare it. For the components of
 * a page the letters spell their stacking, with the front one last.
 */
const texts = (items: Iterable<object>) => Array.from(items, (item) => Reflect.get(item, 'text')).join('');

// Items that move keep their order among themselves: sending `g` and d to the front leaves c and e
// first, then a, b and d. One that is at the end already stays there, so with e and c sent forward
// only c passes d. In the row that deletes, b is selected both by itself and through its group,
// and is still removed just once.
test.each([
  { command: 'sendFront', selected: ['g', 'd'], order: 'ceabd' },
  { command: 'sendFront', selected: ['e', 'd'], order: 'abcde', steps: 0 },
  { command: 'sendBack', selected: ['e', 'c'], order: 'ceabd' },
  { command: 'sendForward', selected: ['c', 'b'], order: 'adbce' },
  { command: 'sendForward', selected: ['e', 'c'], order: 'abdce' },
  { command: 'sendBackward', selected: ['a', 'd', 'e'], order: 'abdec' },
  { command: 'deleteComponent', selected: ['g', 'b', 'e'], order: 'cd' },
  { command: 'deleteComponent', selected: [], order: 'abcde', steps: 0 },
] as const)('$command of $selected gives $order and can be undone', async ({ command, selected, order, ...row }) => {
  const { page, edit } = await open(...selected);
  edit[command]();
  // The rows that have `steps` are those that change nothing, so the presence of the key is enough
  // to tell 0 from 1. Undo and redo then have nothing to do, and the order stays `abcde`
  // throughout.
  expect([texts(page.childComponents), page.undo.length]).toEqual([order, 'steps' in row ? 0 : 1]);
  QZ_ChangeManager.execUndo();
  expect(texts(page.childComponents)).toBe('abcde');
  QZ_ChangeManager.execRedo();
  expect(texts(page.childComponents)).toBe(order);
});

// The group `g` is 140 wide; its members keep their places in it.
test.each([
  { does: 'Left', act: (edit: EditManager) => edit.align('left'), places: '0,0 100,0 0,0 0,50' },
  { does: 'Center', act: (edit: EditManager) => edit.align('center'), places: '130,0 230,0 180,0 180,50' },
  { does: 'Right', act: (edit: EditManager) => edit.align('right'), places: '260,0 360,0 360,0 360,50' },
  { does: 'Bottom', act: (edit: EditManager) => edit.align('bottom'), places: '0,50 100,50 200,50 360,50' },
  { does: 'Horizontally', act: (edit: EditManager) => edit.distribute('x'), places: '0,0 100,0 230,0 360,50' },
])('$does: items come in line as one step', async ({ act, places }) => {
  const { page, edit, find, select } = await open();
  // Set directly, so this is no step of its own: the undo at the end must come back to 360,50 and
  // not to 300,0.
  Object.assign(find('d'), { x: 360, y: 50 });
  // The order of selection differs from that of the places. `arrange` sorts by place; without
  // that, distributing would take d for the first item.
  select('d', 'g', 'c');
  const shown = () => ['a', 'b', 'c', 'd'].map((id) => `${Reflect.get(find(id), 'x')},${Reflect.get(find(id), 'y')}`).join(' ');
  act(edit);
  // The box around all goes from 0 to 400 and from 0 to 70. Centred on 200, the group of 140
  // begins at 130 and c, which is 40 wide, at 180. Distributing leaves 400 - 220 = 180 for two
  // gaps of 90, so c comes to 140 + 90 = 230.
  expect([shown(), page.undo.length]).toEqual([places, 1]);
  QZ_ChangeManager.execUndo();
  expect(shown()).toBe('0,0 100,0 200,0 360,50');
});

test('of components that lie over each other, distributing leaves the first and the last where they are', async () => {
  const { edit, find, select } = await open();
  Object.assign(find('b'), { x: 0, width: 300 });
  Object.assign(find('c'), { x: 10, width: 20 });
  Object.assign(find('d'), { x: 100, width: 50 });
  select('b', 'c', 'd');
  // The last item is the one that begins last: d, from 100 to 150, though b reaches 300. Widths of
  // 370 within 150 give gaps of (150 - 370) / 2 = -110, so c comes to 300 - 110 = 190 and d to 190
  // + 20 - 110 = 100, where it was. Measured up to the end of b, d would move.
  edit.distribute('x');
  expect(['b', 'c', 'd'].map((id) => Reflect.get(find(id), 'x'))).toEqual([0, 190, 100]);
});

test('what is put in line lies on whole pixels', async () => {
  const { edit, find, select } = await open();
  // The width of 33 leads both commands to halves. Distributing between 100 and 396 gives gaps of
  // 91.5 and would put c at 231.5; centring on 248 would put d at 231.5. `arrange` rounds either
  // to 232.
  Object.assign(find('d'), { x: 363, y: 50, width: 33 });
  for (const act of [() => edit.distribute('x'), () => edit.align('center')]) {
    select('d', 'b', 'c');
    act();
    expect(['b', 'c', 'd'].map((id) => Number(Reflect.get(find(id), 'x')) % 1)).toEqual([0, 0, 0]);
  }
});

// `copyComponent` returns nothing, so `??` goes on to the paste and hands its promise to the test.
// A duplicate and a paste are shifted by 10 both ways, a paste in place not at all.
test.each([
  { what: 'a duplicate', act: (edit: EditManager) => edit.duplicateComponent(), places: ['c 210,10'] },
  { what: 'a paste', act: (edit: EditManager) => edit.copyComponent() ?? edit.pasteComponent(), places: ['c 210,10'] },
  { what: 'a paste in place', act: (edit: EditManager) => edit.copyComponent() ?? edit.pasteComponent(true), places: ['c 200,0'] },
  {
    what: 'a grid',
    // The copies are 60 and 40 apart, which is the size of c and 20 more each way. The first is
    // already one such step away from c.
    act: (edit: EditManager) => edit.repeatComponentInGrid(2, 2),
    places: ['c 260,40', 'c 320,40', 'c 260,80', 'c 320,80'],
  },
  {
    what: 'a repeated step',
    selected: ['d', 'c'],
    // The copies come in the order of the page, c before d, although d was selected first. Each
    // round lies 200 further on: c goes from 200 to 400 and then to 600.
    act: (edit: EditManager) => edit.repeatComponent(2),
    places: ['c 400,0', 'd 500,0', 'c 600,0', 'd 700,0'],
  },
])('$what is one step, and selected', async ({ act, selected = ['c'], places }) => {
  const { editor, page, edit } = await open(...selected);
  await act(edit);
  expect(editor.getSelectedComponents().map((component) => `${texts([component])} ${component.x},${component.y}`)).toEqual(places);
  expect([page.undo.length, page.childComponents.size()]).toEqual([1, 5 + places.length]);
  QZ_ChangeManager.execUndo();
  expect(texts(page.childComponents)).toBe('abcde');
});

test('pasted groups, ids and references are new, but what was not copied is still referred to', async () => {
  const { page, edit, find } = await open('g');
  const [a, b] = ['a', 'b'].map(find) as [QZ_Rectangle2, QZ_Rectangle2];
  const ids = { a: 'component-aaaaaaaaaaaa', other: 'component-zzzzzzzzzzzz' };
  Object.assign(a, { lid: ids.a });
  // b refers to a, which is copied along with it, and to an id that no component here has. Only
  // the first can be replaced by that of a copy.
  Object.assign(b, { interactJson: JSON.stringify([ids.a, ids.other]) });
  edit.copyComponent();
  for (let times = 0; times < 2; times++) await edit.pasteComponent();
  // The first group is `g` itself, the other two are the pastes. In them the copy of a comes
  // first, so the one at index 1 must name the new `lid` of the one at index 0.
  const [first, second] = page.groupManager.groups.slice(1).map(({ components }) => components as QZ_Rectangle2[]);
  expect([texts(first ?? []), texts(second ?? [])]).toEqual(['ab', 'ab']);
  expect(JSON.parse(first?.[1]?.interactJson ?? '')).toEqual([first?.[0]?.lid, ids.other]);
  // The rectangles of `open` have the same value in both fields and count once; the four copies
  // bring two new ids each, which makes 5 + 8 = 13.
  expect(new Set(page.childComponents.data.flatMap(({ eid, cid }) => [eid, cid])).size).toBe(5 + 4 * 2);
});

test('a long copy is read in portions: all of it comes in its order, with its groups, as often as it is pasted', async () => {
  const { editor, page, edit } = await open();
  for (let index = 0; index < 1200; index++) {
    const id = `more${index}`;
    const lid = `component-link-${index}`;
    // The indexes 0, 1, 600 and 601 fall into the group `h`. Its members lie far apart in the copy
    // and must still end up in one group of four.
    const fields = { eid: id, cid: id, lid, text: ` ${index}`, x: index * 10, y: 100, GROUPID: index % 600 < 2 ? 'h' : '' };
    page.addComponent(Object.assign(new QZ_Rectangle2(), fields, { interactJson: `["${lid}"]` }));
  }
  const before = page.childComponents.data.map((each) => `${texts([each])} ${each.x} ${each.y}`);
  editor.selectAll();
  edit.copyComponent();
  const turns = vi.spyOn(scheduler, 'postTask');
  for (const offset of [0, 10]) {
    const start = page.childComponents.size();
    // What was pasted in place is selected then, so the second round duplicates the paste and lies
    // 10 further both ways. Taking `offset` off again makes both rounds comparable with `before`.
    if (offset) await edit.duplicateComponent();
    else await edit.pasteComponent(true);
    const copies = page.childComponents.data.slice(start);
    expect(copies.map((each) => `${texts([each])} ${each.x - offset} ${each.y - offset}`)).toEqual(before);
    expect(page.groupManager.groups.slice(-2).map(({ components }) => components.length)).toEqual([2, 4]);
    expect([turns.mock.calls.length > 0, editor.hasKeys]).toEqual([true, true]);
    // A reference must follow its component to the new `lid`. The rectangles from `open` were
    // given neither field, so for them the comparison is with `lid` itself.
    expect(copies.every(({ lid, interactJson }) => interactJson === (lid && `["${lid}"]`))).toBe(true);
  }
  // The originals, the paste and the duplicate are 1205 each, and no two components may share a
  // `cid`.
  expect(new Set(page.childComponents.data.map(({ cid }) => cid)).size).toBe(3 * 1205);
});

test('what is pressed before a long copy has come is for that, and leaves whoever writes something meanwhile at it', async () => {
  const { editor, page } = await canvasAtHand();
  for (let index = 0; index < 1200; index++)
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: `more${index}`, cid: `more${index}`, x: index }));
  editor.selectAll();
  // The duplicates make 2400 and then 3600, Delete takes the latest 1200 away and the undo brings
  // them back. Of three steps one is undone, which leaves 2 to undo and 1 to redo.
  await userEvent.keyboard('{Control>}dd{/Control}{Delete}{Control>}z{/Control}');
  await expect.poll(() => [page.undo.length, page.redo.length, page.childComponents.size()]).toEqual([2, 1, 3600]);
  editor.selectItems(page.childComponents.data.slice(0, 1200));
  // Not awaited, so that the text editor opens and gets "Mi" before the copy is there. If the copy
  // then took the selection, "ne" would not reach the text.
  const coming = editor.editManager.duplicateComponent();
  const [written] = page.childComponents.data as [QZ_Rectangle2];
  editor.selectItems([written]);
  editor.editText();
  await userEvent.keyboard('Mi');
  await coming;
  await userEvent.keyboard('ne{Escape}');
  expect([written.text, page.childComponents.size()]).toEqual(['Mine', 4800]);
});

test.each([
  { done: 'moved', act: (_page: QZ_Page, each: QZ_Component) => each.moveBy(1000, 0) },
  { done: 'deleted', act: (page: QZ_Page, { eid }: QZ_Component) => page.removeComponent(eid) },
])('things that are $done while they are being duplicated keep their distances and their group', async ({ act }) => {
  const { page, edit, find } = await open();
  // A copy of the list: deleting changes that of the page during the loop below, and the
  // duplicates are later told from the originals by it.
  const all = page.childComponents.data.slice();
  edit.editor.selectItems(['g', 'c', 'd', 'e'].map(find));
  let time = performance.now();
  // Each of them takes as long as thousands.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 10));
  // Left running while the originals change. The copy must keep to how they lay when it was asked
  // for.
  const coming = edit.duplicateComponent();
  QZ_ChangeManager.edit([page], () => {
    for (const each of all) act(page, each);
  });
  clock.mockRestore();
  await coming;
  const copies = page.childComponents.data.filter((each) => !all.includes(each));
  const [first] = copies;
  // Measured from the first copy, so that only the distances count and not where the whole has
  // come to lie.
  expect(copies.map(({ x }) => x - (first?.x ?? 0))).toEqual([0, 100, 200, 300, 400]);
  expect(page.groupManager.groups.filter(({ components }) => components.includes(first as QZ_Rectangle2))).toHaveLength(1);
});

test('a long copy whose files do not come holds up neither the keys nor the next copy, and whoever leaves meanwhile is told', async () => {
  const { editor, page } = await canvasAtHand();
  const { editManager } = editor;
  for (let index = 0; index < 1200; index++)
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: `more${index}`, cid: `more${index}` }));
  editor.selectAll();
  editManager.copyComponent();
  const text = editManager.copied;
  // With `copied` emptied, the same text counts as one from elsewhere: `pasteComponent` marks it
  // as fetched, and `paste` goes through `takeOver`, which is held up here.
  editManager.copied = '';
  let arrive = (_copy: string) => {};
  vi.spyOn(editManager, 'takeOver').mockReturnValue(
    new Promise((resolve) => {
      arrive = resolve;
    }),
  );
  void editManager.pasteComponent(false, text);
  // The press and the new selection tell `watchUser` that the user has gone on. The duplicate is
  // therefore not queued behind the paste, and 1200 + 1 components are there before it comes.
  await userEvent.click(editor.canvas.holder);
  editor.selectItems(page.childComponents.data.slice(0, 1));
  await userEvent.keyboard('{Control>}d{/Control}');
  await expect.poll(() => page.childComponents.size()).toBe(1201);
  // The duplicate is done, so the one message left is about the paste. It goes only when the paste
  // has really come, also if nobody waits for that any longer.
  expect(editor.losses).toEqual(['Something is still on its way to the page.']);
  arrive(text);
  await expect.poll(() => page.childComponents.size()).toBe(2401);
  await expect.poll(() => editor.losses).toEqual([]);
});

test('of a thousand things that come, change or come back at once some are drawn with each frame, and one whose element is asked for', async () => {
  const { editor, page } = await open();
  const all = Array.from({ length: 1000 }, (_, index) => Object.assign(new QZ_Rectangle2(), { eid: `more${index}`, cid: `more${index}` }));
  // The rectangles of `open` have a letter as their text, so those with an empty one are the new
  // ones alone.
  const drawn = (text: string) => [...page.element.children].filter((element) => element.textContent === text).length;
  QZ_ChangeManager.edit(all, (component) => page.addComponent(component));
  // Asking for `element` draws even the last one at once, while others still wait for their frame.
  expect([all.at(-1)?.element.isConnected, drawn('') < 1000]).toEqual([true, true]);
  await expect.poll(() => drawn('')).toBe(1000);
  QZ_ChangeManager.edit(all, (component) => Object.assign(component, { text: 'Later' }));
  await nextFrame();
  expect([drawn('') > 0, drawn('Later') > 0]).toEqual([true, true]);
  // Draws whatever is still waiting, so the next line can count without polling.
  editor.redrawNow();
  expect(drawn('Later')).toBe(1000);
  QZ_ChangeManager.edit(all, ({ eid }) => page.removeComponent(eid));
  // Components that an undo brings back are spread over frames too, as new ones are.
  QZ_ChangeManager.execUndo();
  expect(drawn('Later')).toBeLessThan(1000);
  await expect.poll(() => drawn('Later')).toBe(1000);
});

test('among hundreds that come at once, those also begin that do something of their own as they come in', async () => {
  const { page } = await open();
  class Beginning extends QZ_Rectangle2 {
    hasBegun = false;
    override enter(layer: HTMLElement): void {
      this.hasBegun = true;
      super.enter(layer);
    }
  }
  const all = Array.from({ length: 300 }, (_, index) => Object.assign(new Beginning(), { eid: `more${index}`, cid: `more${index}` }));
  QZ_ChangeManager.edit(all, (component) => page.addComponent(component));
  // Looked at directly after the edit, with no frame between: `enter` must have run for all 300,
  // whenever they are drawn.
  expect(all.every(({ hasBegun }) => hasBegun)).toBe(true);
});

test('what an undo or a co-editor has taken away is no longer selected', async () => {
  const { editor, page } = await open('g', 'c', 'd');
  // Taken from the page itself, as `deleteComponent` would have emptied the selection first. The
  // group `g` loses both members and must leave the selection like c.
  for (const id of 'abc') page.removeComponent(id);
  await expect.poll(() => texts(editor.selectedItems)).toBe('d');
});

test('grouping and ungrouping are one step each, and select what they make', async () => {
  const { editor, page, edit } = await open('g', 'c');
  groupComponents(edit);
  expect([texts(page.groupManager.groups.at(-1)?.components ?? []), editor.selectedItems.length, page.undo.length]).toEqual(['cab', 1, 1]);
  ungroupComponents(edit);
  // `g` has lived on inside the new group: it is the one group left, and is selected together with
  // c.
  expect([page.groupManager.groups.length, editor.selectedItems.length, page.undo.length]).toEqual([1, 2, 2]);
  // Undoing and redoing them selects what they make, too.
  QZ_ChangeManager.execUndo();
  expect([page.groupManager.groups.length, editor.selectedItems.length]).toEqual([2, 1]);
  QZ_ChangeManager.execUndo();
  expect([page.groupManager.groups.length, editor.selectedItems.length]).toEqual([1, 2]);
  QZ_ChangeManager.execRedo();
  expect([page.groupManager.groups.length, editor.selectedItems.length]).toEqual([2, 1]);
});

test.each([
  { text: 'plain text', isPasted: false },
  { text: '<p><latticocopy></latticocopy></p>', isPasted: false },
  { text: '<latticocopy><component type="QZ_Unheard" eid="a" cid="a" x="1e999" groupid="g"></component></latticocopy>', isPasted: true },
  { text: '<mindcovecopy><component type="constructor" eid="a"><settings><b onclick="1">', isPasted: true },
  { text: '<latticocopy><component eid="a"></component><component eid="a"></component></latticocopy>', isPasted: true },
])('pasting $text from outside leaves the page whole', async ({ text, isPasted }) => {
  const { page, edit } = await open();
  const before = page.formXML();
  expect(await edit.pasteComponent(false, text)).toBe(isPasted);
  const { childComponents } = page;
  // Looking components up by `eid` finds as many different ones as the page has, so no two share
  // an id, although one row brings `a` twice and the page has an `a` already.
  expect(new Set(childComponents.data.map(({ eid }) => page.getComponentByID(eid))).size).toBe(childComponents.size());
  // As a number, `1e999` is Infinity in JavaScript, and no component may end up at such a place.
  expect(childComponents.data.every(({ x }) => Number.isFinite(x))).toBe(true);
  expect(page.groupManager.groups.length).toBe(1);
  // A text that was refused has left no step, so only a paste is undone before the comparison.
  if (isPasted) QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
});

test.each([
  { meanwhile: 'has opened', isLoading: false },
  { meanwhile: 'is loading', isLoading: true },
])('what is still being fetched for a paste comes to no other page that $meanwhile, and its user is told', async ({ isLoading }) => {
  const { editor, store, pageOf } = await openTestEditor({ a: '', b: '' });
  const [a, b, edit] = [pageOf('a'), pageOf('b'), editor.editManager];
  const text = '<latticocopy><component type="QZ_Rectangle2" eid="r" cid="r"></component></latticocopy>';
  let arrive = () => {};
  const fetching = new Promise<string>((resolve) => {
    arrive = () => resolve(text);
  });
  vi.spyOn(edit, 'takeOver').mockReturnValue(fetching);
  // The function that `holdPages` returns lets the held page go on. In one row the text thus
  // arrives while b is still loading, in the other after b has opened.
  const show = isLoading ? holdPages(store) : () => {};
  const pasting = edit.pasteComponent(false, text);
  const going = editor.viewPage(b);
  if (!isLoading) await going;
  arrive();
  await pasting;
  show();
  await going;
  expect([a, b].map(({ childComponents, undo }) => [childComponents.size(), undo.length])).toEqual([
    [0, 0],
    [0, 0],
  ]);
  expect(document.querySelector('.qz-notice')?.textContent).toContain('Nothing was pasted, as another page has opened');
});

test('while a group is edited, pastes join it; the group itself is not pasted into itself', async () => {
  const { editor, page, edit } = await open('g', 'c');
  edit.copyComponent();
  editor.currentGroupEdit = 'g';
  await edit.pasteComponent();
  // The copied group is dissolved: `g` keeps its own a and b, followed by the copies of a, b and
  // c.
  expect(page.groupManager.groups.map((group) => texts(group.components))).toEqual(['ababc']);
});

test('locking leaves members of a group to the group, and is one step', async () => {
  const { editor, page, edit, find, select } = await open('g', 'a', 'c');
  // A group and a component keep their lock in different fields.
  const locks = () => ['g', 'a', 'c'].map((id) => Reflect.get(find(id), id === 'g' ? 'locked' : 'transformLock'));
  edit.lockComponent();
  // a is selected along with its group, and only the group is locked. What is locked then no
  // longer counts in `edit.selected`.
  expect([locks(), page.undo.length, edit.selected]).toEqual([[true, false, true], 1, []]);
  QZ_ChangeManager.execUndo();
  expect(locks()).toEqual([false, false, false]);
  // While the group is being edited, a member can be locked by itself.
  editor.currentGroupEdit = 'g';
  select('a');
  edit.lockComponent();
  expect(locks()).toEqual([false, true, false]);
  select('a', 'c');
  edit.unLockComponent();
  expect(locks()).toEqual([false, false, false]);
});

test('what another window has copied is pasted where it lay there, and without it what this one has', async () => {
  const { edit } = await open('d');
  edit.copyComponent();
  const { copied } = edit;
  // A second editor takes the part of the other window. Its own copy is of e, so another d on its
  // page can only have come by the clipboard.
  const other = await open('e');
  other.edit.copyComponent();
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue(copied);
  await other.edit.pasteInPlace();
  // A refusal counts as no text, and `pasteInPlace` falls back to what this editor has copied.
  read.mockRejectedValue(new Error('Denied'));
  await other.edit.pasteInPlace();
  expect(other.page.childComponents.data.slice(5).map((each) => `${Reflect.get(each, 'text')} ${each.x}`)).toEqual(['d 300', 'e 400']);
});

test('what was just copied is pasted, also twice, while the clipboard of the system still has what was copied before', async () => {
  const { editor, page, add } = await canvasAtHand();
  const field = Object.assign(document.createElement('input'), { value: 'Copied before' });
  document.body.append(field);
  field.select();
  // A real key press, so that the system holds this text. If a paste took it, the list at the end
  // would not be three rectangles.
  await userEvent.keyboard('{Control>}c{/Control}');
  field.remove();
  let take = () => {};
  const taking = new Promise<void>((resolve) => {
    take = resolve;
  });
  vi.spyOn(navigator.clipboard, 'writeText').mockReturnValue(taking);
  editor.selectItems([await add('QZ_Rectangle2', { x: 100, y: 100, width: 40, height: 20 })]);
  const { editManager } = editor;
  // Kept from before the spy, so that the first paste, once let go, runs as usual.
  const paste = editManager.paste.bind(editManager);
  vi.spyOn(editManager, 'paste').mockImplementationOnce(async (...given) => {
    await taking;
    return paste(...given);
  });
  await userEvent.keyboard('{Control>}cvv{/Control}');
  // The key for the second paste waits for the first, and the system takes the copy meanwhile.
  take();
  await expect
    .poll(() => page.childComponents.data.map((each) => `${each.constructor.name} ${each.x}`))
    .toEqual(['QZ_Rectangle2 100', 'QZ_Rectangle2 110', 'QZ_Rectangle2 120']);
});

test('also on a page that does not have it, a copy comes beside the place where it lay, and the next one beside that', async () => {
  const { editor, page, edit } = await open('c');
  // This leaves four rectangles, so pastes begin at index 4. With c gone, its place can only come
  // from the copy: 200,0 leads to 210,10.
  edit.cutComponent();
  await edit.pasteComponent();
  await edit.pasteComponent();
  expect(page.childComponents.data.slice(4).map(({ x, y }) => [x, y])).toEqual([
    [210, 10],
    [220, 20],
  ]);
  // The second paste has taken the selection from the first.
  expect(editor.getSelectedComponents()).toHaveLength(1);
});

test('styles of one component are taken over, but neither its text nor its place', async () => {
  const { edit, find, select } = await open('c');
  const [c, d] = ['c', 'd'].map(find) as [QZ_Rectangle2, QZ_Rectangle2];
  Object.assign(c, { fontSize: 30, fillColors: ['#112233', '#445566'] });
  edit.copyStyles();
  // The styles must outlast a change of selection. d then keeps its letter and the 300 at which
  // `open` placed it.
  select('d');
  edit.pasteStyles();
  expect([d.fontSize, d.fillColors, d.text, d.x]).toEqual([30, ['#112233', '#445566'], 'd', 300]);
});
