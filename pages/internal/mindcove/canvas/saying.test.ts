/*
 * Checks what the board tells a screen reader after key commands: the text of a status element
 * and, for a moved note, the label of the active descendant of `qzclipboard`. Both tests open a
 * board from stored XML, select notes, press keys and poll, since the words need not be there at
 * once.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openTestBoard, storedNote } from '../testing/openTestBoard.ts';

const section = `<component type="QZ_Section" eid="s" cid="s" x="100" y="300" w="400" h="400"><settings><property name="text" type="String">Doing</property></settings></component>`;

test('arrow keys say where they have moved a note: into a section, out of it, or to a place', async () => {
  const { editor, page } = await openTestBoard(section + storedNote('milk', 200, 190));
  const note = page.getComponentByID('milk');
  if (!note) throw new Error('There is no note');
  editor.selectItems([note]);
  const said = () => document.querySelector('.qz-unseen[role=status]')?.textContent;
  const read = () => document.getElementById('qzclipboard')?.ariaActiveDescendantElement?.ariaLabel;
  const step = (key: string) => userEvent.keyboard(`{Shift>}{${key}}{/Shift}`);
  await step('ArrowDown');
  await expect.poll(said).toBe('Moved to 200, 200');
  // Fifteen presses of one held key. The first step took y from 190 to 200, so these bring it to
  // 350, within the section that begins at 300. As many upwards lead back to 200, outside it.
  await step('ArrowDown>15/');
  await expect.poll(said).toBe('Moved to “Doing”');
  await expect.poll(read).toBe('milk, in Doing');
  await step('ArrowUp>15/');
  await expect.poll(said).toBe('Moved out of “Doing”');
});

test('what a menu or a key does to several notes, or to the view, is said', async () => {
  const { editor, page } = await openTestBoard(storedNote('milk', 200, 190) + storedNote('tea', 500, 190));
  editor.selectItems(page.childComponents.data.slice());
  const said = () => document.querySelector('.qz-unseen[role=status]')?.textContent;
  await userEvent.keyboard('{ContextMenu}{ArrowDown}{Enter}');
  await expect.poll(said).toBe('Aligned to the left');
  await userEvent.keyboard('{Control>}-{/Control}');
  await expect.poll(said).toBe('90 %');
});
