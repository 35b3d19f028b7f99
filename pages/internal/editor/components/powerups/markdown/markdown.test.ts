/*
 * Runs the markdown power-up in a browser and compares the stored text after real typing, copying
 * and pasting. The tests of the editor go through open(), whose enter() starts the writing, and
 * then work on the WrittenView behind the surface. The last group calls the conversion to plain
 * text directly, without an editor.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import { convertMarkdownToPlainText } from './plain-text.ts';
import type { QZ_Markdown2_ID } from './QZ_Markdown2_ID.ts';

const stored = (text: string) => storedPowerUp('QZ_Markdown2_ID', 'markdowntext', text);

async function open(text: string, role: 'Owner' | 'Reviewer' = 'Owner') {
  const { editor, powerUp: markdown, inside, all } = await openPowerUp<QZ_Markdown2_ID>(stored(text), role);
  const enter = async () => {
    // The surface is not there at once, so the test waits until its element is in the page.
    markdown.openEditor();
    await expect.poll(() => markdown.surface?.element.isConnected).toBe(true);
  };
  return { editor, markdown, inside, all, enter };
}

/**
 * Mixes spellings that mean the same in markdown, such as an underlined heading, stars beside
 * underscores and a link by reference. A text written anew from the document would lose them, so
 * equality shows that untouched parts keep their source.
 */
const odd = `Title
=====

* one
* two with *stars* and _lines_
    * three

A paragraph
over two lines, with a [link][here].

[here]: https://example.com

\`\`\`js
const a = 1;
\`\`\`
!video[](https://example.com/a.mp4)
`;

test('opening a document changes nothing, and a word that is typed changes only that word', async () => {
  const { editor, markdown, enter } = await open(odd);
  await enter();
  markdown.presence.leave();
  expect([markdown.markdowntext, editor.page?.undo.length]).toEqual([odd, 0]);
  await enter();
  const { WrittenView } = await import('./WrittenView.ts');
  const view = markdown.surface as InstanceType<typeof WrittenView>;
  // The place behind the word. A later match replaces an earlier one, so the word has to occur
  // once.
  const at = (word: string) => {
    let place = 0;
    view.editor.state.doc.descendants((node, pos) => {
      if (node.text?.includes(word)) place = pos + node.text.indexOf(word) + word.length;
    });
    return place;
  };
  view.editor.commands.focus(at('two with'));
  await userEvent.keyboard(' new');
  view.editor.commands.focus(at('over two'));
  await userEvent.keyboard(' or three');
  markdown.presence.leave();
  expect(markdown.markdowntext).toBe(odd.replace('two with', 'two with new').replace('over two', 'over two or three'));
  // Both insertions belong to one session of writing and make one entry for undo.
  expect(editor.page?.undo).toHaveLength(1);
});

test('rows turn into numbered items with one step, also those that lie in a list; a copy of them is markdown and comes back as items', async () => {
  const { markdown, enter } = await open('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n');
  await enter();
  const { WrittenView } = await import('./WrittenView.ts');
  const { turnRowsInto } = await import('./rows.ts');
  const view = markdown.surface as InstanceType<typeof WrittenView>;
  const { editor } = view;
  // A paragraph takes its letters and two borders, so "Zero" fills 0 to 6 and 7 is the first place
  // inside "One". "Four" takes the last six, so eight back from the end falls inside the list.
  const rows = { from: 7, to: editor.state.doc.content.size - 8 };
  turnRowsInto(editor.view, rows, 'orderedList');
  expect(view.read()).toBe('Zero\n\n1. One\n2. Two\n3. Three\n\nFour\n');
  const clipboard = new DataTransfer();
  editor.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData: clipboard, bubbles: true, cancelable: true }));
  expect([clipboard.getData('text/plain'), clipboard.getData('text/html')]).toEqual(['1. One\n2. Two\n3. Three', '']);
  editor.commands.undo();
  expect(view.read()).toBe('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n');
  editor.commands.focus('end');
  await userEvent.keyboard('{Enter}');
  // Carries nothing but the plain text, so the items can only come back by reading it as markdown.
  const fromMail = new DataTransfer();
  fromMail.setData('text/plain', clipboard.getData('text/plain'));
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: fromMail, bubbles: true, cancelable: true }));
  expect(view.read()).toBe('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n\n1. One\n2. Two\n3. Three\n');
});

// Underscores inside a word and stars between spaces are no emphasis, a fenced block is left out
// whole, and the five line breaks before "last" shrink to two.
test.each([
  ['# Plan\n\n**Bold** and *so* on, __both__ _ways_', 'Plan\n\nBold and so on, both ways'],
  ['use snake_case_names and 2 * 3 * 4', 'use snake_case_names and 2 * 3 * 4'],
  ['`a*b` and `c*d`', 'a*b and c*d'],
  ['Before\n\n```js\nconst a = 1;\n```\n\nAfter', 'Before\n\nAfter'],
  ['![Image](a.png) [a link](https://example.com)\n!video[](a.mp4)', 'Image a link\n!video[](a.mp4)'],
  ['> Quoted\n\n---\n\n- one\n2. two\n\n\n\n\nlast', 'Quoted\none\ntwo\n\nlast'],
])('plain text of %j', (text, plain) => {
  expect(convertMarkdownToPlainText(text)).toBe(plain);
});
