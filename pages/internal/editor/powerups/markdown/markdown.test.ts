/*
 * Tests the markdown element in a real browser, with real keys and clipboard events, from opening
 * and typing to merging, renewing and the conversions. Most tests go through `open`, which stores
 * a text, opens it in an editor and returns an `enter` that waits for the writing surface. They
 * compare the stored or read markdown with an exact text, so that a change of spelling elsewhere
 * counts as a failure too.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { timeWorked } from '#editor/testing/time-worked.ts';
import type { StoredPage } from '../../store/ProjectStore.ts';
import { parseMarkdown } from '../markdown.ts';
import { samples } from './help.ts';
import { convertMarkdownToPlainText } from './plain-text.ts';
import type { QZ_Markdown2_ID } from './QZ_Markdown2_ID.ts';
import { markdownToHTML } from './to-html.ts';

const stored = (text: string) => storedPowerUp('QZ_Markdown2_ID', 'markdowntext', text);

async function open(text: string, role: 'Owner' | 'Reviewer' = 'Owner') {
  const { editor, powerUp: markdown, inside, all } = await openPowerUp<QZ_Markdown2_ID>(stored(text), role);
  const enter = async () => {
    markdown.openEditor();
    // The surface is imported on demand, so it is not there yet when `openEditor` returns.
    await expect.poll(() => markdown.surface?.element.isConnected).toBe(true);
  };
  return { editor, markdown, inside, all, enter };
}

/**
 * Written in forms that a converter would gladly change: an underlined heading, stars as bullets,
 * a link by reference, and a video right below a block of code without an empty line.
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
  // Entering and leaving without typing must leave the text identical and add no step to undo.
  expect([markdown.markdowntext, editor.page?.undo.length]).toEqual([odd, 0]);
  await enter();
  const { WrittenView } = await import('./WrittenView.ts');
  const view = markdown.surface as InstanceType<typeof WrittenView>;
  // Gives the place just behind the words: the start of the text node, plus the offset of the
  // words, plus their length. If several nodes hold them, the last one counts.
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
  // Two edits in two places within one spell of writing make a single step.
  expect(editor.page?.undo).toHaveLength(1);
});

test('rows turn into numbered items with one step, also those that lie in a list; a copy of them is markdown and comes back as items', async () => {
  const { markdown, enter } = await open('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n');
  await enter();
  const { WrittenView } = await import('./WrittenView.ts');
  const { turnRowsInto } = await import('../writing/rows.ts');
  const view = markdown.surface as InstanceType<typeof WrittenView>;
  const { editor } = view;
  // `Zero` fills places 0 to 6, so 7 is the start of `One`. `Four` fills the last six, so 8 from
  // the end lies just inside the last item of the list.
  const rows = { from: 7, to: editor.state.doc.content.size - 8 };
  turnRowsInto(editor.view, rows, 'orderedList');
  expect(view.read()).toBe('Zero\n\n1. One\n2. Two\n3. Three\n\nFour\n');
  const clipboard = new DataTransfer();
  editor.view.dom.dispatchEvent(new ClipboardEvent('copy', { clipboardData: clipboard, bubbles: true, cancelable: true }));
  // The HTML part is empty because `keepStructure` moves it under a type of its own, and other
  // programs get the markdown.
  expect([clipboard.getData('text/plain'), clipboard.getData('text/html')]).toEqual(['1. One\n2. Two\n3. Three', '']);
  editor.commands.undo();
  expect(view.read()).toBe('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n');
  editor.commands.focus('end');
  await userEvent.keyboard('{Enter}');
  // Only the plain text is carried over, as from another program, so the paste has to parse
  // markdown and cannot use the kept structure.
  const fromMail = new DataTransfer();
  fromMail.setData('text/plain', clipboard.getData('text/plain'));
  editor.view.dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData: fromMail, bubbles: true, cancelable: true }));
  expect(view.read()).toBe('Zero\n\nOne\n\n- Two\n  - Three\n\nFour\n\n1. One\n2. Two\n3. Three\n');
});

test('what is typed as markdown becomes what it says, and Tab leads one level down', async () => {
  const { markdown, enter } = await open('');
  await enter();
  // A doubled `[[` types one bracket, since a single one starts a key name. After `Two`, the first
  // Enter opens an empty item, the second lifts it out one level, and the third leaves the list.
  await userEvent.keyboard('## Plan{Enter}- One{Enter}Two{Tab}{Enter}{Enter}{Enter}Three{Enter}');
  await userEvent.keyboard('[[ ] Four{Enter}[[x] Five');
  expect(markdown.surface?.read()).toBe('## Plan\n\n- One\n  - Two\n\nThree\n\n- [ ] Four\n- [x] Five');
});

test.each([...samples, '```\nlet a;\n```\nBelow', '![A picture](a.png) and [a link](https://example.com) so'])(
  'typed where it is written as it looks, it is read as the help says: %j',
  async (sample) => {
    const { markdown, enter } = await open('');
    await enter();
    // Brackets and braces are doubled to be typed as themselves, so `[x]` is sent as `[[x]`. A
    // fence at the very end gets one more line break, and every break becomes Enter.
    await userEvent.keyboard(sample.replace(/[[{]/g, '$&$&').replace(/```$/, '$&\n').replaceAll('\n', '{Enter}'));
    // Rendered forms are compared with their white space evened out, because the editor may spell
    // the same markup differently.
    const shown = (text: string) => markdownToHTML(text).replace(/\s+/g, ' ');
    expect(shown(markdown.surface?.read() ?? '')).toBe(shown(sample));
  },
);

// Signs inside words and between numbers stay, and code within a line keeps its content, while
// fenced code is dropped as a whole. A `!video` line is not a picture and comes through unchanged.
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

test('the box follows a picture that arrives late', async () => {
  const { markdown, all } = await open('One\n\n![Tall]()\n\nTwo');
  // The font has come, and the last drawing is measured.
  await expect.poll(() => markdown.embedLoaded).toBe(true);
  // The pause lets the first measurement settle, so that `height` is the box before the picture
  // comes.
  await new Promise((resolve) => setTimeout(resolve, 200));
  const { height } = markdown;
  const tall = `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="200"/>`;
  // The picture starts without an address and then gets one that is 200 high. The box must grow by
  // more than 150, which leaves room for what the empty picture took up.
  Object.assign(all('img')[0] ?? {}, { src: `data:image/svg+xml,${encodeURIComponent(tall)}` });
  await expect.poll(() => markdown.height).toBeGreaterThan(height + 150);
});

test('a video of the library comes into a row of its own, and a pasted picture goes there first, without moving the canvas', async () => {
  const { editor, markdown, enter } = await open('One two');
  await enter();
  const { WrittenView } = await import('./WrittenView.ts');
  // Place 4 is behind `One`, as the text of the first paragraph starts at 1.
  (markdown.surface as InstanceType<typeof WrittenView>).editor.commands.focus(4);
  markdown.sendImage('https://example.com/a.mp4', 'video');
  await userEvent.keyboard('three');
  // The caret ends up behind the video, at the start of the split row, so `three` lands before `
  // two`.
  expect(markdown.surface?.read()).toBe('One\n\n!video[](https://example.com/a.mp4)\n\nthree two');
  const addFiles = vi.fn(() => [Promise.resolve({ image: { id: 'kite', type: 'image' } })]);
  vi.spyOn(editor, 'use').mockResolvedValue({ addFiles } as never);
  // Remembered before the paste, since focusing or scrolling to the new picture could shift the
  // canvas sideways.
  const { scrollLeft } = editor.canvas.holder;
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File(['…'], 'kite.png', { type: 'image/png' }));
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(editor.canvas.holder.scrollLeft).toBe(scrollLeft);
  // The caret stood behind `three`, so the row splits there and the picture comes between `three`
  // and `two`.
  await expect.poll(() => markdown.surface?.read()).toMatch(/^One\n\n!video\[\]\(\S+\)\n\nthree\n\n!\[Image\]\(\S*kite\)\n\ntwo$/);
  expect(addFiles).toHaveBeenCalledWith([expect.objectContaining({ name: 'kite.png' })], ['image', 'video', 'audio']);
});

test.each(['as it looks', 'as its source'])('written %s, all words stay while others write, who may be far behind', async (view) => {
  const { markdown, enter } = await open('* One\n\nTwo __words__ here\n\n1) Three\n');
  // A fixed seed, so each run presses the same keys and makes the same foreign edits.
  const { next, pick } = randomNumbers(3);
  await enter();
  if (view === 'as its source') {
    markdown.toggleWysiwygMode();
    await expect.poll(() => markdown.surface?.element.matches('.cm-editor')).toBe(true);
  }
  const typed: string[] = [];
  let base = markdown.markdowntext;
  let theirs = base;
  for (let round = 0; round < 40; round++) {
    // One letter for each: every key takes its time.
    const word = String.fromCharCode(0x410 + round);
    // Counting up from 0x410 gives forty different Cyrillic letters. None of them occurs in the
    // starting text or in the `other` words, so a letter that is found was really typed.
    typed.push(word);
    await userEvent.keyboard(` ${word}${pick(['', '', '', '{Enter}'])}${pick(['', '{ArrowUp}{End}', '{ArrowDown}{End}', '{Home}'])}`);
    const words = theirs.split(' ');
    words.splice(1 + next(words.length), 0, `other${round}`);
    typed.push(`other${round}`);
    theirs = words.join(' ');
    // In many rounds nothing is joined, so `theirs` runs ahead of an old `base`, as with someone
    // who is far behind.
    if (next(3) > 0) continue;
    // As the room joins both, one change after the other.
    const joined = mergePlainWords(base, theirs, markdown.markdowntext);
    // After a join all three texts are equal again, and the next differences are counted from
    // there.
    markdown.markdowntext = base = theirs = joined;
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  // Brings in the foreign words that came after the last join; without it they would count as
  // lost.
  markdown.markdowntext = mergePlainWords(base, theirs, markdown.markdowntext);
  markdown.redrawNow();
  await new Promise((resolve) => requestAnimationFrame(resolve));
  markdown.presence.leave();
  // White space is removed because Enter and the random places of the caret may put breaks around
  // the words.
  const letters = markdown.markdowntext.replace(/\s/g, '');
  expect(typed.filter((word) => !letters.includes(word))).toEqual([]);
  // These private-use characters may serve while texts are worked on, but must not end up in the
  // stored text.
  expect(markdown.markdowntext).not.toMatch(/[\uE000\uE001]/);
});

test.each<[string, (markdown: QZ_Markdown2_ID) => unknown]>([
  ['the caret of a co-editor shows', ({ surface }) => surface?.showPeers([{ name: 'Grace', color: '#c00', place: 2 }])],
  ['words of a co-editor come in', ({ surface }) => surface?.follow(`${surface.read(true)} B`)],
])('the caret stays where a key has just led it as %s', async (_, draw) => {
  const { markdown, enter } = await open('A plan');
  await enter();
  await userEvent.keyboard('{End} for May');
  // Moves the browser's selection directly, and `draw` follows at once, before the editor has had
  // time to hear of it. An editor that drew from its older state would put the caret back at the
  // end.
  getSelection()?.collapse(markdown.surface?.element.querySelector('p')?.firstChild ?? null, 2);
  draw(markdown);
  await userEvent.keyboard('good ');
  expect(markdown.surface?.read()).toMatch(/^A good plan for May/);
});

test('while the page is fetched anew one writes on, in the same view and the same place', async () => {
  const { editor, markdown, enter } = await open('One\n\nTwo');
  await enter();
  markdown.toggleWysiwygMode();
  await expect.poll(() => markdown.surface?.element.matches('.cm-editor')).toBe(true);
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  // The fetched page holds changes of others in both paragraphs, one of which, ` more`, is also
  // typed here.
  const data = page.formXML().replace('One', 'One more').replace('Two', 'Two of theirs');
  await userEvent.keyboard('{Control>}{Home}{/Control}{End} more');
  let arrive: (answer: StoredPage) => void = () => {};
  const answer = new Promise<StoredPage>((resolve) => (arrive = resolve));
  // The answer is still open, so the keys on the next line fall into the time of fetching.
  const renewing = editor.renewPage(page, answer as never);
  await userEvent.keyboard(' wordz{Backspace}s{Enter}and');
  arrive({ eid: page.eid, name: '', data });
  await renewing;
  // The element is looked up again, because renewing may put another in place of the one held so
  // far.
  const renewed = page.getComponentByCID('k') as QZ_Markdown2_ID;
  await expect.poll(() => renewed.surface?.element.matches('.cm-editor')).toBe(true);
  await userEvent.keyboard(' on');
  // `more` stands once although both sides added it, and ` on` continues at the caret without a
  // click.
  expect(renewed.surface?.read()).toBe('One more words\nand on\n\nTwo of theirs');
});

test.each([
  ['as it looks', '{End}'],
  ['as it looks', '{End}{End}'],
  ['as its source', '{End}'],
])('written %s, the end of a row that wraps lies behind its last word (%s)', async (view, keys) => {
  // Thirty-six words in a box 240 wide need several rows, so the end of a row is not the end of
  // the paragraph.
  const text = 'One two three '.repeat(12).trim();
  const { markdown, enter } = await open(text);
  markdown.width = 240;
  await enter();
  if (view === 'as its source') {
    markdown.toggleWysiwygMode();
    await expect.poll(() => markdown.surface?.element.matches('.cm-editor')).toBe(true);
  }
  const goToStart = async () => {
    await userEvent.keyboard('{Control>}{Home}{/Control}');
    return getSelection()?.focusOffset;
  };
  // Polled, because the keys have no effect until the new surface has taken the focus.
  await expect.poll(goToStart).toBe(0);
  await userEvent.keyboard(`${keys} more`);
  markdown.presence.leave();
  // The word must stand between two others with single spaces. Behind the space at the wrap it
  // would read `One  moretwo`, and at the end of the paragraph nothing would follow it.
  expect(markdown.markdowntext).toMatch(/^(One two three )*(One |One two |One two three )more (One|two|three) /);
});

test('End stays on its line of code, behind its last space, and on an empty one', async () => {
  const { markdown, enter } = await open('```\nOne \n\nTwo\n```');
  await enter();
  // From the last line the keys go up to the empty one, which gets `2`, then to `One `, which gets
  // `1` behind its space.
  await userEvent.keyboard('{ArrowUp}{End}2{ArrowUp}{End}1');
  markdown.presence.leave();
  expect(markdown.markdowntext).toContain('One 1\n2\nTwo');
});

test.each([
  ['signs without an end', '*a _b ~~c [d]( '],
  ['quotes in quotes', '>'],
  ['pictures without an end', '!['],
  ['calls', '!'],
])('a long text of nothing but %s stops no window, and shows as it was typed', async (_, sign) => {
  // Counts the characters that a reader would see, by parsing the markup and taking its text.
  const words = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body.textContent.trim().length;
  const read = (text: string) => [words(markdownToHTML(text)), words(parseMarkdown(text))];
  // Makes about 100,000 characters; `repeat` drops the fraction, so a sign of 15 characters comes
  // 6666 times.
  const text = sign.repeat(100_000 / sign.length);
  let counts: readonly number[] = [];
  const time = await timeWorked(() => (counts = read(text)));
  // Equal lengths mean that no sign was taken for markup and lost.
  expect(counts).toEqual([text.trim().length, text.trim().length]);
  // An ordinary text takes its time, too, on a slow machine.
  const ordinary = 'Some **words**, and a [link](https://a.example).\n\n'.repeat(2000);
  // The limit is a ratio to an ordinary text of the same 100,000 characters, not a fixed time, so
  // it holds on slow and fast machines and catches work that grows much faster than the text.
  expect(time).toBeLessThan(40 * (await timeWorked(() => read(ordinary))));
});
