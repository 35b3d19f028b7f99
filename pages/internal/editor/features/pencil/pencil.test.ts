/*
 * Drives the pencil through its buttons and real pointer drags, then looks at the components on
 * the page and the messages in canvas.sent. The setup makes a new canvas for each test and turns
 * the draw mode on, waiting because the controller is loaded on first use. The last test goes the
 * other way and feeds the receiver with strokes of co-editors.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '#styles/index.css';
import { page as screen, userEvent } from 'vitest/browser';
import type { QZ_Draw } from '../../components/lines/QZ_Draw.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { canvasAtHand } from '../../testing/canvas-at-hand.ts';
import { pencil } from './feature.ts';

let canvas: Awaited<ReturnType<typeof canvasAtHand>>;
const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
const drawings = () => canvas.page.childComponents.data as QZ_Draw[];
const strokes = () => document.querySelectorAll('.editor-stroke');

/** Down the left side and along the bottom of a square. */
async function drawCorner(left = 100) {
  const down = [100, 140, 180, 200].map((y) => ({ x: left, y }));
  await canvas.drag(...down, ...[20, 60, 100].map((x) => ({ x: left + x, y: 200 })));
  // A stroke is removed once the picture of its component has been decoded or has failed, so none
  // left means that the drawing has taken over.
  await vi.waitUntil(() => strokes().length === 0, 30_000);
}

beforeEach(async () => {
  canvas = await canvasAtHand(pencil);
  await press('Draw');
  await vi.waitUntil(() => qz_main.drawController?.DRAWMODE, 30_000);
});

test('a stroke becomes one drawing where it was drawn, and co-editors follow it', async () => {
  await drawCorner();
  // The points run from 100 to 200. A width of 3 adds ceil(3 / 2) + 1 = 3 on each side, hence a
  // start of 97 and a size of 106.
  expect(drawings().map(({ NAME, x, y, width, height }) => [NAME, x, y, width, height])).toEqual([['QZ_Draw', 97, 97, 106, 106]]);
  expect([canvas.editor.selectedItems.length, canvas.page.undo.length]).toEqual([1, 1]);
  const told = canvas.sent.filter((change) => change.type === 'updateDraw');
  // The corner has seven points: the first is the press, the other six are moves.
  expect(told.map(({ event }) => event)).toEqual(['mousedown', ...Array(6).fill('mousemove'), 'mouseup']);
  expect(told[2]).toMatchObject({
    x: 100,
    y: 180,
    origX: 100,
    origY: 100,
    last_mouseX: 100,
    last_mouseY: 140,
    strokeStyle: 'rgba(51,51,51,1)',
  });
});

test('the eraser takes whole strokes that it touches, and leaves those whose box it only passes', async () => {
  await drawCorner();
  await drawCorner(300);
  await press('Eraser');
  // Stays 10 units from the left side and 20 from the bottom one, beyond the reach of the eraser
  // though inside the box.
  await canvas.drag({ x: 110, y: 110 }, { x: 190, y: 180 });
  expect(drawings().length).toBe(2);
  // Crosses the bottom side of the second corner at 350, 200.
  await canvas.drag({ x: 350, y: 120 }, { x: 350, y: 260 });
  expect(drawings().map(({ x }) => x)).toEqual([97]);
  QZ_ChangeManager.execUndo();
  expect(drawings().length).toBe(2);
});

test('afterwards a drawing is taken by its ink, also when it is flipped', async () => {
  await drawCorner();
  await userEvent.keyboard('{Escape}');
  const selectedAt = async (x: number) => {
    canvas.editor.clearSelection();
    await canvas.drag({ x, y: 130 });
    return canvas.editor.selectedItems.length;
  };
  // At a height of 130 the ink is near 100, and 199 is empty space inside the box. The flip swaps
  // the two.
  expect([await selectedAt(199), await selectedAt(101)]).toEqual([0, 1]);
  await screen.getByRole('toolbar').getByRole('button', { name: 'Flip' }).click();
  expect([await selectedAt(101), await selectedAt(199)]).toEqual([0, 1]);
});

test('the strokes of two co-editors stay apart, and go when they end', async () => {
  const hear = (sessionID: string, fields: object, pageid = 'page') => {
    const changeobj = { type: 'updateDraw', event: 'mousemove', origX: 0, origY: 0, lineWidth: 2, strokeStyle: 'red', ...fields };
    pencil.receivers?.changesync?.({ changeobj, pageid, sessionID } as never, '');
  };
  hear('ada', { x: 50, y: 10 });
  hear('grace', { x: 10, y: 70 });
  hear('alan', { x: 10, y: 10 }, 'another page');
  hear('ada', { x: 90, y: 20 });
  // Each line starts at 0, so the widths are 90 for ada and 10 for grace. The stroke for another
  // page does not show.
  expect([...strokes()].map((stroke) => (stroke.firstChild as SVGPathElement).getBBox().width)).toEqual([90, 10]);
  hear('ada', { event: 'mouseup' });
  await vi.waitUntil(() => strokes().length === 1, 30_000);
});
