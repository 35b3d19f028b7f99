/*
 * Runs text editing in a real browser, with keys, clicks and clipboard events going through a
 * whole `EditorWindow`. Before each test a text reading `Hello world` is opened with its words
 * selected, so a first letter replaces them and `{ArrowRight}` goes behind them. The tests then
 * write, leave the text with Escape and compare the stored `text`, its box or the undo history. A
 * co-editor is played by setting `text` on `e2xml`, usually followed by `followWriting`. `editor`
 * and `text` are replaced for each test, so tables and helpers may read them only when they are
 * called.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { alignedText, border, fill, outline, QZ_Component, shadow, withProperties } from '../../components/base/kind.ts';
import { loadKind } from '../../components/base/kinds.ts';
import type { QZ_Text } from '../../components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { EditorWindow } from '../../window/EditorWindow.ts';
import { EditorController } from '../EditorController.ts';
import { showLoadedPages } from '../project/loading.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { plainTextOf } from './writing-field.ts';

let editor: WritableEditor;
let text: QZ_Text;
/**
 * Hides the global `window` in this module, which is why `getSelection` and the like are called
 * bare. It is an object, so that a new controller can take the place of an aborted one.
 */
const window = { lifetime: new AbortController() };

beforeEach(async () => {
  // Aborts the signal that the editor of the previous test was built with, before a new one is
  // made. In the first test this aborts a controller that nobody has used yet.
  window.lifetime.abort();
  window.lifetime = new AbortController();
  const root = Object.assign(document.createElement('div'), { style: 'height: 100vh' });
  document.body.replaceChildren(root);
  editor = new EditorController(window.lifetime.signal);
  editor.EDITOR = true;
  Object.assign(globalThis, { qz_main: { editorController: editor } });
  const { Component } = await loadKind('QZ_Text');
  text = Object.assign(new Component(), { eid: 'a', cid: 'a', x: 100, y: 100, text: 'Hello world' }) as QZ_Text;
  const shown = Object.assign(new QZ_Page(), { eid: 'page', width: 600, height: 400 });
  shown.addComponent(text);
  Object.assign(editor, { page: shown, loadedPages: [shown] });
  new EditorWindow(editor, root);
  showLoadedPages(editor);
  editor.start();
  editor.selectItems([text]);
  editor.editText();
});

// What is still written would be stored a second later, as a step of the next test.
afterEach(() => editor.stopEditingText());

/**
 * `{Shift>}` holds a key down until `{/Shift}` lets it go, so a modifier that is left open applies
 * to all keys after it.
 */
const press = (keys: string) => userEvent.keyboard(keys);
/** Writes a long text at once: each key takes its time. */
const insert = (words: string) => document.execCommand('insertText', false, words);
const tool = (name: string) => page.getByRole('toolbar').getByRole('button', { name }).click();
/**
 * Formats are expected as a span with inline style, and by default around the whole starting text.
 */
const styled = (css: string, letters = 'Hello world') => `<span style="${css}">${letters}</span>`;

/**
 * `gives` is the stored markup, not the visible words, hence `&lt;`. A row that gives `Hello
 * world` again counts as unchanged and must leave no undo step.
 */
