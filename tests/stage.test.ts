/*
 * Lets two people change the same drawing at overlapping moments and checks that their edits merge
 * and that undo takes back only the person's own change. One component with a red and a blue box
 * opens in both windows. Ada starts a drag, her frames are held, Grace moves both boxes, and only
 * then does Ada let go. Each result is read in a window from the document behind the component, so
 * the checks do not depend on what has been painted.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { Hand } from './harness/Hand.ts';
import { openTogether } from './harness/open-together.ts';

const box = (id: string, x: number, fill: string) => ({ id, type: 'shape', x, y: 100, w: 100, h: 80, fill });
const designData = encodeDocument({ pages: [{ w: 1000, h: 1000, els: [box('red', 100, '#ef4444'), box('blue', 700, '#3b82f6')] }] });
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="20" y="20" w="500" h="528"><settings>
  <property name="designData" type="String">${designData}</property></settings></component>`;

/** A place of the drawing on the page. */
const at = (x: number, y: number) => [20 + x / 2, 48 + y / 2] as const;

/**
 * Answers the x and y of the first page's elements, in the order red, blue.
 */
const places = (window: Page) =>
  window.evaluate(() => {
    const document = Reflect.get(qz_main.editorController?.page?.getComponentByCID('d') ?? {}, 'document');
    return document.pages[0].els.map(({ x, y }: { x: number; y: number }) => [x, y]);
  });

/** On a busy machine the user may act before a frame shows what others have done: the window draws none until the answer is called. */
async function holdFrames(window: Page): Promise<() => Promise<void>> {
  const held = await window.evaluateHandle(() => {
    const { requestAnimationFrame } = globalThis;
    const due: FrameRequestCallback[] = [];
    // The new length that push returns stands in for the numeric handle that callers expect.
    globalThis.requestAnimationFrame = (draw) => due.push(draw);
    return () => {
      // The real function comes back first, so what the held callbacks request next runs as usual.
      globalThis.requestAnimationFrame = requestAnimationFrame;
      for (const draw of due) requestAnimationFrame(draw);
    };
  });
  return () => held.evaluate((release) => release());
}

test('two people work on one drawing at one moment: what both do stays, and each takes back their own', async () => {
  const { ada, grace } = await openTogether('Editor', [design]);
  const hands = [new Hand(ada), new Hand(grace)] as const;
  for (const { window } of hands) await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 560, height: 560 }));
  for (const hand of hands) {
    await hand.doubleClick(at(500, 800));
    await hand.window.getByRole('toolbar', { name: 'Design tools' }).waitFor();
  }

  // The middle of the red box: at(150, 140) is 95, 118 in the window.
  await hands[0].to(at(150, 140));
  await ada.mouse.down();
  await ada.keyboard.down('Alt');
  await hands[0].to(at(150, 340));
  const drawAgain = await holdFrames(ada);
  // Grace moves both of them while Ada holds one.
  await hands[1].click(at(750, 140));
  await grace.keyboard.press('Control+a');
  await hands[1].drag(at(750, 140), at(790, 140), 'Alt');
  await expect
    .poll(() => places(ada))
    .toEqual([
      [140, 100],
      [740, 100],
    ]);
  await ada.mouse.up();
  await ada.keyboard.up('Alt');
  await drawAgain();
  // Red keeps Grace's 40 to the right and Ada's 200 down; blue has only Grace's move.
  const both = [
    [140, 300],
    [740, 100],
  ];
  await expect.poll(() => places(grace)).toEqual(both);
  await expect.poll(() => places(ada)).toEqual(both);

  await grace.keyboard.press('Control+z');
  await expect
    .poll(() => places(ada))
    .toEqual([
      [100, 300],
      [700, 100],
    ]);
  await ada.keyboard.press('Control+z');
  await expect
    .poll(() => places(grace))
    .toEqual([
      [100, 100],
      [700, 100],
    ]);
});
