/*
 * Checks which components of a page are drawn while the view scrolls, zooms, prints or changes
 * pages, and while components move. Each test opens an editor on a page written as markup, drives
 * it, and then reads isDrawn, the visibility of elements or the page's drawn area. Drawing is
 * spread over animation frames, so results are mostly polled or read after a counted number of
 * frames; where a test reads at once, that immediacy is what it checks. The stylesheets are
 * imported because visibility, clipping and sizes come from real layout. The state of the drawing
 * lives in its module and not in an editor, so what one test leaves under way can reach the next.
 */
import '#styles/canvas.css';
import '../../window/editor.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { attachTo } from '../../components/paths/attachment.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { followPrinting } from '../../window/printing.ts';
import { selectedPlace } from './zoom.ts';

/**
 * The id serves as eid, cid and text alike, so a shape can be found by either id and recognised by
 * what it shows.
 */
const box = (eid: string, x: number, y: number) =>
  `<component type="QZ_Rectangle2" eid="${eid}" cid="${eid}" x="${x}" y="${y}" w="50" h="50"><settings><property name="text" type="String">${eid}</property></settings></component>`;
const pageWith = (boxes: string[]) =>
  `<component type="Page" w="0" h="0"><settings></settings><children>${boxes.join('')}</children></component>`;
/**
 * The two shapes lie 8990 units apart, far more than the 500 screen pixels kept around the view,
 * so at full size they are not both drawn.
 */
const stored = pageWith([box('near', 10, 10), box('far', 10, 9000)]);

test('what is far from the view is drawn when the view or a change comes near it', async () => {
  const { editor } = await openTestEditor({ page: stored });
  editor.start();
  // Gives the text of a visible component and false for a hidden one, so one comparison covers
  // both which are shown and in what order.
  const shown = () => editor.page?.childComponents.data.map(({ element }) => element.checkVisibility() && element.textContent?.trim());
  expect(shown()).toEqual(['near', false]);

  editor.canvas.holder.scrollBy({ top: 8800, behavior: 'instant' });
  await expect.poll(shown).toEqual([false, 'far']);

  // Here the view stays where it is and the shape comes to it, so it must be the change of place
  // that gets it drawn, not a scroll.
  const near = editor.page?.getComponentByCID('near');
  if (near) near.y = 8900;
  await expect.poll(shown).toEqual(['near', 'far']);
});

/** A column of 300 shapes, 100 apart, in a canvas that is 400 high. */
async function openColumn() {
  // The index gives the place: r200 lies at y = 20000. The tests below count on this when they
  // scroll or drag.
  const boxes = Array.from({ length: 300 }, (_, index) => box(`r${index}`, 10, index * 100));
  // The canvas needs its height and its place in the document before the start, because what is
  // drawn is measured from the rectangle of the holder.
  const { editor, pageOf } = await openTestEditor({ column: pageWith(boxes) }, undefined, undefined, {}, {}, ({ canvas }) => {
    canvas.holder.style.height = '400px';
    document.body.replaceChildren(canvas.holder);
  });
  editor.start();
  // The editor of the test before hears that its canvas has gone, and takes that for a view at rest.
  for (let frames = 0; frames < 2; frames++) await nextFrame();
  const page = pageOf('column');
  // Counts elements whether or not they are visible, whereas `drawn` lists only the visible ones.
  // A shape that was shown once and is now hidden can still count here.
  const count = (selector: string) => editor.canvas.area.querySelectorAll(selector).length;
  const drawn = () => [...page.element.children].filter((element) => element.checkVisibility()).map(({ id }) => id);
  return { editor, page, count, drawn, shape: (index: number) => page.getComponentByID(`r${index}`) as QZ_Component };
}

/** The tops of the thin outlines. */
const outlined = () => {
  const path = document.querySelector('.qz-member-outlines path')?.getAttribute('d') ?? '';
  // Takes the y of each M command that a horizontal line follows. The outline begins half a pixel
  // above the edge it frames, so 0.5 is added to compare it with the top of a shape.
  return [...path.matchAll(/M\S+ ([\d.-]+)H/g)].map(([, top]) => Number(top) + 0.5);
};

