/*
 * Drives a mounted wireframe screen with pointer, keyboard and clipboard events and compares the
 * outcome with worked positions. Each test puts its widgets on a screen through `screenAtHand`.
 * Whole drags run through `pull`, while a local `send` fires single events where the state in the
 * middle of a drag matters. Results are read from the document, the drawn elements, the selection
 * and `state.undo`, with `nextFrame` awaited where drawing has to catch up. Events carry window
 * pixels but the document holds units of the screen, so a scale other than 1 has to be divided out
 * of the distances.
 */
import '#styles/index.css';
import { assert, asyncProperty, constantFrom, integer, record } from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { screenAtHand } from '#editor/testing/stage-at-hand.ts';
import { handle, plus, pull, thingAt, type WindowPlace } from '#editor/testing/stage-pointer.ts';
import type { wireframeChanges } from './document/changes.ts';
import { WireframeCropping } from './WireframeCropping.ts';
import type { WireframeScene } from './WireframeScene.ts';

/**
 * `rest` is spread last, so a test can override the type and the size as well as add a parent or
 * props.
 */
const node = (id: string, x: number, y: number, rest: object = {}) => ({ id, type: 'button', x, y, w: 80, h: 30, ...rest });
/**
 * A clipping box without a layout, so its children keep the positions they are given. Passing
 * `props` in `rest` replaces both of these settings, since the spread is shallow.
 */
const card = (id: string, x: number, y: number, rest: object = {}) => ({
  ...node(id, x, y, { type: 'box', w: 160, h: 120, props: { layout: 'none', clip: true } }),
  ...rest,
});
/** A plain square as a picture. */
const square =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="10" height="10"%3E%3Crect width="10" height="10"/%3E%3C/svg%3E';
/**
 * The cast hides the null of an id that is not drawn; callers must ask only for widgets on the
 * screen.
 */
const elementOf = (id: string) => document.querySelector(`[data-id="${id}"]`) as SVGGElement;

// Tries many scales, angles and directions, also with the page scrolling during the drag, and
// checks all six widgets after each one.
test('a widget lies where the pointer has left it, and everything else where it was', async () => {
  const drag = record({
    scale: constantFrom(0.3, 0.8, 1, 3),
    angle: constantFrom(0, 30, 90, 200),
    thing: integer({ min: 0, max: 5 }),
    x: integer({ min: -70, max: 70 }),
    y: integer({ min: -70, max: 70 }),
    scroll: constantFrom(0, 0, -40, 60),
  });
  // Without a page taller than the window, neither `scrollTo` nor the scrolling during a drag
  // could move anything.
  document.body.style.height = '3000px';
  onTestFinished(() => document.body.removeAttribute('style'));
  // Two rows of three, with gaps between them: index 4 lies at x 20 + 1 * 120 = 140 and y 20 + 1 *
  // 90 = 110.
  const widgets = Array.from({ length: 6 }, (_, index) => node(`w${index}`, 20 + (index % 3) * 120, 20 + Math.floor(index / 3) * 90));
  // Measures on the page rather than in the window. Adding the scroll offset keeps a widget that
  // merely scrolled along from counting as moved.
  const place = (id: string): WindowPlace => {
    const { x, y } = elementOf(id).getBoundingClientRect();
    return [x + scrollX, y + scrollY];
  };
  let count = 0;
  // The fixed seed gives the same 60 cases on each run, so a failure can be repeated.
  await assert(
    asyncProperty(drag, async ({ scale, angle, thing, x, y, scroll }) => {
      const { holder } = screenAtHand(widgets, { scale, angle });
      holder.style.top = '600px';
      scrollTo(0, 500);
      await nextFrame();
      const id = `w${thing}`;
      const from = thingAt(id);
      // Distances under 10 pixels are left out, and so are widgets whose grabbing point is not on
      // top within the holder, as happens when the scale or the angle takes them out of sight.
      if (Math.hypot(x, y) < 10 || !holder.contains(document.elementFromPoint(...from))) return;
      count++;
      const before = widgets.map((widget) => place(widget.id));
      await pull(from, plus(from, x, y), { altKey: true }, 'pointerup', scroll);
      for (const [index, widget] of widgets.entries()) {
        const [left, top] = before[index] as WindowPlace;
        const [nowLeft, nowTop] = place(widget.id);
        // The pointer ends at a fixed place in the window, so scrolling adds to the way on the
        // page: with y 20 and a scroll of -40 the widget must end 20 higher than it began.
        const way = index === thing ? [x, y + scroll] : [0, 0];
        const off = Math.max(Math.abs(nowLeft - left - (way[0] ?? 0)), Math.abs(nowTop - top - (way[1] ?? 0)));
        expect(off, `${widget.id} after ${id} went ${x}, ${y}`).toBeLessThanOrEqual(0.5);
      }
    }),
    { numRuns: 60, seed: 7, endOnFailure: true },
  );
  // Skipped cases pass without checking anything. This bound makes the test fail when too few of
  // the 60 really dragged something.
  expect(count).toBeGreaterThan(25);
});

