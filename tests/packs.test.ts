/*
 * Drives the editor through Playwright to check what happens to packs and to the symbols kept in
 * them. A test opens a project, acts through buttons, keys or calls on the page's global qz_main,
 * and then polls until the canvas or the palette shows what is expected. Two tests start a second
 * application on the service URL of the first, so that one window edits and the other has to
 * follow. Components are turned into short strings, which lets a whole page be compared with one
 * array, order included. Steps within a test build on one another: a component is saved to a pack
 * before it can be placed, edited or undone.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { glimpse } from './harness/glimpse.ts';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * Several buttons may carry the same name, and Playwright refuses to click a locator that matches
 * more than one. Taking the last in document order settles which one is meant.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click();
/**
 * Without an editorController this resolves and opens nothing, so the failure shows only in the
 * step that needs the palette.
 */
const showPalette = (page: Page) => page.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavElementBtn'));
const listPacks = (page: Page) => page.locator('.palette-pack').click();
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click();

/**
 * Returns only after the Name field has left the document. The next click can then no longer land
 * in a dialog that is still closing.
 */
async function fillForm(page: Page, name: string, action: string): Promise<void> {
  await page.getByRole('dialog').getByLabel('Name', { exact: true }).fill(name);
  await page.getByRole('dialog').getByRole('button', { name: action, exact: true }).click();
  await page.getByRole('dialog').getByLabel('Name', { exact: true }).waitFor({ state: 'detached' });
}

/**
 * Gives one string for each component, such as "Button true": its text, then whether its symbol is
 * anything but the empty string. The result is undefined while no page is there, which a polling
 * expectation simply tries again.
 */
const textsOf = (page: Page) =>
  page.evaluate(() =>
    qz_main.editorController?.page?.childComponents.data.map((each) => `${Reflect.get(each, 'text')} ${each.symbol !== ''}`),
  );

/**
 * The box spans 60 to 220 across and 60 to 100 down, so the tests select it with a click at 100,
 * 80.
 */
const button = '<component type="QZ_Button2" eid="a" cid="a" x="60" y="60" w="160" h="40"></component>';

