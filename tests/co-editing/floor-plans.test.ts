import { expect, onTestFinished, test } from 'vitest';
import type { QZ_FloorPlan_ID } from '#editor/powerups/floor-plan/QZ_FloorPlan_ID.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=80` is the long form; `QZ_SEED` gives other edits. */
const rounds = Number(process.env.QZ_ROUNDS ?? 4);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

test('whatever two people do to a floor plan at once, its frame holds all of it, and a room that nobody moves stays on the board', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  const owner = await windows.openWith(['QZ_FloorPlan_ID'], { seed: firstSeed });
  await owner.evaluate(async () => {
    const { editorController: editor } = hands.main;
    const plan = editor.getComponentByCId('QZ_FloorPlan_ID') as QZ_FloorPlan_ID;
    const id = plan.change('addroom', { x: 2, y: 3, w: 6, h: 5 }) ?? '';
    plan.change('write', { id, text: 'Anchor' });
    // What is undone from now on is only what follows.
    editor.page?.undo.splice(0);
    await editor.saveProject();
  });
  await windows.openForEditors(['grace'], firstSeed);
  const place = await owner.evaluate(placeOfAnchor);
  for (let round = 0; round < rounds; round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(40, 'floor-plans')));
    await windows.pages[round % 2]?.evaluate(() => hands.loseConnection(200));
    await Promise.all(using);
    // Each has extended the plan at a side of their own before they hear of the other.
    await Promise.all(windows.pages.map((page, window) => page.evaluate(extendFarther, [window, round] as const)));
    await expect.poll(() => windows.differences(thingsOutside), { message: `round ${round}` }).toEqual([]);
    expect(await Promise.all(windows.pages.map((page) => page.evaluate(placeOfAnchor)))).toEqual([place, place]);
  }
  // A user who opens the board later sees the same.
  await owner.evaluate(() => hands.main.editorController.saveProject());
  await expect.poll(() => windows.unsaved()).toEqual([]);
  const late = await windows.open(firstSeed + 9);
  expect(await late.evaluate(placeOfAnchor)).toEqual(place);
});

const extendFarther = ([window, round]: readonly [number, number]) => {
  void hands.loseConnection(200);
  const plan = hands.main.editorController.getComponentByCId('QZ_FloorPlan_ID') as QZ_FloorPlan_ID;
  const far = 50 + 5 * round;
  plan.change('addroom', { x: window === 0 ? -far : far, y: window === 0 ? far : -far, w: 3, h: 3 });
};

/** The place of the room "Anchor" on the board, as it is drawn. */
const placeOfAnchor = () => {
  const { editorController: editor } = hands.main;
  const plan = editor.getComponentByCId('QZ_FloorPlan_ID') as QZ_FloorPlan_ID;
  plan.redrawNow();
  const { id = '' } = plan.document?.rooms.find(({ label }) => label === 'Anchor') ?? {};
  const [room] = plan.canvas.elementsOf(id);
  const [own, around] = [room?.getBoundingClientRect(), plan.element.getBoundingClientRect()];
  const onBoard = (from = 0, to = 0, corner = 0) => Math.round((from - to) / editor.SCALE + corner);
  return [onBoard(own?.x, around.x, plan.x), onBoard(own?.y, around.y, plan.y)];
};

/** What the frame of the plan does not hold. */
const thingsOutside = () => {
  const plan = hands.main.editorController.getComponentByCId('QZ_FloorPlan_ID') as QZ_FloorPlan_ID;
  const { bounds, frame } = plan.extent ?? {};
  if (!bounds || !frame) return ['the plan'];
  const slack = 0.01;
  const isHeld =
    bounds.x >= frame.x - slack &&
    bounds.y >= frame.y - slack &&
    bounds.x + bounds.w <= frame.x + frame.w + slack &&
    bounds.y + bounds.h <= frame.y + frame.h + slack;
  return isHeld ? [] : [JSON.stringify({ bounds, frame })];
};