test('what is dragged out of a card is not cut by that any more, and belongs to where it is let go', async () => {
  const { stage, node: at } = screenAtHand([card('c', 10, 10), node('a', 20, 20, { parent: 'c' })]);
  // Reads the cut from the nesting: an element that is not clipped has the `svg` as its
  // grandparent, while one within a card sits deeper.
  const isCut = () => elementOf('a').parentElement?.parentElement?.tagName !== 'svg';
  expect(isCut()).toBe(true);
  const from = thingAt('a');
  const send = (type: string, [clientX, clientY]: WindowPlace) =>
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true, altKey: true }));
  // The events are sent one at a time, because the cut has to be gone during the drag and not just
  // after the release.
  send('pointerdown', from);
  send('pointermove', plus(from, 180, 150));
  expect(isCut()).toBe(false);
  expect(thingAt('a')[0]).toBeCloseTo(from[0] + 180, 0);
  send('pointerup', plus(from, 180, 150));
  await nextFrame();
  // The card reaches to x 170 and y 130. The widget goes from 20, 20 to 200, 170, so it lies
  // wholly outside and loses its parent.
  expect([at('a')?.parent, at('a')?.x, stage.selection.ids]).toEqual([undefined, 200, ['a']]);
});

test('words that run past their box attract, and of two lines that are equally near that of a widget does before the screen’s', async () => {
  const { stage, node: at } = screenAtHand([
    node('h', 20, 20, { type: 'heading', w: 120, h: 10 }),
    node('m', 206, 100, { w: 100, h: 20 }),
    node('a', 20, 200),
  ]);
  const { height = 0 } = stage.scene.drawnBox?.('h') ?? {};
  // The box is declared 10 high. A drawn height above 30 proves that the words overflow, without
  // which the next step would show nothing.
  expect(height).toBeGreaterThan(30);
  const from = thingAt('a');
  // Takes the top edge to 3 below the bottom of the words, near enough to be drawn onto that line
  // at 20 + `height`.
  await pull(from, plus(from, 0, 20 + height - 200 + 3));
  expect(at('a')?.y).toBeCloseTo(20 + height, 0);
  const now = thingAt('a');
  // The left edge comes to 203, between the middle of the screen and the edge of the other.
  await pull(now, plus(now, 183, 120));
  // 203 is 3 away from the left edge at 206 and 3 away from the middle of the screen at 200; the
  // tie must go to the widget.
  expect(at('a')?.x).toBe(206);
});

