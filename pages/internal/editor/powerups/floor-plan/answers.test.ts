/*
 * Drives the two ways in which the AI meets a floor plan, in an editor that holds a real one. The
 * first test hands finished answers to the power-up and reads back its title, its rooms and the
 * notice on the page. The second goes through the toolbar and holds an upload open while the
 * selection moves to another plan.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { flat, openPlan } from '#editor/testing/open-plan.ts';
import { QZ_FloorPlan_IDQuickSettings } from './panels.ts';

const answer = (plan: object) => ({ data: { generatedfloorplan: JSON.stringify(plan) } });
const hut = {
  title: 'Hut',
  rooms: [{ label: 'All', type: 'living', x: 0, y: 0, w: 8, h: 6 }],
  items: [{ asset: 'door-single', x: 2, y: 6, r: 0 }],
};

test('what the AI has made takes the place of a plan in one step, names it, and stands where that stood', async () => {
  // Ten units to the right, so that the place is tested too: the room of the hut goes from x 0 to
  // 10, and its door from 2 to 12.
  const { powerUp, plan } = await openPlan({
    ...flat,
    rooms: flat.rooms.map((room) => ({ ...room, x: room.x + 10 })),
    items: [],
    labels: [],
  });
  powerUp.sendGenText(answer(hut));
  expect([powerUp.getFrameTitle(), plan().rooms, plan().items, plan().labels]).toMatchObject([
    'Hut',
    [{ x: 10, w: 8 }],
    [{ x: 12, y: 6 }],
    [],
  ]);
  // One undo has to bring back both the title and the two rooms.
  QZ_ChangeManager.execUndo();
  expect([powerUp.getFrameTitle(), plan().rooms.length]).toEqual(['Floor plan', 2]);
  // An answer without rooms ends before anything is put into the plan, and as that is not blank,
  // the notice says it was left unchanged.
  powerUp.sendGenText(answer({ title: 'Nothing', rooms: [] }));
  expect([plan().rooms.length, document.querySelector('.qz-notice')?.textContent]).toEqual([
    2,
    expect.stringContaining('your plan was left unchanged'),
  ]);
});

test('a picture that arrives when another plan is selected does not go with the wish for that', async () => {
  const { editor, powerUp } = await openPlan();
  const other = (await editor.newComponent('QZ_FloorPlan_ID')) as typeof powerUp;
  // A real click would open the file dialog of the browser. The files go through a DataTransfer
  // because an input takes only a FileList.
  const choosing = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function choose(this: HTMLInputElement) {
    const transfer = new DataTransfer();
    transfer.items.add(new File([], 'plan.png', { type: 'image/png' }));
    this.files = transfer.files;
    this.dispatchEvent(new Event('change'));
  });
  onTestFinished(() => choosing.mockRestore());
  // Taken out of the promise, so that the upload ends only after the other plan is selected.
  let store = (_stored: object) => {};
  const stored = new Promise<object>((resolve) => {
    store = resolve;
  });
  const addFiles = vi.fn(() => [stored]);
  vi.spyOn(editor, 'use').mockImplementation(async () => ({ addFiles }) as never);
  const toolbar = new QZ_FloorPlan_IDQuickSettings(editor);
  const attach = () => toolbar.element.querySelector<HTMLElement>('[aria-label*="icture"]');
  const select = (plan: typeof powerUp) => {
    toolbar.show([plan]);
    toolbar.ask({ type: 'createai' });
  };
  select(powerUp);
  attach()?.click();
  await vi.waitFor(() => expect(addFiles).toHaveBeenCalled(), 30_000);
  select(other);
  store({ image: { id: 'a', name: 'plan.png' } });
  await stored;
  // A timer runs after the promise callbacks that are already waiting, so the toolbar has had its
  // chance to take the picture wrongly.
  await new Promise((resolve) => setTimeout(resolve));
  expect(attach()?.ariaLabel).toBe('Attach a picture of a floor plan to recreate');
});
