/*
 * Tests the stage of the design editor with pointer and key events in a browser: grabbing,
 * turning, stretching, attraction, groups, writing, and changes by co-editors during a gesture.
 * `stageAtHand` gives each test a stage with the elements it needs, `store` plays the co-editor,
 * and `state` shows the stored text and the undo steps. Coordinates of elements are those of the
 * page while `pull` and `thingAt` use those of the window. Handles are drawn after a selection, so
 * tests that grab one wait for `nextFrame` first.
 */
import '#styles/index.css';
import { array, assert, asyncProperty, constantFrom, integer, record } from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { DesignDocument } from '#contract/powerups/design.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { stageAtHand } from '#editor/testing/stage-at-hand.ts';
import { handle, middleOfElement, plus, pull, thingAt, type WindowPlace } from '#editor/testing/stage-pointer.ts';
import type { Stage } from '#stage/Stage.ts';
import { newText } from './adding.ts';

/**
 * What comes in `more` is spread last and may replace the size of 40 by 30.
 */
const box = (id: string, x: number, y: number, more: object = {}) => ({ id, type: 'shape', x, y, w: 40, h: 30, ...more });

/** Thirty boxes in rows: `b1` is locked, `b2` hidden, `b3` and `b4` form a group. */
const thirty = Array.from({ length: 30 }, (_, index) =>
  box(`b${index}`, 10 + (index % 6) * 60, 10 + Math.floor(index / 6) * 50, {
    ...(index === 1 && { lock: true }),
    ...(index === 2 && { hidden: true }),
    ...((index === 3 || index === 4) && { g: 'g' }),
  }),
);

/** Whether the pointer is at the thing, to a pixel: what was grabbed at its very edge may lie on either side. */
const isAt = (selector: string, place: WindowPlace) =>
  [-1, 0, 1].some((dx) =>
    [-1, 0, 1].some((dy) => document.elementsFromPoint(...plus(place, dx, dy)).some((element) => element.closest(selector))),
  );

test('whatever is grabbed stays under the pointer, and as many undos as gestures restore the text', async () => {
  // The 0 stands twice among the scroll distances, so about half of the gestures do not scroll.
  const gesture = record({
    thing: integer({ min: 0, max: 7 }),
    what: constantFrom('move', 'EE', 'SE', 'NN', 'turn'),
    x: integer({ min: -60, max: 60 }),
    y: integer({ min: -60, max: 60 }),
    scroll: constantFrom(0, 0, -40, 90),
  });
  // There are exactly eight boxes, so that each `thing` from 0 to 7 exists.
  const scene = record({
    scale: constantFrom(0.25, 0.5, 1, 3),
    angle: constantFrom(0, 30, 90, 200),
    boxes: array(record({ x: integer({ min: 0, max: 340 }), y: integer({ min: 0, max: 250 }), rot: constantFrom(0, 15, 90) }), {
      minLength: 8,
      maxLength: 8,
    }),
    gestures: array(gesture, { minLength: 1, maxLength: 5 }),
  });
  // Makes the window scrollable, which the gestures that scroll depend on.
  document.body.style.height = '3000px';
  onTestFinished(() => document.body.removeAttribute('style'));
  await assert(
    asyncProperty(scene, async ({ scale, angle, boxes, gestures }) => {
      const els = boxes.map(({ x, y, rot }, index) => box(`b${index}`, x, y, { rot }));
      const { stage, state, undo, holder, element } = stageAtHand(els, { scale, angle });
      holder.style.top = '560px';
      const start = state.text;
      for (const { thing, what, x, y, scroll } of gestures) {
        // Each gesture begins with the same room to scroll.
        scrollTo(0, 500);
        stage.selection.select([`b${thing}`]);
        await nextFrame();
        const grip = what === 'move' ? `[data-id="b${thing}"]` : what === 'turn' ? '[data-turns]' : `[data-side="${what}"]`;
        const grabbed = document.querySelector(grip);
        // A pull of less than 10 pixels is skipped, for instance 6 by 7, which is about 9.2 long.
        if (!grabbed || Math.hypot(x, y) < 10) continue;
        const from = middleOfElement(grabbed);
        const to = plus(from, x, y);
        // Outside the window `elementFromPoint` gives null, and such a place can be neither
        // grabbed nor checked.
        if (!document.elementFromPoint(...from) || !document.elementFromPoint(...to)) continue;
        // Another handle may lie over it, and a corner goes no further than to its opposite.
        const isReached =
          what === 'move'
            ? document.elementFromPoint(...from)?.closest('.stage-tools') === null
            : grabbed === document.elementFromPoint(...from);
        // The drawing moves away beneath the pointer, which is as if that went the other way.
        const { rot = 0, w = 40, h = 30 } = element(`b${thing}`) ?? {};
        // Compares the direction of the pull with the diagonal of the box, turned by the angles of
        // stage and box. A cosine above 0.9 means less than about 26 degrees between them. For an
        // unturned box of 40 by 30 the diagonal lies at 37 degrees: a pull by 40, 30 counts, one
        // by 60, 0 gives 0.8 and does not.
        const isOutwards = Math.cos(Math.atan2(y + scroll, x) - Math.atan2(h, w) - ((angle + rot) * Math.PI) / 180) > 0.9;
        // Noted before the pull, since afterwards other things may lie at this place.
        const under = document.elementsFromPoint(...from);
        await pull(from, to, { altKey: true }, 'pointerup', scroll);
        // A press takes the topmost of things that lie over each other; it may also take one that it has just missed.
        const held = what === 'move' ? `[data-id="${stage.selection.ids[0]}"]` : grip;
        const isHit = under.some((element) => element.closest(held));
        // The place is checked for moves and for outward pulls at the lower right corner. The
        // other gestures count through the undos below, which have to restore the text whatever
        // was done.
        if (isReached && isHit && (what === 'move' || (what === 'SE' && isOutwards)))
          expect(isAt(held, to), `${what} b${thing} by ${x}, ${y}`).toBe(true);
      }
      while (state.undo.length > 0) undo();
      expect(state.text).toBe(start);
    }),
    // Each run tries the same scenes, and names the first that fails.
    { numRuns: 60, seed: 1, endOnFailure: true },
  );
});

