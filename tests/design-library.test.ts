/*
 * Places ready-made pieces from the library into a design that two editors have open, and checks
 * the result mostly in the other editor's window. `shown` reads the design's document out of a
 * page, and `wordsOf` narrows that to its texts. The steps build on each other: the colours are
 * tried on the menu that was placed first, and undo must lead back to exactly that state before
 * the diagram is added.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { DesignDocument, DesignElement, ElementOf } from '#contract/powerups/design.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openTogether } from './harness/open-together.ts';

/**
 * One empty page, so the first whole page taken from the library can fill it and leave the count
 * at 1.
 */
const designData = encodeDocument({ pages: [{ id: 'page', w: 1080, h: 1350, bg: '#ffffff', els: [] }] });
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="40" y="20" w="540" h="703"><settings>
  <property name="designData" type="String">${designData}</property></settings></component>`;

/** The page that shows, and how many there are. */
const shown = (window: Page) =>
  window.evaluate(() => {
    const design = qz_main.editorController?.page?.getComponentByCID('d') as { readonly document?: DesignDocument } | null | undefined;
    // If the component or its document is not there yet, the defaults give a count of 0 and no
    // elements, so a poll tries again instead of failing on an error.
    const { pages = [], page = 0 } = design?.document ?? {};
    return { count: pages.length, bg: pages[page]?.bg, els: (pages[page]?.els ?? []) as DesignElement[] };
  });
const wordsOf = async (window: Page) => (await shown(window)).els.flatMap((element) => (element.type === 'text' ? element.text : []));

test('pieces come onto a page for everybody, a box takes its line along, and a card recolours the page in one step', async () => {
  const { ada, grace } = await openTogether('Editor', [design], { QZ_AI: 'off' });
  const panel = ada.getByRole('complementary', { name: 'Library' });
  const openPack = async (name: string) => {
    await panel.getByRole('button', { name: 'Pack' }).click();
    await ada.getByRole('dialog', { name: 'Packs' }).getByRole('button', { name, exact: true }).click();
  };
  const take = (name: string) => panel.getByRole('button', { name, exact: true }).first().click();
  await ada.evaluate(() => qz_main.editorController?.selectItems([qz_main.editorController.getComponentById('d') as never]));
  await ada.getByRole('button', { name: 'Library', exact: true }).first().click();

  await openPack('Whole pages');
  await take('Menu');
  await expect.poll(() => wordsOf(grace)).toContain('STARTERS');
  await expect.poll(async () => (await shown(grace)).count).toBe(1);

  // Another page covers nobody's work.
  await take('Quote post');
  await expect.poll(async () => (await shown(ada)).count).toBe(2);
  await ada.keyboard.press('Control+z');
  await expect.poll(async () => (await shown(ada)).count).toBe(1);

  const before = await shown(ada);
  await panel.getByRole('tab', { name: 'Colours' }).click();
  await take('Night');
  await expect.poll(async () => (await shown(grace)).bg).toBe('#101a2e');
  // Kept to show that a card gives the same colours whichever card came before it: Night after
  // Leaf must equal Night alone.
  const night = await shown(grace);
  await take('Leaf');
  await expect.poll(async () => (await shown(grace)).bg).toBe('#fafdf8');
  // Back to the first card, and to what that gave.
  await take('Night');
  await expect.poll(async () => (await shown(grace)).els).toEqual(night.els);
  // Each card is one step of undo. After Night, Leaf, Night, the first undo gives Leaf's
  // background, the second Night's, and the third below the page as it was.
  for (const bg of ['#fafdf8', '#101a2e']) {
    await ada.keyboard.press('Control+z');
    await expect.poll(async () => (await shown(grace)).bg).toBe(bg);
  }
  await ada.keyboard.press('Control+z');
  await expect.poll(async () => (await shown(grace)).els).toEqual(before.els);

  await panel.getByRole('tab', { name: 'Elements' }).click();
  await openPack('Diagrams');
  await take('Mind map');
  await expect.poll(() => wordsOf(grace)).toContain('Launch plan');
  // The first line on the page; its `to` holds the id of the box at its end.
  const link = async (window: Page) => (await shown(window)).els.find((element) => element.type === 'line') as ElementOf<'line'>;
  const { to = '', x } = await link(ada);
  await ada.evaluate((id) => {
    const design = qz_main.editorController?.page?.getComponentByCID('d') as unknown as { change(name: string, args: object): void };
    // Moves that box to the corner through the component itself, without touching the line.
    design.change('reshape', { things: [{ id, x: 0, y: 0, width: 170, height: 70, angle: 0, scale: 1 }] });
  }, to);
  const drawn = grace.locator(`#d [data-id="${(await link(grace)).id}"]`);
  // The line's former `x` must vanish from what Grace's page draws, which shows that the line
  // followed its box there too.
  await expect.poll(() => drawn.innerHTML()).not.toContain(`${x}`);
});
