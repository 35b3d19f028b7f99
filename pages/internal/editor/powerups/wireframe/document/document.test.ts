/*
 * Runs the changes to a wireframe on small screens held in memory and checks the node list they
 * leave. The changes alter the screen they are given, so a test builds its page, calls one or more
 * of them, and reads order, parents or fields from that same page; a later step starts from what
 * the earlier ones left. The list runs back to front, with a container before what it holds. Two
 * tests go past the changes: one to how a pinned length follows its container, one to the height
 * that words need.
 */
import { expect, test } from 'vitest';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { drawWidget } from '../drawing/drawn.ts';
import { THEMES, look as themeOf } from '../drawing/looks/themes.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { wireframeChanges } from './changes.ts';
import { pinAxis } from './pins.ts';
import { neededHeight } from './refit.ts';
import type { WireframeScreen } from './screen.ts';

const look = { theme: 'outline', mode: 'light', accent: '', font: '' } as const;
/**
 * Without `rest`, all nodes lie on the same 40 by 40 square at the origin, so a test that depends
 * on place has to give `x` and `y`.
 */
const node = (id: string, rest: Partial<WireframeNode> = {}): WireframeNode => ({ id, type: 'button', x: 0, y: 0, w: 40, h: 40, ...rest });
/**
 * The list is new but the nodes in it are those passed in, so a change to the page reaches any
 * other holder of the same node.
 */
const screen = (...nodes: WireframeNode[]): WireframeScreen => ({ nodes, look, device: 'phone', size: { w: 390, h: 844 } });
/**
 * Can hold widgets but does not place them: `isStack` is false once the layout is "none".
 */
const free = { type: 'box', props: { layout: 'none' } };
/**
 * Ids are joined without a separator, so this reads clearly only with ids of one letter.
 */
const order = ({ nodes }: WireframeScreen) => nodes.map(({ id }) => id).join('');
const parents = ({ nodes }: WireframeScreen) => Object.fromEntries(nodes.map(({ id, parent }) => [id, parent]));
const at = ({ nodes }: WireframeScreen, id: string) => nodes.find((each) => each.id === id);

// "forward" goes past the next widget that is not moved: B and C pass D. "backward" does the
// reverse: C and D pass B. D alone is already in front, so the list stays.
test.each([
  ['forward', 'BC', 'ADBC'],
  ['back', 'BC', 'BCAD'],
  ['front', 'AB', 'CDAB'],
  ['backward', 'CD', 'ACDB'],
  ['forward', 'D', 'ABCD'],
] as const)('%s takes %s along in their order', (how, ids, expected) => {
  const page = screen(...[...'ABCD'].map((id) => node(id)));
  wireframeChanges.order(page, { ids: [...ids], how });
  expect(order(page)).toBe(expected);
});

test("a card's child comes over the whole screen and stays in its card; a row of a list keeps its place", () => {
  const page = screen(node('c', free), node('a', { parent: 'c' }), node('b', { parent: 'c' }), node('z'));
  // `a` passes even `z`, which is outside the card, and keeps its parent. On the way back it stops
  // behind `b` but after `c`, since a container must come before what it holds.
  wireframeChanges.order(page, { ids: ['a'], how: 'front' });
  expect([order(page), at(page, 'a')?.parent]).toEqual(['cbza', 'c']);
  wireframeChanges.order(page, { ids: ['a'], how: 'back' });
  expect(order(page)).toBe('cabz');
  const list = screen(node('s', { type: 'box', props: { layout: 'vertical' } }), node('a', { parent: 's' }), node('z'));
  // Outside a stack this would give "sza".
  wireframeChanges.order(list, { ids: ['a'], how: 'front' });
  expect(order(list)).toBe('saz');
});