/**
 * At a scale of 1 the canvas shows 400 pixels with 500 more on either side. That is 1400 in all,
 * or about 15 shapes that lie 100 apart, so 20 leaves some room.
 */
const few = 20;
/**
 * Callbacks of one frame run in the order they were asked for, so work that was already waiting
 * for this frame is done when the promise resolves.
 */
const nextFrame = () => new Promise(requestAnimationFrame);
const pointer = (clientY: number) => new PointerEvent('pointermove', { clientX: 0, clientY, altKey: true });

test('what was never near has no element, also after an edit, and comes with its values and its place in the stack', async () => {
  const { editor, page, count, shape } = await openColumn();
  // The edit reaches all 300 shapes, though few have an element. Setting the text of the others
  // must not make one for them.
  QZ_ChangeManager.edit(page.childComponents, (component) => Object.assign(component, { text: 'new' }));
  page.place(shape(200), 0);
  await nextFrame();
  expect(count('.qzWFCompCls')).toBeLessThan(few);

  editor.scrollToComponent(shape(200));
  await expect.poll(() => document.getElementById('r200')?.textContent.trim()).toBe('new');
  // The z-index is the place in the stack plus one. r200 went to place 0 and has 1; that pushed
  // r199 from place 199 to 200, so it has 201.
  expect(['r200', 'r199'].map((id) => document.getElementById(id)?.style.zIndex)).toEqual(['1', '201']);
});

test('a note that is full is cut when it comes back into view, also where fonts have come meanwhile', async () => {
  // 20 times 38 characters, far more than a note of 180 by 180 has room for.
  const words = 'Why do they leave at the second step? '.repeat(20);
  const note = `<component type="QZ_Note2" eid="note" cid="note" x="10" y="10" w="180" h="180"><settings><property name="text" type="String">${words}</property></settings></component>`;
  const { editor } = await openTestEditor({ page: pageWith([note, box('far', 10, 9000)]) });
  editor.start();
  const { holder } = editor.canvas;
  const styleOfWords = () => getComputedStyle(editor.getComponentById('note')?.element.querySelector('[data-words]') as Element);
  const overflow = () => styleOfWords().overflow;
  await expect.poll(overflow).toBe('hidden');
  const { fontFamily } = styleOfWords();
  holder.scrollTo({ top: 8800, behavior: 'instant' });
  // The note must be out of the drawn area before the fonts are announced, or it would be measured
  // anew while still in view and the return would prove nothing.
  await expect.poll(() => editor.getComponentById('note')?.isDrawn).toBe(false);
  // The event names the font family that the note really uses, so it concerns this note, without
  // any font being loaded.
  document.fonts.dispatchEvent(new FontFaceSetLoadEvent('loadingdone', { fontfaces: [new FontFace(fontFamily, 'local(Any)')] }));
  for (let frames = 0; frames < 3; frames++) await nextFrame();
  holder.scrollTo({ top: 0, behavior: 'instant' });
  await expect.poll(overflow).toBe('hidden');
});

test('a note that only seems to be full, as its lines stand close, is not cut', async () => {
  const text = `${'i'.repeat(11)} `.repeat(40).trim();
  const note = `<component type="QZ_Note2" eid="note" cid="note" x="10" y="10" w="180" h="250"><settings><property name="text" type="String">${text}</property><property name="lineHeight" type="Number">0.5</property></settings></component>`;
  const { editor } = await openTestEditor({ page: pageWith([note]) });
  editor.start();
  const words = editor.getComponentById('note')?.element.querySelector('[data-words]') as HTMLElement;
  // Directly after the start the note still counts as full. The cut goes only later, which is why
  // the next line polls.
  expect(words.style.overflow).toBe('hidden');
  await expect.poll(() => words.style.overflow).toBe('');
});