test('Escape puts back what is held, and one direction is kept with Shift', async () => {
  const { element, state } = stageAtHand(thirty);
  const from = thingAt('b0');
  await pull(from, plus(from, 7, 5), {}, 'Escape');
  // Escape ends the gesture with the old place and leaves no step to undo.
  expect([element('b0')?.x, state.undo.length]).toEqual([10, 0]);
  // The pull goes mostly downwards, so Shift drops the 4 across and y becomes 10 + 30 = 40. Alt
  // keeps near lines from attracting the box.
  await pull(from, plus(from, 4, 30), { shiftKey: true, altKey: true });
  expect(element('b0')).toMatchObject({ x: 10, y: 40 });
});

test('a box of a diagram takes its words along, wherever it is grabbed, and words that were selected before move alone', async () => {
  const words = (id: string, x: number) => ({ id, type: 'text', text: id, x, y: 115, w: 80, h: 20, size: 14, align: 'center' });
  const { element, stage, state } = stageAtHand([
    box('one', 20, 100, { w: 80, h: 50 }),
    words('Idea', 20),
    box('two', 200, 100, { w: 80, h: 50 }),
    words('Launch', 200),
    { id: 'link', type: 'line', from: 'one', to: 'two' },
    box('free', 20, 200, { w: 80, h: 50 }),
    { ...words('Note', 20), y: 215 },
  ]);
  const places = (...ids: string[]) => ids.map((id) => Math.round(element(id)?.y ?? 0));
  const drag = (from: WindowPlace, dy: number) => pull(from, plus(from, 0, dy), { altKey: true });
  // The words cover the middle of the box from 115 to 135. Starting 18 above the middle, at 107,
  // grabs the box itself, and its words follow by the same 30.
  await drag(plus(thingAt('one'), 0, -18), 30);
  expect(places('one', 'Idea')).toEqual([130, 145]);
  // Grabbing the words moves their box as well, and it is the box that ends up selected. Both go
  // up by 40 in a single step, the second so far.
  await drag(thingAt('Launch'), -40);
  expect([places('two', 'Launch'), stage.selection.ids, state.undo.length]).toEqual([[60, 75], ['two'], 2]);
  // Selected beforehand, the words are meant themselves: they go from 75 to 85 while their box
  // stays at 60.
  stage.selection.select(['Launch']);
  await drag(thingAt('Launch'), 10);
  // What no connector joins is no diagram.
  await drag(plus(thingAt('free'), 0, -18), 20);
  expect(places('two', 'Launch', 'free', 'Note')).toEqual([60, 85, 220, 215]);
});

