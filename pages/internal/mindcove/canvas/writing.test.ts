/*
 * Checks in a real browser how a board takes typed and pasted words: which key presses become text
 * and which choose a tool, how shapes, notes and sections grow and make room, where Tab leads, and
 * what one undo takes back. Each test opens its own board, puts components on it from stored XML
 * or with `invokeComponent`, and then works through the keyboard, the mouse or `pasteText`.
 * Results are read from the model, the page or the saved XML, and polled where they may come late.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { areOverlapping } from '#common/utils/geometry.ts';
import { pasteText } from '#editor/canvas/project/paste-text.ts';
import { growAroundText } from '#editor/components/base/fitting-size.ts';
import type { QZ_Text } from '#editor/components/shapes/QZ_Text.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { openTestBoard, storedNote } from '../testing/openTestBoard.ts';

/**
 * One string for each component: its name without the `QZ_` prefix, then its text. A component
 * that has no text gives the name alone, as in `Embed`.
 */
const shown = () =>
  qz_main.editorController?.page?.childComponents.data.map((component) =>
    `${component.NAME.slice(3)} ${Reflect.get(component, 'text') ?? ''}`.trim(),
  );
const at = (x: number, y: number) => ({ position: { x, y } });

/** Writes a long text in what is selected: the first letter begins it, and the others come at once. */
async function write(text: string): Promise<void> {
  // Only this letter takes the way through the board's key handling, which opens the editor.
  // `insertText` goes to whatever has the focus, so the rest has to wait until there is a text
  // editor.
  await userEvent.keyboard(text.slice(0, 1));
  await expect.poll(() => qz_main.editorController?.textEditor).toBeTruthy();
  document.execCommand('insertText', false, text.slice(1));
  await userEvent.keyboard('{Escape}');
}

beforeEach(async () => {
  // Places and line breaks depend on the size of the window, so it is the same for every test.
  await screen.viewport(1200, 800);
});

// What remains of a row after `kind`, `typed` and `after` goes in as the component's first values.
// "Car" is somebody's words and is continued, while "Text" is only a sample and is replaced. "no
// tool" begins with the key of the note tool, so a null `compMode` shows that the letter was taken
// as text.
test.each([
  { kind: 'QZ_Note2', text: '', typed: 'Scan the card', after: 'Scan the card' },
  { kind: 'QZ_Rhombus', text: '', typed: 'Write', after: 'Write' },
  { kind: 'QZ_Note2', text: 'Car', typed: 'rot', after: 'Carrot' },
  { kind: 'QZ_Text', text: 'Text', typed: 'no tool', after: 'no tool' },
  { kind: 'QZ_ImageComp', text: '', typed: 'Ready?', after: 'Ready?', showAltText: true },
])('typing on a selected $kind with "$text" writes there', async ({ kind, typed, after, ...values }) => {
  const { editor } = await openTestBoard();
  await editor.invokeComponent(kind, 'new', 5000, 5000, { values });
  await userEvent.keyboard(typed);
  await userEvent.keyboard('{Escape}');
  expect([shown(), editor.compMode]).toEqual([[`${kind.slice(3)} ${after}`], null]);
});

test.each([
  'QZ_Document_ID',
  'QZ_BoardTable_ID',
  'QZ_Spreadsheet_ID',
  'QZ_Kanban_ID',
  'QZ_GanttChart_ID',
  'QZ_MindMap_ID',
  'QZ_AdvancedDataGrid',
  'QZ_Calendar_ID',
  'QZ_Timeline_ID',
  'QZ_Swimlane_ID',
  'QZ_Poll_ID',
])('typing on a selected %s writes in it from the first letter on', async (kind) => {
  const { editor, page } = await openTestBoard();
  await editor.invokeComponent(kind, 'new', 5000, 5000);
  await userEvent.keyboard('Scan cards{Enter}');
  // Spaces may be saved as `%20`, and a stray percent sign would make `decodeURIComponent` throw.
  // So each `%` is escaped first: `Scan%20cards` becomes `Scan%2520cards` and then `Scan cards`,
  // while `50%` becomes `50%25` and is decoded to `50%` again.
  await expect.poll(() => decodeURIComponent(page.formXML().replaceAll('%', '%25').replaceAll('%2520', ' '))).toContain('Scan cards');
  // Still one component and no tool: neither a letter nor Enter has drawn anything beside it.
  expect([page.childComponents.size(), editor.compMode]).toEqual([1, null]);
});