const edits: { does: string; edit: () => unknown; gives: string }[] = [
  { does: 'typing', edit: () => press('1 < 2 שלום'), gives: '1 &lt; 2 שלום' },
  { does: 'an emoji', edit: () => document.execCommand('insertText', false, '👩‍💻'), gives: '👩‍💻' },
  {
    does: 'an input method',
    // Speaks to the browser's debugging protocol, as key presses cannot compose. Two drafts, に and
    // にほん, are shown before 日本 is put in their place; neither draft may remain in the stored text.
    async edit() {
      const input = cdp() as unknown as { send(command: string, values: object): Promise<void> };
      await input.send('Input.imeSetComposition', { text: 'に', selectionStart: 1, selectionEnd: 1 });
      await input.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 });
      await input.send('Input.insertText', { text: '日本' });
    },
    gives: '日本',
  },
  { does: 'Tab, and typing on', edit: () => press('a{Tab}b'), gives: 'ab' },
  { does: 'nothing left', edit: () => press('{Delete}'), gives: '' },
  { does: 'bold by key', edit: () => press('{Control>}b{/Control}'), gives: styled('font-weight: bold;') },
  {
    does: 'bold at the caret, and typing on',
    // `{End}` drops the selection, so Bold has no letters to work on. It must be remembered for
    // the next one, and the click on the button must not lose the caret: only `!` ends up in the
    // span.
    async edit() {
      await press('{End}');
      await tool('Bold');
      await press('!');
    },
    gives: `Hello world${styled('font-weight: bold;', '!')}`,
  },
  {
    does: 'some letters',
    // From the start of the line, two steps to the right with Shift held select `He`, and the rest
    // must stay outside the span.
    async edit() {
      await press('{Home}{Shift>}{ArrowRight}{ArrowRight}{/Shift}');
      await tool('Italic');
    },
    gives: `${styled('font-style: italic;', 'He')}llo world`,
  },
  {
    does: 'a size, and typing on',
    // Filling the field takes the focus out of the text, and Enter has to bring it back with the
    // words still selected. `{ArrowRight}` then goes behind them, where `!` takes on the size and
    // lands in the same span.
    async edit() {
      await userEvent.fill(page.getByLabelText('Text size'), '30');
      await press('{Enter}{ArrowRight}!');
    },
    gives: styled('font-size: 30px;', 'Hello world!'),
  },
  {
    does: 'a colour',
    // The Escape here may close only the choice of colours, since the shared test expects the text
    // to be open still after each edit. The hex digits E5, 48 and 4D come back as 229, 72 and 77.
    async edit() {
      await tool('Text colour');
      await page.getByRole('button', { name: '#E5484D' }).first().click();
      await press('{Escape}');
    },
    gives: styled('color: rgb(229, 72, 77);'),
  },
  {
    does: 'a list, and typing on',
    // Ctrl+Shift+8 is the key of Bullets in `lineCommands`. The caret has to stay in the new item,
    // or `!` would land outside the list.
    edit: () => press('{ArrowRight}{Control>}{Shift>}8{/Shift}{/Control}!'),
    gives: '<ul><li>Hello world!</li></ul>',
  },
  { does: 'a link', edit: addLink, gives: '<a href="https://example.com/a">Hello world</a>' },
  {
    does: 'a link taken away with the caret in it',
    // One step left of the end the caret is inside the link with nothing selected, and the button
    // still has to take away the whole link. The text is then as it began, so no undo step may
    // remain.
    async edit() {
      await addLink();
      await press('{End}{ArrowLeft}');
      await tool('Link');
    },
    gives: 'Hello world',
  },
  {
    does: 'a paste from outside',
    // The bold letters and the picture stay, while the script element and both handler attributes
    // are dropped.
    edit: () => paste('<!--StartFragment--><b onclick="run()">a</b><script>run()</script><img src="x" onerror="run()">'),
    gives: '<b>a</b><img src="x">',
  },
  {
    does: 'letters copied and pasted',
    // The copy is pasted behind the original, so the same bold span is expected twice in a row,
    // not merged into one.
    edit: () => press('{Control>}b{/Control}{Control>}c{/Control}{ArrowRight}{Control>}v{/Control}'),
    gives: styled('font-weight: bold;').repeat(2),
  },
  { does: 'letters taken back', edit: () => press('{ArrowRight}!{Control>}z{/Control}'), gives: 'Hello world' },
];

/**
 * The address is typed without a scheme, and the stored link is expected with https before it. The
 * wait at the end lets the link appear first, so that the keys after it find it in the text.
 */
async function addLink(): Promise<void> {
  await press('{Control>}k{/Control}');
  await userEvent.fill(page.getByLabelText('Address'), 'example.com/a');
  await press('{Enter}');
  await expect.element(page.getByRole('link')).toBeInTheDocument();
}

/**
 * A scripted event makes the browser insert nothing by itself, so whatever arrives in the text was
 * put there by the editor's own handling. It goes to the focused element, which therefore has to
 * be the text field.
 */