test('the instances of an edited symbol follow: here, for a co-editor, and on a page that is opened later', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [button]);
  await showPalette(one);
  await new Hand(one).click([100, 80]);
  // The controller is awaited, but void drops whatever the handler returns. The evaluate therefore
  // ends without waiting for the dialog to be answered, which fillForm does next.
  await one.evaluate(async () => void (await qz_main.editorController?.use('packController'))?.openAddComponentHandler());
  await fillForm(one, 'Action', 'Save');
  await press(one, 'Action');
  // Saving turned the button on the page into an instance, and pressing Action placed another one.
  // Both now have a symbol.
  await expect.poll(() => textsOf(one)).toEqual(['Button true', 'Button true']);

  // A second page that holds the same, and that no window has loaded.
  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // Saving comes first, then the XML of the page is read, so the second page starts out with the
  // same two instances of the symbol.
  const data = await one.evaluate(async () => {
    await qz_main.editorController?.saveProject();
    return qz_main.editorController?.page?.formXML() ?? '';
  });
  await projects.savePage(user, { eid: 'second', name: 'Second', projectid: project.id, data });
  // The page was written through the service, not by this editor, so the open editor has to be
  // told of it.
  await one.evaluate(() => qz_main.editorController?.addRecovered([{ eid: 'second', name: 'Second' }]));
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  await one.waitForFunction(() => qz_main.rtc?.isShared);
  // Gives the second instance a text of its own. It must outlast the edit of the symbol, while the
  // first instance takes over the new text.
  await one.evaluate(() => qz_main.editorController?.page?.childComponents.data[1]?.e2xml.addPropSingle('text', 'Mine'));
  await expect.poll(() => textsOf(two)).toEqual(['Button true', 'Mine true']);

  await showPalette(one);
  await one.getByRole('button', { name: 'Action', exact: true }).dblclick();
  // The double click opens the symbol itself. Its single part is listed with false, because there
  // it is no instance.
  await expect.poll(() => textsOf(one)).toEqual(['Button false']);
  await one.evaluate(async () => {
    const editor = qz_main.editorController;
    // If the component were missing, the text would go to a throwaway object and nothing would
    // throw here; the check of the texts further down would fail instead.
    Object.assign(editor?.page?.childComponents.data[0] ?? {}, { text: 'Buy' });
    await editor?.invokeComponent('QZ_Text', 'new', 100, 160);
  });
  // Neither a lost connection nor a closed window takes it away.
  await one.evaluate(() => qz_main.rtc?.socket?.io.engine.close());
  // Closing the engine only cuts the transport, and the client connects again by itself. Being
  // connected is not enough to go on: isInStep has to hold as well.
  await one.waitForFunction(() => qz_main.rtc?.socket?.connected && qz_main.rtc.isInStep);
  // Page.close of the DevTools protocol runs the beforeunload handlers, as closing a window by
  // hand does. It is not awaited and a rejection is swallowed, because the window is expected to
  // stay open and ask.
  void (await one.context().newCDPSession(one)).send('Page.close').catch(() => {});
  await one.getByRole('alertdialog', { name: 'The component that you are editing is not saved.' }).waitFor();
  await press(one, 'Cancel');
  expect(await textsOf(one)).toEqual(['Buy false', 'Text false']);
  await press(one, 'Save');
  // The order is the two buttons first, then the Text added to the symbol, once for each instance.
  // With 'Mine' this gives Buy, Mine, Text, Text, all of them with a symbol.
  const followed = (second: string) => ['Buy true', `${second} true`, 'Text true', 'Text true'];
  for (const editor of [one, two]) await expect.poll(() => textsOf(editor)).toEqual(followed('Mine'));
  // The saved project has to name changed symbols on the entry of the second page. The pattern
  // stays within one tag and wants at least one word character, so an empty attribute does not
  // pass.
  await expect
    .poll(async () => (await projects.getProjectInfoData(user.company, project.id)).data)
    .toMatch(/"second"[^>]*updatedSymbols="\w/);
  await two.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavPagesBtn'));
  await two.getByRole('treeitem', { name: 'Second' }).click();
  // The loaded flag alone could still belong to the page shown before, so the eid is compared too.
  await two.waitForFunction(() => qz_main.editorController?.pageloaded && qz_main.editorController.page?.eid === 'second');
  // On this page the second button never got a text of its own, so both buttons read Buy.
  await expect.poll(() => textsOf(two)).toEqual(followed('Buy'));
});

test('what was changed in a symbol is taken back from all its instances, and they keep what they have of their own', async () => {
  const { editor } = await openProject(await shareApplication(), [button]);
  await showPalette(editor);
  const hand = new Hand(editor);
  await hand.click([100, 80]);
  await editor.evaluate(async () => void (await qz_main.editorController?.use('packController'))?.openAddComponentHandler());
  await fillForm(editor, 'Action', 'Save');
  await press(editor, 'Action');
  await expect.poll(() => textsOf(editor)).toHaveLength(2);
  await editor.evaluate(() => qz_main.editorController?.page?.childComponents.data[1]?.e2xml.addPropSingle('text', 'Mine'));
  await editor.getByRole('button', { name: 'Action', exact: true }).dblclick();
  await expect.poll(() => textsOf(editor)).toEqual(['Button false']);
  await editor.evaluate(() => Object.assign(qz_main.editorController?.page?.childComponents.data[0] ?? {}, { text: 'Buy' }));
  await press(editor, 'Save');
  const texts = (text: string) => [`${text} true`, 'Mine true'];
  await expect.poll(() => textsOf(editor)).toEqual(texts('Buy'));
  // Saving the symbol counts as one step: undo gives Button, redo gives Buy, undo gives Button
  // again. The second instance reads Mine throughout, although its text was set before the symbol
  // was edited.
  for (const [key, text] of [
    ['Control+z', 'Button'],
    ['Control+y', 'Buy'],
    ['Control+z', 'Button'],
  ] as const) {
    await hand.press(key);
    await expect.poll(() => textsOf(editor)).toEqual(texts(text));
  }
});