test('letters name the lanes of a swimlane one after the other, and are tools once all have their names', async () => {
  const { editor } = await openTestBoard();
  await editor.invokeComponent('QZ_Swimlane_ID', 'new', 5000, 5000);
  await userEvent.keyboard('Design{Enter}Build{Enter}Run{Enter}');
  const names = [screen.getByText('Design'), screen.getByText('Build'), screen.getByText('Run')];
  for (const name of names) await expect.element(name).toBeVisible();
  // With every lane named there is nothing left for a letter to begin, so the same kind of key
  // press now picks the note tool.
  await userEvent.keyboard('{Escape}n');
  await expect.poll(() => editor.compMode).toBe('QZ_Note2');
});

test('a word that is longer than a shape may be wide is broken', async () => {
  const { editor } = await openTestBoard();
  await editor.invokeComponent('QZ_Rhombus', 'new', 5000, 5000);
  // 84 letters without a space, so the line can only be broken within the word. Equal scroll and
  // client widths mean that nothing sticks out at the side.
  await write('Donaudampfschifffahrt'.repeat(4));
  const words = editor.getSelectedComponents()[0]?.element.querySelector('[data-words]') as HTMLElement;
  expect(words.scrollWidth).toBe(words.clientWidth);
});

test('a shape that is stored without a size grows too', async () => {
  const { editor } = await openTestBoard();
  const shape = await editor.invokeComponent('QZ_Rhombus', 'new', 5000, 5000, { values: { text: 'Paid?' } });
  if (!shape) throw new Error('No shape');
  // A size of zero gives growth by proportion nothing to start from, so the shape must get its
  // size from the words.
  shape.esize = { width: 0, height: 0 };
  growAroundText(shape);
  expect(shape.width).toBeGreaterThan(30);
});

test.each(['QZ_Rhombus', 'QZ_Rectangle2'])(
  'a list of a thousand lines makes a %s grow in few steps, and not far beyond its words',
  async (kind) => {
    const { editor } = await openTestBoard();
    const text = Array.from({ length: 1000 }, (_, line) => `<div>${line}</div>`).join('');
    const shape = await editor.invokeComponent(kind, 'new', 5000, 5000, { values: { text } });
    if (!shape) throw new Error('No shape');
    // The spy is set after the shape has been made, so it counts only the drawings that the growth
    // needs. Fewer than 30 for a thousand lines rules out growing line by line.
    const drawing = vi.spyOn(shape, 'renderNow');
    growAroundText(shape);
    expect(drawing.mock.calls.length).toBeLessThan(30);
    const words = shape.element.querySelector('[data-words]') as HTMLElement;
    // The height of the lines alone, without any padding. The shape has to be higher than that,
    // but less than twice as high.
    const needed = [...words.querySelectorAll('div')].reduce((height, line) => height + line.offsetHeight, 0);
    expect(shape.height / needed).toBeGreaterThan(1);
    expect(shape.height / needed).toBeLessThan(2);
  },
);

test.each([
  ['QZ_Rhombus', true],
  ['QZ_Ellipse2', true],
  ['QZ_Rectangle2', false],
])('%s grows around its middle until it holds its words, wider too: %s', async (kind, isWider) => {
  const { editor, page } = await openTestBoard();
  const shape = await editor.invokeComponent(kind, 'new', 5000, 5000);
  const boxOf = () => ({ x: shape?.x, y: shape?.y, ...shape?.esize });
  // Twice the middle, which spares the halves: a box at 5000 with a width of 100 gives 10100, and
  // so does one at 4980 with a width of 140.
  const middle = () => [2 * (shape?.x ?? 0) + (shape?.width ?? 0), 2 * (shape?.y ?? 0) + (shape?.height ?? 0)];
  const [before, at] = [boxOf(), middle()];
  await userEvent.keyboard(`Paid?{Escape}`);
  // A short word fits as it is, so the box must not have changed at all. This also makes `before`
  // the right box to compare with after the undo below.
  expect(boxOf()).toEqual(before);
  await write('Did the bank accept it, and has anybody told the customer that it did, and when?');
  expect(middle()).toEqual(at);
  expect([(shape?.height ?? 0) > (before.height ?? 0) + 20, (shape?.width ?? 0) > (before.width ?? 0)]).toEqual([true, isWider]);
  QZ_ChangeManager.execUndo();
  expect(boxOf()).toEqual(before);
  // The undo took back the long text and the growth, but not the shape, which was a step of its
  // own.
  expect(page.childComponents.size()).toBe(1);
});