// `a` starts 2 beside the left edge of `b`, so both of its drags stay within a few pixels of that
// line.
test('a short drag away from a line does not jump back to it', async () => {
  const { node: at } = screenAtHand([node('a', 102, 60), node('b', 100, 200)]);
  const from = thingAt('a');
  await pull(from, plus(from, 3, 0));
  // The distance to the line grows from 2 to 5, and the widget stays where the pointer took it.
  expect(at('a')?.x).toBe(105);
  // This drag goes 6 to the left, from 105 to 99. Now it heads for the line, and the last pixel is
  // made up to 100.
  await pull(plus(from, 3, 0), plus(from, -3, 0));
  expect(at('a')?.x).toBe(100);
});

// At a scale of 0.6 the field is only about 26 pixels high on the screen, which leaves little room
// between the handles of its corners and its side.
test('a low field is made wider by a side, and stays as high', async () => {
  const { stage, node: at } = screenAtHand([node('field', 20, 100, { w: 200, h: 44 })], { scale: 0.6 });
  stage.selection.select(['field']);
  await nextFrame();
  // 30 window pixels at a scale of 0.6 are 50 units, hence a width of 250.
  await pull(handle('EE'), plus(handle('EE'), 30, 0), { altKey: true });
  expect(at('field')).toMatchObject({ x: 20, y: 100, w: 250, h: 44 });
});

test('a side of a picture crops it, what is left is slid, and reset shows it whole where it lay', async () => {
  const picture = { type: 'image', w: 100, h: 80, props: { src: square, corners: 'square' } };
  const { stage, state, node: at } = screenAtHand([node('p', 100, 100, picture)]);
  // Selects the picture, starts the cropping mode on it and waits a frame before a handle is
  // looked up.
  const crop = async () => {
    stage.selection.select(['p']);
    stage.begin(new WireframeCropping(stage, stage.scene as WireframeScene, 'p'));
    await nextFrame();
  };
  await crop();
  await pull(handle('EE'), plus(handle('EE'), -50, 0));
  // The four parts of `crop` are shares of the whole picture that are cut away. The first is for
  // the left and the third for the right: 50 of 100 gives 0.5.
  expect(at('p')).toMatchObject({ x: 100, w: 50, h: 80, props: { crop: [0, 0, 0.5, 0] } });
  expect(document.querySelector('.wireframe-cut-off')?.getAttribute('width')).toBe('100');
  // The whole picture is there, as far as its element goes.
  const shown: WindowPlace = [80 + 110, 60 + 140];
  // Moves the picture behind a frame that stays put. 20 of 100 to the left makes the left cut 0.2
  // and leaves 0.3 at the right. The 9 downwards have no effect, as the full height is already
  // shown.
  await pull(shown, plus(shown, -20, 9));
  expect(at('p')).toMatchObject({ x: 100, w: 50, props: { crop: [0.2, 0, 0.3, 0] } });
  // The slide stops when the right edge of the picture meets that of the frame, so the whole cut
  // of 0.5 ends up at the left.
  await pull(shown, plus(shown, -200, 0));
  expect(at('p')?.props?.crop).toEqual([0.5, 0, 0, 0]);
  // The left side can be pulled out only as far as the picture goes. Half of it is hidden left of
  // 100, so it ends at 50.
  await pull(handle('WW'), plus(handle('WW'), -400, 0));
  expect(at('p')).toMatchObject({ x: 50, w: 100 });
  // The other way a width of 16 is kept: the right edge stays at 150 and the left one stops at
  // 134.
  await pull(handle('WW'), plus(handle('WW'), 400, 0));
  expect(at('p')).toMatchObject({ x: 134, w: 16 });
  stage.change<typeof wireframeChanges, 'uncrop'>('uncrop', { id: 'p' });
  expect(at('p')).toMatchObject({ x: 50, y: 100, w: 100, h: 80 });
  // Five drags and the reset make six steps; selecting and starting the crop add none.
  expect([at('p')?.props?.crop, state.undo.length]).toEqual([undefined, 6]);
});

