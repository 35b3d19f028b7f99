import sharp from 'sharp';
import { amount, type Benchmark } from './benchmark.ts';
import { longestTask, noteLongTasks, noticed } from './support/long-tasks.ts';
import { photoPage } from './support/photo-page.ts';
import { startSignedIn } from './support/start-signed-in.ts';
import { dragWholeBoard, letGo } from './support/whole-board.ts';

const { page, service, user, addBoard, addressOf, end } = await startSignedIn();
const places = Array.from({ length: amount(300, 10) }, (_, index) => ({
  x: (index % 20) * 440,
  y: Math.floor(index / 20) * 340,
  width: 400,
  height: 300,
}));
await addBoard('photos', photoPage(places, places.length));
for (const index of places.keys()) {
  const background = { r: index % 256, g: (index * 7) % 256, b: 120 };
  const photo = await sharp({ create: { width: 2000, height: 1500, channels: 3, background } })
    .jpeg()
    .toBuffer();
  await service.upload(user, 'upload', { project: 'photos', uid: `p${index}`, filename: 'photo.jpg' }, new Uint8Array(photo));
}
await noteLongTasks(page);

/**
 * The longest time for which the window stands still while a board of 300 photos opens as a whole, and all of them are dragged and put back.
 * It takes less than 50 ms, of which the browser does not tell.
 */
export default {
  limit: 1,
  pairs: 7,
  async ours() {
    await page.goto(await addressOf('mindcove-editorview', 'photos'));
    const photos = page.locator('.qzImageComp img');
    await photos.nth(places.length - 1).waitFor();
    await page.waitForTimeout(amount(1000, 100));
    await dragWholeBoard(page, photos);
    await letGo(page);
    return longestTask(page);
  },
  bare: noticed,
  tearDown: end,
} satisfies Benchmark;
