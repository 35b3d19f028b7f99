/*
 * Checks in a browser how a board's background, pattern and title behave, from the settings dialog
 * down to the stored markup. The pattern tests open a board, wait for its `gridController`, then
 * change the zoom, the view or the window and read the styles of `.board-pattern`. As drawing is
 * queued, they poll for a result or read it two frames later. The title tests run against a fake
 * `QZ_ProjectManager`, so no renaming reaches a service.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { holds } from '#common/utils/geometry.ts';
import '#styles/index.css';
import { QZ_ProjectManager } from '#common/managers.ts';
import { openTestBoard } from '../../testing/openTestBoard.ts';

// Vitest hoists this above the imports, so the board's own modules get the fake as well. The
// spread keeps the other exports of the module real.
vi.mock('#common/managers.ts', async (original) => ({
  ...(await original<object>()),
  QZ_ProjectManager: { rename: vi.fn(), addActivity: async () => {} },
}));

/**
 * Compared as one whole string: the order of the attributes and the double spaces count too.
 */
const stored = (color = '#ffffff', type = 'color') =>
  `<pageCommon  snapToGrid='false'  snapToComponents='true'  snapPos='5'  backgroundColor='${color}'  backgroundColorTransparent='#ffffff'  backgroundType='${type}'  ></pageCommon>`;

// A `snapPos` of "abc" comes back as 5, the type `image` as `color` without its picture, `url(x)`
// as #ffffff, and the quote in `a'b` as `&#039;`, since the values are written in single quotes.
test.each([
  ['', stored()],
  ['backgroundColorTransparent="undefined" snapPos="abc"', stored()],
  ['backgroundType="image" backgroundImage="a.png" backgroundcolor="#112233"', stored('#112233')],
  [`backgroundType="a'b" backgroundColor="url(x)"`, stored('#ffffff', 'a&#039;b')],
])('the settings %s are written back sound', async (attributes, xml) => {
  const { editor } = await openTestBoard('', `<pageCommon ${attributes}></pageCommon>`);
  expect((await editor.use('gridController'))?.getXML()).toBe(xml);
});

test('colour and pattern are saved as they are picked, and the pattern is wherever the view goes', async () => {
  const { editor } = await openTestBoard();
  // Not awaited, so that the clicks below can go on while the dialog is open.
  void (await editor.use('gridController'))?.openGridDialog();
  await screen.getByRole('button', { name: '#e6f1fb' }).click();
  await screen.getByRole('button', { name: 'Lines' }).click();
  await screen.getByRole('button', { name: 'Done' }).click();
  await editor.saving;
  // The size shows that the lines were saved: `selectGridPattern` gives them 100, but dots 50.
  expect(editor.projectObj?.data).toMatch(/backgroundColor="#e6f1fb".*<grid [^>]*size="100"/i);
  // The ground of what lies on the board has the same.
  const { holder, pages } = editor.canvas;
  const colours = [getComputedStyle(holder), getComputedStyle(pages, '::before')].map(({ backgroundColor }) => backgroundColor);
  expect(colours).toEqual(['rgb(230, 241, 251)', 'rgb(230, 241, 251)']);
  // Much farther than the 1500 pixels or so that the pattern reaches beyond the view, so this
  // passes only if the mesh has moved along.
  editor.centerOn({ x: -30_000, y: 40_000 });
  const covers = () => {
    // The defaults make a missing pattern fail, as a left of 1 is not at or below 0.
    const { left = 1, top = 1, right = 0, bottom = 0 } = document.querySelector('.board-pattern')?.getBoundingClientRect() ?? {};
    return left <= 0 && top <= 0 && right >= innerWidth && bottom >= innerHeight;
  };
  await expect.poll(covers).toBe(true);
});

/** A zoom that is read at leisure: on a busy machine it would be at its end before. */
function holdZoom(): void {
  // Only `setTimeout` stands still. `requestAnimationFrame` has to stay real, or `twoFrames` would
  // never resolve.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => {
    // What still waits runs before the real clock is back; otherwise it would be lost with the
    // fake one.
    vi.runOnlyPendingTimers();
    vi.useRealTimers();
  });
}
const twoFrames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