test('groups take the place of their lowest member, in the container that all share, and go with their last one', () => {
  const page = screen(
    node('c', free),
    node('a', { parent: 'c' }),
    node('x'),
    node('b', { parent: 'c', x: 100 }),
    node('l', { locked: true }),
  );
  // `l` is locked, and the list comes out as it went in, with no group added.
  wireframeChanges.group(page, { ids: ['a', 'l'] });
  expect(order(page)).toBe('caxbl');
  // The group lands at index 1, where `a` stood, with both members behind it. `a` covers 0 to 40
  // and `b` 100 to 140, hence the width of 140.
  wireframeChanges.group(page, { ids: ['a', 'b'] });
  const group = page.nodes[1] as WireframeNode;
  expect(group).toMatchObject({ type: 'box', name: 'Group', parent: 'c', x: 0, w: 140, props: { layout: 'none', pad: 0 } });
  expect(parents(page)).toMatchObject({ a: group.id, b: group.id });
  wireframeChanges.delete(page, { ids: ['a'] });
  // Without a parent, `b` leaves its container and goes to the end of the list. The group is then
  // empty and disappears too.
  wireframeChanges.move(page, { ids: ['b'] });
  expect(order(page)).toBe('cxlb');
  expect(at(page, 'b')?.parent).toBeUndefined();
});

test('a container takes what lies in it along, and is not put into itself', () => {
  const page = screen(node('c', { ...free, w: 200, h: 200 }), node('a', { parent: 'c', x: 150, y: 10 }), node('b'));
  // `a` lay 10 from the right edge and 10 from the top. It keeps both distances and its width: 10
  // + 400 - 10 - 40 = 360 across, 20 + 10 = 30 down.
  wireframeChanges.reshape(page, { things: [{ id: 'c', x: 10, y: 20, width: 400, height: 200, angle: 0, scale: 1 }] });
  expect(at(page, 'a')).toMatchObject({ x: 360, y: 30, w: 40 });
  wireframeChanges.move(page, { ids: ['c'], parent: 'a' });
  // `b` is a button and cannot hold anything, so this is refused as well.
  wireframeChanges.move(page, { ids: ['c'], parent: 'b' });
  expect(order(page)).toBe('cab');
});

test('copies have ids of their own, also within; they stand behind their source in its list', () => {
  const list = node('s', { type: 'box', props: { layout: 'vertical' } });
  const page = screen(
    list,
    node('a', { parent: 's' }),
    node('g', { ...free, parent: 's' }),
    node('i', { parent: 'g' }),
    node('b', { parent: 's' }),
  );
  // The slice is `g` with `i` in it. The copy comes after that whole block and before `b`; the
  // inner copy names the new id as its parent, not `g`.
  const [id] = wireframeChanges.paste(page, { copies: { nodes: page.nodes.slice(2, 4) } });
  expect(page.nodes.map(({ parent }) => parent)).toEqual([undefined, 's', 's', 'g', 's', id, 's']);
  expect(new Set(page.nodes.map((each) => each.id)).size).toBe(7);
  // Copies that are not a list of nodes give no ids and do not throw.
  expect(wireframeChanges.paste(page, { copies: { nodes: 'none' } })).toEqual([]);
  // The given point becomes the middle of the copy: 100 less half of 40 is 80.
  wireframeChanges.paste(page, { copies: { nodes: [node('a')] }, at: { x: 100, y: 100 } });
  expect(page.nodes.at(-1)).toMatchObject({ x: 80, y: 80 });
});

test('a locked widget stays as it is, and so does what lies in it', () => {
  // Only `c` has the flag; `a` is held by the lock of its container.
  const page = screen(node('c', { ...free, locked: true }), node('a', { parent: 'c' }));
  const before = JSON.stringify(page);
  wireframeChanges.delete(page, { ids: ['c', 'a'] });
  wireframeChanges.reshape(page, { things: [{ id: 'a', x: 9, y: 9, width: 9, height: 9, angle: 0, scale: 1 }] });
  wireframeChanges.write(page, { id: 'a', text: 'No' });
  expect(JSON.stringify(page)).toBe(before);
});