test('thousands of small things come into view over several frames, those in the middle first', async () => {
  // 50 columns and 40 rows, 100 apart, cover 5000 by 4000 units. At a scale of 0.1 that is 500 by
  // 400 pixels, so nearly everything comes into view with one zoom.
  const boxes = Array.from({ length: 2000 }, (_, index) => box(`r${index}`, (index % 50) * 100, Math.floor(index / 50) * 100));
  const { editor, pageOf } = await openTestEditor({ page: pageWith(boxes) });
  editor.start();
  const { data } = pageOf('page').childComponents;
  const countDrawn = () => data.filter(({ isDrawn }) => isDrawn).length;
  const before = countDrawn();
  // Noted as it is drawn: on a busy machine much comes between two frames of this test.
  let first: { readonly count: number; readonly hasMiddle: boolean | undefined } | undefined;
  // The observer is called after a batch of changes to the elements. Only the first call that
  // finds another number of drawn shapes is kept, so this is the state after the first step.
  const watch = new MutationObserver(() => {
    if (first || countDrawn() === before) return;
    const { x, y } = editor.viewCenter;
    // In a grid of 100 a point is at most about 71 away from the nearest corner of a shape, so
    // within 100 there is one as long as the middle of the view lies on the grid.
    const middle = data.find((component) => Math.hypot(component.x - x, component.y - y) < 100);
    first = { count: countDrawn(), hasMiddle: middle?.isDrawn };
  });
  watch.observe(editor.canvas.holder, { subtree: true, childList: true });
  editor.zoomTo(0.1);
  await expect.poll(countDrawn).toBe(data.length);
  watch.disconnect();
  // The longer the last frame took, the more of what lies around the view comes with the next one.
  expect(first?.count).toBeLessThan(data.length);
  expect(first?.hasMiddle).toBe(true);
});

test('a page that one goes back to is put together in parts, and is whole again', async () => {
  const boxes = Array.from({ length: 2000 }, (_, index) => box(`r${index}`, (index % 50) * 100, Math.floor(index / 50) * 100));
  const { editor, pageOf } = await openTestEditor({ page: pageWith(boxes), other: stored });
  editor.start();
  const page = pageOf('page');
  editor.zoomTo(0.1);
  const countShown = () => page.childComponents.data.filter(({ isDrawn, element }) => isDrawn && element.checkVisibility()).length;
  await expect.poll(countShown).toBe(boxes.length);
  await editor.viewPage(pageOf('other'));
  // The spy lets the real method run and only records its results. A result of false stands for a
  // turn after which the page was not yet whole.
  const part = vi.spyOn(page, 'drawFor');
  await editor.viewPage(page);
  expect(part.mock.results.filter(({ value }) => value === false)).not.toEqual([]);
  editor.zoomTo(0.1);
  await expect.poll(countShown).toBe(boxes.length);
});

test('where ten thousand things are in sight, those around the view come when it moves', async () => {
  // 100 columns and 120 rows, 30 apart: the limit of 10,000 drawn shapes is passed after the
  // hundredth row, at y = 3000, and the last row lies at 3570.
  const boxes = Array.from({ length: 12_000 }, (_, index) => box(`r${index}`, (index % 100) * 20, Math.floor(index / 100) * 30));
  const { editor, pageOf } = await openTestEditor({ page: pageWith(boxes) });
  const { holder } = editor.canvas;
  Object.assign(holder.style, { height: '540px', width: '400px' });
  editor.start();
  editor.zoomTo(0.1);
  const { data } = pageOf('page').childComponents;
  // Only the lower edge of the view is compared, as the view moves down in this test. A shape that
  // begins below that edge may stay undrawn.
  const areShown = () => data.every((component) => component.isDrawn || component.y > editor.areaAround(0).y + editor.areaAround(0).height);
  await expect.poll(areShown).toBe(true);
  const countDrawn = () => data.filter(({ isDrawn }) => isDrawn).length;
  // Three frames without a change in number count as rest. Drawing and hiding in turn without end
  // would keep this from becoming true.
  const isAtRest = async () => {
    const count = countDrawn();
    for (let frame = 0; frame < 3; frame++) await nextFrame();
    return countDrawn() === count;
  };
  await expect.poll(isAtRest).toBe(true);
  // In a crowd only 8 pixels around the view are drawn, which are 80 units at this scale. With the
  // full margin of 500 pixels, or 5000 units, the last shape would be there.
  expect(data.at(-1)?.isDrawn).toBe(false);
  // Whatever each turn of the wheel shows comes, too.
  for (let turn = 0; turn < 3; turn++) {
    // 25 pixels are 250 units here, more than the 80 drawn ahead, so each turn uncovers rows that
    // are not there yet.
    holder.scrollBy({ top: 25, behavior: 'instant' });
    await expect.poll(areShown).toBe(true);
  }
  holder.scrollTo({ top: 1000, behavior: 'instant' });
  await expect.poll(() => data.at(-1)?.isDrawn).toBe(true);
  // With a few less in view, what lies around it does not come and go without end.
  const { y, height } = editor.areaAround(0);
  // Puts the lower edge of the view at y = 2700. Above it lie 90 rows, or 9,000 shapes, which is
  // below the limit of 10,000, so the way back out of a crowd is tried.
  holder.scrollBy({ top: (2700 - y - height) * editor.SCALE, behavior: 'instant' });
  await expect.poll(isAtRest).toBe(true);
  expect(areShown()).toBe(true);
});