test('the pattern fills the view at each step of a zoom, and as one pans right after it', async () => {
  const { editor } = await openTestBoard('', '<grid type="mesh" meshType="dotted" size="50" lineColor="#cccccc"></grid>');
  await editor.use('gridController');
  holdZoom();
  const painted = async () => {
    await twoFrames();
    const mesh = document.querySelector('.board-pattern') as HTMLElement;
    const { left, top } = mesh.getBoundingClientRect();
    // The four numbers are relative to the corner of the mesh, so its place on the screen is added
    // before they are compared with the holder. Without the property all four are 0.
    const [x = 0, y = 0, width = 0, height = 0] =
      mesh.style
        .getPropertyValue('--painted')
        .match(/[-\d.]+/g)
        ?.map(Number) ?? [];
    return { isWhole: holds({ x: left + x, y: top + y, width, height }, editor.canvas.holder.getBoundingClientRect()), width };
  };
  for (const scale of [0.8, 0.5, 1.5]) {
    editor.zoomTo(scale);
    const { isWhole, width } = await painted();
    // The width has a limit as well, since a far too large area would also hold the view: in a
    // window of 1000 pixels it must stay below 1100.
    expect([isWhole, width < innerWidth * 1.1]).toEqual([true, true]);
  }
  editor.canvas.holder.scrollBy({ left: 400, top: -300, behavior: 'instant' });
  expect((await painted()).isWhole).toBe(true);
});

test('dots fade as one zooms out, and none is added or left out on the way', async () => {
  const { editor } = await openTestBoard('', '<grid type="mesh" meshType="dotted" size="50" lineColor="#cccccc"></grid>');
  await editor.use('gridController');
  // As on a light board, whatever the one before it was.
  editor.canvas.holder.style.setProperty('--board-pattern', '100%');
  const look = () => {
    const { backgroundImage, backgroundSize } = getComputedStyle(document.querySelector('.board-pattern') as Element);
    // The strength is read from the alpha of the computed colour; a colour without one is opaque
    // and counts as 1.
    const strength = backgroundImage === 'none' ? 0 : Number(/\/ ([\d.]+)\)/.exec(backgroundImage)?.[1] ?? 1);
    // Divided by the zoom, the distance is in units of the board: 50 at each step means that no
    // dots were thinned out.
    return { strength, distance: Math.round(Number.parseFloat(backgroundSize) / editor.SCALE) };
  };
  // At 0.6 the dots lie 30 pixels apart, which is 0.75 of the 40 where fading begins: (0.75 -
  // 0.25) / 0.75 gives 0.67. At 0.15 it is 7.5 pixels, less than a quarter of 40, so nothing is
  // left.
  for (const [scale, strength] of [
    [1, 1],
    [0.6, 0.67],
    [0.4, 0.33],
    [0.25, 0.08],
  ] as const) {
    editor.zoomTo(scale);
    await expect.poll(look).toEqual({ strength: expect.closeTo(strength, 1), distance: 50 });
  }
  editor.zoomTo(0.15);
  await expect.poll(() => look().strength).toBe(0);
});

test('a window that grows right after a zoom shows the pattern also in its new part', async () => {
  const { editor } = await openTestBoard('', '<grid type="mesh" meshType="line" size="100" lineColor="#cccccc"></grid>');
  await editor.use('gridController');
  holdZoom();
  const root = document.body.firstElementChild as HTMLElement;
  const clip = async () => {
    await twoFrames();
    return getComputedStyle(document.querySelector('.board-pattern') as Element).clipPath;
  };
  root.style.height = '50vh';
  await clip();
  editor.zoomTo(0.8);
  expect(await clip()).not.toBe('none');
  root.style.height = '100vh';
  // The clip that was set at half the height would cut the pattern off in the lower half.
  expect(await clip()).toBe('none');
});

test.each([
  ['   ', 'Project title cannot be empty'],
  ['x'.repeat(201), 'Project title cannot exceed 200 characters'],
])('a title that is none is refused %#', async (title, refusal) => {
  const { editor } = await openTestBoard();
  // Kept as a promise, because the notice has to be seen and confirmed while the renaming is still
  // under way.
  const renaming = editor.renameProject(title);
  await expect.element(screen.getByText(refusal)).toBeVisible();
  await screen.getByRole('button', { name: 'OK', exact: true }).click();
  expect([await renaming, editor.projectObj?.title]).toEqual([false, 'Test']);
});

// Only "updated" changes the title and tells the others through `changeSync`; the callback runs
// once in either case.
test.each([
  ['updated', 'Retro', 1],
  ['refused', 'Test', 0],
])('when the service answers “%s” the title is %s', async (answer, title, told) => {
  const { editor } = await openTestBoard();
  const [changeSync, callback] = [vi.fn(), vi.fn()];
  Object.assign(qz_main, { rtc: { changeSync, memberCollection: { data: [] } } });
  vi.mocked(QZ_ProjectManager.rename).mockResolvedValue(answer as never);
  await editor.setProjectTitle('Retro', callback);
  expect([editor.projectObj?.title, changeSync.mock.calls.length, callback.mock.calls.length]).toEqual([title, told, 1]);
});
