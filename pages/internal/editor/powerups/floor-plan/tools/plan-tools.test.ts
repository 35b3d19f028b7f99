/*
 * Tries the floor plan's tools in a browser page: each test opens a plan with `openPlan`, acts by
 * drags, keys, clicks or direct changes, and compares the document, the selection or the page. The
 * steps within a test build on one another, so their order matters. Where the page is drawn later
 * than the change, `nextFrame` or `expect.poll` stands in between. Places given to `drag` and `at`
 * are in grid units, while attributes and pointer events need drawing or screen units.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { OPENINGS } from '#contract/powerups/floor-plan/library.ts';
import { MAX_ROOMS, type Stamp, U } from '#contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { flat, openPlan } from '#editor/testing/open-plan.ts';
import { openStampDrawer } from './StampDrawer.ts';

/**
 * The labels come in page order and are compared as a whole list, so a button that is added or
 * moved shows up as a failure.
 */
const bar = () =>
  Array.from(document.querySelectorAll('.stage-bar .qz-tool, .stage-bar .qz-btn'), (button) => button.getAttribute('aria-label'));
/**
 * Reads the first notice only, and gives undefined when there is none.
 */
const notices = () => document.querySelector('.qz-notice')?.textContent?.trim();

test('who comes into an empty plan draws rooms one after the other, each to the edge of the last', async () => {
  const { work, drag, plan, powerUp } = await openPlan({});
  const stage = await work();
  expect(notices()).toBe('Drag on the grid to draw your first room');
  await drag([2, 2], [10.1, 7.9]);
  powerUp.change('setsize', { id: plan().rooms[0]?.id ?? '', w: 8.2 });
  // Off the grid, and the next one comes to it all the same.
  powerUp.change('reshape', { things: [{ id: plan().rooms[0]?.id ?? '', x: 2 * U, y: 2 * U, width: 8.2 * U, height: 6 * U }] });
  await nextFrame();
  // From the corner of the last room, which gives way to the tool.
  await drag([10.2, 2], [15, 8.2]);
  // The second drag began at the right edge of the first room, 2 + 8.2 = 10.2. It ended at y 8.2,
  // yet the height is 6, so its lower corner came to 8.
  const [first, second] = plan().rooms;
  expect(first).toMatchObject({ label: 'Room 1', type: 'other', x: 2, y: 2, w: 8.2, h: 6 });
  expect(second).toMatchObject({ label: 'Room 2', x: 10.2, y: 2, h: 6 });
  expect(stage.selection.ids).toEqual([second?.id]);
  // A click is about what lies there, and so is the second one of a double click.
  await drag([4, 4]);
  // The press without a movement selects the first room, and the tool is put away, which leaves
  // `mode` undefined.
  expect([stage.selection.ids, stage.mode]).toEqual([[first?.id], undefined]);
  // One undo has to take back the second room alone: the click in between made no change to the
  // document.
  QZ_ChangeManager.execUndo();
  expect(plan().rooms).toHaveLength(1);
});

test('a door lands on the wall that lights up, a second click is about it, and far from all walls there is none', async () => {
  const { work, drag, plan, at, powerUp } = await openPlan();
  const stage = await work();
  await userEvent.keyboard('d');
  const [clientX, clientY] = at(7.3, 4);
  stage.element.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY }));
  await nextFrame();
  // The pointer is at 7.3, and the mark already lies on the wall at x 8, given in drawing units.
  expect(document.querySelector('.plan-wall-mark')?.getAttribute('x1')).toBe(`${8 * U}`);
  await drag([7.3, 4]);
  const door = plan().items.at(-1);
  expect(door).toMatchObject({ asset: 'door-single', x: 8, y: 3, r: 90 });
  expect(bar()).toEqual(['Hinge on other end (H)', 'Swing to other side', 'Duplicate', 'Delete']);
  await drag([7.3, 4]);
  // The two items are the bed that the plan starts with and the one door: the second click at the
  // same place added nothing, ended the tool and selected the door.
  expect([plan().items.length, stage.mode, stage.selection.ids]).toEqual([2, undefined, [door?.id]]);
  await userEvent.keyboard('h');
  expect(plan().items.at(-1)?.hinge).toBe(true);
  // A press anywhere on its wall takes the door, and nothing covers it while it is selected.
  await userEvent.keyboard('{Escape}');
  // The door's wall runs along x 8, so this press falls just to the other side of the pointer's
  // earlier place.
  await drag([8.15, 4]);
  expect(stage.selection.ids).toEqual([door?.id]);
  // Gives the first word of the chip that names what is under the pointer. It is read straight
  // after the event, without waiting for a frame, so the chip has to be up to date by then.
  const over = (x: number, y: number) => {
    const [clientX, clientY] = at(x, y);
    powerUp.canvas.svg.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY, bubbles: true }));
    return document.querySelector('.plan-chip')?.textContent?.split(' ')[0];
  };
  expect([over(7.5, 4), over(5, 7)]).toEqual([undefined, 'Bedroom']);
  await userEvent.keyboard('w');
  // This place is far from all walls: the count stays at two and a notice says why.
  await drag([4, 11]);
  expect([plan().items.length, notices()]).toEqual([2, 'Drop doors and windows onto a wall']);
});