test('a page that one has left and come back to while it was put together goes on in parts', async () => {
  // With only 10 between them the shapes cover about 500 by 400 units, so they are wanted together
  // as soon as the page opens.
  const boxes = Array.from({ length: 2000 }, (_, index) => box(`r${index}`, (index % 50) * 10, Math.floor(index / 50) * 10));
  const { editor, pageOf } = await openTestEditor({ page: stored, other: pageWith(boxes) });
  editor.start();
  const other = pageOf('other');
  let again: Promise<void> | undefined;
  const part = vi.spyOn(other, 'drawFor').mockImplementationOnce((time) => {
    // The real method is called through the prototype, since the one on the page is replaced for
    // this call. While it is still at work on the page, the view goes away and comes back.
    const isWhole = QZ_Page.prototype.drawFor.call(other, time, 1000);
    void editor.viewPage(pageOf('page'));
    again = editor.viewPage(other);
    return isWhole;
  });
  await editor.viewPage(other);
  await again;
  // The call after the interruption must still be given a limited time, or the rest of the page
  // would be drawn in one go.
  expect(part.mock.calls[1]?.[0]).toBeLessThan(1000);
  // An equal number shows that the interrupted and the later drawing together have neither lost a
  // shape nor added one twice.
  expect(other.layer?.childElementCount).toBe(boxes.length);
});

test('zooming in again leaves out what zooming out has drawn', async () => {
  const { editor, drawn } = await openColumn();
  editor.zoomTo(0.1);
  // At 0.1 the canvas itself shows 4000 units, or about 40 shapes. More than 60 means that part of
  // the margin has been filled, too.
  await expect.poll(() => drawn().length).toBeGreaterThan(3 * few);
  editor.zoomTo(1);
  await expect.poll(() => drawn().length).toBeLessThan(few);
});

/** A hundred sheets, in rows of ten, and what lies beside them. From further away than `near` they would be a few strokes each. */
const near = 0.2;
async function openSheets(others: readonly string[] = []) {
  // Ten by ten tables, 400 and 300 apart, cover 4000 by 3000 units; at a scale of 0.2 that is 800
  // by 600 pixels.
  const tables = Array.from({ length: 100 }, (_, index) => {
    const place = `x="${(index % 10) * 400}" y="${Math.floor(index / 10) * 300}" w="360" h="260"`;
    return `<component type="QZ_Spreadsheet_ID" eid="t${index}" cid="t${index}" ${place}><settings></settings></component>`;
  });
  const { editor, pageOf } = await openTestEditor({ page: pageWith([...tables, ...others]) });
  editor.start();
  return { editor, page: pageOf('page'), count: tables.length };
}

test('many tables come into view over several frames, so that none holds the window', async () => {
  const { editor, page, count } = await openSheets();
  const countDrawn = () => page.childComponents.data.filter(({ isDrawn }) => isDrawn).length;
  const counts = [countDrawn()];
  editor.zoomTo(near);
  while (countDrawn() < count) {
    await nextFrame();
    counts.push(countDrawn());
  }
  // The first entry has none before it and counts as a step of 0, so what was drawn before the
  // zoom is not taken for a step.
  const steps = counts.map((now, index) => now - (counts[index - 1] ?? now));
  expect(Math.max(...steps)).toBeLessThan(count / 3);
});