test('what makes room for a document that is written comes back with the undo of its text', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 5020, 5100));
  await editor.invokeComponent('QZ_Document_ID', 'new', 5000, 5000);
  const note = editor.getComponentById('a');
  await userEvent.keyboard('One{Enter}Two{Enter}Three{Enter}Four{Enter}Five');
  await expect.element(screen.getByText('Five')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // The note is moved to make room some time after the typing, so its place is polled. The undo
  // must not come before that, or there would be no move to take back.
  await expect.poll(() => note?.y).toBeGreaterThan(5150);
  await userEvent.keyboard('{Escape}');
  QZ_ChangeManager.execUndo();
  // The note is back at 5100 and the document is still there: one undo covers the text and the
  // move it caused, but not the adding of the document.
  expect([note?.y, page.childComponents.size()]).toEqual([5100, 2]);
});

test('a note that grows makes room, and one undo takes back both', async () => {
  // The notes are 180 high, so the second begins one gap of 16 beneath the first: 5000 + 180 + 16
  // = 5196. Any growth of the first has to push it.
  const { editor, page } = await openTestBoard(storedNote('a', 5000, 5000) + storedNote('b', 5000, 5196));
  const [first, second] = page.childComponents.data as [QZ_Component, QZ_Component];
  editor.selectItems([first]);
  await write('words '.repeat(60));
  expect(first.height).toBeGreaterThan(200);
  expect(second.y).toBeGreaterThanOrEqual(5000 + first.height);
  QZ_ChangeManager.execUndo();
  expect([first.height, second.y]).toEqual([180, 5196]);
});

test('a wide title that makes room for a note moves the section beneath it too, which it would cover else', async () => {
  // The note spans 5400 to 5580 across. The title reaches from 5000 to 5600 and lies in its way,
  // but the section ends at 5300 and does not. The section has to move only because the title
  // would come down on it.
  const { editor } = await openTestBoard(storedNote('a', 5400, 5000));
  const add = (type: string, x: number, y: number, width: number, height: number) =>
    editor.invokeComponent(type, 'new', x, y, { values: { esize: { width, height } }, noselectcomp: true });
  const title = (await add('QZ_Text', 5000, 5200, 600, 24)) as QZ_Component;
  const section = (await add('QZ_Section', 5000, 5240, 300, 300)) as QZ_Component;
  const gap = section.y - title.y;
  editor.selectItems([editor.getComponentById('a') as QZ_Component]);
  await write('words '.repeat(60));
  expect(title.y).toBeGreaterThan(5200);
  expect(section.y - title.y).toBe(gap);
});

// The element is moved from its old place to 24, 24, and the drawing leaves the same margin on the
// far side: 120 + 48 = 168 wide for the wireframe, 300 + 48 by 200 + 48 for the design. The
// wireframe's height of 120 is more than its 40 + 48.
test.each([
  [
    'quazel-wireframe:{"nodes":[{"id":"a","type":"button","x":900,"y":700,"w":120,"h":40,"props":{"text":"Book"}}]}',
    { NAME: 'QZ_Wireframe_ID', document: { nodes: [{ type: 'button', x: 24, y: 24 }], frame: { w: 168, h: 120 } } },
  ],
  [
    'quazel-design:{"els":[{"id":"a","type":"shape","x":900,"y":700,"w":300,"h":200}]}',
    { NAME: 'QZ_Design_ID', document: { pages: [{ w: 348, h: 248, els: [{ type: 'shape', x: 24, y: 24 }] }] } },
  ],
])('what was copied in a drawing comes in one of its own, as one step: %s', async (text, made) => {
  const { editor, page } = await openTestBoard();
  await pasteText(editor, text, { x: 5300, y: 5350 });
  const [component] = page.childComponents.data;
  expect({ NAME: component?.NAME, document: Reflect.get(component as object, 'document') }).toMatchObject(made);
  QZ_ChangeManager.execUndo();
  expect(page.childComponents.size()).toBe(0);
});