test('a tool draws one widget, as large as it was drawn or as it usually is, and is put away then', async () => {
  const { stage, state, nodes, holder } = screenAtHand([]);
  const press = (key: string) =>
    holder.dispatchEvent(new KeyboardEvent('keydown', { key, code: `Key${key.toUpperCase()}`, bubbles: true }));
  press('b');
  await nextFrame();
  expect(holder.style.cursor).toBe('crosshair');
  // The holder begins at 80, 60 in the window, so a press at 120, 110 starts the button at 40, 50,
  // and the way of 140, 60 becomes its size.
  await pull([120, 110], [260, 170], { altKey: true });
  expect(nodes()).toMatchObject([{ type: 'button', x: 40, y: 50, w: 140, h: 60 }]);
  const [button] = nodes();
  // Drawing is one undo step. It puts the tool away, selects the new button and opens its words
  // for writing.
  expect([state.undo.length, stage.mode, stage.selection.ids, stage.writing.id]).toEqual([1, undefined, [button?.id], button?.id]);
  // Ends the writing, so that the next letter is pressed while no words are open.
  stage.writing.end();
  press('f');
  // A press without any movement gives no size of its own, so the widget takes its usual one.
  await pull([300, 280], [300, 280]);
  expect(nodes()[1]).toMatchObject({ type: 'input' });
  press('r');
  press('Escape');
  // Escape has put the tool away, so this drag must not add a third widget.
  await pull([400, 90], [440, 120]);
  expect([nodes().length, state.left]).toEqual([2, false]);
});

test('Enter leaves a widget where the pointer is or the user looks, and ends a crop; that ends also when others take the picture away', async () => {
  const picture = node('p', 20, 20, { type: 'image', props: { src: square } });
  const { stage, store, holder, nodes } = screenAtHand([picture]);
  const press = (key: string, code = key) => holder.dispatchEvent(new KeyboardEvent('keydown', { key, code, bubbles: true }));
  const crop = () => {
    stage.selection.select(['p']);
    stage.begin(new WireframeCropping(stage, stage.scene as WireframeScene, 'p'));
  };
  holder.focus();
  press('b', 'KeyB');
  press('Enter');
  // No pointer has been over the holder yet. The button is centred in the view instead: 130 + 140
  // / 2 = 200 and 130 + 40 / 2 = 150.
  expect(nodes()[1]).toMatchObject({ type: 'button', x: 130, y: 130, w: 140, h: 40 });
  stage.writing.end();
  // Turns a point of the screen into window pixels, so the event lands at 250, 60 wherever the
  // holder stands.
  const { x, y } = stage.view.toWindow({ x: 250, y: 60 });
  holder.dispatchEvent(new PointerEvent('pointermove', { clientX: x, clientY: y, bubbles: true }));
  press('t', 'KeyT');
  press('Enter');
  expect(nodes()[2]).toMatchObject({ type: 'text', x: 250, y: 60, w: 150 });
  stage.writing.end();
  crop();
  press('Enter');
  expect([stage.mode, stage.selection.ids]).toEqual([undefined, ['p']]);
  crop();
  // Takes the picture out of the node while it is being cropped. The node itself stays, so the
  // mode must end but the selection remain.
  store(({ nodes }) => {
    for (const node of nodes) if (node.id === 'p') delete node.props;
  });
  await nextFrame();
  expect([stage.mode, stage.selection.ids]).toEqual([undefined, ['p']]);
});

// Both groups hold two things, and the same point is clicked three times, so that just the level
// that is open decides what a click means.
test('a double click goes into a group, one level at a time, and only then into the words', async () => {
  const group = { type: 'box', w: 200, h: 100, props: { border: 'none', fill: 'none', pad: 0 } };
  const { stage } = screenAtHand([
    node('o', 20, 20, group),
    node('i', 20, 20, { ...group, parent: 'o' }),
    node('a', 20, 20, { parent: 'i' }),
    node('b', 140, 20, { parent: 'i' }),
    node('c', 140, 120, { parent: 'o' }),
  ]);
  const [clientX, clientY] = thingAt('a');
  const state = () => [stage.selection.ids, stage.selection.openGroup, stage.writing.id];
  // The state is read straight after each event, without a frame between them.
  const steps = [1, 2, 3].map(() => {
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new MouseEvent('dblclick', { clientX, clientY, bubbles: true }));
    return state();
  });
  expect(steps).toEqual([
    [['i'], 'o', undefined],
    [['a'], 'i', undefined],
    [['a'], 'i', 'a'],
  ]);
});