test('tables that wait for their turn show as sheets, and those in the middle come first', async () => {
  const { editor, page } = await openSheets();
  const { data } = page.childComponents;
  // A table that was never near has an element, but nothing inside it.
  expect(page.getComponentByCID('t99')?.element.childElementCount).toBe(0);
  editor.zoomTo(near);
  while (!page.isBehind) await nextFrame();
  const { x, y } = editor.viewCenter;
  // 180 and 130 are half the width and height of a table, so the distance is measured from its
  // middle.
  const distanceOf = ({ outerBox }: QZ_Component) => Math.hypot(outerBox.x + 180 - x, outerBox.y + 130 - y);
  const nearest = data.toSorted((one, other) => distanceOf(one) - distanceOf(other))[0];
  const waiting = data.find(({ isAwaited }) => isAwaited);
  // The nearest table is drawn, while one that waits is not drawn and yet has a visible element:
  // the empty sheet.
  expect([nearest?.isDrawn, waiting?.isDrawn, waiting?.element.checkVisibility()]).toEqual([true, false, true]);
  // With this option a cell also counts as hidden while the browser skips its content because of
  // `content-visibility: auto`.
  const hasCells = ({ element }: QZ_Component) => element.querySelector('td')?.checkVisibility({ contentVisibilityAuto: true }) === true;
  // However long a busy machine takes for each frame.
  while (data.some(({ isDrawn }) => !isDrawn)) await nextFrame();
  await expect.poll(() => data.filter(hasCells).length).toBe(data.length);
});

test('a table that waits for its turn is there for whoever points at it or goes in, and leaves no sheet behind where it goes', async () => {
  const { editor, page } = await openSheets();
  editor.zoomTo(near);
  // As the next frame does, of which a busy machine lets several pass at once.
  page.setDrawnArea(editor.areaAround(0), editor.areaAround(0), 100);
  const [pointed, entered, moved] = page.childComponents.data.filter(({ isAwaited }) => isAwaited);
  const showsCells = (table?: QZ_Component) => table?.element.querySelector('td')?.checkVisibility({ contentVisibilityAuto: true });
  pointed?.element.dispatchEvent(new PointerEvent('pointerenter'));
  entered?.openEditor?.(editor);
  // No frame passes between the two events and this line, so pointing at a table or going into it
  // has to draw it at once.
  expect([showsCells(pointed), showsCells(entered)]).toEqual([true, true]);
  // The third table leaves the view while it still waits. It must then lose both its turn and its
  // sheet.
  if (moved) moved.x = 1e6;
  await expect.poll(() => page.isBehind).toBe(false);
  expect([moved?.isDrawn, moved?.element.checkVisibility()]).toEqual([false, false]);
});

test('what lies around the view waits until all tables in it are there', async () => {
  // The extra shape begins at x = 5000: outside the 4000 that show, but inside the 6000 that are
  // to be drawn.
  const { page } = await openSheets([box('beside', 5000, 0)]);
  const isOver = () => page.setDrawnArea({ x: 0, y: 0, width: 6000, height: 3000 }, { x: 0, y: 0, width: 4000, height: 3000 }, 100);
  const beside = page.getComponentByCID('beside');
  // Each check of the condition also does the next piece of work. While tables in view are still
  // missing, the shape beside them must not be drawn.
  while (!isOver()) if (page.isBehind) expect(beside?.isDrawn).toBe(false);
  expect(beside?.isDrawn).toBe(true);
});

test('a table that shows comes before all that lie around the view, also when it lies on top of them', async () => {
  const { page } = await openSheets();
  const last = page.getComponentByCID('t99') as QZ_Component;
  expect(last.isDrawn).toBe(false);
  // What shows is only the box of the last table, while the area to draw holds all hundred. A
  // single call must choose that table first.
  page.setDrawnArea({ x: 0, y: 0, width: 4000, height: 3000 }, last.outerBox, 100);
  expect(last.isDrawn).toBe(true);
});