test('lines pasted over a section lie in it as a whole', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="5000" y="5000" w="640" h="420"></component>';
  const { editor, page } = await openTestBoard(section);
  await pasteText(editor, 'One\nTwo\nThree', { x: 5300, y: 5350 });
  const ends = page.childComponents.data.map(({ y, height }) => y + height);
  // Four components are the section and three notes. The lowest end is the section's own, 5000 +
  // 420, so it has not grown and no note sticks out beneath, although the paste was aimed at 5350.
  expect([ends.length, Math.max(...ends)]).toEqual([4, 5420]);
});

test('what is pasted on a board that is seen from afar can be read, in lines of as many words as ever', async () => {
  const { editor, page } = await openTestBoard();
  const letter = 'Dear Grace,\n\nour bakery opens at six in the morning and closes when the last loaf is gone. Come and see it. Yours, Ada';
  for (const scale of [1, 0.25]) {
    editor.zoomTo(scale);
    for (const text of [letter, 'Later']) await pasteText(editor, text, editor.viewCenter);
  }
  const [near, note, far, farNote] = page.childComponents.data as QZ_Text[];
  // At a scale of 0.25 a size of 14 shows as 3.5 pixels, below the 9 at which `enlarge` steps in.
  // The factor is 22 / 3.5, rounded up to 7 and halved: 3.5, which gives 49. For the note, 22 / 4
  // is rounded up to 6, so the factor is 3 and the size 48.
  expect([near, note, far, farNote].map((each) => each?.fontSize)).toEqual([14, 16, 49, 48]);
  expect(far?.width).toBe((480 * 49) / 14);
  expect(farNote?.width).toBe(450);
});

test('a program that is pasted is one text, as it was written', async () => {
  const { editor, page } = await openTestBoard();
  const program = ['if (late) {', '  wait();', '', '  go();', '}'];
  await pasteText(editor, `\n${program.join('\n')}\n`, { x: 5300, y: 5350 });
  // Five lines stay one text instead of becoming five notes. The outer line breaks are dropped,
  // the empty line is kept as two `<br>` in a row, and each pair of spaces begins with a
  // non-breaking one, since HTML would collapse the indent.
  expect(shown()).toEqual([`Text ${program.join('<br>').replaceAll('  ', '\u00a0 ')}`]);
  const [text] = page.childComponents.data;
  expect(new DOMParser().parseFromString(page.formXML(), 'text/xml').querySelector('[name=text]')?.textContent).toBe(
    Reflect.get(text ?? {}, 'text'),
  );
});

test('lines that have no room in a section lie beneath what is there, and the section grows', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="5000" y="5000" w="640" h="420"></component>';
  const { editor, page } = await openTestBoard(section + storedNote('a', 5200, 5060));
  const [frame, note] = page.childComponents.data as [QZ_Component, QZ_Component];
  await pasteText(editor, 'One\nTwo\nThree\nFour\nFive\nSix\nSeven', { x: 5300, y: 5150 });
  // New components are added at the end, so those after the section and the first note are the
  // pasted ones.
  const pasted = page.childComponents.data.slice(2);
  expect(pasted).toHaveLength(7);
  for (const { x, y, width, height } of pasted) {
    // The note ends at 5240 and the section at 5420, which leaves 180 for seven notes. They keep
    // to its width, so it can only become higher.
    expect(y).toBeGreaterThan(note.y + note.height);
    expect([x >= frame.x, x + width <= frame.x + frame.width, y + height < frame.y + frame.height]).toEqual([true, true, true]);
  }
  QZ_ChangeManager.execUndo();
  expect([frame.height, page.childComponents.size()]).toEqual([420, 2]);
});

