/*
 * Checks, in a real browser, that what is typed into a long source editor is kept whole in the
 * drawer and comes back when an editor with the same starting text is opened again.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { followTyping, keepTyped, openDrawer, throwAway } from '#common/kept/typing.ts';
import { SourceEditor } from './SourceEditor.ts';

const openSource = (text: string) => {
  const editor = new SourceEditor(text, 'Code', {}, { noteWritten() {}, noteSelection() {}, takeFiles() {} });
  // A low, fixed height, so that the 2000 lines of the test do not fit into view.
  editor.element.style.height = '200px';
  document.body.replaceChildren(editor.element);
  return editor;
};

test('of a long program that is cut off all is kept, and all comes back', async () => {
  const end = new AbortController();
  onTestFinished(() => end.abort());
  followTyping(end.signal);
  const program = Array.from({ length: 2000 }, (_, line) => `line ${line}`).join('\n');
  const editor = openSource(program);
  editor.placeCaret();
  editor.focus();
  await userEvent.keyboard(' and more');
  await keepTyped();
  expect((await keptHere()).map(({ words }) => words)).toEqual([`${program} and more`]);

  editor.destroy();
  document.body.replaceChildren();
  await keepTyped();
  await openDrawer();
  // Opened with the program as it was before typing, so " and more" can only come from what was
  // kept.
  const again = openSource(program);
  again.focus();
  expect(again.read()).toBe(`${program} and more`);
  again.destroy();
  document.body.replaceChildren();
  await keepTyped();
  for (const { id } of await openDrawer()) await throwAway(id);
});