test.each([
  ['a near line attracts', 0, { x: 100, y: 51 }],
  ['with Alt it does not', 1, { x: 101.3, y: 51 }],
])('%s', async (_name, isFree, place) => {
  // The pull would end at 101.3, which is 1.3 from the left edge of `b` at 100. That is near
  // enough to attract, unless Alt is held; downwards nothing is near, so y is 51 both times.
  const { element, state } = stageAtHand([box('a', 40, 50), box('b', 100, 200)]);
  await pull(thingAt('a'), plus(thingAt('a'), 61.3, 1), { altKey: isFree === 1 });
  expect(element('a')).toMatchObject(place);
  expect(state.undo.length).toBe(1);
});

test('of two lines at the same distance, that of the thing behind attracts', async () => {
  // The pull ends at 100, with one left edge 4 further on and the other 4 before it. `right` comes
  // first in the list and so lies behind, and its 104 wins. The widths give both the same middle,
  // 204, so that their middles do not decide it.
  const { element } = stageAtHand([box('a', 40, 50), box('right', 104, 200, { w: 200 }), box('left', 96, 250, { w: 216 })]);
  const from = thingAt('a');
  await pull(from, plus(from, 60, 0));
  expect(element('a')?.x).toBe(104);
});

test('the keys that style what is selected are those of the canvas', async () => {
  const text = (id: string, more = {}) => ({ id, type: 'text', text: id, x: 10, y: 10, w: 100, h: 30, size: 20, ...more });
  const red = { color: '#ff0000', shadow: { x: 2 }, list: 'bullet' };
  const { stage, state, element } = stageAtHand([text('a', { weight: 800 }), text('b', red), text('c', { lock: true }), box('d', 200, 50)]);
  const press = (key: string, shiftKey = false) =>
    stage.element.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, shiftKey, cancelable: true }));
  stage.selection.select(['a', 'b', 'd']);
  // The second `i` takes back the first, yet both are steps of their own, which makes four. Bold
  // sets 700 for both texts, also for the one that had 800, and passes the box by.
  for (const key of ['b', 'i', 'u', 'i']) press(key);
  expect(element('a')).toMatchObject({ weight: 700, deco: 'underline' });
  expect(element('b')).toMatchObject({ weight: 700, deco: 'underline' });
  expect([element('a'), state.undo.length]).toEqual([expect.not.objectContaining({ italic: true }), 4]);
  stage.selection.select(['b']);
  press('C', true);
  stage.selection.select(['a', 'd']);
  // Colour and shadow go over to the text, while words, place and list stay its own. The box takes
  // the shadow too. Pasting onto both is one step and copying is none, hence five.
  press('V', true);
  expect(element('a')).toMatchObject({ text: 'a', x: 10, color: '#ff0000', shadow: { x: 2 } });
  expect(element('a')).not.toHaveProperty('list');
  expect(element('d')).toMatchObject({ type: 'shape', x: 200, shadow: { x: 2 } });
  expect(state.undo.length).toBe(5);
});

// A low shape has no room for handles at its sides. A text has them left and right, where it can
// be wrapped anew, but not when it is curved. A line has its two ends, and what is locked has
// none.
test.each([
  ['shape', { w: 200, h: 100 }, 'NN NE EE SE SS SW WW NW turn'],
  ['shape', { w: 200, h: 30 }, 'NE SE SW NW turn'],
  ['text', { w: 200, h: 30, text: 'a' }, 'NE SE SW NW WW EE turn'],
  ['text', { w: 200, h: 100, text: 'a', curve: 30 }, 'NE SE SW NW turn'],
  ['line', { w: 200, h: 12 }, 'WW EE turn'],
  ['shape', { w: 200, h: 100, lock: true }, ''],
])('a %s of %o has the handles that suit it', async (type, more, sides) => {
  const { stage } = stageAtHand([{ id: 'a', type, x: 100, y: 100, ...more }]);
  stage.selection.select(['a']);
  await nextFrame();
  // A handle without a side is taken for the one that turns.
  const shown = [...document.querySelectorAll<SVGElement>('.stage-handle')].map(({ dataset }) => dataset.side ?? 'turn');
  expect(shown.toSorted()).toEqual(sides.split(' ').filter(Boolean).toSorted());
});

