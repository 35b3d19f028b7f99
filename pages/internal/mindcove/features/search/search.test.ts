import { expect, test } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { htmlEncode } from '#common/utils/escaping.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { holdPages } from '#editor/testing/openTestEditor.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';

const comment = `<component type="QZ_CommentComp" eid="c" cid="c" x="12000" y="0"><settings><property name="commentJson" type="String">${htmlEncode(JSON.stringify({ cid: 'c', comments: [{ id: '1', message: 'Whether this is a beta?' }] }))}</property></settings></component>`;

test('Ctrl+F finds words on the board, and Enter goes from one place to the next', async () => {
  await screen.viewport(1200, 800);
  const { editor } = await openTestBoard(
    storedNote('Beta one', 0, 0) + storedNote('Plan', 300, 0) + storedNote('The beta two', 9000, 0) + comment,
  );
  const selected = () => editor.getSelectedComponents().map((component) => Reflect.get(component, 'text'));
  await userEvent.keyboard('{Control>}f{/Control}');
  await expect
    .poll(() => document.activeElement?.ariaLabel ?? document.activeElement?.getAttribute('aria-label'))
    .toBe('Search this board');
  await userEvent.keyboard('beta');
  await expect.poll(() => document.querySelector('.board-find')?.textContent).toContain('3 found');
  expect(document.querySelector('.board-find')?.textContent).toContain('Whether this is a beta?');
  await userEvent.keyboard('{Enter}{Enter}');
  expect(selected()).toEqual(['The beta two']);
  const found = editor.getComponentByCId('The beta two');
  await expect.poll(() => found && areOverlapping(found, editor.areaAround(0))).toBe(true);
  await userEvent.keyboard('{Enter}{Enter}');
  expect(selected()).toEqual(['Beta one']);
});

test('words are found without their accents, and shown from where they begin', async () => {
  await openTestBoard(storedNote('Für die Straße nach Łódź fährt im März Jürgen Müller mit', 0, 0));
  await userEvent.click(document.getElementById('qzSearchBtn') as HTMLElement);
  await userEvent.keyboard('muller');
  await expect.poll(() => document.querySelector('.board-found')?.textContent?.trim()).toBe('…im März Jürgen Müller mit');
});

test('while the board still comes, nobody is told that it lacks the words', async () => {
  const { come } = await openComing();
  await userEvent.click(document.getElementById('qzSearchBtn') as HTMLElement);
  await userEvent.keyboard('road');
  await expect.poll(searched).toContain('The board is still loading.');
  await come();
  await expect.poll(searched).toContain('1 found');
});

test.each([0, 1200])('what is typed %i ms after Ctrl+F while the board still comes is sought, and takes up no tool', async (pause) => {
  const { editor, come } = await openComing();
  await userEvent.keyboard('{Control>}f{/Control}');
  await new Promise((resolve) => setTimeout(resolve, pause));
  await userEvent.keyboard('road');
  await come();
  await expect.poll(searched).toContain('1 found');
  expect(editor.compMode).toBeNull();
});

const searched = () => document.querySelector('.board-find')?.textContent;

/** A board with the words "Road map", which come only with `come`. */
async function openComing() {
  await screen.viewport(1200, 800);
  const { editor, store, page } = await openTestBoard(storedNote('Road map', 0, 0));
  const answer = holdPages(store);
  const coming = editor.viewPage(page, true, true);
  const come = () => {
    answer();
    return coming;
  };
  return { editor, come };
}