async function paste(markup: string): Promise<void> {
  const dataTransfer = new DataTransfer();
  dataTransfer.setData('text/html', markup);
  const paste = new InputEvent('beforeinput', { inputType: 'insertFromPaste', dataTransfer, bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(paste);
}

// Checking `editingComponent` before Escape shows that the edit itself has not closed the text.
// Afterwards the focus must be on `qzclipboard`. One undo then has to bring back words and height,
// and where the history is empty it must change nothing.
test.each(edits)('$does: Escape keeps the text, as one undo step', async ({ edit, gives }) => {
  await edit();
  expect(editor.editingComponent).toBe(true);
  await press('{Escape}');
  expect([text.text, editor.editingComponent, document.activeElement?.id]).toEqual([gives, false, 'qzclipboard']);
  expect(editor.page?.undo.length).toBe(gives === 'Hello world' ? 0 : 1);
  QZ_ChangeManager.execUndo();
  expect([text.text, text.height]).toEqual(['Hello world', 24]);
});

/**
 * Holds a mark at the top, a line with a mark inside and a list with two items, which `copyWords`
 * treats differently.
 */
const marked = '<b>One</b><div>two <i>three</i></div><ul><li>four</li><li>five</li></ul>';

// The children of the selected element are what gets copied. `i` is inline and `ul` is a list that
// is itself the common ancestor, so `copyWords` puts both around the words again. `li` and `div`
// are neither, so only their content goes along.
test.each([
  ['a word', 'i', '<i>three</i>'],
  ['an item', 'li', 'four'],
  ['a list', 'ul', '<ul><li>four</li><li>five</li></ul>'],
  ['a line', 'div', 'two <i>three</i>'],
  ['all', '.editor-text', marked],
])('%s is copied with its format, without the colour of the board, and stays so elsewhere', async (_, selector, gives) => {
  // Gives the board a dark ground that the browser's own copying would take along, so that the
  // check for `background` below means something.
  editor.canvas.pages.style.background = '#2b302e';
  const field = document.querySelector('.editor-text') as HTMLElement;
  field.innerHTML = marked;
  getSelection()?.selectAllChildren(selector === '.editor-text' ? field : (field.querySelector(selector) as Element));
  const clipboardData = new DataTransfer();
  // The event carries its own `DataTransfer`, which the handler fills and the test reads, so the
  // system's clipboard plays no part.
  field.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true }));
  const copied = clipboardData.getData('text/html');
  expect(copied).toMatch(/^<span style="color: rgb\(51, 51, 51\); font-family/);
  expect(copied).not.toContain('background');
  getSelection()?.selectAllChildren(field);
  await paste(copied);
  // The copy came with a span around it for the colour and font of the field. Pasted into a field
  // of the same look, that span must be gone.
  expect(field.innerHTML).toBe(gives);
});

test('what is cut is on the clipboard and no longer in the text', async () => {
  await press('{Home}{Shift>}{Control>}{ArrowRight}{/Control}{/Shift}{Control>}x{/Control}');
  expect(document.querySelector('.editor-text')?.textContent.trim()).toBe('world');
  await press('{End}{Control>}v{/Control}{Escape}');
  // Platforms differ in whether Ctrl+Shift+Right takes the space behind the word. With it, `Hello
  // ` is pasted behind `world`; without it, a space stays before `world`. Trimming makes both read
  // `worldHello`.
  expect(text.text.replace('&nbsp;', ' ').trim()).toBe('worldHello');
});

// The keys of each row leave Shift held, and the test lets it go before it copies. In the row of
// the whole line, the selection runs from before `one` to before `two`, so the copy must bring the
// line end too: `one`, a new line, and only then `!`.
test.each([
  ['a word with the space behind it', 'one two', '{Home}{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}', 'one twoone !'],
  ['a space', 'one two', '{Home}{ArrowRight}{ArrowRight}{ArrowRight}{Shift>}{ArrowRight}', 'one two !'],
  ['a whole line', 'one<div>two</div>', '{Control>}{Home}{/Control}{Shift>}{ArrowDown}', 'one\ntwoone\n!'],
  ['a line from the end of the one before', 'one<div>two</div>', '{Control>}{Home}{/Control}{End}{Shift>}{ArrowDown}', 'one\ntwo\ntwo!'],
])('%s is pasted as it was copied', async (_, words, keys, gives) => {
  const field = document.querySelector('.editor-text') as HTMLElement;
  field.innerHTML = words;
  // Control stays down over `{End}`, which therefore goes to the end of the whole text and not of
  // the line. The `!` shows where the caret stands after the paste, and so whether an edge space
  // or line end was lost.
  await press(`${keys}{/Shift}{Control>}c{End}v{/Control}!`);
  expect(plainTextOf(field).replaceAll('\u00a0', ' ')).toBe(gives);
});