test('a locked list takes nothing in, and is unlocked with what lies in it', () => {
  const list = node('s', { type: 'box', props: { layout: 'vertical' }, w: 300, h: 300, locked: true });
  const page = screen(list, node('a', { parent: 's' }));
  wireframeChanges.addwidget(page, { key: 'button', x: 150, y: 150 });
  wireframeChanges.paste(page, { copies: { nodes: [node('p')] }, at: { x: 100, y: 100 } });
  // The source lies in the locked list, so its copy cannot go beside it and ends up without a
  // parent.
  wireframeChanges.paste(page, { copies: { nodes: page.nodes.slice(1, 2) } });
  expect(page.nodes.map(({ parent }) => parent)).toEqual([undefined, 's', undefined, undefined, undefined]);
  // `a` has no lock of its own, so freeing it means clearing the one on the list around it.
  wireframeChanges.flag(page, { ids: ['a'], flag: 'locked', on: false });
  expect(page.nodes.some(({ locked }) => locked)).toBe(false);
});

test('a name is cut, and an empty one gives the label back', () => {
  const page = screen(node('a'));
  wireframeChanges.rename(page, { id: 'a', name: ` ${'n'.repeat(200)} ` });
  expect(page.nodes[0]?.name).toHaveLength(120);
  wireframeChanges.rename(page, { id: 'a', name: '  ' });
  // The field itself has to be gone; an empty string left in it would fail here.
  expect(page.nodes[0]).not.toHaveProperty('name');
});

test('new widgets come under the pointer, bars to their edge, and large pictures fit the screen', () => {
  const page = screen();
  const add = (added: Parameters<typeof wireframeChanges.addwidget>[1]) => at(page, wireframeChanges.addwidget(page, added) ?? '');
  // Centred on the pointer: 100 - 140 / 2 = 30.
  expect(add({ key: 'button', x: 100, y: 100 })).toMatchObject({ x: 30, y: 80, w: 140 });
  expect(add({ key: 'tabbar', near: { x: 50, y: 50 } })).toMatchObject({ x: 0, y: 716, w: 390 });
  // The ratio of 4 to 1 is kept: 358 / 4 = 89.5, rounded to 90.
  expect(add({ key: 'image', natural: { w: 4000, h: 1000 } })).toMatchObject({ w: 358, h: 90 });
  // Two widgets added without a place must not cover each other exactly.
  const [one, other] = [add({ key: 'toggle' }), add({ key: 'toggle' })];
  expect([one?.x, one?.y]).not.toEqual([other?.x, other?.y]);
  expect(wireframeChanges.addwidget(page, { key: 'nothing' })).toBeUndefined();
});

// The container grows from 200 to 400. "end" moves by all 200, "center" by half of it, "stretch"
// adds it to the length, and "scale" doubles both start and length.
test.each([
  ['start', [10, 40]],
  ['end', [210, 40]],
  ['center', [110, 40]],
  ['stretch', [10, 240]],
  ['scale', [20, 80]],
] as const)('pinned to "%s"', (pin, expected) => expect(pinAxis(pin, 10, 40, [0, 200], [0, 400])).toEqual(expected));

test('four rows become a stack in their order on the screen, and free ones again', () => {
  // From the top the rows are r1, r3, r0, r2, each 45 below the last. At 25 high that leaves gaps
  // of 20, and 135 + 25 makes the height of 160.
  const page = screen(...[90, 0, 135, 45].map((y, index) => node(`r${index}`, { y, h: 25 })));
  const id = wireframeChanges.stack(page, { ids: page.nodes.map((each) => each.id) }) as string;
  expect(page.nodes.map((each) => each.id)).toEqual([id, 'r1', 'r3', 'r0', 'r2']);
  expect(page.nodes[0]).toMatchObject({ h: 160, props: { layout: 'vertical', gap: 20, sizing: 'hug' } });
  wireframeChanges.free(page, { ids: [id] });
  expect(page.nodes.map(({ parent }) => parent)).toEqual([undefined, undefined, undefined, undefined]);
});

