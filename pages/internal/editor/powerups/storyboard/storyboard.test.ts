/*
 * Drives a storyboard in a real browser page, mostly by pointer and keys, and checks what is
 * drawn, what is stored and what lands on the undo stack. A test builds a document with sample or
 * by hand, gives it to open, and acts through the editor, component and queries that come back.
 * Drawing may follow a change later, so results are mostly polled. The length of the undo stack
 * tells how many steps the user's actions made.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { frameOrder } from '#contract/powerups/storyboard.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { QZ_StoryBoard_IDSettings } from './panels.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/**
 * Each letter of ids becomes one frame of a single scene: 'abc' gives frames a, b and c, titled
 * 'Title a' to 'Title c'. With ids of one letter, an order of frames can be compared as a plain
 * string.
 */
const sample = (ids = 'abcdef', settings: object = {}) => ({
  scenes: [{ id: 's', frames: [...ids].map((id) => ({ id, title: `Title ${id}` })) }],
  settings,
});

/**
 * Shows a stored document to the given role, with the view set around the board. The board is not
 * entered yet: tests that need its keys or tools call openEditor themselves.
 */
async function open(document: object = sample(), role: 'Owner' | 'Reviewer' = 'Owner') {
  await page.viewport(1300, 900);
  const stored = storedPowerUp('QZ_StoryBoard_ID', 'storyboardData', encodeDocument(document), { w: 1040 });
  const { editor, powerUp: storyboard, inside, all } = await openPowerUp<QZ_StoryBoard_ID>(stored, role);
  editor.showBox({ x: 0, y: 0, width: 1100, height: 700 });
  // A function rather than a list, so that expect.poll reads the cards anew at each try. Hidden
  // cards are left out.
  const shown = () => all('.storyboard-card:not([hidden])').map(({ ariaLabel }) => ariaLabel);
  // Reads the document and not the cards, so frames of a scene that is not on show count too.
  const ids = () =>
    storyboard.document
      ? frameOrder(storyboard.document)
          .map(({ frame }) => frame.id)
          .join('')
      : '';
  return { editor, storyboard, inside, all, shown, ids };
}

test('a frame is dragged to a place in another row, numbers follow, and one undo takes it back', async () => {
  const { editor, storyboard, inside, all, shown, ids } = await open();
  storyboard.openEditor();
  await expect.poll(shown).toHaveLength(6);
  // The drop near the left side of b puts f in front of it: 'abcdef' becomes 'afbcde', and f takes
  // number 2.
  await userEvent.dragAndDrop(all('[data-id=f]')[0] as Element, all('[data-id=b]')[0] as Element, { targetPosition: { x: 30, y: 60 } });
  await expect.poll(ids).toBe('afbcde');
  await expect.poll(() => shown()[1]).toBe('2: Title f');
  all('[data-id=f]')[0]?.focus();
  // The same frame goes back to the end by key, which makes a second step.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await expect.poll(ids).toBe('abcdef');
  // ArrowLeft must add no step of its own, or two undos would not empty the stack. The order is
  // 'abcdef' before the undos as well as after them, so the empty stack is the real proof that
  // both ran.
  await userEvent.keyboard('{ArrowLeft}{Control>}z{/Control}{Control>}z{/Control}');
  await expect.poll(ids).toBe('abcdef');
  expect(editor.page?.undo).toHaveLength(0);
  await inside.getByRole('button', { name: 'Add frame' }).click();
  // A frame without a title of its own is called by its number, here the seventh after six.
  await expect.poll(() => shown()[6]).toBe('7: Frame 7');
  expect(editor.page?.undo).toHaveLength(1);
});

