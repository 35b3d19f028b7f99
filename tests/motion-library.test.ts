/*
 * Takes ready pieces from the library in Ada's editor and reads in Grace's whether they have
 * arrived. Ada selects a component, opens a pack and takes a piece; `elsOf` and `wordsOf` then
 * look into the document that Grace's window holds. The steps build on each other: the title put
 * in first must outlast the background that is added and undone after it. The design is selected
 * last, to see which packs it is offered.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { DesignDocument, DesignElement } from '#contract/powerups/design.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { openTogether } from './harness/open-together.ts';

/**
 * The scene starts without elements, so whatever is counted later has come from the library.
 */
const pages = [{ id: 'night', w: 1920, h: 1080, bg: '#111418', els: [] }];
const video = `<component type="QZ_VideoMaker_ID" eid="v" cid="v" x="40" y="20" w="640" h="388"><settings>
  <property name="videoData" type="String">${encodeDocument({ pages })}</property></settings></component>`;
const design = `<component type="QZ_Design_ID" eid="d" cid="d" x="740" y="20" w="320" h="348"><settings>
  <property name="designData" type="String">${encodeDocument({ pages: [{ id: 'page', w: 1080, h: 1080, els: [] }] })}</property></settings></component>`;

/**
 * A component or page that is not there yet counts as no elements, so polls wait instead of
 * failing.
 */
const elsOf = (window: Page) =>
  window.evaluate(() => {
    const { document } = (qz_main.editorController?.page?.getComponentByCID('v') ?? {}) as { readonly document?: DesignDocument };
    return (document?.pages[0]?.els ?? []) as DesignElement[];
  });
/**
 * Other kinds of element give an empty array, which flatMap drops.
 */
const wordsOf = async (window: Page) =>
  (await elsOf(window)).flatMap((element) => (element.type === 'text' ? `${element.text} ${element.color}` : []));

test('pieces that move come onto the scene of a video for everybody, and designs have none', async () => {
  const { ada, grace } = await openTogether('Editor', [video, design], { QZ_AI: 'off' });
  const panel = ada.getByRole('complementary', { name: 'Library' });
  // The id goes in as an argument, because the callback runs in the browser and cannot see `cid`.
  const select = (cid: string) =>
    ada.evaluate((id) => {
      const editor = qz_main.editorController;
      const component = editor?.page?.getComponentByCID(id);
      if (!editor || !component) throw new Error(`There is no ${id}`);
      editor.showBox(component as never);
      editor.selectItems([component as never]);
    }, cid);
  await select('v');
  await ada.getByRole('button', { name: 'Library', exact: true }).first().click();
  const packs = ada.getByRole('dialog', { name: 'Packs' });
  const openPack = async (name: string) => {
    await panel.getByRole('button', { name: 'Pack' }).click();
    await packs.getByRole('button', { name, exact: true }).click();
  };
  const take = (name: string) => panel.getByRole('button', { name, exact: true }).first().click();
  await openPack('Moving titles');
  await take('Marked word');
  const title = ['Work can be #ffffff', 'fun #ffffff'];
  await expect.poll(() => wordsOf(grace)).toEqual(title);

  // What fills the scene comes to lie behind, and is one thing.
  await openPack('Backgrounds');
  await take('Confetti');
  // The title is 3 elements and the confetti 32, together 35.
  await expect.poll(async () => (await elsOf(grace)).length).toBe(35);
  const [first, ...others] = await elsOf(grace);
  // The first element and the 31 after it are the 32 of the background; sharing one `g` makes them
  // one group. That they come first in the list puts them behind the title.
  expect(new Set(others.slice(0, 31).map(({ g }) => g))).toEqual(new Set([first?.g]));
  // A single undo has to take back all 32 and leave the 3 of the title.
  await ada.keyboard.press('Control+z');
  await expect.poll(async () => (await elsOf(grace)).length).toBe(3);
  expect(await wordsOf(grace)).toEqual(title);

  await panel.getByRole('button', { name: 'Hide library' }).click();
  await select('d');
  await ada.getByRole('button', { name: 'Library', exact: true }).first().click();
  await panel.getByRole('button', { name: 'Pack' }).click();
  // Waiting for a pack that designs do have shows that the list is drawn. Without it, the count of
  // zero below could pass on a dialog still empty.
  await packs.getByRole('button', { name: 'Texts', exact: true }).waitFor();
  expect(await packs.getByRole('button', { name: 'Moving titles', exact: true }).count()).toBe(0);
});