test('the handle that turns stands where it shows', async () => {
  // The box reaches from -55 to 45, so its upper edge lies above the page. The handle has to stand
  // below the middle, which means a greater y in the window.
  const { stage } = stageAtHand([box('a', 100, -55, { w: 100, h: 100 })]);
  stage.selection.select(['a']);
  await nextFrame();
  expect(handle('turn')[1]).toBeGreaterThan(thingAt('a')[1]);
});

test('a thing is caught at each eighth of a turn, wherever its handle stands, and keeps no angle of 0', async () => {
  const { stage, element } = stageAtHand([box('a', 180, 100, { w: 60, h: 60 })]);
  const turnTo = async (degrees: number, keys = {}) => {
    stage.selection.select(['a']);
    await nextFrame();
    const [[x, y], from] = [thingAt('a'), handle('turn')];
    const way = Math.hypot(from[0] - x, from[1] - y);
    // An angle of 0 points upwards on the screen, where the cosine and sine count from the right,
    // hence the 90 less. The pointer stays as far from the middle as the handle was.
    const radians = ((degrees - 90) * Math.PI) / 180;
    await pull(from, [x + way * Math.cos(radians), y + way * Math.sin(radians)], keys);
    return element('a')?.rot;
  };
  // The turns build on each other in this order. 47 is caught at 45, 70 is too far from an eighth,
  // with Shift 100 goes to the next multiple of 15, and 2 is caught at 0, which is stored as no
  // angle.
  expect([await turnTo(47), await turnTo(70), await turnTo(100, { shiftKey: true }), await turnTo(2)]).toEqual([45, 70, 105, undefined]);
});

test('several things grow evenly at a corner with all that they have, and at a side only in one direction', async () => {
  const shape = { sw: 4, stroke: '#000000', radius: 8, w: 60, h: 60 };
  const els = [
    box('a', 0, 0, shape),
    box('turned', 140, 0, { ...shape, rot: 90, h: 20 }),
    { id: 'l', type: 'line', x: 70, y: 30, w: 60, h: 12, rot: 90, sw: 2 },
  ];
  const { stage, element } = stageAtHand(els);
  const size = (id: string) => [element(id)?.w, element(id)?.h].map((length) => Math.round(length ?? 0));
  stage.selection.select(['a', 'turned', 'l']);
  await nextFrame();
  const width = stage.selection.box?.width ?? 0;
  // Pulling the right side by the width of the whole selection doubles it across. The turned box
  // stands upright, so its height of 20 is what becomes 40. The line runs downwards and keeps its
  // length of 60, and borders and radii stay.
  await pull(handle('EE'), plus(handle('EE'), width, 0));
  expect([size('a'), size('turned'), element('l')?.w, element('a')]).toEqual([
    [120, 60],
    [60, 40],
    60,
    expect.objectContaining({ sw: 4, radius: 8 }),
  ]);
  stage.selection.select(['a', 'turned', 'l']);
  await nextFrame();
  const { width: wide = 0, height = 0 } = stage.selection.box ?? {};
  // Half as much again in both directions is a factor of 1.5: the width goes from 120 to 180, the
  // border from 4 to 6 and the radius from 8 to 12.
  await pull(handle('SE'), plus(handle('SE'), wide * 0.5, height * 0.5));
  expect(element('a')?.w).toBeCloseTo(180, -1);
  expect(element('a')).toMatchObject({ sw: expect.closeTo(6, 0), radius: expect.closeTo(12, 0) });
});

test('a text grows with its corners, and a side wraps it anew below its upper edge', async () => {
  const { stage, element } = stageAtHand([{ id: 't', type: 'text', text: 'Hello there', x: 20, y: 20, w: 133, size: 20 }]);
  stage.selection.select(['t']);
  await nextFrame();
  const { h = 0 } = element('t') ?? {};
  // The width of 133 grows by 100 to 233, and the letters grow in proportion, from 20 to about 35.
  await pull(handle('SE'), plus(handle('SE'), 100, 10));
  expect(element('t')).toMatchObject({ x: 20, y: 20, w: expect.closeTo(233, 0), size: expect.closeTo((20 * 233) / 133, 0) });
  await pull(handle('EE'), plus(handle('EE'), -100, 0), { altKey: true });
  expect(element('t')).toMatchObject({ x: 20, y: 20, w: expect.closeTo(133, 0), size: expect.closeTo((20 * 233) / 133, 0) });
  // At the old width the larger letters need two lines, each 1.75 times as high as before. That is
  // about 3.5 times the first height.
  expect(element('t')?.h).toBeGreaterThan(h * 3);
});