test('in a list that is bound to others a press takes the row, and outside of it all that is bound', () => {
  // Without border, fill and padding a box only binds its children together. The layout then tells
  // a group, `none`, from a list, `vertical`.
  const box = (layout: string) => ({ type: 'box', w: 200, h: 60, props: { layout, border: 'none', fill: 'none', pad: 0 } });
  const { stage } = screenAtHand([
    node('bound', 20, 20, box('none')),
    node('title', 20, 20, { parent: 'bound' }),
    node('list', 20, 60, { ...box('vertical'), parent: 'bound' }),
    node('row', 20, 60, { ...box('none'), parent: 'list' }),
    node('a', 20, 60, { parent: 'row' }),
    node('b', 120, 60, { parent: 'row' }),
  ]);
  const taken = (id: string) => {
    stage.selection.select([]);
    const { x = 0, y = 0 } = stage.scene.find(id) ?? {};
    return stage.selection.targetOf(stage.scene.pick({ x: x + 10, y: y + 10 }, 0))?.id;
  };
  // The climb from `a` stops at the row, since its parent is a list; `title` has no list above it
  // and leads to the outermost group.
  expect([taken('a'), taken('title')]).toEqual(['row', 'bound']);
  stage.selection.open('row');
  // Once the row is open, the same kind of press reaches the widget within it.
  expect(stage.selection.targetOf(stage.scene.pick({ x: 30, y: 70 }, 0, 'row'))?.id).toBe('a');
});

test('over a stack a line shows the place, and nothing else attracts; several of its rows stay where they are when arrows move them', async () => {
  const list = { type: 'box', w: 120, h: 200, props: { layout: 'vertical', border: 'none', pad: 0, gap: 10, sizing: 'hug' } };
  // Rows 30 high with a gap of 10 follow each other every 40, so these positions agree with the
  // layout of the list.
  const rows = ['a', 'b', 'c'].map((id, index) => node(id, 20, 20 + index * 40, { parent: 'list' }));
  const { stage, state, nodes } = screenAtHand([node('list', 20, 20, list), ...rows, node('free', 200, 20)]);
  const from = thingAt('free');
  const send = (type: string, [clientX, clientY]: WindowPlace) =>
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new PointerEvent(type, { clientX, clientY, bubbles: true }));
  send('pointerdown', from);
  send('pointermove', plus(from, 30, 43));
  // Beside the list, lines attract: 43 downwards would give y 63, and the way is shortened to 40
  // so that it meets the top of `b` at 60.
  expect([stage.way?.y, stage.host?.index]).toEqual([40, undefined]);
  send('pointermove', plus(from, -177, 27));
  // Now `free` is at x 23, just 3 from the left edge of the list, yet the way stays exactly that
  // of the pointer. Index 1 is the place between `a` and `b`.
  expect([stage.way, stage.host?.index]).toEqual([{ x: -177, y: 27 }, 1]);
  send('pointerup', plus(from, -177, 27));
  expect(nodes().map(({ id }) => id)).toEqual(['list', 'a', 'free', 'b', 'c']);
  stage.selection.select(['a', 'b']);
  for (const type of ['keydown', 'keyup']) stage.element.dispatchEvent(new KeyboardEvent(type, { key: 'ArrowRight' }));
  // The drop is the one step; arrows on rows that the list places itself must not add an empty
  // one.
  expect(state.undo.length).toBe(1);
});

