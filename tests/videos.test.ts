import { expect, test } from 'vitest';
import { encodeDocument } from '../contract/powerups/document.ts';
import type { QZ_VideoMaker_ID } from '../pages/internal/editor/components/powerups/video/QZ_VideoMaker_ID.ts';
import { Hand } from './harness/Hand.ts';
import { openTogether } from './harness/open-together.ts';

const scene = (id: string, fill: string) => ({
  ...{ id, w: 1000, h: 1000, dur: 1 },
  els: [{ id: `${id}-box`, type: 'shape', x: 100, y: 100, w: 300, h: 300, fill }],
});
const videoData = encodeDocument({ pages: [scene('first', '#ef4444'), scene('last', '#3b82f6')] });
const video = `<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="20" y="20" w="400" h="428"><settings>
  <property name="videoData" type="String">${videoData}</property></settings></component>`;

/** Runs in a window: the colours of the scenes, and which of them shows. */
const seen = () => {
  const { document, page } = (qz_main.editorController?.page?.getComponentByCID('v') ?? {}) as Partial<QZ_VideoMaker_ID>;
  const name = ({ els }: { readonly els: readonly object[] }) => Reflect.get(els[0] ?? {}, 'fill') ?? 'empty';
  return `${document?.pages.map(name).join(' ')}, ${page && name(page)}`;
};

test('two people make one video: each stays in their own scene, and takes back only what they did', async () => {
  const { ada, grace } = await openTogether('Editor', [video]);
  const timelineOf = (window: typeof ada) => window.getByRole('region', { name: 'Timeline' });
  for (const window of [ada, grace]) {
    await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 440, height: 460 }));
    await new Hand(window).doubleClick([300, 380]);
    await timelineOf(window).waitFor();
  }
  await timelineOf(ada)
    .getByRole('button', { name: /^Scene 2/ })
    .click();
  await timelineOf(grace).getByRole('button', { name: 'Add scene' }).click();
  await expect.poll(() => ada.evaluate(seen)).toBe('#ef4444 empty #3b82f6, #3b82f6');

  await timelineOf(ada).getByRole('button', { name: 'Scene', exact: true }).click();
  await ada.getByRole('menuitem', { name: 'Duplicate scene' }).click();
  await expect.poll(() => grace.evaluate(seen)).toBe('#ef4444 empty #3b82f6 #3b82f6, empty');
  await ada.keyboard.press('Control+z');
  await expect.poll(() => grace.evaluate(seen)).toBe('#ef4444 empty #3b82f6, empty');
  await grace.keyboard.press('Control+z');
  await expect.poll(() => ada.evaluate(seen)).toBe('#ef4444 #3b82f6, #3b82f6');

  // Right after a click on a button the keys belong to the stage.
  await ada.keyboard.press('Home');
  await ada.keyboard.press('Space');
  await expect.poll(() => ada.evaluate(seen), { timeout: 10_000 }).toBe('#ef4444 #3b82f6, #3b82f6');
  await timelineOf(ada).getByRole('button', { name: 'Play' }).waitFor();
});