test('by keys alone notes come into the section that is selected, beside each other', async () => {
  const { editor, page } = await openTestBoard();
  await editor.invokeComponent('QZ_Section', 'new', 5000, 5000, { values: { text: 'Ideas' } });
  const [frame] = page.childComponents.data as [QZ_Component];
  for (const words of ['First', 'Second']) {
    // The note just written has taken the selection, so the section is chosen again. It has a name
    // already, which is why `n` picks the tool here instead of being written.
    editor.selectItems([frame]);
    await userEvent.keyboard('n');
    await expect.poll(() => editor.compMode).toBe('QZ_Note2');
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => editor.editingComponent).toBe(true);
    await userEvent.keyboard(`${words}{Escape}`);
  }
  const [, first, second] = page.childComponents.data as [QZ_Component, QZ_Component, QZ_Component];
  expect(page.frames?.childrenByFrame().get(frame as never)).toEqual([first, second]);
  expect(areOverlapping(first, second)).toBe(false);
});

test('with several selected a letter draws nothing and is a command; with none it is a tool', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 300, 0));
  editor.selectAll();
  await userEvent.keyboard('n');
  // With two notes selected nobody can tell which one is meant, so `n` is swallowed: it neither
  // opens an editor nor picks the note tool. `c` below still gets through to its command.
  expect([editor.compMode, editor.editingComponent]).toEqual([null, false]);
  await userEvent.keyboard('c');
  await expect.poll(() => editor.compMode).toBe('QZ_CommentComp');
  await userEvent.keyboard('{Escape}');
  editor.clearSelection();
  await userEvent.keyboard('n');
  await expect.poll(() => editor.compMode).toBe('QZ_Note2');
});

test('letters name a new section; in one that has a name they are tools, and its copy stands beside it', async () => {
  const { editor, page } = await openTestBoard();
  await editor.invokeComponent('QZ_Section', 'new', 5000, 5000);
  await userEvent.keyboard('Went well{Enter}');
  await userEvent.keyboard('{Control>}d{/Control}');
  const places = () => page.childComponents.data.map(({ x, y }) => [x, y]);
  await expect.poll(places).toEqual([
    [5000, 5000],
    [5680, 5000],
  ]);
  // The copy has the name too, so the letter is a tool whichever of the two sections is selected.
  await userEvent.keyboard('n');
  await expect.poll(() => editor.compMode).toBe('QZ_Note2');
  expect(shown()).toEqual(['Section Went well', 'Section Went well']);
});

test('a double click on the empty board begins a text, which is one step, and none without a word', async () => {
  const { editor, page } = await openTestBoard();
  const { holder } = editor.canvas;
  await userEvent.dblClick(holder, at(300, 200));
  await expect.poll(() => editor.editingComponent).toBe(true);
  await userEvent.keyboard('Agenda{Escape}');
  await userEvent.dblClick(holder, at(300, 400));
  await expect.poll(() => editor.editingComponent).toBe(true);
  await userEvent.keyboard('{Escape}');
  // The adding and the writing of "Agenda" count as one step. The second text got no word, so it
  // has left neither a component nor a step.
  expect([shown(), page.undo.length]).toEqual([['Text Agenda'], 1]);
  QZ_ChangeManager.execUndo();
  expect(shown()).toEqual([]);
});

test('who opens a note that has words goes on with them, at its end or where the double click was', async () => {
  const { editor, page } = await openTestBoard(storedNote('Cart', 0, 0));
  editor.selectItems(page.childComponents.data.slice(0, 1));
  await userEvent.keyboard('{Enter}s{Escape}');
  expect(shown()).toEqual(['Note2 Carts']);
  const { holder } = editor.canvas;
  const [word, corner] = [await screen.getByText('Carts').findElement(), holder].map((element) => element.getBoundingClientRect());
  // The position counts from the corner of the holder, while both boxes are measured from the
  // window, hence the subtraction. One pixel into the word puts the caret before its first letter.
  await userEvent.dblClick(holder, at((word?.x ?? 0) - (corner?.x ?? 0) + 1, (word?.y ?? 0) - (corner?.y ?? 0) + 8));
  await userEvent.keyboard('3{Escape}');
  expect(shown()).toEqual(['Note2 3Carts']);
});