test('where each frame takes long, what lies around the view comes with a few of them', async () => {
  const { editor, page } = await openColumn();
  // Each reading of the clock is 100 ms later than the one before, so a frame seems to last at
  // least that long. The pace is then at least 100 / 16 - 1 = 5.25, which gives 42 pixels a frame
  // and fills the margin of 500 in about 12 frames. At the slowest pace of 8 pixels it would take
  // over 60, and only 20 are allowed.
  let now = performance.now();
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => {
    now += 100;
    return now;
  });
  // The clock belongs to the whole window. It is given back even if the test fails, as later tests
  // time their drawing by it.
  onTestFinished(() => clock.mockRestore());
  editor.zoomTo(0.2);
  for (let frame = 0; frame < 20; frame++) await nextFrame();
  expect(page.drawnArea).toEqual(editor.areaAround(500));
});

test('a fast pan right after a zoom soon has several frames of its way drawn ahead', async () => {
  const { editor, page } = await openColumn();
  editor.zoomTo(0.2);
  await nextFrame();
  for (let frame = 0; frame < 5; frame++) {
    editor.canvas.holder.scrollBy({ top: 100, behavior: 'instant' });
    await nextFrame();
  }
  // 300 pixels are three frames of this pan. Growing by 8 pixels a frame would give only 40 in
  // five frames, so the drawn area has to run ahead in the direction of the movement.
  const { y, height } = editor.areaAround(300);
  expect((page.drawnArea?.y ?? 0) + (page.drawnArea?.height ?? 0)).toBeGreaterThan(y + height);
});

test('a pan does not ask what is far away where it lies: it would wait for each of 100,000', async () => {
  const { editor, drawn, shape } = await openColumn();
  await expect.poll(drawn).toContain('r5');
  // Reading the place of the last shape is what betrays a search through the whole page. The spy
  // comes after the first drawing, which may read it.
  const place = vi.spyOn(shape(299), 'x', 'get');
  editor.canvas.holder.scrollBy({ top: 1500, behavior: 'instant' });
  await expect.poll(drawn).toContain('r19');
  expect(place).not.toHaveBeenCalled();
});

test('a pan right after a zoom shows what it brings into view', async () => {
  const { editor, shape } = await openColumn();
  const { holder } = editor.canvas;
  editor.zoomTo(0.5);
  await nextFrame();
  holder.scrollBy({ top: 300, behavior: 'instant' });
  await nextFrame();
  const { bottom } = holder.getBoundingClientRect();
  const boxOf = (index: number) => shape(index).element.getBoundingClientRect();
  // The lowest shape that is laid out and lies wholly above the lower edge of the canvas, hence
  // one that the scroll has just brought in.
  const lowest =
    Array.from({ length: 300 }, (_, index) => index).findLast((index) => boxOf(index).height > 0 && boxOf(index).bottom < bottom) ?? 0;
  const { x, y } = boxOf(lowest);
  // The browser finds no element where it is clipped away, so a hit shows that the shape can
  // really be seen there, not only that it has a box.
  expect(document.elementFromPoint(x + 5, y + 5)?.closest('.qzWFCompCls')?.id).toBe(`r${lowest}`);
});

test('a page that is printed right after a zoom is whole, also what lies left of its beginning', async () => {
  const { editor, page, drawn, shape } = await openColumn();
  followPrinting(editor);
  shape(0).x = -5000;
  editor.zoomTo(0.5);
  dispatchEvent(new Event('beforeprint'));
  // The canvas has the size of the paper.
  editor.widenDrawnArea();
  // All 300 shapes must still be there: while a print is under way, widening the drawn area does
  // nothing, or it would narrow the page to the size of the paper.
  expect([drawn().length, getComputedStyle(editor.canvas.pages).clipPath]).toEqual([page.childComponents.size(), 'none']);
  // Whether a print is under way is kept once for all editors, so it has to end here or the next
  // test would draw nothing new.
  dispatchEvent(new Event('afterprint'));
});

test('the print of a document does not draw the page, which is not on it', async () => {
  const { editor, drawn } = await openColumn();
  followPrinting(editor);
  const before = drawn();
  // The sheet has to be in the document before the event, since it is what tells this print from
  // one of the page.
  document.body.append(Object.assign(document.createElement('div'), { className: 'pdf-sheet' }));
  dispatchEvent(new Event('beforeprint'));
  expect(drawn()).toEqual(before);
  dispatchEvent(new Event('afterprint'));
});

