/*
 * Drives the tree in a real browser with keys, pointer and drags, and checks what it reports and
 * how its items then lie. Before each test a fresh tree is drawn and focused, with callbacks that
 * write into `told`. Tests about reports compare that log, and tests about moves compare
 * `outline(tree.items)`, since the tree changes the items themselves. After a change made by code
 * a test waits with `nextFrame` before it looks at the rows.
 */
import { html } from 'lit';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { openMenu } from '../menu.ts';
import { Tree, type TreeItem } from './tree.ts';

/**
 * Without children the spread gets 0 and adds nothing, so a leaf has no `children` key at all. The
 * label equals the id, so a typed letter finds a row by its id.
 */
const item = (id: string, ...children: TreeItem[]): TreeItem => ({ id, label: id, ...(children.length && { children }) });
const row = (id: string) => document.querySelector(`[data-id="${id}"]`) as HTMLElement;
/**
 * Resolves in the second frame from now, after whatever was already waiting for the next one.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
/** `a(b c) d` */
const outline = (items: TreeItem[]): string =>
  items.map(({ id, children }) => (children?.length ? `${id}(${outline(children)})` : id)).join(' ');

let tree: Tree<TreeItem>;
let told: string[] = [];

beforeEach(async () => {
  told = [];
  tree = new Tree({
    label: 'Pages',
    onSelect: (items, last) => told.push(`select ${items.map(({ id }) => id)}, last ${last.id}`),
    onRename: ({ id }, name) => told.push(`rename ${id} ${name}`),
    onMove: (items, parent) => told.push(`move ${items.map(({ id }) => id)} to ${parent?.id}`),
    tools: ({ id }) => html`<button class="qz-tool" @click=${() => told.push(`hide ${id}`)}>Hide</button>`,
    // At the root `parent` is undefined, which passes: things may lie beside `locked`, but not in
    // it.
    canMove: (_items, parent) => parent?.id !== 'locked',
  });
  tree.items = [item('a', item('b'), item('c')), item('d', item('e')), item('locked')];
  // The height is fixed because the tree draws the rows that fit its view.
  document.body.innerHTML = '<div style="height: 300px; width: 240px"></div>';
  document.querySelector('div')?.append(tree.element);
  await nextFrame();
  // Focus makes the first row active while nothing is selected, so the keys of a test start from
  // `a`.
  tree.focus();
});

// The open rows are a, b, c, d, e, locked. ArrowLeft closes `a`, so the next ArrowDown comes to
// `d`. With Shift the range starts at `b`, which Enter chose, and is reported anew at each step.
// F2 selects the old name, so that typing replaces it; Escape drops the new one and leaves `a`
// active for Enter.
test.each([
  { keys: '{ArrowDown}{Enter}', result: ['select b, last b'] },
  { keys: '{ArrowLeft}{ArrowDown} ', result: ['select d, last d'] },
  {
    keys: '{ArrowDown}{Enter}{Shift>}{ArrowDown}{ArrowDown}{/Shift}',
    result: ['select b, last b', 'select b,c, last c', 'select b,c,d, last d'],
  },
  { keys: 'l{Enter}', result: ['select locked, last locked'] },
  { keys: '{F2}Home{Enter}', result: ['rename a Home'] },
  { keys: '{ArrowDown}{Tab}{Enter}', result: ['hide b'] },
  { keys: '{F2}Home{Escape}{Enter}', result: ['select a, last a'] },
])('$keys reports $result', async ({ keys, result }) => {
  await userEvent.keyboard(keys);
  expect(told).toEqual(result);
});

test('Tab leads to the buttons of the row that one has come to, wherever the pointer rests', async () => {
  // The pointer makes the buttons of `a` show as well, and they come earlier in the page than
  // those of `b`.
  await userEvent.hover(row('a'));
  await userEvent.keyboard('{ArrowDown}{Tab}{Enter}');
  expect(told).toEqual(['hide b']);
});

