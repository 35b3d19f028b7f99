/*
 * Checks that a kind inherits its panels, and how a component on a page attached to the document
 * gets drawn: queued assignments, an immediate `renderNow`, a drop that settles later, and a
 * drawing that throws. Most checks read the live DOM, so the page is attached before positions are
 * measured.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { loadKind } from '../components/base/kinds.ts';
import { QZ_Rectangle2 } from '../components/shapes/QZ_Rectangle2.ts';
import { QZ_Page } from './QZ_Page.ts';

beforeEach(() => {
  document.body.innerHTML = '';
  Object.assign(globalThis, { qz_main: {} });
});

const nextFrame = () => new Promise(requestAnimationFrame);

test('a kind that extends another one has its panels', async () => {
  const [{ Component: _, ...panels }, { Component: __, ...inherited }] = [await loadKind('QZ_Triangle'), await loadKind('QZ_Triangle2')];
  // Without this, two kinds with no panels at all would pass as equal below.
  expect(Object.values(inherited)).toEqual([expect.any(Function), expect.any(Function)]);
  expect(inherited).toEqual(panels);
});

test('assignments redraw only their own component, once per frame, and moving draws no content', async () => {
  const page = new QZ_Page();
  const [first, second] = ['a', 'b'].map((id) => Object.assign(new QZ_Rectangle2(), { eid: id, cid: id })) as [
    QZ_Rectangle2,
    QZ_Rectangle2,
  ];
  for (const component of [first, second]) page.addComponent(component);
  document.body.append(page.element);
  // The spies come after the page is attached, so the first drawing is not counted.
  const draws = [first, second].map((component) => vi.spyOn(component, 'draw'));
  const counts = () => draws.map((draw) => draw.mock.calls.length);

  for (const size of [20, 30, 40]) Object.assign(first, { fontSize: size, text: `<b>${size}</b>`, x: size });
  expect(counts()).toEqual([0, 0]);
  await nextFrame();
  expect(counts()).toEqual([1, 0]);
  expect([first.element.textContent, first.element.style.left]).toEqual(['40', '40px']);

  Object.assign(first, { x: 1, angle: 90 });
  await nextFrame();
  // A new place or angle leaves `drawnSize` as it was, so `renderNow` sets styles and skips
  // `draw`.
  expect([...counts(), first.element.style.left, first.element.style.rotate]).toEqual([1, 0, '1px', '90deg']);
  second.text = 'now';
  second.renderNow();
  expect(second.element.textContent).toBe('now');
});

test('what is dropped shows where it is, also when it is taken again or moved at once, and then lies there', async () => {
  const page = new QZ_Page();
  const shape = Object.assign(new QZ_Rectangle2(), { eid: 'a', cid: 'a', x: 10 });
  page.addComponent(shape);
  document.body.append(page.element);
  const { element } = shape;
  const shown = () => element.getBoundingClientRect().x - page.element.getBoundingClientRect().x;
  for (const x of [30, 50]) {
    // `hold` keeps an earlier `restsAt`: in the second round `left` is still 10px and `translate`
    // becomes 40px, which shows at 50.
    shape.hold();
    shape.x = x;
    shape.renderNow();
    shape.release();
    expect(shown()).toBe(x);
  }
  // Not held now, but still unsettled: 10px plus a `translate` of 60px.
  shape.x = 70;
  shape.renderNow();
  expect(shown()).toBe(70);
  // Settling comes at a later time, hence the polling; it moves the whole distance into `left`.
  await expect.poll(() => [element.style.left, element.style.translate, shown()]).toEqual(['70px', '', 70]);
});

test('a component that cannot draw what it stores leaves the others standing', () => {
  // The mock also keeps the expected error from reaching the window, where it could fail the run.
  const report = vi.spyOn(globalThis, 'reportError').mockReturnValue();
  const page = new QZ_Page();
  for (const [id, fillColors] of Object.entries({ broken: 7, whole: ['#112233', '#112233'] })) {
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: id, cid: id, text: id, fillColors }));
  }
  expect([page.element.textContent, report.mock.calls.length]).toEqual(['whole', 1]);
});
