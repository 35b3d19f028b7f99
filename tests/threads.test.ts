/*
 * Carries a note and the comment thread pinned beside it between two windows on one board by cut
 * and paste. The copy travels as a plain string through the test, so both windows paste exactly
 * the same text, several times over. A note may be pasted repeatedly, while the thread is expected
 * in one place at a time.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { writeProperty } from '#contract/saved-property.ts';
import { openTogether } from './harness/open-together.ts';

const thread = writeProperty('commentJson', JSON.stringify({ cid: 'pin', comments: [{ id: 'one', message: 'Why?' }] }));
const note = '<component type="QZ_Note2" eid="n" cid="n" x="100" y="100" w="200" h="200"><settings></settings></component>';
const pin = `<component type="QZ_CommentComp" eid="p" cid="pin" x="250" y="70" w="40" h="40"><settings>${thread}</settings></component>`;

/**
 * Recognises the thread by its cid, which it keeps through cut and paste, and everything else by
 * its kind.
 */
const kinds = (editor: Page) =>
  editor.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME, cid }) => (cid === 'pin' ? 'thread' : NAME)));
const paste = (editor: Page, copy: string) =>
  editor.evaluate((copy) => qz_main.editorController?.editManager.pasteComponent(false, copy), copy);

test('a thread that one window cuts comes with its note in another, and to no second page in the first, which has not seen that', async () => {
  const { ada, grace, user } = await openTogether('Editor', [note, pin], undefined, 'mindcove');
  const copy = await ada.evaluate(() => {
    const { editorController: editor } = qz_main;
    editor?.selectItems([editor.getComponentByCId('n')].flatMap((item) => item ?? []));
    editor?.editManager.cutComponent();
    return editor?.editManager.copied ?? '';
  });
  // Whoever pastes it into a mail tells nobody their address.
  expect([copy.includes(' edit='), copy.includes(user.username)]).toEqual([true, false]);
  await paste(grace, copy);
  for (const editor of [grace, ada]) await expect.poll(() => kinds(editor)).toEqual(['QZ_Note2', 'thread']);

  // Ada moves to an empty second page, which is why `kinds` then finds nothing, while the thread
  // still stands on the first.
  await ada.evaluate(async () => {
    const { editorController: editor } = qz_main;
    const first = editor?.page;
    const pages = await editor?.use('pageController');
    await pages?.addScreens([{ name: 'Second', width: 0, height: 0, data: '<latticocopy></latticocopy>' }]);
    // As when a colleague has changed it while it does not show.
    first?.remove();
  });
  expect(await kinds(ada)).toEqual([]);
  await paste(ada, copy);
  expect(await kinds(ada)).toEqual(['QZ_Note2']);
  // Once it is gone from there, it comes again.
  await grace.evaluate(() => {
    const { editorController: editor } = qz_main;
    editor?.selectItems([editor.getComponentByCId('pin')].flatMap((item) => item ?? []));
    editor?.editManager.cutComponent();
  });
  // The cut at Grace has to be through before Ada pastes, or the thread would still count as being
  // on the first page.
  await expect.poll(() => grace.evaluate(() => qz_main.rtc?.own.size)).toBe(0);
  await paste(ada, copy);
  // The first note is from the paste before; this one adds a second note and the thread.
  expect(await kinds(ada)).toEqual(['QZ_Note2', 'QZ_Note2', 'thread']);
});
