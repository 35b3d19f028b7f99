import pixelmatch from 'pixelmatch';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import type { PowerUp } from '#editor/powerups/base/PowerUp.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';

const stage = await Stage.share();

/** `QZ_ROUNDS=80` is the long form; `QZ_SEED` gives other edits. */
const rounds = Number(process.env.QZ_ROUNDS ?? 4);
const firstSeed = Number(process.env.QZ_SEED ?? 1);

test('whatever two people do to a design at once, through outages, both have the same text and see the same picture', async () => {
  const windows = await Windows.start(stage, { drawingType: 'mindcove' });
  onTestFinished(() => windows.end());
  await windows.openWith(['QZ_Design_ID'], { seed: firstSeed });
  await windows.openForEditors(['grace'], firstSeed);
  for (let round = 0; round < rounds; round++) {
    const using = windows.pages.map((page) => page.evaluate(() => hands.actOften(40, 'designs')));
    await windows.pages[round % 2]?.evaluate(() => hands.loseConnection(200));
    await Promise.all(using);
    await expect.poll(() => windows.differences(() => []), { message: `round ${round}` }).toEqual([]);
    const [first, second] = await Promise.all(windows.pages.map(painted));
    expect([second?.info.width, second?.info.height]).toEqual([first?.info.width, first?.info.height]);
    const { width = 0, height = 0 } = first?.info ?? {};
    expect(pixelmatch(first?.data as Buffer, second?.data as Buffer, undefined, width, height, { threshold: 0.1 })).toBe(0);
  }
});

/** The design alone, whatever lies over it. */
async function painted(window: Page) {
  await window.waitForFunction(() => {
    const editor = hands.main.editorController;
    const design = editor.page?.getComponentByCID('QZ_Design_ID') as PowerUp | undefined;
    // One window may have more room than the other.
    if (editor.SCALE !== 0.5) editor.zoomTo(0.5);
    if (design) editor.showBox(design);
    return design?.isDrawn && design.embedLoaded;
  });
  const style = '* { visibility: hidden !important; } svg.design-page, svg.design-page * { visibility: visible !important; }';
  const picture = await window.locator('svg.design-page').screenshot({ animations: 'disabled', style });
  return sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
}