/** Draws its text among other things. */
class Speech extends withProperties(QZ_Component, fill(), border(), shadow(), alignedText()) {
  override draw() {
    return outline(this, 'M0 0H100V80H30L20 100V80H0Z');
  }
}

test('the toolbar says whether the letters at the caret are bold, however they became so', async () => {
  const bold = page.getByRole('toolbar').getByRole('button', { name: 'Bold' });
  // Each row goes on from what the one before has left, so their order matters. `?` stays bold
  // because it follows the bold `!`, `{Home}` goes back to plain letters, and the last row takes
  // back the bold of the whole line before it types.
  for (const [keys, isBold] of [
    ['{End}', false],
    ['{Control>}b{/Control}!', true],
    ['?', true],
    ['{Home}', false],
    ['{Shift>}{End}{/Shift}{Control>}b{/Control}', true],
    ['{Control>}z{/Control}{Home}a', false],
  ] as const) {
    await press(keys);
    await expect.element(bold, { message: keys }).toHaveAttribute('aria-pressed', String(isBold));
  }
});

test('in a drawing only the text is edited, and selecting something else ends that', async () => {
  const speech = Object.assign(new Speech(), { eid: 'b', cid: 'b', x: 300, text: 'Hello' });
  editor.page?.addComponent(speech);
  editor.selectItems([speech]);
  expect(editor.editingComponent).toBe(false);
  editor.editText();
  await press('{ArrowRight}!');
  // Lists the visible parts only: the drawing, which has no words, and then the words. Were the
  // drawn words still visible under the field while it is edited, a third entry would appear.
  const shown = () => [...speech.element.querySelectorAll('svg, [dir]')].filter((part) => part.checkVisibility());
  expect(shown().map(({ textContent }) => textContent)).toEqual(['', 'Hello!']);
  editor.selectItems([text]);
  // Draws the shape at once, so that the check sees it as it looks after the editing and not a
  // drawing from before.
  speech.renderNow();
  expect([editor.editingComponent, speech.text, ...shown().map(({ textContent }) => textContent)]).toEqual([false, 'Hello!', '', 'Hello!']);
});

test('a text does not move when its editing starts or ends, and its box grows with it', async () => {
  await press('{Escape}');
  // The double space, the list, the heading and the empty line would each move if the field laid
  // them out otherwise than the drawn text.
  text.text = '<div>a  b</div><ul><li>c</li></ul><h2>d</h2><div><br></div>e';
  text.renderNow();
  // Measures whichever child is shown at the moment, so the same function serves for the drawn
  // text and the text being edited. Rounding hides differences of a fraction of a pixel.
  const places = () => {
    const range = document.createRange();
    range.selectNodeContents(text.element.querySelector(':scope > div:not([hidden])') as Element);
    return Array.from(range.getClientRects(), ({ x, y, width, height }) => [x, y, width, height].map(Math.round).join(' '));
  };
  const shown = places();
  editor.editText();
  expect(places()).toEqual(shown);
  await press('{ArrowRight}!{Escape}');
  text.renderNow();
  // Only the first five places are compared, as the `!` makes the last line wider.
  expect(places().slice(0, 5)).toEqual(shown.slice(0, 5));
  expect(text.height).toBeGreaterThan(80);
});

// `fixed` gives the place that must not move while the box grows: the left edge, or the middle of
// a centred text. It is a function because the table is built before `text` exists, and because it
// is read again after each change.
test.each([
  { textAlign: 'left', fixed: () => text.x },
  { textAlign: 'center', fixed: () => Math.round(text.x + text.width / 2) },
] as const)('a text that was placed is as wide as its words, $textAlign, until its box is pulled', async ({ textAlign, fixed }) => {
  await press('{Escape}');
  Object.assign(text, { textAlign, text: 'Hi' });
  text.hugWords();
  const [place, { width }] = [fixed(), text];
  editor.editText();
  insert('A heading that is much longer than the box was');
  await press('{Escape}');
  text.renderNow();
  // Counts the lines by the different heights at which pieces of the text begin.
  const lines = () => {
    const range = document.createRange();
    range.selectNodeContents(text.element);
    return new Set(Array.from(range.getClientRects(), ({ y }) => Math.round(y))).size;
  };
  // The middle may be off by one, as it is rounded and the width changes.
  expect([text.width > 250, text.height, lines(), Math.abs(fixed() - place) <= 1]).toEqual([true, 24, 1, true]);
  QZ_ChangeManager.execUndo();
  expect([text.text, text.width, fixed()]).toEqual(['Hi', width, place]);
  QZ_ChangeManager.execRedo();
  // Setting the width stands for pulling the box. From then on it no longer follows the words, so
  // the heading that the redo has brought back breaks into two lines at 200.
  text.width = 200;
  text.renderNow();
  expect(lines()).toBe(2);
});

