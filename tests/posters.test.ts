import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import { boxOf } from './harness/box-of.ts';
import { Hand } from './harness/Hand.ts';
import { openStranger } from './harness/open-stranger.ts';
import { openTogether } from './harness/open-together.ts';
import { photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';
import { typeInField } from './harness/type-in-field.ts';

const empty = '<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="40" w="440" h="468"><settings></settings></component>';
const slot = { id: 'slot', type: 'image', x: 100, y: 100, w: 300, h: 300 };
const other = `<component type="QZ_Design_ID" eid="e" cid="e" x="520" y="40" w="300" h="328"><settings>
  <property name="designData" type="String">${encodeDocument({ pages: [{ id: 'page', w: 1000, h: 1000, bg: '#e0f2fe', els: [slot] }] })}</property></settings></component>`;

const inside = (window: Page) => window.locator('#d');
const tools = (window: Page) => window.getByRole('toolbar', { name: 'Design tools' });
const bar = (window: Page) => window.getByRole('toolbar', { name: 'Selection' });
/** A place of the square page, in the window at 100 %. */
const at = (x: number, y: number) => [40 + (x * 440) / 1080, 68 + (y * 440) / 1080] as const;

type Design = { document: { page: number; pages: { id: string; w: number; h: number; els: Record<string, unknown>[] }[] } };
/** The pages as they are stored: how many elements each has. */
const pagesOf = (window: Page, cid = 'd') =>
  window.evaluate((cid) => {
    const design = qz_main.editorController?.page?.getComponentByCID(cid) as unknown as Design | undefined;
    return design?.document.pages.map(({ els }) => els.length);
  }, cid);
const textOf = (window: Page, page: number) =>
  window.evaluate((page) => {
    const design = qz_main.editorController?.page?.getComponentByCID('d') as unknown as Design | undefined;
    return design?.document.pages[page]?.els.find(({ type }) => type === 'text')?.text;
  }, page);

test('two people make a post and a story at once, with pictures and words from elsewhere; who only looks changes nothing', async () => {
  const { app, ada: one, grace: two, user, project, projects } = await openTogether('Editor', [empty, other]);
  for (const window of [one, two]) await window.setViewportSize({ width: 1500, height: 900 });
  for (const window of [one, two]) await window.evaluate(() => qz_main.editorController?.showBox({ x: 0, y: 0, width: 840, height: 560 }));
  const hand = new Hand(one);
  await inside(one).getByRole('button', { name: 'More' }).click();
  await one.getByRole('searchbox', { name: 'Search sizes' }).fill('square');
  await photograph(one, 'sizes');
  await one.keyboard.press('Enter');
  await tools(one).getByRole('button', { name: 'Text' }).click();
  await one.getByRole('menuitem', { name: /^Heading/ }).click();
  await typeInField(one, 'Summer fair');
  await one.keyboard.press('Escape');
  for (const x of [200, 700]) {
    await tools(one).getByRole('button', { name: 'Shape' }).click();
    await one.getByRole('menuitem', { name: 'Rectangle' }).click();
    await hand.drag(at(540, 540), at(x, 850), 'Alt');
  }
  await one.keyboard.down('Shift');
  await hand.click(at(200, 850));
  await one.keyboard.up('Shift');
  await bar(one).getByRole('button', { name: 'Connect' }).click();
  await photograph(one, 'connected');
  await expect.poll(() => pagesOf(two)).toEqual([4]);

  await tools(one).getByRole('button', { name: 'Page', exact: true }).click();
  await one.getByRole('menuitem', { name: 'Duplicate page' }).click();
  await tools(one).getByRole('button', { name: 'Page size' }).click();
  await one.getByRole('button', { name: /^Story/ }).click();
  await photograph(one, 'story');
  await expect.poll(() => pagesOf(two)).toEqual([4, 4]);

  // Grace turns back and writes there, while Ada holds something of the second page.
  const hers = new Hand(two);
  await hers.doubleClick([60, 100]);
  await tools(two).getByRole('tab', { name: 'Page 1' }).click();
  await expect
    .poll(() =>
      inside(two)
        .boundingBox()
        .then((box) => Math.round(box?.width ?? 0)),
    )
    .toBe(440);
  const heading = inside(one).locator('g[data-id]').filter({ hasText: 'Summer fair' });
  const held = await boxOf(heading);
  await one.mouse.move(held.x + 60, held.y + 10);
  await one.mouse.down();
  await one.mouse.move(held.x + 60, held.y - 60, { steps: 4 });
  await hers.doubleClick(at(540, 540));
  await two.keyboard.type('Winter fair');
  await photograph(two, 'writing');
  await one.mouse.move(held.x + 60, held.y - 90, { steps: 4 });
  await one.mouse.up();
  await two.keyboard.type(' in town');
  await two.keyboard.press('Escape');
  for (const window of [one, two]) {
    await expect.poll(() => textOf(window, 0)).toBe('Winter fair in town');
    await expect.poll(() => textOf(window, 1)).toBe('Summer fair');
  }
  await expect.poll(async () => (await inside(one).boundingBox())?.height).toBeGreaterThan(600);

  await one.keyboard.press('Control+a');
  await one.keyboard.press('Control+c');
  await hand.doubleClick([600, 300]);
  await photograph(one, 'other');
  await one.locator('#e .stage-tools').waitFor({ state: 'attached' });
  await one.keyboard.press('Control+v');
  await expect.poll(() => pagesOf(two, 'e')).toEqual([5]);
  const drop = (data: { text?: string; picture?: string }) =>
    one.evaluate(async ({ text, picture }) => {
      const clipboardData = new DataTransfer();
      if (text) clipboardData.setData('text/plain', text);
      if (picture) clipboardData.items.add(new File([await (await fetch(picture)).blob()], 'screen.png', { type: 'image/png' }));
      document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, data);
  await drop({ text: '  Words from elsewhere\nin two lines ' });
  await expect.poll(() => pagesOf(two, 'e')).toEqual([6]);
  await drop({
    picture: 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  });
  await expect.poll(() => pagesOf(two, 'e')).toEqual([7]);
  await photograph(one, 'pasted');
  for (const count of [6, 5, 1]) {
    await one.keyboard.press('Control+z');
    await expect.poll(() => pagesOf(two, 'e')).toEqual([count]);
  }

  await one.keyboard.press('Escape');
  await one.keyboard.press('Escape');
  await hand.doubleClick([530, 54]);
  await one.getByRole('textbox', { name: 'Title' }).waitFor();
  await one.keyboard.type('Fair\n');
  await expect.poll(() => two.locator('#e').getByRole('heading').textContent()).toContain('Fair');

  await save(one);
  await projects.updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await inside(stranger).getByText('fair').first().waitFor();
  await new Hand(stranger).doubleClick([100, 200]);
  await stranger.keyboard.press('Delete');
  await expect.poll(async () => [await tools(stranger).count(), await pagesOf(stranger)]).toEqual([0, [4, 4]]);
  await photograph(stranger, 'visitor');
});