test('a full plan says so, whichever way something comes', async () => {
  // Every tenth room repeats the same x, from 0 to 18, so rooms lie on top of each other. Only
  // their number matters here.
  const rooms = Array.from({ length: MAX_ROOMS }, (_, index) => ({ ...flat.rooms[0], id: `r${index}`, x: (index % 10) * 2, w: 2, h: 2 }));
  const { work, plan, powerUp } = await openPlan({ rooms });
  const stage = await work();
  for (const add of [() => stage.commands.duplicate(), () => userEvent.keyboard('{Escape}r{Enter}')]) {
    // Each round first calls up another notice. Without it, the second round could pass on the
    // message left over from the first.
    powerUp.change('additem', { stamp: OPENINGS[0] as Stamp, x: -20, y: -20 });
    expect(notices()).toBe('Drop doors and windows onto a wall');
    stage.selection.select(['r0']);
    await add();
    expect([plan().rooms.length, notices()]).toEqual([MAX_ROOMS, `Room limit reached (${MAX_ROOMS})`]);
  }
});

test('the bar over a room makes it a kitchen, and so the next one; its properties go with the selection', async () => {
  const { work, plan } = await openPlan();
  const stage = await work();
  stage.selection.select(['left']);
  await nextFrame();
  document.querySelector<HTMLElement>('.stage-bar [aria-label^="Room type"]')?.click();
  const kitchen = [...document.querySelectorAll<HTMLElement>('[role="menuitemcheckbox"]')].find(
    (item) => item.textContent?.trim() === 'Kitchen',
  );
  kitchen?.click();
  expect(plan().rooms[0]?.type).toBe('kitchen');
  // The room added by the keys has to take the type that was just picked for another one. It
  // starts at 14, the right edge of the room that reaches farthest.
  await userEvent.keyboard('r{Enter}');
  expect(plan().rooms.at(-1)).toMatchObject({ type: 'kitchen', x: 14 });
  stage.selection.select(['left']);
  stage.toggleProperties();
  await nextFrame();
  const field = document.querySelector<HTMLInputElement>('.stage-panel [aria-label="Width"]');
  field?.focus();
  await userEvent.fill(field as HTMLInputElement, '4.5');
  await userEvent.keyboard('{Enter}');
  // The field counts in metres and the document in grid units of half a metre, so 4.5 becomes 9.
  // The depth is not touched.
  expect(plan().rooms[0]).toMatchObject({ w: 9, h: 8 });
  stage.selection.select(['right']);
  await nextFrame();
  expect(document.querySelector('.stage-panel')).toBe(null);
});

test('a Reviewer reads what a room is called and how large it is', async () => {
  const { powerUp, plan } = await openPlan(flat, 'Reviewer');
  await nextFrame();
  const svg = powerUp.canvas.svg;
  // Takes a place in the drawing to the screen, since pointer events carry screen coordinates.
  const place = new DOMPoint(10 * U, 4 * U).matrixTransform(svg.getScreenCTM() ?? undefined);
  svg.dispatchEvent(new PointerEvent('pointermove', { clientX: place.x, clientY: place.y, bubbles: true }));
  // At half a metre to the unit, 3 × 4 m is a room of 6 × 8 units.
  expect(document.querySelector('.plan-chip')?.textContent).toBe('Kitchen · 3 × 4 m · 12 m²');
  // Both calls go past the buttons, so the unchanged counts show that a Reviewer is held back in
  // the plan itself. The second is awaited, as a late addition would otherwise go unnoticed.
  powerUp.change('delete', { ids: ['left'] });
  await powerUp.addStampFromPalette('door-single');
  expect([plan().rooms.length, plan().items.length]).toEqual([2, 1]);
});

test('an empty plan offers its beginnings again while no tool is in use', async () => {
  const { work, plan, drag } = await openPlan({});
  const stage = await work();
  const offered = () => page.getByRole('button', { name: 'Draw rooms' });
  const choices = () => document.querySelectorAll('.plan-chooser').length;
  // A tool is in use from the start here, so the choices stay away until Escape puts it down.
  await expect.poll(choices).toBe(0);
  await userEvent.keyboard('{Escape}');
  await expect.poll(choices).toBe(1);
  await userEvent.click(offered().first());
  await expect.poll(choices).toBe(0);
  expect(stage.mode).toBeDefined();
  await drag([2, 2], [10, 8]);
  // The undo empties the plan while the tool is still in use; only the key after it ends the tool
  // and brings the choices back.
  QZ_ChangeManager.execUndo();
  await userEvent.keyboard('v');
  expect(plan().rooms).toEqual([]);
  await expect.poll(choices).toBe(1);
});

test('what a click in the drawer adds hears its keys', async () => {
  const { work, plan, powerUp } = await openPlan();
  const stage = await work();
  const sofa: Stamp = { key: 'sofa', label: 'Sofa', cat: 'living', w: 4, h: 2, file: 'stamps/sofa.svg' };
  const anchor = document.body.appendChild(document.createElement('button'));
  anchor.textContent = 'Furniture';
  openStampDrawer(powerUp, stage, { categories: [{ id: 'living', label: 'Living room' }], assets: [sofa] }, anchor);
  // The button's name goes on with the size, hence a match on its beginning. The stamp may also
  // stand under the recent ones, hence the first.
  await userEvent.click(page.getByRole('button', { name: /^Sofa/ }).first());
  await expect.poll(() => plan().items.at(-1)?.asset).toBe('sofa');
  // Nothing is clicked between the drawer and this key, so the keys must already go to the new
  // sofa.
  await userEvent.keyboard('r');
  expect(plan().items.at(-1)?.r).toBe(90);
  await userEvent.keyboard('{Delete}');
  // Only the bed from the start is left, so the key removed the sofa and nothing else.
  expect(plan().items.map(({ asset }) => asset)).toEqual(['bed']);
  anchor.remove();
});