test('the search finds all that frames say, in a board that keeps its size, and ends for a new frame', async () => {
  const storyboardSettings = { customFields: [{ id: 'where', name: 'Where', type: 'text' }] };
  const document = sample('abcdefghi', { storyboardSettings });
  // Metadata is kept under the id of the custom field. The frame at index 4 is e, which shows as
  // number 5.
  Object.assign(document.scenes[0]?.frames[4] as object, { metadata: { where: 'Harbor' } });
  const { storyboard, inside, shown } = await open(document);
  storyboard.openEditor();
  const { height } = storyboard;
  // Part of a word in small letters is enough to find 'Harbor', which stands in a custom field and
  // not in a title.
  await userEvent.keyboard('{Control>}f{/Control}harb');
  await expect.poll(shown).toEqual(['5: Title e']);
  expect(storyboard.height).toBe(height);
  await inside.getByRole('button', { name: 'Add frame' }).click();
  // Nine frames and the new one. If the search went on, the new frame would be hidden, as nothing
  // in it matches.
  await expect.poll(shown).toHaveLength(10);
});

test('a storyboard of hundreds of frames is as high as they are', async () => {
  const frames = Array.from({ length: 800 }, (_, index) => ({ id: `f${index}` }));
  const { storyboard, all } = await open({ scenes: [{ id: 's', frames }] });
  const scroller = () => all('.storyboard-scroll')[0] as HTMLElement;
  // For 800 frames this asks for more than 37.5 pixels of height per frame.
  await expect.poll(() => storyboard.height).toBeGreaterThan(30_000);
  // The board has grown to its content, so nothing is left to scroll. The margin below 2 allows
  // for rounding.
  await expect.poll(() => scroller().scrollHeight - scroller().clientHeight).toBeLessThan(2);
});

test('whoever looks into an empty storyboard and leaves it has changed nothing', async () => {
  const { editor, storyboard } = await open({});
  storyboard.openEditor();
  // Opening, searching and leaving all happen on a document without scenes. None of them may store
  // a first scene or anything else as a step.
  await userEvent.keyboard('{Control>}f{/Control}Rain{Escape}{Escape}');
  expect([storyboard.presence.isEntered, editor.page?.undo.length]).toEqual([false, 0]);
});

test('the settings stand in place of the board, and a color that is dragged is one step', async () => {
  const { editor, storyboard, inside, shown } = await open();
  storyboard.openEditor();
  await inside.getByRole('button', { name: 'Storyboard settings' }).click();
  await inside.getByRole('button', { name: '001, 002, 003' }).click();
  await inside.getByRole('textbox', { name: 'Prefix' }).fill('Shot');
  await userEvent.keyboard('{Enter}');
  // Text that is no number is not kept: the field returns to 1, and so does startFrom in the
  // settings below.
  await inside.getByRole('textbox', { name: 'Start from' }).fill('none');
  await userEvent.keyboard('{Enter}');
  await expect.element(inside.getByRole('textbox', { name: 'Start from' })).toHaveValue('1');
  await inside.getByRole('switch', { name: 'Characters' }).click();
  expect(storyboard.settings?.storyboardSettings.frameNumber).toEqual({ format: 'padded', prefix: 'Shot', startFrom: 1 });
  // Counted before the picker opens, so that the comparison below covers the colour alone.
  const steps = editor.page?.undo.length ?? 0;
  await inside.getByRole('button', { name: 'Accent color: open the colour picker' }).click();
  const hue = page.getByRole('slider', { name: 'Hue' });
  await hue.click({ position: { x: 10, y: 5 } });
  await userEvent.keyboard('{Escape}');
  expect(editor.page?.undo.length).toBe(steps + 1);
  await inside.getByRole('button', { name: 'Done' }).click();
  // Made of the prefix, the padded number from 1 and the title of the first frame.
  await expect.poll(() => shown()[0]).toBe('Shot 001: Title a');
  await inside.getByRole('button', { name: 'Characters' }).click();
  await expect.element(inside.getByRole('button', { name: 'Add character' })).toBeVisible();
  // Two undos reach back over the latest changes but not as far as the number settings, so the
  // label keeps its prefix and padding.
  QZ_ChangeManager.execUndo();
  QZ_ChangeManager.execUndo();
  await expect.poll(() => shown()[0]).toBe('Shot 001: Title a');
});