test('a drag of everything draws and frames only what it brings near, and shows that before the release', async () => {
  const { editor, count, drawn, shape } = await openColumn();
  editor.selectAll();
  expect(outlined().length).toBeLessThan(few);
  const gesture = editor.startMoving({ clientX: 0, clientY: 0 });
  // 20,000 pixels upwards take r201 from y = 20100 to 100, into view, and r1 to -19900, far out of
  // it.
  gesture.move(pointer(-20_000));
  await nextFrame();
  expect(drawn()).toContain('r201');
  expect(drawn()).not.toContain('r1');

  gesture.end();
  await nextFrame();
  // Elements remain for what was near before the drag and for what is near after it, so twice the
  // usual number is allowed, but not 300.
  expect(count('.qzWFCompCls')).toBeLessThan(2 * few);
  expect(outlined().length).toBe(drawn().length);
  expect(outlined()).toContain(Math.round(shape(201).y * editor.SCALE));
});

test('the frames of a selection come with the view, and follow what is not drawn', async () => {
  const { editor, shape } = await openColumn();
  editor.selectItems([shape(200), shape(201)]);
  shape(201).y += 100;
  await nextFrame();
  // Neither shape is drawn, so there are no thin outlines, but the frame is still right: from
  // 20000 to the lower edge of r201 at 20200 + 50 makes 250.
  expect([outlined(), editor.selectorResize.selector?.element.style.height]).toEqual([[], '250px']);
  editor.scrollToComponent(shape(200));
  await expect.poll(() => outlined().length).toBe(2);
  const topOf = (element: Element | null) => element?.getBoundingClientRect().top ?? 0;
  // The path begins half a pixel above the shape, so less than one pixel of difference counts as
  // the same place.
  expect(Math.abs(topOf(document.querySelector('.qz-member-outlines path')) - topOf(shape(200).element))).toBeLessThan(1);
});

test('what was deleted far from the view shows when an undo brings it back near it', async () => {
  const { editor, drawn, shape } = await openColumn();
  QZ_ChangeManager.edit([shape(200)], (component) => editor.removeComponent(component));
  // The view goes to the neighbour, 100 units below the deleted shape, so the place to which the
  // undo returns it is already near.
  editor.scrollToComponent(shape(201));
  await expect.poll(drawn).toContain('r201');
  QZ_ChangeManager.execUndo();
  await expect.poll(drawn).toContain('r200');
});

test('a connector is drawn when its far shapes bring it across the view', async () => {
  const { editor, page, drawn, shape } = await openColumn();
  // The line runs from y = 20050 to 21000, so at first both of its ends are far below the view.
  const ends = { eid: 'line', startComp: attachTo(shape(200), 'bottom'), endComp: attachTo(shape(210), 'top') };
  page.addComponent(Object.assign((await editor.newComponent('QZ_ConnectorPath')) as QZ_Component, ends));
  await nextFrame();
  expect(drawn()).not.toContain('line');
  // Now the line reaches from -4950 to 21000 and crosses the view, though neither shape at its
  // ends is near. What counts is its own extent.
  shape(200).y = -5000;
  await expect.poll(drawn).toContain('line');
  expect(drawn()).not.toContain('r200');
});

test('what the user writes in stays drawn when the view goes away', async () => {
  const { editor, drawn, shape } = await openColumn();
  editor.selectItems([shape(1)]);
  editor.editText();
  // The focus has to be in the shape before the view leaves, since the test is about a shape that
  // is being written in.
  await expect.poll(() => shape(1).element.contains(document.activeElement)).toBe(true);
  editor.scrollToComponent(shape(200));
  await expect.poll(drawn).toContain('r200');
  expect(drawn()).toContain('r1');
});

test('zooming in by keys comes nearer to what is selected', async () => {
  const { editor, shape } = await openColumn();
  editor.selectComponent(shape(0));
  for (let times = 0; times < 15; times++) editor.zoomPlus();
  // Fifteen steps bring the scale to 2.5, and the place of the selection must still be found
  // there.
  expect([editor.SCALE, selectedPlace(editor) !== undefined]).toEqual([2.5, true]);
});