test('aligning and spreading keep groups whole, and leave alone what is locked', () => {
  const { stage, element, state } = stageAtHand([
    box('a', 0, 0),
    box('m', 90, 30, { g: 'g' }),
    box('n', 130, 40, { g: 'g' }),
    box('c', 300, 90),
    box('fixed', 5, 5, { lock: true }),
  ]);
  const { commands, selection } = stage;
  const places = () => ['a', 'm', 'n', 'c', 'fixed'].map((id) => element(id)?.x);
  selection.select(['a', 'c', 'fixed']);
  // Without the locked box just two things are left, and there is nothing to spread between two,
  // so no step arises.
  commands.distribute('x');
  expect(state.undo.length).toBe(0);
  selection.select(['a', 'group:g', 'c', 'fixed']);
  commands.distribute('x');
  // From 0 to 340 there are 340 in all, of which the boxes and the group take 40 + 80 + 40. The
  // remaining 180 make two gaps of 90, so the group begins at 130 and its second member follows at
  // 170.
  expect(places()).toEqual([0, 130, 170, 300, 5]);
  commands.align('left');
  expect(places()).toEqual([0, 0, 40, 0, 5]);
  selection.select(['group:g']);
  commands.align('right');
  // A single thing is aligned to the page, which is 400 wide. The group of 80 begins at 320 and
  // keeps its inner distance of 40.
  expect(places()).toEqual([0, 320, 360, 0, 5]);
  selection.select(['a']);
  commands.ungroup();
  // Three steps come from one spreading and two alignments; ungrouping what is in no group adds
  // none.
  expect(state.undo.length).toBe(3);
});

test('a double click goes into a group, one member is moved, and a press beside it closes the group', async () => {
  const { stage, element } = stageAtHand(thirty);
  const at = thingAt('b3');
  // Pulling from a place to itself is a plain press, which takes the whole group.
  await pull(at, at);
  expect(stage.selection.ids).toEqual(['group:g']);
  document.elementFromPoint(...at)?.dispatchEvent(new MouseEvent('dblclick', { clientX: at[0], clientY: at[1], bubbles: true }));
  expect([stage.selection.ids, stage.selection.openGroup]).toEqual([['b3'], 'group:g']);
  await pull(at, plus(at, 0, 20), { altKey: true });
  // With the group open its member moves by itself, from 10 to 30, and the other one stays at 10.
  expect([element('b3')?.y, element('b4')?.y]).toEqual([30, 10]);
  await pull(thingAt('b20'), thingAt('b20'));
  expect([stage.selection.ids, stage.selection.openGroup]).toEqual([['b20'], undefined]);
});

test('a right click beside an open group is about what lies there, and the menu key about the selection', async () => {
  const { stage, holder } = stageAtHand(thirty);
  stage.selection.select(['b3']);
  const [clientX, clientY] = thingAt('b20');
  stage.pressForMenu(new MouseEvent('contextmenu', { clientX, clientY, button: 2 }));
  expect([stage.selection.ids, stage.selection.openGroup]).toEqual([['b20'], undefined]);
  // The key sends its event to what has the focus, so the listener and the focus both belong to
  // the holder. The selection has to stay, wherever the pointer is.
  holder.addEventListener('contextmenu', (event) => stage.pressForMenu(event));
  holder.focus();
  await userEvent.keyboard('{ContextMenu}');
  expect(stage.selection.ids).toEqual(['b20']);
});

test('in an open group a press takes its member, also where something else covers that', async () => {
  // The cover comes last and lies over both members, so a press takes it until the group is open.
  const { stage } = stageAtHand([box('m', 40, 40, { g: 'g' }), box('n', 140, 40, { g: 'g' }), box('cover', 20, 20, { w: 300, h: 80 })]);
  const at = thingAt('m');
  await pull(at, at);
  expect(stage.selection.ids).toEqual(['cover']);
  stage.selection.open('group:g');
  await pull(at, at);
  expect(stage.selection.ids).toEqual(['m']);
});

