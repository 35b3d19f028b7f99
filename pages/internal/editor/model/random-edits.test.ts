/*
 * Takes random edits on a page with one component of each kind and compares its XML at every undo
 * and redo with what was noted on the way. The edits draw on one seeded source, so the seed alone
 * decides their order and values.
 */
import { expect, test } from 'vitest';
import { kindNames, loadKind } from '../components/base/kinds.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import { QZ_Page } from './QZ_Page.ts';

/** The same numbers for the same seed, so that a failing run can be repeated. */
function randomNumbers(seed: number) {
  let state = seed;
  const next = (below: number) => {
    // `Math.imul` keeps the low 32 bits of the product, and `>>> 0` makes the sum unsigned, so the
    // quotient below stays under 1. Seed 1 gives the state 1015568748, about 0.236 of the range:
    // `next(4)` answers 0.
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
  // Eighths are exact in binary, so they come through text unchanged.
  if (typeof old === 'number') return random.next(1000) / 8;
  // Line breaks, markup, quotes, a null character and a surrogate pair each put the escaping to
  // the test.
  if (typeof old === 'string') return random.pick(['', 'a\r\n<b>&amp;', '"\u0000"', '#112233', '😀']);
  if (Array.isArray(old)) return old.map((item) => otherValue(item, random));
  return Object.fromEntries(Object.entries(old ?? {}).map(([name, value]) => [name, otherValue(value, random)]));
}

/** Each takes one step on the page. A new sort of edit adds its own here. */
const edits: ((page: QZ_Page, random: Random) => void)[] = [
  function changeOne({ childComponents }, random) {
    const { e2xml } = random.pick(childComponents.data);
    const [name, value] = random.pick(Object.entries(e2xml.settings.properties));
    e2xml.addPropSingle(name, otherValue(value, random));
  },
  function changeMany({ childComponents }, random) {
    const chosen = childComponents.data.filter(() => random.next(2));
    QZ_ChangeManager.edit(chosen, (component) => {
      for (const [name, value] of Object.entries(component.e2xml.settings.properties)) {
        if (random.next(4) === 0) Reflect.set(component, name, otherValue(value, random));
      }
    });
  },
  function moveAfterPreviews({ childComponents }, random) {
    const move = (component: QZ_Component) => component.moveBy(random.next(9), random.next(9));
    // Up to two previews move the components before the edit does. Its undo has to lead back to
    // before the previews, as the states know nothing of them.
    for (let count = random.next(3); count > 0; count--) QZ_ChangeManager.preview(childComponents, move);
    QZ_ChangeManager.edit(childComponents, move);
  },
];

async function pageOfAllKinds(): Promise<QZ_Page> {
  const page = Object.assign(new QZ_Page(), { eid: 'page' });
  for (const name of kindNames) {
    const { Component } = await loadKind(name);
    page.addComponent(Object.assign(new Component(), { eid: name, cid: name }));
  }
  Object.assign(globalThis, { qz_main: { editorController: { page } } });
  return page;
}

test.each([1, 2, 3, 4, 5])('random edits %i undone to the start and redone to the end give the same page at every step', async (seed) => {
  const page = await pageOfAllKinds();
  const random = randomNumbers(seed);
  const states = [page.formXML()];
  while (states.length <= 60) {
    random.pick(edits)(page, random);
    // An edit that changed nothing adds no step, and so no state. The first step makes
    // `undo.length` 1 while `states` holds just the start.
    if (page.undo.length === states.length) states.push(page.formXML());
  }
  // The 61 states have 60 steps between them, so the last undo finds nothing left. It must not
  // change the page, which the first comparison of the redo loop shows. The last redo is likewise
  // one too many.
  for (const state of states.toReversed()) {
    expect(page.formXML()).toBe(state);
    QZ_ChangeManager.execUndo();
  }
  for (const state of states) {
    expect(page.formXML()).toBe(state);
    QZ_ChangeManager.execRedo();
  }
  expect([page.undo.length, page.redo.length]).toEqual([60, 0]);
});