test('Tab in a note goes on to the one beside it, and makes one with the same look after the last', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 200, 10));
  const [first] = page.childComponents.data;
  Object.assign(first ?? {}, { fillColors: ['#DFAEFF', '#DFAEFF'] });
  editor.selectItems(page.childComponents.data.slice(0, 1));
  // The first Tab goes from a to b, 20 pixels further on, and adds "!". The second finds no
  // neighbour and makes a note, and Shift+Tab leads back to b for another "!". The new note stands
  // at 200 + 180 + 16 = 396.
  await userEvent.keyboard('{Enter}{Tab}!{Tab}New{Shift>}{Tab}{/Shift}!');
  editor.stopEditingText();
  expect(shown()).toEqual(['Note2 a', 'Note2 b!!', 'Note2 New']);
  expect(page.childComponents.data[2]).toMatchObject({ x: 396, y: 10, width: 180 });
});

test('Tab at the end of a section’s row goes on to the note beneath it, not into the next section', async () => {
  const { editor } = await openTestBoard();
  for (const x of [5000, 5240])
    await editor.invokeComponent('QZ_Section', 'new', x, 5000, { values: { text: `${x}`, esize: { width: 220, height: 440 } } });
  const add = async (text: string, x: number, y: number) => editor.invokeComponent('QZ_Note2', 'new', x, y, { values: { text } });
  const first = await add('a', 5020, 5040);
  await add('b', 5020, 5236);
  await add('other', 5260, 5040);
  editor.selectItems([first as QZ_Component]);
  // A place on the right of a would be 5216 and end at 5396, beyond the section's edge at 5220. So
  // Tab looks beneath, at 5040 + 180 + 16 = 5236, and finds b there. "other" is near enough, but
  // belongs to another section.
  await userEvent.keyboard('1{Tab}2{Escape}');
  expect(shown()?.filter((words) => words.startsWith('Note2'))).toEqual(['Note2 a1', 'Note2 b2', 'Note2 other']);
});

test('a section grows with the notes that Tab makes in it, and shrinks with their undo', async () => {
  const { editor, page } = await openTestBoard();
  await editor.invokeComponent('QZ_Section', 'new', 5000, 5000, { values: { text: 'Ideas' } });
  const [frame] = page.childComponents.data as [QZ_Component];
  const note = await editor.invokeComponent('QZ_Note2', 'new', 5020, 5060);
  editor.selectItems([note as QZ_Component]);
  await userEvent.keyboard(`1{Tab}2{Tab}3{Tab}4{Tab}5{Tab}6{Tab}7{Escape}`);
  const last = page.childComponents.data.at(-1) as QZ_Component;
  expect([page.childComponents.size(), last.y + last.height < frame.y + frame.height]).toEqual([8, true]);
  // The words of the last note and the note itself are two steps.
  for (const _ of ['words', 'note']) QZ_ChangeManager.execUndo();
  // The section and six notes remain. The second row begins at 5060 + 180 + 16 = 5256 and ends at
  // 5436, so a height of 456 leaves 20 beneath it.
  expect([page.childComponents.size(), frame.height]).toEqual([7, 456]);
});

// List marks are removed and markup is escaped, so pasted tags show as text. One row with a tab is
// enough for a spreadsheet, and blank text makes nothing.
test.each([
  ['A sentence, as people copy it.', ['Note2 A sentence, as people copy it.']],
  ['- One\r\n- <b>Two</b>\n\n3. Three', ['Note2 One', 'Note2 &lt;b&gt;Two&lt;/b&gt;', 'Note2 Three']],
  ['https://example.com/a?b=1', ['Embed']],
  ['word '.repeat(100), [`Text ${'word '.repeat(100).trim()}`]],
  ['Name\tTown\nAda\tLondon', ['Spreadsheet_ID']],
  ['Ada\tLondon', ['Spreadsheet_ID']],
  ['  \n', []],
])('pasting %j', async (text, expected) => {
  const { editor, page } = await openTestBoard();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  // The event carries its own data, so the test does not need the clipboard of the system.
  document.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  await expect.poll(shown).toEqual(expected);
  // However many components a paste makes, it is one undo step and all of them are selected; a
  // paste that makes none leaves no step.
  await expect.poll(() => [page.undo.length, editor.selectedItems.length]).toEqual([Math.min(1, expected.length), expected.length]);
});