test('a part that was taken out of a symbol comes back to its instances as it was, for a co-editor too, and earlier steps know it', async () => {
  // Replaces the id in both eid and cid, and then the x. For 'icon' and 240 the part spans 240 to
  // 400 across, to the right of 'label', which ends at 220.
  const part = (id: string, x: number) => button.replaceAll('"a"', `"${id}"`).replace('x="60"', `x="${x}"`);
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [part('label', 60), part('icon', 240)]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  await one.waitForFunction(() => qz_main.rtc?.isShared);
  await showPalette(one);
  const hand = new Hand(one);
  // This point lies outside both parts, so Control+a starts from a click on the empty page and
  // then takes the two together.
  await hand.click([500, 400]);
  await hand.press('Control+a');
  await one.evaluate(async () => void (await qz_main.editorController?.use('packController'))?.openAddComponentHandler());
  await fillForm(one, 'Action', 'Save');
  await press(one, 'Action');
  // Puts cid, text, x and GROUPID into each string, so a part passes only if it comes back as the
  // same component, in the same place and the same group.
  const partsOf = (page: Page) =>
    page.evaluate(() =>
      qz_main.editorController?.page?.childComponents.data.map((each) =>
        [each.cid, Reflect.get(each, 'text'), each.x, each.GROUPID].join(' '),
      ),
    );
  await expect.poll(() => partsOf(one)).toHaveLength(4);
  // Index 3 is the second part of the second instance, one of those that the deletion takes away.
  // Undo has to bring back its own text with it.
  await one.evaluate(() => qz_main.editorController?.page?.childComponents.data[3]?.e2xml.addPropSingle('text', 'Mine'));
  const placed = await partsOf(one);
  // Adds a step that is older than the edit of the symbol, so there are two earlier states to
  // return to: moved and, before it, placed.
  await hand.press('ArrowRight');
  const moved = await partsOf(one);
  expect(moved).not.toEqual(placed);
  await expect.poll(() => partsOf(two)).toEqual(moved);

  await one.getByRole('button', { name: 'Action', exact: true }).dblclick();
  await expect.poll(() => partsOf(one)).toHaveLength(2);
  await hand.click([320, 120]);
  await hand.press('Delete');
  await expect.poll(() => partsOf(one)).toHaveLength(1);
  await press(one, 'Save');
  // The parts are listed instance by instance, so the even indexes 0 and 2 are what is left when
  // each instance loses its second part.
  const without = moved?.filter((_, index) => index % 2 === 0);
  // Each row goes on from the state that the row before it left. The first presses nothing and
  // checks the save itself, one undo brings the parts back, and a second one takes back the move
  // of all four, the returned ones included. Two redos and two undos then cross both steps at
  // once.
  for (const [keys, parts] of [
    [[], without],
    [['Control+z'], moved],
    [['Control+z'], placed],
    [['Control+y', 'Control+y'], without],
    [['Control+z', 'Control+z'], placed],
  ] as const) {
    await hand.press(...keys);
    for (const page of [one, two]) await expect.poll(() => partsOf(page), { message: keys.join() }).toEqual(parts);
  }
});

