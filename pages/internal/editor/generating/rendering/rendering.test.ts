/*
 * Drives the render dialog and the placing of its pictures in a browser page. The dialog tests
 * pass a bare object whose `startRender` mock takes the next answer from a list, so the order of
 * the answers must match the order of the presses. The placing test uses a test editor instead,
 * and reads the resulting boxes from its page.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { Renderable, RenderRequest } from '../../components/base/rendering.ts';
import { renderMessage } from '../../components/base/rendering.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { putBeside } from './open-rendering.ts';
import { RenderDialog } from './RenderDialog.ts';

/**
 * The dialog gives the size of this picture as 1 × 1 px; the tests wait for that text to know that
 * a result is shown.
 */
const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
/**
 * The exact name matters: otherwise "Render" would also match "Render again".
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('a picture is asked for, refined and put beside; a failure leads back with its sentence', async () => {
  // One answer for each press: a failure, a picture made without the design, and a picture with
  // nothing to remark. `renderReferenced: false` is what brings the sentence about not having
  // looked at the design.
  const answers = [
    { error: 'Out of paint' },
    { data: { generateddesignrender: dot, renderReferenced: false } },
    { data: { generateddesignrender: dot } },
  ];
  const startRender = vi.fn(async (_request: RenderRequest) => renderMessage(answers.shift() ?? {}, 'generateddesignrender'));
  const place = vi.fn();
  // Neither value can go out as it is: the style is not among those of the component, so the first
  // one is expected, and the prompt is expected to be cut from 900 to 800 characters.
  const last = { style: 'unknown', model: 'brush', prompt: 'p'.repeat(900) };
  const component = {
    startRender,
    lastRenderOpts: last,
    renderCopy: {
      styles: [
        { id: 'one', title: 'One' },
        { id: 'two', title: 'Two' },
      ],
    },
  };
  const snapshot = Promise.resolve({ shown: dot, url: 'there', width: 2, height: 1 });
  // Not awaited, because the buttons have to be pressed while the dialog is open.
  void new RenderDialog({ component: component as never, models: ['brush'], snapshot, place }).open();
  await press('Render');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Out of paint');
  await press('Render');
  await expect.element(page.getByText('1 × 1 px')).toBeVisible();
  await expect.element(page.getByText(/could not look at your design/)).toBeVisible();
  await page.getByRole('textbox', { name: 'Refine' }).fill('darker');
  await press('Render again');
  await expect.poll(() => startRender.mock.calls.length).toBe(3);
  const [first, , refined] = startRender.mock.calls.map(([request]) => request);
  expect(first).toMatchObject({ style: 'one', model: 'brush', prompt: 'p'.repeat(800), snapshotUrl: 'there', snapshotWidth: 2 });
  // The limit of 800 holds for the whole: ". darker" takes 8 characters, so 792 are left for the
  // older words.
  expect(refined?.prompt).toBe(`${'p'.repeat(792)}. darker`);
  await press('Put beside it');
  // The size is that of the rendered picture, not the 2 × 1 of the snapshot.
  expect(place.mock.calls[0]?.[0]).toMatchObject({ imageUrl: dot, width: 1, height: 1 });
});

test('a refinement goes on to hold, cancelling leads back, and a failure leaves the last picture', async () => {
  // The second answer never settles by itself. It rejects only when the signal is aborted, which
  // is how the test knows that Cancel reaches the request.
  const answers = [
    async () => ({ data: { generateddesignrender: dot } }),
    (signal?: AbortSignal) => new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
    async () => ({ data: { generateddesignrender: dot } }),
    async () => ({ error: 'Out of paint' }),
  ];
  const startRender = vi.fn(async (_request: RenderRequest, signal?: AbortSignal) =>
    renderMessage((await answers.shift()?.(signal)) ?? {}, 'generateddesignrender'),
  );
  const snapshot = Promise.resolve({ shown: dot, url: 'there', width: 2, height: 1 });
  const component = { startRender, lastRenderOpts: { style: '', model: '', prompt: 'Wood' } };
  void new RenderDialog({ component: component as never, models: [], snapshot, place: vi.fn() }).open();
  const refine = page.getByRole('textbox', { name: 'Refine' });
  await press('Render');
  await refine.fill('warmer');
  await press('Render again');
  await press('Cancel');
  // A cancelled refinement stays in its field to be sent again; only a successful one empties it.
  await expect.element(refine).toHaveValue('warmer');
  await press('Render again');
  await expect.element(refine).toHaveValue('');
  await refine.fill('larger');
  await press('Render again');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Out of paint');
  await expect.element(page.getByRole('textbox', { name: 'Prompt' })).toHaveValue('Wood. warmer. larger');
  // The second and third prompts are equal, since "warmer" was not added for good by the cancelled
  // request. "larger" then builds on the prompt that succeeded.
  expect(startRender.mock.calls.map(([{ prompt }]) => prompt)).toEqual(['Wood', 'Wood. warmer', 'Wood. warmer', 'Wood. warmer. larger']);
  await press('Last picture');
  await expect.element(page.getByText('1 × 1 px')).toBeVisible();
  await press('Close');
});

test('each picture comes to a free place beside what it shows, also when a co-editor has deleted that', async () => {
  const stored = '<component type="QZ_Rectangle2" eid="w" cid="w" x="40" y="20" w="300" h="200"><settings></settings></component>';
  const { editor } = await openTestEditor({
    page: `<component type="Page" w="0" h="0"><settings></settings><children>${stored}</children></component>`,
  });
  const board = editor.page as QZ_Page;
  const component = board.getComponentByCID('w') as QZ_Component;
  // The clip box starts 30 below the component's top and is 30 less high, as if a title stood
  // there. The pictures are therefore expected at y 50, not 20.
  const shown = Object.assign(component, { getClipRect: () => ({ x: 40, y: 50, width: 300, height: 170 }) }) as Renderable;
  await putBeside(editor, shown, board, { imageID: 'one', width: 600, height: 300 });
  // From here on the component is no longer on the page, but its box still says where the next
  // picture belongs.
  QZ_ChangeManager.edit([component], () => editor.removeComponent(component));
  await putBeside(editor, shown, board, { imageID: 'two', width: 600, height: 300 });
  // Both are 300 wide like the component, and 300 × 300 / 600 = 150 high. The first stands 80
  // after the component's right edge at 340, the second 80 after the first, which ends at 720.
  const pictures = board.childComponents.data.map((each) => [each.x, each.y, each.width, each.height]);
  expect(pictures).toEqual([
    [420, 50, 300, 150],
    [800, 50, 300, 150],
  ]);
  // Without editing rights the picture is not added, and the notice is shown instead.
  Object.assign(editor, { EDITOR: false });
  await putBeside(editor, shown, board, { imageID: 'three', width: 600, height: 300 });
  await expect.element(page.getByText('You can only look at this project now. The picture is in its library.')).toBeVisible();
  expect(board.childComponents.data).toHaveLength(2);
});

test('without a picture of the component nothing can be rendered', async () => {
  const component = { startRender: vi.fn() };
  const snapshot = Promise.reject(new Error(''));
  void new RenderDialog({ component: component as never, models: [], snapshot, place: vi.fn() }).open();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The picture could not be made. Close and try again.');
  await expect.element(page.getByText('Could not draw the picture')).toBeVisible();
  // Without a snapshot there is nothing to send, so the button must stay disabled.
  await expect.element(page.getByRole('button', { name: 'Render', exact: true })).toBeDisabled();
  await press('Close');
});