test('the menu key is about the row that the arrows have come to, and its menu opens there', async () => {
  tree.element.addEventListener('contextmenu', (event) => {
    openMenu(event, [{ label: `Delete ${tree.itemAt(event)?.id}`, run: () => {} }]);
  });
  await userEvent.keyboard('{ArrowDown}');
  await nextFrame();
  // The event goes to the tree itself and not to a row, so `itemAt` answers with the active item.
  // Its coordinates lie away from `b`, to show that the menu goes by the row.
  tree.element.dispatchEvent(new PointerEvent('contextmenu', { button: -1, clientX: 120, clientY: 150, bubbles: true, cancelable: true }));
  const menu = page.getByRole('menuitem', { name: 'Delete b' });
  await expect.element(menu).toBeVisible();
  expect(Math.abs(menu.element().getBoundingClientRect().top - row('b').getBoundingClientRect().bottom)).toBeLessThan(20);
  await userEvent.keyboard('{Escape}');
});

// Alt with ArrowRight puts `d` last in `a`, its sibling above. In the third case `b` first goes
// behind `c`, then out of `a` to the place right after it. In the last, `b` is the first sibling
// and stays.
test.each([
  { keys: '{End}{ArrowUp}{ArrowUp}{Alt>}{ArrowUp}{/Alt}', result: 'd(e) a(b c) locked' },
  { keys: 'd{Alt>}{ArrowRight}{/Alt}', result: 'a(b c d(e)) locked' },
  { keys: 'b{Alt>}{ArrowDown}{ArrowLeft}{/Alt}', result: 'a(c) b d(e) locked' },
  { keys: 'b{Alt>}{ArrowUp}{/Alt}', result: 'a(b c) d(e) locked' },
])('$keys moves to $result', async ({ keys, result }) => {
  await userEvent.keyboard(keys);
  expect(outline(tree.items)).toBe(result);
});

// Where a row takes the items, its middle half means into it; where it refuses them, it is split
// at 0.5. So 0.6 of `locked` means behind it. The lower edge of the open `a` is the place before
// its first child, hence `a(e b c)`. Nothing goes into itself, so `a` on `b` changes nothing.
test.each([
  { from: 'b', to: 'd', share: 0.5, result: 'a(c) d(e b) locked' },
  { from: 'locked', to: 'a', share: 0.1, result: 'locked a(b c) d(e)' },
  { from: 'e', to: 'a', share: 0.9, result: 'a(e b c) d locked' },
  { from: 'a', to: 'b', share: 0.5, result: 'a(b c) d(e) locked' },
  { from: 'b', to: 'locked', share: 0.6, result: 'a(c) d(e) locked b' },
])('dragged from $from to $share of $to: $result', async ({ from, to, share, result }) => {
  const targetPosition = { x: 100, y: Math.round(28 * share) };
  await userEvent.dragAndDrop(row(from), row(to), { targetPosition });
  expect(outline(tree.items)).toBe(result);
});

test('what else is dragged over it moves nothing', async () => {
  // A drag of the tree's own comes first, as its items must be forgotten at its end. Otherwise the
  // stranger, dropped on the upper edge of `a`, would move `b` there.
  await userEvent.dragAndDrop(row('b'), row('d'), { targetPosition: { x: 100, y: 14 } });
  const stranger = document.createElement('p');
  stranger.draggable = true;
  stranger.textContent = 'Stranger';
  document.body.append(stranger);
  await userEvent.dragAndDrop(stranger, row('a'), { targetPosition: { x: 100, y: 2 } });
  expect(outline(tree.items)).toBe('a(c) d(e b) locked');
});