test('a marquee takes what lies wholly within it, but nothing that is locked or hidden', async () => {
  const { stage } = stageAtHand(thirty);
  // Counted from 80, 60 the marquee ends at 238. That encloses `b3`, which ends at 230, but not
  // `b4`, which ends at 290, and a group is taken whole or not at all. The second marquee ends at
  // 300 and encloses both. `b1` is locked and `b2` hidden, so neither is in the result.
  await pull([82, 62], [80 + 238, 60 + 46]);
  expect(stage.selection.ids).toEqual(['b0', 'group:g'].slice(0, 1));
  await pull([82, 62], [80 + 300, 60 + 46]);
  expect(stage.selection.ids).toEqual(['b0', 'group:g']);
});

test('what a co-editor changes while one drags stays, and what they delete is no step', async () => {
  const { element, store, state } = stageAtHand(thirty);
  const at = thingAt('b0');
  // The press goes to the element at that place, the later events to the window, so that the
  // gesture can go on when its element is gone.
  const send = (type: string, [x, y]: WindowPlace) =>
    (type === 'pointerdown' ? document.elementFromPoint(x, y) : window)?.dispatchEvent(
      new PointerEvent(type, { clientX: x, clientY: y, bubbles: true, altKey: true }),
    );
  const dragWhile = async (change: () => void) => {
    send('pointerdown', at);
    send('pointermove', plus(at, 0, 20));
    change();
    send('pointermove', plus(at, 0, 40));
    send('pointerup', plus(at, 0, 40));
    await nextFrame();
  };
  await dragWhile(() =>
    store((document) => {
      Object.assign(document.pages[0]?.els[0] as object, { fill: '#ff0000', x: 15 });
    }),
  );
  // The pull goes straight down, so x keeps the 15 of the co-editor, while y becomes 10 + 40. The
  // new fill survives as well.
  expect(element('b0')).toMatchObject({ fill: '#ff0000', x: 15, y: 50 });
  store((document) => {
    Object.assign(document.pages[0]?.els[0] as object, { x: 10, y: 10 });
  });
  const steps = state.undo.length;
  // The box is deleted between two moves. Letting go must neither bring it back nor leave a step
  // that undoes nothing.
  await dragWhile(() => store((document) => document.pages[0]?.els.shift()));
  expect([state.undo.length, element('b0')]).toEqual([steps, undefined]);
});

test.each([
  ['aligned', ({ commands }: Stage<DesignDocument>) => commands.align('left'), { x: 0, y: 80 }],
  ['given a place', ({ commands }: Stage<DesignDocument>) => commands.setBox({ x: 100 }), { x: 100, y: 80 }],
  ['turned', ({ commands }: Stage<DesignDocument>) => commands.setAngle(90), { x: 70, y: 80, rot: 90 }],
])('what is %s before a frame shows where a co-editor has moved it stays there otherwise', (_name, arrange, place) => {
  const { stage, store, element } = stageAtHand([box('a', 10, 10)]);
  stage.selection.select(['a']);
  store(({ pages: [page] }) => void Object.assign(page?.els[0] as object, { x: 70, y: 80 }));
  // No frame is awaited after `store`, so the stage may still show the old place. The command has
  // to start from the stored one: aligning sets x to 0 and keeps the 80 of the co-editor.
  arrange(stage);
  expect(element('a')).toMatchObject(place);
});

test.each([
  ['turned', { angle: 90 }, { x: 70, y: 80, w: 40, rot: 90 }],
  ['stretched', { width: 80 }, { x: 70, y: 80, w: 80 }],
])('a thing is %s where a co-editor has moved it meanwhile', (_name, change, place) => {
  const { stage, store, element } = stageAtHand([box('a', 10, 10)]);
  const from = { x: 10, y: 10, width: 40, height: 30, angle: 0 };
  // The gesture is carried from the old place, and the co-editor moves the box before it is let
  // go. Just the difference may be stored, the angle or the width, and not the x of 10 from the
  // start.
  stage.hold(['a']).carry(from, { ...from, ...change });
  store(({ pages: [page] }) => void Object.assign(page?.els[0] as object, { x: 70, y: 80 }));
  stage.letGo(true);
  expect(element('a')).toMatchObject(place);
});

