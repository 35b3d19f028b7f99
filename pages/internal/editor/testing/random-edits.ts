/*
 * Makes repeatable sequences of random edits on a page. pageOfSomeKinds builds the page and a copy
 * of its first components, and editAtRandom then runs a random share of the edits as one step
 * through QZ_ChangeManager. The choices here draw on one shared stream of numbers, so one draw
 * more or less shifts everything after it for that seed. Kinds are loaded before the first step,
 * as the edits themselves run synchronously.
 */
import { kindNames, loadKind } from '../components/base/kinds.ts';
import { addLine, deleteLine, moveLine, sizesOf } from '../components/tables/lines.ts';
import { QZ_AdvancedDataGrid } from '../components/tables/QZ_AdvancedDataGrid.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { QZ_Page } from '../model/QZ_Page.ts';
import { type Copy, readCopy, writeCopy } from '../model/saved/copy-document.ts';
import { detachSymbol, formSymbol, updateInstances } from '../model/symbols.ts';

/** Random numbers for tests: the same ones for the same seed, so that a failing run can be repeated. */
export function randomNumbers(seed: number) {
  let state = seed;
  const next = (below: number) => {
    // Math.imul keeps the low 32 bits of the product and >>> 0 makes the sum unsigned, so the
    // share below stays under 1. Seed 0 gives the state 1013904223, a share of about 0.236, and
    // next(10) returns 2.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
  const pick = <Item>(items: readonly Item[]) => items[next(items.length)] as Item;
  return { next, pick };
}

type Random = ReturnType<typeof randomNumbers>;

/** A value of the same type as `old`. */
function otherValue(old: unknown, random: Random): unknown {
  if (typeof old === 'boolean') return !old;
  if (typeof old === 'number') return (random.next(1000) + 1) / 8;
  if (typeof old === 'string') return random.pick(['', 'a\r\n<b>&amp;', '"\u0000"', '#112233', '😀']);
  if (Array.isArray(old)) return old.map((item) => otherValue(item, random));
  // Null and undefined become an empty object; other objects keep their names and get other
  // values.
  return Object.fromEntries(Object.entries(old ?? {}).map(([name, value]) => [name, otherValue(value, random)]));
}

/**
 * changeProperty skips these, since random text in them would upset the ties that the group and
 * symbol edits make.
 */
const belonging = ['GROUPID', 'symbol', 'symbolcid'];

function changeProperty({ e2xml }: QZ_Component, random: Random): void {
  // Needs a component with at least one other property, as picking from an empty list would fail
  // here.
  const [name, value] = random.pick(Object.entries(e2xml.settings.properties).filter(([name]) => !belonging.includes(name)));
  e2xml.write(name, otherValue(value, random));
}

/** Some of the items, in any order. */
const some = <Item>(items: Iterable<Item>, random: Random) => [...items].filter(() => random.next(3) === 0).sort(() => random.next(3) - 1);

/** `copy` holds the components that the page began with. */
type Edit = (page: QZ_Page, random: Random, copy: Copy) => void;

/** Each is a part of one step on the page. A new sort of edit adds its own here. */
const edits: Edit[] = [
  function changeValues({ childComponents }, random) {
    for (const component of some(childComponents, random)) changeProperty(component, random);
  },
  function changeTables({ childComponents }, random) {
    for (const table of childComponents) {
      if (!(table instanceof QZ_AdvancedDataGrid) || table.cells.length === 0) continue;
      const axis = random.pick(['row', 'column'] as const);
      // Deleting needs more than four lines along the axis, so an index of 0 to 2 then exists.
      const [index, other] = [random.next(3), random.next(3)];
      if (random.next(2)) table.updateSettings('text', `${random.next(99)}`, ({ row, column }) => row === index && column === other);
      else if (sizesOf(table, axis).length > 4) deleteLine(table, axis, index);
      else random.pick([addLine, moveLine])(table, axis, index, other);
    }
  },
  function add(page, random, copy) {
    // Drawn from the seeded numbers, not from crypto, so that a repeated run gives the same ids.
    const id = `new-${random.next(1e9)}`;
    const component = Object.assign(random.pick(copy.createComponents()), { eid: id, cid: id, GROUPID: random.pick(['', 'a', 'b']) });
    // One more than the size, so the end is possible too: with 3 components the index is 0 to 3.
    page.place(component, random.next(page.childComponents.size() + 1));
    changeProperty(component, random);
  },
  function remove(page, random) {
    for (const { eid } of some(page.childComponents, random).slice(0, 2)) page.removeComponent(eid);
  },
  function restack(page, random) {
    for (const component of some(page.childComponents, random)) page.place(component, random.next(page.childComponents.size()));
  },
  function group({ childComponents, groupManager }, random) {
    // The fixed ids recur, and add and paste use two of them, so groups can gain members over the
    // steps.
    const gid = random.pick(['a', 'b', 'c', `group-${random.next(1e9)}`]);
    for (const member of some([...childComponents, ...groupManager.groups], random)) groupManager.addGroup(gid, member);
  },
  function dissolve({ groupManager }, random) {
    for (const { GROUPID } of some(groupManager.groups, random)) groupManager.clearGroup(GROUPID);
  },
  function changeGroups({ groupManager }, random) {
    for (const group of some(groupManager.groups, random)) {
      Object.assign(group, { locked: random.next(2) === 0, HIDE: random.next(2) === 0, groupname: random.pick(['', '"A" & <b>']) });
    }
    if (random.next(2)) groupManager.setPrimary(random.pick([null, ...groupManager.groups]));
  },
  function paste(page, random, copy) {
    copy.addTo(page, { dx: random.next(99) }, random.pick(['', 'a', 'b']));
  },
  function formSymbols(page, random) {
    for (const group of some(page.groupManager.groups, random).slice(0, 1)) formSymbol(group, 'symbol', page);
  },
  function updateSymbol(page, _random, copy) {
    updateInstances('symbol', copy, page);
  },
  function detach({ groupManager }, random) {
    for (const group of some(groupManager.groups, random)) detachSymbol(group);
  },
];

/** A page with two components of each of up to six kinds, and a copy of them. */
export async function pageOfSomeKinds(random: Random): Promise<{ page: QZ_Page; copy: Copy }> {
  // The set drops repeated draws, so there are one to six kinds. The table is fixed, so that
  // changeTables has something to work on.
  const names = new Set(['QZ_AdvancedDataGrid', ...Array.from({ length: 5 }, () => random.pick(kindNames))]);
  const kinds = await Promise.all([...names].map(loadKind));
  const page = Object.assign(new QZ_Page(), { eid: 'page' });
  // The index runs on through the second round, so ids stay unique: with 6 kinds, the first kind
  // has first-0 and first-6.
  for (const [index, { Component }] of [...kinds, ...kinds].entries()) {
    const component = Object.assign(new Component(), { eid: `first-${index}`, cid: `first-${index}` });
    // As on any page, a hand-drawn one has its seed.
    component.e2xml.component.wasRead?.();
    page.addComponent(component);
  }
  return { page, copy: (await readCopy(writeCopy(page.childComponents.data, page))) as Copy };
}

/**
 * Makes one step of several random edits, sometimes after a preview. A page that has grown is cleared, so that thousands of steps stay
 * quick.
 */
export function editAtRandom(page: QZ_Page, copy: Copy, random: Random): void {
  const { childComponents } = page;
  if (random.next(4) === 0) QZ_ChangeManager.preview(childComponents, (component) => component.moveBy(random.next(9), 1));
  const isFull = childComponents.size() > 40;
  // Each of the twelve edits has a chance of one in three, so a step has four on average and can
  // be empty. On a full page only the clearing runs.
  QZ_ChangeManager.edit(isFull ? [clear] : some(edits, random), (edit) => edit(page, random, copy));
}

const clear: Edit = (page) => {
  // Of 41 components the first 10 stay and 31 go.
  for (const { eid } of page.childComponents.data.slice(10)) page.removeComponent(eid);
};