test('buttons and the fold mark of a row neither select nor rename it', async () => {
  await userEvent.hover(row('a'));
  await userEvent.dblClick(row('a').querySelector('button') as Element);
  await userEvent.click(row('a').querySelector('.qz-tree-toggle') as Element);
  await nextFrame();
  // A double click is two clicks, so the button runs twice, and yet no name field opens.
  expect({ told, isOpen: row('a').ariaExpanded, field: document.querySelector('input') }).toEqual({
    told: ['hide a', 'hide a'],
    isOpen: 'false',
    field: null,
  });
  await userEvent.dblClick(row('d').querySelector('span') as Element);
  expect(document.activeElement?.tagName).toBe('INPUT');
});

test('a name that is being typed stays while the items come anew, and goes with its item', async () => {
  await userEvent.keyboard('{F2}Ho');
  // The new items are other objects with the same ids, and the renaming holds on to the id. Typing
  // goes on in the field, and "Ho" and "me" become one name.
  tree.items = [item('a'), item('d')];
  await nextFrame();
  await userEvent.keyboard('me{Enter}{F2}');
  tree.items = [item('d')];
  await nextFrame();
  expect({ told, field: document.querySelector('input') }).toEqual({ told: ['rename a Home'], field: null });
});

test('what the code selects is not reported, and stays when the items come anew', async () => {
  tree.select(['c', 'd']);
  tree.items = [item('d'), item('c')];
  await nextFrame();
  // The selection is found again by id and comes in the order of the list, not in that of the
  // call.
  expect({ told, selected: tree.selected.map(({ id }) => id), shown: row('c').ariaSelected }).toEqual({
    told: [],
    selected: ['d', 'c'],
    shown: 'true',
  });
});

test('a filter shows what matches inside closed items, too', async () => {
  const shown = () => [...document.querySelectorAll('[role=treeitem]')].map((element) => element.querySelector('span')?.textContent);
  tree.collapseAll();
  await nextFrame();
  expect(shown()).toEqual(['a', 'd', 'locked']);
  // `d` does not match, but it is shown because `e` lies in it, although `d` was closed before.
  tree.filter = ({ label }) => label === 'e';
  await nextFrame();
  expect(shown()).toEqual(['d', 'e']);
  tree.filter = () => false;
  await nextFrame();
  expect(tree.element.textContent?.trim()).toBe('Nothing found');
});

test('of ten thousand items only those in view are drawn, and any can be reached', async () => {
  // A hundred groups of one item and its 99 children make 10,000.
  tree.items = Array.from({ length: 100 }, (_, group) =>
    item(`g${group}`, ...Array.from({ length: 99 }, (_, index) => item(`g${group}-${index}`))),
  );
  // With the groups closed, `reveal` has to open `g70` as well as scroll to the row.
  tree.collapseAll();
  tree.reveal('g70-50');
  await nextFrame();
  const { top, bottom } = row('g70-50').getBoundingClientRect();
  const area = tree.element.getBoundingClientRect();
  expect(top >= area.top && bottom <= area.bottom).toBe(true);
  // About eleven rows of 28 pixels fit into 300, so 40 leaves room for some beyond the edges.
  expect(document.querySelectorAll('[role=treeitem]').length).toBeLessThan(40);
});

test('beside a canvas letters are its own after a click, until one goes through the list by keys', async () => {
  const heard: string[] = [];
  const hear = ({ key }: KeyboardEvent) => heard.push(key);
  document.querySelector('div')?.classList.add('qz-side');
  document.body.addEventListener('keydown', hear);
  await userEvent.click(row('a'));
  // ArrowDown is used by the list and ends the state after the click, so `l` finds `locked` and
  // neither key reaches the body.
  await userEvent.keyboard('{ArrowDown}l');
  await userEvent.click(row('a'));
  // Ctrl+V is no key of the list and leaves that state as it is, so the `l` after it goes on to
  // the body.
  await userEvent.keyboard('{Control>}v{/Control}l');
  // The body outlives the test, as `beforeEach` replaces just its content.
  document.body.removeEventListener('keydown', hear);
  expect(heard).toEqual(['Control', 'v', 'l']);
});