test('a picture is cut where a co-editor has moved it meanwhile', () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==';
  const { stage, store, element } = stageAtHand([{ id: 'p', type: 'image', src, x: 10, y: 10, w: 100, h: 100, nw: 200, nh: 100 }]);
  stage.open('p');
  const { x, y } = stage.tools.getBoundingClientRect();
  const gesture = stage.mode?.pull?.('EE', { x: 110, y: 60 });
  // The right edge goes from 110 to 70, which cuts the width from 100 to 60. The x of 60 that is
  // stored meanwhile stays, since the left edge was not pulled.
  gesture?.move(new PointerEvent('pointermove', { clientX: x + 70, clientY: y + 60 }));
  store(({ pages: [page] }) => void Object.assign(page?.els[0] as object, { x: 60 }));
  gesture?.end();
  expect(element('p')).toMatchObject({ x: 60, y: 10, w: 60, h: 100 });
});

test('a connector goes along with what it holds, which does not line up with it', async () => {
  const line = { id: 'l', type: 'line', from: 'a', to: 'b', sw: 2 };
  const { element } = stageAtHand([box('a', 40, 50), box('b', 200, 50), line]);
  const from = thingAt('a');
  const lineX = () => document.querySelector('[data-id="l"]')?.getBoundingClientRect().x ?? 0;
  const send = (type: string, [clientX, clientY]: WindowPlace) =>
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true }));
  send('pointerdown', from);
  send('pointermove', plus(from, 50, 4));
  // Measured right after the move, without waiting. The line begins 24 to the right of the middle
  // of its box, which is half the width of 40 and 4 more.
  expect(lineX()).toBeCloseTo(thingAt('a')[0] + 24);
  send('pointerup', plus(from, 50, 4));
  // The pull would end at 54, and the upper edge of `b` attracts it to 50. The connector moves
  // along and does not count as something to line up with.
  expect(element('a')).toMatchObject({ x: 90, y: 50 });
});

test('what is written is stored with all else, also from another window', () => {
  const { stage, element } = stageAtHand([{ id: 't', type: 'text', text: 'Hello', x: 10, y: 10, w: 200, size: 20 }]);
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  onTestFinished(() => hasFocus.mockRestore());
  stage.open('t');
  stage.writing.field.textContent = 'Hello Ada';
  // Sent by hand, the event leaves the field as the active element, which is how it looks when the
  // user goes to another window. Nothing is stored then; `blur` really takes the focus away and
  // stores the words.
  stage.writing.field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  expect(element('t')).toMatchObject({ text: 'Hello' });
  stage.writing.field.blur();
  expect(element('t')).toMatchObject({ text: 'Hello Ada' });
});

test('a text that is as wide as its words grows with them around its middle, and the next one lies beneath', () => {
  const page = { id: 'p', w: 400, h: 300, bg: '#ffffff', els: [] };
  const heading = { ...newText(page, 'heading'), id: 't' };
  const own = { id: 'own', type: 'text', text: 'Hello', x: 10, y: 10, w: 120, size: 20 };
  const { stage, element } = stageAtHand([heading, own]);
  const written = (id: string, words: string) => {
    stage.open(id);
    stage.writing.field.textContent = words;
    stage.writing.end();
    return element(id) as typeof heading;
  };
  const { x, w } = written('t', 'Add a heading on our day');
  // The page is 400 wide, so the middle of the heading has to stay at 200 within a pixel while it
  // grows to both sides.
  expect([w > heading.w, Math.abs(x + w / 2 - 200) <= 1]).toEqual([true, true]);
  const long = written('t', 'Add a heading that takes two lines');
  // Growing ends at 320, which leaves 40 on either side; longer words wrap from there on.
  expect(long).toMatchObject({ x: 40, w: 320 });
  // The height of 10 is deliberately wrong. The next text has to lie beneath the two lines that
  // the words really take, not beneath the stored height.
  expect(newText({ ...page, els: [{ ...long, h: 10 }] }, 'subheading').y).toBeGreaterThan(long.y + 1.9 * heading.h);
  // This box was wider than its word from the start, so it keeps its place and width and lets the
  // words wrap.
  expect(written('own', 'Hello to all of you')).toMatchObject({ x: 10, w: 120 });
});