test('a text that runs from the right begins there, and stands at the left only by choice', async () => {
  await press('{Escape}');
  Object.assign(text, { width: 300, text: '<b>مرحبا</b>' });
  // Compares the gaps on both sides of the words: the smaller one is where they begin.
  const begins = () => {
    text.renderNow();
    const [words, box] = [text.element.querySelector('b') as Element, text.element].map((each) => each.getBoundingClientRect()) as [
      DOMRect,
      DOMRect,
    ];
    return words.left - box.left > box.right - words.right ? 'right' : 'left';
  };
  // `textAlign` says left although the words stand at the right, because nobody has chosen yet.
  // The click on Left below leaves that value as it is and still moves the words, so the choice
  // itself has to be stored, as `keepsLeft`.
  expect([text.textAlign, begins()]).toEqual(['left', 'right']);
  const align = page.getByRole('group', { name: 'Align', exact: true });
  await align.getByRole('button', { name: 'Left' }).click();
  expect([text.textAlign, begins()]).toEqual(['left', 'left']);
  // Whoever has chosen nothing leaves the choice out of the file, and every reader of one knows the place.
  expect(text.e2xml.formXML()).toMatch(/name="textAlign"[^>]*>left<.*name="keepsLeft"[^>]*>true</);
  await align.getByRole('button', { name: 'Right' }).click();
  expect([text.textAlign, begins()]).toEqual(['right', 'right']);
  // An assigned `left` is no choice by the user, and the one made before Right was pressed must
  // not come back with it.
  Object.assign(text, { text: '<b>Hello</b>', textAlign: 'left' });
  expect([begins(), text.e2xml.formXML().includes('keepsLeft')]).toEqual(['left', false]);
});

test('the width in the panel follows a text while it grows, before its box does', async () => {
  await press('{Escape}');
  text.hugWords();
  // Names match by part and in either case unless `exact` is set, so `W` alone would fit every
  // number field with a w in its name.
  const field = page.getByRole('spinbutton', { name: 'W', exact: true });
  await expect.element(field).toHaveValue(text.width);
  editor.editText();
  // The box would follow after a second.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await press('{End} is the beginning of a heading');
  // Read while the box still has its old width. After Escape the box must take exactly this value,
  // or the text would jump when it is left.
  const written = editor.textEditor?.width;
  expect(written).toBeGreaterThan(text.width + 100);
  await expect.element(field).toHaveValue(written);
  await press('{Escape}');
  expect(text.width).toBe(written);
});

test('a double click on the empty page begins a text, as wide as its words; beside the page it does not', async () => {
  await press('{Escape}');
  const count = () => editor.page?.childComponents.size();
  // `writeAt` loads the new component before it opens it, hence the wait for `editingComponent`
  // before anything is written.
  await page.elementLocator(editor.canvas.area).dblClick({ position: { x: 300, y: 300 } });
  await expect.poll(() => editor.editingComponent).toBe(true);
  insert('A heading that is longer than a box would be');
  await press('{Escape}');
  const begun = editor.page?.childComponents.data.at(-1);
  const x = Math.round(Number(begun?.x) * editor.SCALE);
  expect([count(), x, Number(begun?.width) > 200, begun?.height]).toEqual([2, 300, true, 24]);
  // A point 20 pixels to the right of the page, still on the holder around it. The count stays at
  // two: the text of the setup and the one just begun.
  const { right, top } = editor.canvas.area.getBoundingClientRect();
  const beside = { clientX: right + 20, clientY: top + 20, bubbles: true };
  editor.canvas.holder.dispatchEvent(new MouseEvent('dblclick', beside));
  await press('{Escape}');
  expect(count()).toBe(2);
});

