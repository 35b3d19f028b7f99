/*
 * Checks in a real browser that components keep their stacking order when a layer is split into
 * parts. Pages are built from stored markup with three shapes piled on one spot, and the browser
 * itself is asked what lies there, so the stylesheets have to be loaded. One test starts above the
 * limit of 5000 components at which `LayerParts` splits a layer; the others start just below it
 * and cross it while the page is open. Direct checks demand the right stack at once, polled ones
 * allow some frames for it.
 */
import '#styles/canvas.css';
import '../window/editor.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { carryContents } from '../components/sections/carry.ts';
import { QZ_Section } from '../components/sections/QZ_Section.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Component } from './QZ_Component.ts';

/**
 * Above the limit of 5000, so the layer can have parts from the start. With 500 in each, the
 * indexes 3, 2600 and 5100 fall into the parts 0, 5 and 10.
 */
const count = 5200;
/** These lie on each other, each in another part of the layer. */
const piled = [3, 2600, 5100];
const shape = (index: number) => {
  // The others form a grid of 70 columns that starts at x 60, clear of the pile: index 71 lies at
  // 90, 30. The piled shapes are 24 wide, so nothing else reaches the probed spot.
  const [x, y] = piled.includes(index) ? [0, 0] : [60 + (index % 70) * 30, Math.floor(index / 70) * 30];
  return `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" x="${x}" y="${y}" w="24" h="24"><settings></settings></component>`;
};
const shapes = Array.from({ length: count }, (_, index) => shape(index));

/** Opens a page with so many of them. */
async function openShapes(most = count) {
  const children = shapes.slice(0, most).join('');
  const stored = `<component type="Page" w="0" h="0"><settings></settings><children>${children}</children></component>`;
  const { editor, pageOf } = await openTestEditor({ page: stored });
  editor.start();
  const page = pageOf('page');
  // On a page of fewer than 5101 shapes `high` is undefined in spite of the cast, so tests with
  // such pages must not use it.
  const [low, middle, high] = piled.map((index) => page.getComponentByID(`r${index}`)) as [QZ_Component, QZ_Component, QZ_Component];
  // Measured once, so that `seen` keeps probing the same spot after `low` has moved in the stack
  // or left the page.
  const { left, top } = low.element.getBoundingClientRect();
  /** What lies on the pile, the highest first. */
  const seen = () => [...new Set(document.elementsFromPoint(left + 5, top + 5).flatMap((each) => each.closest('.qzWFCompCls')?.id ?? []))];
  return { editor, page, low, middle, high, seen };
}

/**
 * Arguments go from the highest to the lowest, as `seen` answers, which is the reverse of the
 * page's own order.
 */
const order = (...components: QZ_Component[]) => components.map(({ eid }) => eid);

test('thousands of things lie above each other as they should, whatever is moved, lifted, taken away or brought back', async () => {
  const { page, low, middle, high, seen } = await openShapes();
  await expect.poll(seen).toEqual(order(high, middle, low));
  // Without this, the stack could be right merely because the layer was never split.
  expect(low.element.parentElement).not.toBe(high.element.parentElement);

  // Each call is an edit of its own, so the three undos below take back one placing each. The
  // index -1 takes a component off the page.
  const place = (component: QZ_Component, index: number) => QZ_ChangeManager.edit([page], () => page.place(component, index));
  place(low, count - 1);
  await expect.poll(seen).toEqual(order(low, high, middle));
  place(high, 0);
  await expect.poll(seen).toEqual(order(low, middle, high));
  place(middle, -1);
  await expect.poll(seen).toEqual(order(low, high));
  for (let step = 0; step < 3; step++) QZ_ChangeManager.execUndo();
  await expect.poll(seen).toEqual(order(high, middle, low));
  // Part positions now fall from start to end, so `longestRise` can keep little more than one
  // part's worth of components in place.
  page.setOrder(page.childComponents.toArray().reverse());
  await expect.poll(seen).toEqual(order(low, middle, high));
  page.setOrder(page.childComponents.toArray().reverse());
  await expect.poll(seen).toEqual(order(high, middle, low));

  // Lifting has to show at once, hence no polling, and ending it has to restore the old stack.
  middle.liftOver(true);
  expect(seen()).toEqual(order(middle, high, low));
  middle.liftOver(false);
  low.showInFront(true);
  expect(seen()).toEqual(order(low, high, middle));
  low.showInFront(false);
  expect(seen()).toEqual(order(high, middle, low));

  // More than can each leave their part
  page.joinParts(true);
  low.liftOver(true);
  expect(seen()).toEqual(order(low, high, middle));
  low.liftOver(false);
  expect(seen()).toEqual(order(high, middle, low));
  page.joinParts(false);
  expect(seen()).toEqual(order(high, middle, low));

  // A dragged section lies over what it lay on, also where that is in its part.
  const section = Object.assign(new QZ_Section(), { eid: 'section', cid: 'section', x: 0, y: 0, width: 50, height: 50 });
  page.place(section, page.childComponents.getItemIndex(middle) + 1);
  await expect.poll(seen).toEqual(order(high, section, middle, low));
  // The returned function ends the carrying. The stack has to be the same before, during and after
  // it.
  const putBack = carryContents(section, [section]);
  expect(seen()).toEqual(order(high, section, middle, low));
  putBack();
  expect(seen()).toEqual(order(high, section, middle, low));
});

