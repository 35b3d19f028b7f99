/*
 * Drives the modes that take over the canvas, in a real browser page: drawing a saved component
 * beside the project, picking by click, suggesting, and the side modes. Each test opens an editor
 * of its own and calls its operations directly. Entering and leaving are checked together, since a
 * mode has to give back the page, scroll position, keys or side panel that it took.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { pressInDialog } from '../../testing/press.ts';
import { runSavePass } from '../project/saving.ts';

test('the page on which a saved component is edited is never one of the project', async () => {
  const { editor, pages, pageOf } = await openTestEditor({ first: '', second: '' });
  await editor.viewPage(pageOf('second'));
  // Taken before the mode begins, so the comparison below shows that neither the extra page nor
  // its rectangle gets into the project.
  const tree = editor.getProjectXML();
  const save = vi.fn();
  await editor.startEditCompMode(save);
  // An empty page has no undo steps, and a loss is reported from the first step on.
  expect(editor.losses).toEqual([]);
  await editor.createComponent('QZ_Rectangle2', 0, 0);
  expect(editor.losses).toEqual(['The component that you are editing is not saved.']);
  // What leads elsewhere, such as a card of an answer, must not end the editing.
  await editor.viewPage(pageOf('first'));
  await editor.save();
  expect(save).toHaveBeenCalledOnce();
  await runSavePass(editor);
  // The drawing is still open after `viewPage`, and the pool counts 2 pages, `first` and `second`,
  // without the edited one.
  expect([editor.page, qz_main.SUGGESTMODE, QZ_PagePool.getPages().size(), editor.getProjectXML()]).toEqual([
    editor.editCompPage,
    true,
    2,
    tree,
  ]);
  await editor.createComponent('QZ_Rectangle2', 0, 0);
  await editor.closeEditCompMode();
  expect([editor.page?.eid, qz_main.SUGGESTMODE, editor.EDITCOMPMODE, QZ_ChangeManager.getCHANGED()]).toEqual([
    'second',
    false,
    false,
    false,
  ]);
  expect([pages, editor.losses]).toEqual([{ first: '', second: '' }, []]);
});

test('a saved component that somebody has drawn on is given up only after a question', async () => {
  const { editor } = await openTestEditor({ first: '' });
  await editor.startEditCompMode();
  expect(await editor.mayDropAside()).toBe(true);
  await editor.createComponent('QZ_Rectangle2', 0, 0);
  for (const [answer, isDropped] of [
    ['Cancel', false],
    ['Give up', true],
  ] as const) {
    // Not awaited yet: the promise settles once a button is pressed. "Cancel" has to come first,
    // as it keeps the drawing for the second question.
    const asked = editor.mayDropAside();
    await pressInDialog(answer);
    expect(await asked).toBe(isDropped);
  }
  await editor.closeEditCompMode();
});

test('after a saved component was edited the page lies where it lay', async () => {
  const { editor } = await openTestEditor({ first: '' });
  const corner = () => editor.canvas.area.getBoundingClientRect().toJSON();
  // Moves the page off its starting place, so that coming back to a default scroll position would
  // not pass.
  editor.canvas.holder.scrollBy({ left: 120, top: 80, behavior: 'instant' });
  const before = corner();
  await editor.startEditCompMode();
  expect(corner()).not.toEqual(before);
  await editor.closeEditCompMode();
  expect(corner()).toEqual(before);
});

test('a pick takes a group where it may, ends with Escape, and gives the keys back', async () => {
  const { editor, add, send, page } = await canvasAtHand();
  // Locked and in a group, which a pick must see through: the same click yields the member for one
  // kind and its group for the other.
  const member = await add('QZ_Rectangle2', { x: 20, y: 20, GROUPID: 'g', transformLock: true });
  await nextFrame();
  for (const [kind, expected] of [
    ['internallink', member],
    ['selectcomporgroup', page.groupManager.getGroupByID('g')],
  ] as const) {
    const picked = editor.pickComponent(kind);
    send('click', { x: 30, y: 30 });
    expect(await picked).toBe(expected);
  }
  const givenUp = editor.pickComponent('internallink');
  expect(editor.hasKeys).toBe(false);
  await userEvent.keyboard('{Escape}');
  expect([await givenUp, editor.hasKeys]).toEqual([null, true]);
});

test('suggesting takes features away and brings them back; a side mode gives the side back as it was', async () => {
  const sideModeEnded = vi.fn();
  const { editor } = await canvasAtHand({ notInSuggestMode: true, parts: { barRight: () => 'Export' }, sideModeEnded });
  editor.setSuggestMode();
  expect(editor.partsAt('barRight')).toEqual([undefined]);
  editor.closeSuggestMode();
  expect(editor.partsAt('barRight')).toEqual(['Export']);
  editor.showNavBar();
  editor.openSideMode('comment');
  // Going straight from one side mode to the next ends the first, which unfolds the left side
  // before its state is noted again. Otherwise "hide" would be remembered and the side would stay
  // folded.
  editor.openSideMode('docs');
  expect(editor.sidebarShow).toBe(false);
  editor.clearModes();
  expect([editor.sidebarShow, sideModeEnded.mock.calls]).toEqual([true, [['comment'], ['docs']]]);
});

test('the page that has moved into the room of the left side goes back with it', async () => {
  const { editor } = await canvasAtHand();
  const { holder } = editor.canvas;
  vi.spyOn(editor, 'keepInView').mockImplementation(() => holder.scrollBy({ left: 40, behavior: 'instant' }));
  const before = holder.scrollLeft;
  editor.openSideMode('comment');
  // The page moves a frame and a timeout after the mode opens, hence the polling.
  await expect.poll(() => holder.scrollLeft).toBe(before + 40);
  editor.clearModes();
  expect(holder.scrollLeft).toBe(before);
});