test('a co-editor may move other widgets and delete the one that is held', async () => {
  const { stage, store, state, node: at, nodes } = screenAtHand([node('a', 20, 20), node('b', 200, 20)]);
  const from = thingAt('a');
  // Only the press needs the element under the pointer. Later events go to the window, so they
  // arrive even when the held widget has been deleted.
  const send = (type: string, [clientX, clientY]: WindowPlace) =>
    (type === 'pointerdown' ? document.elementFromPoint(clientX, clientY) : window)?.dispatchEvent(
      new PointerEvent(type, { clientX, clientY, bubbles: true, altKey: true }),
    );
  // Changes the document through the store, as a co-editor does. Such changes must not show up in
  // `state.undo`.
  const move = (id: string, y: number) =>
    store(({ nodes }) => {
      for (const node of nodes) if (node.id === id) node.y = y;
    });
  send('pointerdown', from);
  send('pointermove', plus(from, 0, 60));
  move('b', 150);
  await nextFrame();
  expect(thingAt('a')[1]).toBeCloseTo(from[1] + 60, 0);
  move('a', 50);
  await nextFrame();
  // The outline follows what is drawn.
  await nextFrame();
  const outlined = document.querySelector('.stage-outline:not(.is-ground)')?.getBoundingClientRect().y;
  expect(outlined).toBeCloseTo(elementOf('a').getBoundingClientRect().y, 0);
  send('pointerup', plus(from, 0, 60));
  // The drag is a distance added to the latest position: the co-editor's 50 plus 60 gives 110, not
  // the 80 of the old start.
  expect([at('a')?.y, at('b')?.y, state.undo.length]).toEqual([110, 150, 1]);
  send('pointerdown', thingAt('a'));
  send('pointermove', plus(from, 30, 90));
  // Deletes the held widget before the release, which must then neither bring it back nor record a
  // step.
  store((document) => {
    document.nodes = document.nodes.filter(({ id }) => id !== 'a');
  });
  send('pointerup', plus(from, 30, 90));
  expect([nodes().length, state.undo.length, stage.selection.ids]).toEqual([1, 1, []]);
});

test('what was copied is pasted under the pointer, also after other words were copied; forwards at the top is no step', async () => {
  const { stage, state, holder, nodes } = screenAtHand([node('a', 20, 20), card('c', 200, 100)]);
  // Sends a clipboard event with data of its own and returns the text that is in it once the
  // listeners have run, so a copy can be handed to a later paste.
  const clip = (type: string, text = '') => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    return clipboardData.getData('text/plain');
  };
  holder.focus();
  stage.selection.select(['a']);
  const text = clip('copy');
  const [clientX, clientY] = thingAt('c');
  holder.dispatchEvent(new PointerEvent('pointermove', { clientX, clientY, bubbles: true }));
  clip('paste', 'words of somebody');
  // The middle of the card is 280, 160; a button of 80 by 30 centred there starts at 240, 145.
  expect(nodes().at(-1)).toMatchObject({ type: 'button', parent: 'c', x: 240, y: 145 });
  holder.dispatchEvent(new PointerEvent('pointerleave'));
  clip('paste', text);
  // With the pointer gone, the copy is set 16 right of and below the original.
  expect(nodes().at(-1)).toMatchObject({ x: 36, y: 36 });
  expect(new Set(nodes().map(({ id }) => id)).size).toBe(4);
  clip('paste', `quazel-wireframe:${JSON.stringify({ nodes: [node('far', 1200, 90)] })}`);
  // 1200 lies far outside the screen, so x is held at 320, where a width of 80 ends at 400; y just
  // gets the 16.
  expect(nodes().at(-1)).toMatchObject({ x: 320, y: 106 });
  const steps = state.undo.length;
  stage.commands.order('forward');
  expect(state.undo.length).toBe(steps);
  vi.restoreAllMocks();
});