test('the panel makes the cards large and leaves their fields out', async () => {
  const { editor, storyboard } = await open();
  const panel = new QZ_StoryBoard_IDSettings(editor);
  // The panel is built by hand outside the editor's own layout, so it needs a fixed place on top
  // to be clicked.
  panel.element.style.cssText = 'position: fixed; inset: 0 0 auto auto; z-index: 9; display: block; width: 260px; background: white';
  document.body.append(panel.element);
  panel.show([storyboard]);
  await page.getByLabelText('Cards').selectOptions('large');
  await page.getByRole('switch', { name: 'Show fields' }).click();
  // Taken out before the checks, so that a failing one does not leave it in the page for later
  // tests.
  panel.element.remove();
  expect(storyboard.settings).toMatchObject({ frameSize: 'large', showMetadata: false });
  await expect.poll(() => storyboard.element.querySelector('[data-size=large]')).toBeTruthy();
});

test('the selected frames are deleted in one step', async () => {
  const { editor, storyboard, all, ids } = await open();
  storyboard.openEditor();
  // Control adds a frame to the selection, so that one Delete removes both a and c.
  await userEvent.click(all('[data-id=a]')[0] as Element, { modifiers: ['Control'] });
  await userEvent.click(all('[data-id=c]')[0] as Element, { modifiers: ['Control'] });
  await userEvent.keyboard('{Delete}');
  await expect.poll(ids).toBe('bdef');
  expect(editor.page?.undo).toHaveLength(1);
});

test('a key deletes no frame that does not show', async () => {
  const { scenes } = sample('ab');
  const { storyboard, ids, shown } = await open({ scenes: [...scenes, { id: 'other', frames: [{ id: 'c', title: 'Elsewhere' }] }] });
  storyboard.openEditor();
  // Two cards show although the document has three frames: c belongs to another scene.
  await expect.poll(shown).toHaveLength(2);
  // Not awaited, as the test goes on to work in the dialog while it is open.
  void storyboard.openFrame('b');
  // Going on from b leads across the end of the scene to c, whose card is not on the board.
  await page.getByRole('button', { name: 'Next frame' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Title' })).toHaveValue('Elsewhere');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.querySelector('dialog')).toBeNull();
  // Puts the keys back on the board after the dialog has closed. Delete would hit c if the frame
  // last seen in the dialog still counted as selected.
  storyboard.ground.focus();
  await userEvent.keyboard('{Delete}');
  expect(ids()).toBe('abc');
});

test('a key that comes before the dialog of a frame deletes nothing', async () => {
  const { storyboard, all, ids } = await open(sample('abc'));
  storyboard.openEditor();
  await userEvent.click(all('[data-id=b]')[0] as Element);
  await userEvent.keyboard('{Delete}');
  // Waiting for the dialog makes sure the key was pressed before it and has been dealt with.
  // Checking the ids earlier could pass too soon.
  await expect.element(page.getByRole('dialog', { name: 'Frame' })).toBeVisible();
  expect(ids()).toBe('abc');
});

test('a Reviewer reads frames, takes them along and changes none', async () => {
  const { storyboard, inside, ids } = await open(sample('abc'), 'Reviewer');
  await expect.element(inside.getByText('Title c')).toBeVisible();
  // Comparing the whole list shows that Export is the one button a Reviewer gets.
  expect(inside.getByRole('button').elements()).toEqual([inside.getByRole('button', { name: 'Export' }).element()]);
  // Calls the methods directly, since a Reviewer has no buttons for them: the methods themselves
  // must refuse.
  await storyboard.openSettings();
  storyboard.deleteFrames(['a']);
  expect([ids(), storyboard.settingsScreen]).toEqual(['abc', undefined]);
});

test('where the owner lets nothing out, a storyboard stays too', async () => {
  const { editor, storyboard, inside } = await open(sample('abc'), 'Reviewer');
  Object.assign(editor.projectObj ?? {}, { checkPermission: true });
  await inside.getByRole('button', { name: 'Export' }).click();
  await expect.element(page.getByText('Permission denied by project owner: To export')).toBeVisible();
  // The direct call has to be refused like the button, without a dialog.
  await storyboard.openExport();
  expect(document.querySelector('dialog')).toBeNull();
});