test('a text that is as wide as its words wraps at the edge of its page, and one undo takes that back', async () => {
  editor.stopEditingText();
  text.hugWords();
  const before = [text.text, text.x, text.width, text.height];
  editor.editText();
  insert('What is longer than a page is wide goes on in the next line, where all of it can still be read by everybody.');
  await press('{Escape}');
  // The page is 600 wide, and the box ends at 584, which leaves 16 free at the edge. The left side
  // stays at 100.
  expect([text.x, text.x + text.width, text.height > 30]).toEqual([100, 584, true]);
  const { scrollWidth, clientWidth, scrollHeight } = text.element.querySelector('[data-words]') as HTMLElement;
  // Equal widths mean that no word sticks out of the box, and equal heights that no line is cut
  // off.
  expect([scrollWidth, scrollHeight]).toEqual([clientWidth, text.height]);
  QZ_ChangeManager.execUndo();
  expect([text.text, text.x, text.width, text.height]).toEqual(before);
  // A text whose letters become larger wraps there, too.
  await page.getByRole('complementary', { name: 'Properties' }).getByLabelText('Font size', { exact: true }).fill('110');
  await press('{Enter}');
  expect([text.x + text.width, text.height > 200]).toEqual([584, true]);
});

test('whoever leaves a text without another letter leaves what a co-editor has written since', async () => {
  await press('mine');
  await expect.poll(() => text.text).toBe('mine');
  // Changes the stored text without telling the editor, so the field still shows `mine` when
  // Escape comes. Nothing was typed since the last storing, so leaving must not write that over
  // `theirs`.
  text.e2xml.setProperty('text', 'theirs');
  await press('{Escape}');
  expect([editor.textEditor, text.text]).toEqual([null, 'theirs']);
});

test('where one has just deleted all of a text, a co-editor begins in its first line', async () => {
  await press('mine');
  await expect.poll(() => text.text).toBe('mine');
  // A browser may keep a line break in an emptied field. Taken for a line of the text, it would
  // push `theirs` into a second one.
  await press('{Control>}a{/Control}{Backspace}');
  await expect.poll(() => text.text).toBe('');
  text.e2xml.setProperty('text', 'theirs');
  editor.followWriting();
  await press('{Escape}');
  expect(text.text).toBe('theirs');
});

test('a word that one begins where a co-editor has just begun another becomes no part of that', async () => {
  await press('Plan ');
  await expect.poll(() => text.text).toContain('Plan');
  text.e2xml.setProperty('text', 'Plan for spring');
  editor.followWriting();
  // The caret is still behind `Plan `, right before the co-editor's `for`, and no space is typed
  // after `Ada`. One has to be added, or the text would read `Adafor`.
  await press('by Ada');
  await press('{Escape}');
  expect(text.text).toBe('Plan by Ada for spring');
});

test('whoever takes away the space before a word that a co-editor has just begun does not glue their own to it', async () => {
  await press('Plan ');
  await expect.poll(() => text.text).toContain('Plan');
  text.e2xml.setProperty('text', 'Plan for spring');
  editor.followWriting();
  // Removes the user's own space, but the co-editor's word still needs one, so the stored text
  // stays the same. The caret must now be right behind `Plan`, where `s` makes `Plans` and not
  // `sfor`.
  await press('{Backspace}');
  await expect.poll(() => text.text).toBe('Plan for spring');
  await press('s{Escape}');
  expect(text.text).toBe('Plans for spring');
});

test('whoever takes back a word before that of a co-editor and types on leaves both whole, and goes on in a word of their own', async () => {
  await press('Plan ');
  await expect.poll(() => text.text).toContain('Plan');
  text.e2xml.setProperty('text', 'Plan for spring');
  editor.followWriting();
  // Writes `by` and takes it back, then writes `with`, takes it back and does it again. After that
  // redo `us` has to begin a word of its own instead of making `withus`.
  await press('by{Control>}z{/Control}with{Control>}z{/Control}{Control>}{Shift>}z{/Shift}{/Control}us');
  await expect.poll(() => text.text).toBe('Plan with us for spring');
  // What is written without a pause is taken back together.
  await new Promise((resolve) => setTimeout(resolve, 750));
  // The wait of 750 is just over the 700 of `pause` in `WritingHistory`. Without it `re` would
  // join the step of `us`, and Ctrl+Z would take back both.
  await press('{Home}re{Control>}z{/Control}Re{Escape}');
  expect(text.text).toBe('RePlan with us for spring');
});