test('a page that grows to thousands of things gets its parts meanwhile, and these lie above each other as before', async () => {
  // Ten short of the limit, so all still share one parent; the 20 shapes added below cross it.
  const { page, low, middle, seen } = await openShapes(4990);
  const isApart = () => low.element.parentElement !== middle.element.parentElement;
  expect([seen(), isApart()]).toEqual([order(middle, low), false]);
  const added = Array.from({ length: 20 }, (_, index) =>
    Object.assign(new QZ_Rectangle2(), { eid: `new${index}`, cid: `new${index}`, x: index * 60, y: 0, width: 24, height: 24 }),
  );
  for (const shape of added) page.addComponent(shape);
  const high = added[0] as QZ_Component;
  // Turns true once `middle` has come to its part, when `low` may still wait in the layer itself.
  // The next check thus covers a half-finished move.
  await expect.poll(isApart).toBe(true);
  expect(seen()).toEqual(order(high, middle, low));
  page.place(low, page.childComponents.size() - 1);
  await expect.poll(seen).toEqual(order(low, high, middle));
});

test('a page that grows to thousands of things moves one large table a frame to its part, and all lie above each other as before', async () => {
  const { page, seen } = await openShapes(4990);
  const tables = ['one', 'two', 'three'].map((eid) =>
    Object.assign(new QZ_Rectangle2(), { eid, cid: eid, x: 0, y: 0, width: 24, height: 24 }),
  );
  for (const table of tables) {
    page.addComponent(table);
    // More than the 1500 elements that `gather` allows for one frame, so each table uses up a
    // frame by itself.
    table.element.append(...Array.from({ length: 2000 }, () => document.createElement('i')));
  }
  const moved = new Set<number>();
  const piles = new Set<string>();
  // Records arrive in one batch after the script that caused them, so two tables moved together
  // would give a count of 2.
  const watch = new MutationObserver((records) => {
    const count = records
      .flatMap(({ addedNodes }) => [...addedNodes])
      .filter((node) => tables.some(({ element }) => element === node)).length;
    if (count > 0) moved.add(count);
    piles.add(
      seen()
        .filter((eid) => tables.some((table) => table.eid === eid))
        .join(' '),
    );
  });
  watch.observe(page.layer as HTMLElement, { childList: true, subtree: true });
  for (let index = 0; index < 20; index++)
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: `new${index}`, cid: `new${index}`, x: 0, y: 0, width: 24, height: 24 }));
  await expect.poll(() => tables.every(({ element }) => element.parentElement !== page.layer)).toBe(true);
  watch.disconnect();
  // Tables came one at a time, and no other order of them was seen on the way.
  expect([[...moved], [...piles]]).toEqual([[1], ['three two one']]);
});

test('whoever writes while the page gets its parts writes on where they were', async () => {
  // One more shape makes exactly 5000, which is enough for parts.
  const { editor, page, low, middle } = await openShapes(4999);
  editor.selectItems([low]);
  editor.editText();
  await userEvent.keyboard('Ship');
  page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: 'new', cid: 'new', width: 24, height: 24 }));
  await expect.poll(() => middle.element.parentElement).not.toBe(page.layer);
  // Typed after the move has begun: if it cost `low` the focus, these letters would be missing
  // from the text.
  await userEvent.keyboard(' it');
  editor.stopEditingText();
  expect(Reflect.get(low, 'text')).toBe('Ship it');
  expect(low.element.parentElement).not.toBe(page.layer);
});