test('a pack is filled, ordered, merged and shared; the store gives a pack and a template', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, [button]);
  const listed = () => editor.locator('.palette .qz-element > .qz-clip').allTextContents();
  const act = (name: string) => press(editor, 'Pack actions').then(() => choose(editor, name));
  await showPalette(editor);
  await listPacks(editor);
  await press(editor, 'New pack');
  await fillForm(editor, 'Brand', 'Create');
  // One click serves for all three saves below: the selection has to outlast each dialog.
  await new Hand(editor).click([100, 80]);
  for (const name of ['A', 'B', 'C']) {
    await act('Save selection as component');
    await editor.getByRole('dialog', { name: 'For Pack: Brand' }).waitFor();
    await fillForm(editor, name, 'Save');
  }
  // The component saved last is listed first.
  await expect.poll(listed).toEqual(['C', 'B', 'A']);

  await act('Edit components');
  await editor.getByRole('tab', { name: 'Categories' }).click();
  await editor.getByLabel('New category').fill('Buttons');
  await editor.keyboard.press('Enter');
  await editor.getByRole('dialog').getByText('Buttons').dblclick();
  await editor.getByLabel('Category name').fill('Actions');
  await editor.keyboard.press('Enter');
  await editor.getByRole('tab', { name: 'Components' }).click();
  for (const name of ['A', 'B']) await editor.getByRole('checkbox', { name, exact: true }).check();
  await press(editor, 'Move to top');
  // Checked components move up together and keep their order among themselves: C, B, A with A and
  // B checked becomes B, A, C.
  await expect.poll(listed).toEqual(['B', 'A', 'C']);
  const assign = () => editor.getByRole('dialog').getByLabel('Category', { exact: true }).selectOption({ label: 'Actions' });
  await glimpse(editor, 'Category assigned to the selected component(s)', assign);
  await press(editor, 'Edit C');
  await fillForm(editor, 'Plain', 'Save');
  // The button that names Plain shows that the new name has reached the list, so the dialog is not
  // closed too early. Renaming must not change the order either.
  await editor.getByRole('button', { name: 'Edit Plain' }).waitFor();
  await press(editor, 'Close');
  await expect.poll(listed).toEqual(['B', 'A', 'Plain']);

  // One picture of three is enough.
  await act('Share in the store');
  await editor.getByLabel('Type', { exact: true }).selectOption('websites');
  await editor.getByLabel('Thumbnail').setInputFiles('service/managers/packs/content/pictures/invoice.webp');
  // The button to remove the picture appears once the file has been taken in; sharing waits for
  // that.
  await editor.getByRole('button', { name: 'Remove thumbnail' }).waitFor();
  await editor.getByRole('dialog').getByRole('button', { name: 'Share', exact: true }).click();
  await editor.getByRole('alertdialog', { name: /submitted to Tradeloft/ }).waitFor();
  await press(editor, 'OK');

  await listPacks(editor);
  await press(editor, 'Merge packs');
  for (const name of ['Brand', 'Form elements']) await editor.getByRole('checkbox', { name }).check();
  await fillForm(editor, 'Both', 'Merge');
  await expect.poll(() => editor.evaluate(() => Object.keys(qz_main.componentList?.groups ?? {}))).toEqual(['Brand', 'Form elements']);

  await press(editor, 'Templates');
  await press(editor, 'Open the store');
  await editor.getByLabel('Search the store').fill('webapp kit');
  await editor.keyboard.press('Enter');
  await editor.getByText('No Results').first().waitFor();
  await press(editor, 'Webapp kit');
  await editor.locator('.store-viewer > img').waitFor();
  // The picture opens at its smallest zoom, so there is nothing left to zoom out to.
  await expect.poll(() => editor.getByRole('dialog').getByRole('button', { name: 'Zoom out' }).isDisabled()).toBe(true);
  await press(editor, 'Add pack');
  await expect.poll(listed).toContain('Sign-in form');
  await listPacks(editor);
  await press(editor, 'Get more packs');
  await expect.poll(() => editor.locator('.store-card:has-text("Added") b').allTextContents()).toEqual(['Webapp kit']);
  await expect
    .poll(() => editor.getByRole('group', { name: 'Category' }).innerText(), { message: 'no kit is for watches' })
    .not.toContain('Watch');
  await press(editor, 'Close');

  await press(editor, 'Templates');
  await editor.getByLabel('Search templates').fill('invoice');
  await editor.keyboard.press('Enter');
  await press(editor, 'Import');
  await expect.poll(() => textsOf(editor)).toContain('Fern Studio false');
  await editor.evaluate(() => void qz_main.storeController?.saveToStore());
  await editor.getByLabel('Type', { exact: true }).selectOption('other');
  await press(editor, 'Submit');
  await editor.getByRole('button', { name: 'OK', exact: true }).click();
  await press(editor, 'Open the store');
  await editor.getByRole('group', { name: 'Kind' }).getByRole('button', { name: 'Templates' }).click();
  await editor.getByLabel('Mine in review').check();
  await editor.locator('.store-card:has-text("First") img:not([hidden])').waitFor();
});