test.each([
  { below: 200, sub: 110 },
  { below: 110, sub: 60 },
])('a long headline keeps its letters and moves the text below it, unless a bar at $below leaves no room', ({ below, sub }) => {
  const headline = { id: 'headline', type: 'text', text: 'Fair', x: 20, y: 5, w: 300, h: 50, size: 40 };
  const bar = { id: 'bar', type: 'shape', x: 0, y: below, w: 400, h: 300 - below };
  const { stage, element } = stageAtHand([bar, { ...headline, id: 'sub', text: 'On Sunday', y: 60, size: 16 }, headline]);
  stage.open('headline');
  stage.writing.field.textContent = 'The fair in our street';
  stage.writing.end();
  // A second line makes the headline 50 higher and pushes the text below from 60 to 110. With the
  // bar beginning at 110 that place is taken, so the text stays where it was. The letters keep
  // their 40 both times.
  expect([element('headline'), element('sub')]).toMatchObject([{ size: 40 }, { y: sub }]);
});

test('words of two who write in one text stay; of one that is deleted they can be pasted, and the next letters do nothing', async () => {
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const text = { id: 't', type: 'text', text: 'Hello', x: 10, y: 10, w: 200, size: 20 };
  const { stage, store, state, holder, element } = stageAtHand([text]);
  const write = (words: string, change: (document: DesignDocument) => void) => {
    stage.open('t');
    stage.writing.field.textContent = words;
    // The change comes while the words are in the field and not stored yet.
    store(change);
  };
  write('Hello there', (document) => {
    Object.assign(document.pages[0]?.els[0] as object, { text: 'Oh Hello' });
  });
  stage.writing.end();
  // Both had started from "Hello": one put words in front, the other behind, and the result holds
  // both in a single step.
  expect([element('t'), state.undo.length]).toMatchObject([{ text: 'Oh Hello there' }, 1]);
  write('Hello Ada', (document) => document.pages[0]?.els.pop());
  await nextFrame();
  // The text is gone, so its words go to the clipboard, no step is added and the focus returns to
  // the holder.
  expect([document.activeElement, state.undo.length, copy.mock.lastCall]).toEqual([holder, 1, ['Hello Ada']]);
  const heard = vi.fn();
  holder.addEventListener('keydown', heard);
  await userEvent.keyboard('r{Backspace}{Control>}v{/Control}');
  // Whoever goes on typing must not set off commands with it: the letter and the Backspace do not
  // get through to the holder, while pasting does.
  expect(heard.mock.calls.map(([{ key }]) => key)).toEqual(['Control', 'v']);
});

test('no key is for the drawing behind a dialog, also while nothing there has the focus', async () => {
  const { stage, element } = stageAtHand([box('b0', 10, 10)]);
  stage.selection.select(['b0']);
  const dialog = document.body.appendChild(document.createElement('dialog'));
  onTestFinished(() => dialog.remove());
  dialog.showModal();
  // A dialog takes the focus when it opens. Without it the keys go to the body, where the stage
  // might take them for its own.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('{Delete}{Escape}');
  expect([element('b0')?.id, dialog.open]).toEqual(['b0', false]);
});

test('arrow keys move the selection in one step until they are released', () => {
  const { stage, element, state, holder } = stageAtHand(thirty);
  stage.selection.select(['b0']);
  const press = (type: string, key: string, more = {}) => holder.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true, ...more }));
  press('keydown', 'ArrowRight');
  press('keydown', 'ArrowDown', { shiftKey: true });
  // Both arrows are still part of one gesture, and the step is stored when the key is released. An
  // arrow moves by 1 and with Shift by 10, so 10, 10 becomes 11, 20.
  expect(state.undo.length).toBe(0);
  press('keyup', 'ArrowDown');
  expect([element('b0')?.x, element('b0')?.y, state.undo.length]).toEqual([11, 20, 1]);
  press('keydown', 'd', { ctrlKey: true });
  // The copy lies 6 further right and down than the box at 11, 20, and it is selected in its
  // place.
  expect(stage.selection.parts).toMatchObject([{ x: 17, y: 26 }]);
  press('keydown', 'Escape');
  press('keydown', 'Escape');
  expect([stage.selection.ids, state.left]).toEqual([[], true]);
});
