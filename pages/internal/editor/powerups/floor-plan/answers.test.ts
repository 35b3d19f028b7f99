import '#styles/index.css';
import { expect, test } from 'vitest';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { flat, openPlan } from '#editor/testing/open-plan.ts';

const answer = (plan: object) => ({ data: { generatedfloorplan: JSON.stringify(plan) } });
const hut = {
  title: 'Hut',
  rooms: [{ label: 'All', type: 'living', x: 0, y: 0, w: 8, h: 6 }],
  items: [{ asset: 'door-single', x: 2, y: 6, r: 0 }],
};

test('what the AI has made takes the place of a plan in one step, names it, and stands where that stood', async () => {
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
  QZ_ChangeManager.execUndo();
  expect([powerUp.getFrameTitle(), plan().rooms.length]).toEqual(['Floor plan', 2]);
  powerUp.sendGenText(answer({ title: 'Nothing', rooms: [] }));
  expect([plan().rooms.length, document.querySelector('.qz-notice')?.textContent]).toEqual([
    2,
    expect.stringContaining('your plan was left unchanged'),
  ]);
});