test.each(['QZ_Text', 'QZ_Note2', 'QZ_DataGrid'])('one space parts the words of two who write at the same place of a %s', async (kind) => {
  const { Component } = await loadKind(kind);
  const written = Object.assign(new Component(), { eid: 'b', cid: 'b', text: '' }) as QZ_Text;
  editor.page?.addComponent(written);
  editor.selectItems([written]);
  editor.editText();
  const hear = (theirs: string) => {
    written.e2xml.setProperty('text', theirs);
    editor.followWriting();
  };
  await press('Plan ');
  await expect.poll(() => written.text).toContain('Plan');
  hear('Plan for spring');
  // Now the user types the space behind the word too, and it must not add to the one that already
  // parts it from `for`.
  await press('by Ada ');
  await expect.poll(() => written.text).toBe('Plan by Ada for spring');
  // The other takes back what they have written, with the space before it.
  hear('Plan by Ada');
  // The co-editor's text has lost the space that the user typed after `Ada`, but it still counts
  // as theirs: `now` must not be glued to the name.
  await press('now{Escape}');
  expect(written.text).toBe('Plan by Ada now');
});

// The seven steps left pass ` spring`, so the caret stands behind `for`. There ` ab` is written
// and taken back, and `c` has to follow directly: `forc`. After a redo it continues the word
// instead: `abc`.
test.each([
  ['in the middle of a text', ' ab{Control>}z{/Control}c', 'Our plan forc spring'],
  ['and the space behind it', 'ab {Control>}z{/Control}c', 'Our plan forc spring'],
  ['and does it again', ' ab{Control>}z{/Control}{Control>}y{/Control}c', 'Our plan for abc spring'],
])('whoever takes back a word %s, elsewhere than a co-editor writes, goes on where they were', async (_, keys, result) => {
  await press('plan for spring');
  await expect.poll(() => text.text).toBe('plan for spring');
  text.e2xml.setProperty('text', 'Our plan for spring');
  await new Promise((resolve) => setTimeout(resolve, 550));
  editor.followWriting();
  await press(`{End}${'{ArrowLeft}'.repeat(7)}${keys}{Escape}`);
  expect(text.text).toBe(result);
});

test('whoever takes back one word after the other leaves those of a co-editor whole', async () => {
  await press(' ');
  await expect.poll(() => text.text).not.toContain('Hello');
  text.e2xml.setProperty('text', 'Plan for spring');
  editor.followWriting();
  await press('{Control>}{End}{/Control}');
  // Every new word empties the list of undone steps in `WritingHistory`, so the single redo at the
  // end can bring back only ` later`.
  for (const word of [' now', ' soon', ' later']) await press(`${word}{Control>}z{/Control}`);
  await press('{Control>}{Shift>}z{/Shift}{/Control}{Escape}');
  expect(text.text).toBe('Plan for spring later');
});

test('an undo leaves what a co-editor has written in the same place while one was in the middle of a word', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  await press('{Control>}{End}{/Control} m');
  // The clock moves only by these calls, however slow the machine is: 900 milliseconds lie between
  // ` m` and `ine`, and none between `ine` and the words of the co-editor.
  vi.advanceTimersByTime(900);
  await press('ine');
  text.e2xml.setProperty('text', `${text.text} theirs`);
  editor.followWriting();
  // Their words come in when the own one is done, which is stored with them.
  vi.advanceTimersByTime(1500);
  await press('{Escape}');
  expect(text.text).toContain('theirs');
  QZ_ChangeManager.execUndo();
  // The user's `mine` goes as a whole, although it was written in two parts, and the other's word
  // stays.
  expect(text.text).toBe('Hello world theirs');
});

test('whoever types on in a text that a co-editor deletes chooses no tool by that', async () => {
  const draw = vi.spyOn(editor, 'drawThisComp');
  // On a busy machine the next letter would come after a pause, and be a tool.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await press('One');
  editor.page?.removeComponent(text.eid);
  editor.followWriting();
  editor.clearSelection();
  await press('r');
  expect([editor.textEditor, draw.mock.calls]).toEqual([null, []]);
  await page.elementLocator(editor.canvas.holder).click();
  // The click ends the keeping of typed letters, so the same key now chooses a tool. This shows
  // that `r` is such a key at all, without which the empty list of calls above would prove
  // nothing.
  await press('r');
  expect(draw).toHaveBeenCalledOnce();
});