test('a card that becomes a stack takes what lies on it, behind what it holds', () => {
  const rest = [
    node('held', { parent: 'c', x: 20, y: 100 }),
    node('low', { x: 20, y: 200 }),
    node('high', { x: 20, y: 20 }),
    node('beside', { x: 280, y: 20 }),
    node('locked', { x: 20, y: 150, locked: true }),
  ];
  // `under` comes before the card in the list, so it lies beneath it and is not taken in. `beside`
  // reaches to 320, past the edge at 300. The clone keeps the two pages from sharing nodes.
  const card = () => screen(node('under', { x: 20, y: 60 }), node('c', { ...free, w: 300, h: 300 }), ...structuredClone(rest));
  const [byKey, byPanel] = [card(), card()];
  wireframeChanges.stack(byKey, { ids: ['c'] });
  wireframeChanges.setprops(byPanel, { ids: ['c'], props: { layout: 'vertical' } });
  for (const page of [byKey, byPanel]) {
    // `held` stays first although `high` is further up: what was already inside leads, and the
    // newcomers follow from top to bottom.
    expect(page.nodes.map(({ id }) => id)).toEqual(['under', 'c', 'held', 'high', 'low', 'beside', 'locked']);
    expect(page.nodes.filter(({ parent }) => parent === 'c')).toHaveLength(3);
  }
  Object.assign(at(byPanel, 'low') as WireframeNode, { fillW: true });
  wireframeChanges.setprops(byPanel, { ids: ['c'], props: { layout: 'none' } });
  expect(at(byPanel, 'low')).not.toHaveProperty('fillW');
});

test('all layouts are freed from the outside in: those that draw nothing go, unless they are locked', () => {
  const stack = { type: 'box', props: { layout: 'vertical', border: 'none' } };
  const page = screen(
    node('o', { type: 'box', props: { layout: 'vertical' } }),
    node('i', { ...stack, parent: 'o' }),
    node('a', { parent: 'i', fillW: true }),
    node('l', { ...stack, locked: true }),
    node('b', { parent: 'l' }),
  );
  const one = structuredClone(page);
  // Freed alone, `i` still lies in the stack `o`, and its own id comes back. With `freeall` it
  // goes, and `a` moves up to `o`.
  expect(wireframeChanges.free(one, { ids: ['i'] })).toEqual(['i']);
  wireframeChanges.freeall(page);
  expect(parents(page)).toEqual({ o: undefined, a: 'o', l: undefined, b: 'l' });
  // `l` loses its layout too; the lock only keeps it from being removed.
  expect(page.nodes.filter(({ fillW, props }) => fillW || props?.layout === 'vertical')).toEqual([]);
});

test('what lies on a card among the selected is put into it, and the others are counted', () => {
  const page = screen(
    node('c', { ...free, w: 200, h: 200 }),
    node('a', { x: 9, y: 9 }),
    node('x', { x: 300 }),
    node('b', { x: 99, y: 99 }),
  );
  expect(wireframeChanges.putinside(page, { ids: ['a', 'x'] })).toBeUndefined();
  // `a` and `b` go in by their order in the list, not by that of the ids; `x` is the one left
  // over.
  expect(wireframeChanges.putinside(page, { ids: ['b', 'x', 'a', 'c'] })).toEqual({ id: 'c', left: 1 });
  expect([order(page), at(page, 'a')]).toEqual(['cabx', node('a', { x: 9, y: 9, parent: 'c' })]);
});

test.each(Object.keys(THEMES))('what is as high as its words need shows all of them in the theme %s', (theme) => {
  const said = 'Reserve a table for your evening, and tell us what you would like to eat';
  const cut = [...WIDGETS].flatMap(([type, { w, h, fit, props }]) => {
    const key = ['text', 'quote'].find((name) => name in props);
    if (!fit || !key) return [];
    // Several widths make the lines break at different words, so a height that fits by luck at one
    // width can show up at another.
    return [w, w + 13, w + 26, w + 39, w + 52]
      .filter((wide) => {
        const node = { id: type, type, x: 0, y: 0, w: wide, h, props: { [key]: said } };
        const { notes } = drawWidget({ ...node, h: neededHeight(node, theme) }, themeOf(theme));
        // An ellipsis in what is drawn means that words were cut. The type and width are kept so
        // that a failure names the case.
        return JSON.stringify(notes).includes('…');
      })
      .map((wide) => `${type} ${wide}`);
  });
  expect(cut).toEqual([]);
});
