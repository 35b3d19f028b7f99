import '../../../../styles/index.css';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { RenderRequest } from '../../components/base/rendering.ts';
import { renderMessage } from '../../components/base/rendering.ts';
import { RenderDialog } from './RenderDialog.ts';

const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('a picture is asked for, refined and put beside; a failure leads back with its sentence', async () => {
  const answers = [
    { error: 'Out of paint' },
    { data: { generateddesignrender: dot, renderReferenced: false } },
    { data: { generateddesignrender: dot } },
  ];
  const startRender = vi.fn(async (_request: RenderRequest) => renderMessage(answers.shift() ?? {}, 'generateddesignrender'));
  const place = vi.fn();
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
  expect(refined?.prompt).toBe(`${'p'.repeat(792)}. darker`);
  await press('Put beside it');
  expect(place.mock.calls[0]?.[0]).toMatchObject({ imageUrl: dot, width: 1, height: 1 });
});

test('without a picture of the component nothing can be rendered', async () => {
  const component = { startRender: vi.fn() };
  const snapshot = Promise.reject(new Error(''));
  void new RenderDialog({ component: component as never, models: [], snapshot, place: vi.fn() }).open();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The picture could not be made. Close and try again.');
  await expect.element(page.getByText('Could not draw the picture')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Render', exact: true })).toBeDisabled();
  await press('Close');
});
