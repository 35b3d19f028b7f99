import sharp from 'sharp';
import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { photoPage } from './support/photo-page.ts';
import { startSignedIn } from './support/start-signed-in.ts';

const { page, service, user, projects, addressOf, end } = await startSignedIn();
const places = Array.from({ length: amount(300, 10) }, (_, index) => ({
  x: (index % 20) * 440,
  y: Math.floor(index / 20) * 340,
  width: 400,
  height: 300,
}));
const data = '<qzproject><page eid="first" pageName="First"></page></qzproject>';
await projects.create(user, { id: 'photos', title: 'Photos', projectType: 'uidrawing', drawingType: 'mindcove', data });
for (const index of places.keys()) {
  const background = { r: index % 256, g: (index * 7) % 256, b: 120 };
  const photo = await sharp({ create: { width: 2000, height: 1500, channels: 3, background } })
    .jpeg()
    .toBuffer();
  await service.upload(user, 'upload', { project: 'photos', uid: `p${index}`, filename: 'photo.jpg' }, new Uint8Array(photo));
}
await projects.savePage(user, { eid: 'first', name: 'First', projectid: 'photos', data: photoPage(places, places.length) });
await noteLongTasks(page);

/** The longest time for which the window stands still while a board of 300 photos opens as a whole, and all of them are dragged and put back. */
export default {
  limit: 1.3,
  pairs: 5,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'photos'));
    const photos = page.locator('.qzImageComp img');
    await photos.nth(places.length - 1).waitFor();
    await page.waitForTimeout(1000);
    await page.keyboard.press('Control+a');
    const { x, y } = (await photos.nth(places.length >> 1).boundingBox()) ?? { x: 0, y: 0 };
    await page.mouse.move(x + 5, y + 5);
    await page.mouse.down();
    await page.mouse.move(x + 65, y + 45, { steps: 20 });
    await page.mouse.up();
    await page.waitForTimeout(500);
    await page.keyboard.press('Control+z');
    await page.waitForTimeout(1000);
    // Else it would ask whether to leave what is not saved yet.
    await page.evaluate(() => Reflect.get(globalThis, 'qz_main').letGo?.());
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
