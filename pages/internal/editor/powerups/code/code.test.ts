/*
 * Drives a code block in a real browser page with real keys and clicks, and compares what its
 * editor shows with what is stored. `open` puts a stored block on a page for a role and hands back
 * the block as `code`. `openEditor` loads the editor in the background, so the tests wait until
 * `code.surface` is connected wherever the keys are meant for a loaded editor. `surface.read()` is
 * the text in the editor and `source` the stored one. The second may lag behind the first until
 * `storeUnfinished` or leaving brings them together.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keptHere, letGo } from '#common/kept/drawer.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import { findLanguage } from '#contract/powerups/code.ts';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { formatCode } from './format.ts';
import type { QZ_CodeBlock_ID } from './QZ_CodeBlock_ID.ts';

/**
 * Gives no language, so the tests also rest on the one that a block has by default: the prompt
 * test below expects "js".
 */
const stored = (content: string, title = 'total') =>
  storedPowerUp('QZ_CodeBlock_ID', 'doctext', encodeDocument({ blocks: [{ type: 'codemirror', content }], title }));

const open = async (content: string, role: 'Owner' | 'Reviewer' = 'Owner') => {
  const { powerUp: code, ...others } = await openPowerUp<QZ_CodeBlock_ID>(stored(content), role);
  return { code, ...others };
};

test('what is typed right after the press is written, and the stored document has the one form that others read', async () => {
  const { editor, code } = await open('const a = 1;');
  code.openEditor();
  // Nothing is awaited between the press and these keys, so they come while the editor may still
  // be loading. They have to be held and put in before the "c" that follows.
  await userEvent.keyboard('ab');
  await expect.poll(() => code.surface?.element.isConnected).toBe(true);
  await userEvent.keyboard('c');
  // The source is read right after this without polling, so leaving has to store the text at once.
  code.presence.leave();
  // Only the length is compared: no letter may be lost or doubled, but where the cursor stood is
  // left open.
  expect(code.source.length).toBe('const a = 1;abc'.length);
  // Compared as a string and not as an object, so the order of the keys and the absence of blanks
  // count too.
  expect(decodeURIComponent(code.doctext)).toBe(`{"blocks":[{"type":"codemirror","content":"${code.source}"}],"title":"total"}`);
  // The letters typed before and after loading make one step of undo together.
  expect(editor.page?.undo).toHaveLength(1);
});

test('whoever deletes all code and takes that back leaves what somebody else has written there since, also when they delete it again', async () => {
  const { code } = await open('const a = 1');
  code.openEditor();
  await expect.poll(() => code.surface?.element.isConnected).toBe(true);
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  await storeUnfinished();
  expect(code.source).toBe('');
  // Setting the source from outside the editor plays the part of another user.
  code.source = 'theirs';
  await expect.poll(() => code.surface?.read()).toBe('theirs');
  // The second round shows that undo and redo still fit the text after they have run once on top
  // of foreign words.
  for (let time = 0; time < 2; time++) {
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(code.surface?.read()).toBe('const a = 1 theirs');
    await userEvent.keyboard('{Control>}y{/Control}');
    // Trimmed because the blank that parted the two texts may stay behind.
    expect(code.surface?.read().trim()).toBe('theirs');
  }
});

test('what is taken back after others have written has whole words only, also where theirs begin as those that have gone', async () => {
  const { code } = await open('Amber Azure Blue');
  code.openEditor();
  await expect.poll(() => code.surface?.element.isConnected).toBe(true);
  // The deletion is taken back at once, so the old text is there again and the deletion waits to
  // be redone.
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Control>}z{/Control}');
  await storeUnfinished();
  // "Apple" begins with the same letter as "Amber" and "Azure". Compared letter by letter, its "A"
  // could pass for one of theirs, and the redo below would leave only "pple".
  code.source = 'Apple Blue';
  await expect.poll(() => code.surface?.read()).toBe('Apple Blue');
  await userEvent.keyboard('{Control>}y{/Control}');
  expect(code.surface?.read().trim()).toBe('Apple');
  await userEvent.keyboard('{Control>}{End}{/Control} mine');
  // Two steps back: the first takes away " mine", the second brings back "Blue", which the redo
  // had deleted.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(code.surface?.read().trim()).toMatch(/^Apple +Blue$/);
});

test('what is typed for an editor that cannot be loaded is kept, and one is told', async () => {
  const { code } = await open('const a = 1;');
  vi.spyOn(window, 'reportError').mockImplementation(() => {});
  let fail = () => {};
  const loading = new Promise((_resolve, reject) => {
    fail = () => reject(new Error('There is no such file'));
  });
  // An own property hides the method of the class on this one block. It has to be set before
  // `openEditor`, which would otherwise load the real editor.
  Object.assign(code, { openSurface: () => loading });
  onTestFinished(() => void vi.restoreAllMocks());
  code.openEditor();
  await userEvent.keyboard('a new paragraph');
  // Only now does loading fail, after the words were typed, so they never had an editor to go to.
  fail();
  await expect.element(page.getByText('could not be loaded')).toBeVisible();
  const kept = await keptHere();
  expect([kept.map(({ words }) => words), code.presence.isEntered]).toEqual([['a new paragraph'], false]);
  // Kept words outlive the block, so they are let go here, or a later look into the drawer would
  // find them.
  for (const { id } of kept) await letGo(id);
});

test('what is typed at the very end is formatted, copied and stored by whoever leaves', async () => {
  const { code } = await open('');
  code.openEditor();
  await expect.poll(() => code.surface?.element.isConnected).toBe(true);
  await userEvent.keyboard('a  =  1');
  // Called straight after typing, with nothing stored in between, so formatting has to start from
  // the text in the editor.
  await code.formatCode();
  expect(code.surface?.read()).toBe('a = 1;\n');
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await code.copyCode();
  expect(writeText).toHaveBeenCalledWith('a = 1;\n');
  await storeUnfinished();
  expect(code.source).toBe('a = 1;\n');
  vi.restoreAllMocks();
});

test('a title of blanks becomes "Code", and one of markup stays text', async () => {
  const { code, inside } = await open('let b;');
  const retitle = async (title: string) => {
    await userEvent.dblClick(inside.getByRole('heading'));
    await userEvent.fill(page.getByRole('textbox', { name: 'Title' }), title);
    await userEvent.keyboard('{Enter}');
  };
  code.openEditor();
  await retitle('<b>Sum</b>');
  // Were the title read as markup, the heading would hold just "Sum" and the tags would be missing
  // from its text.
  await expect.element(inside.getByRole('heading')).toHaveTextContent('<b>Sum</b>');
  await retitle('   ');
  // Looks into the stored document, since the heading alone could show a substitute that was never
  // written.
  await expect.poll(() => (decodeDocument(code.doctext) as { title: string }).title).toBe('Code');
});

test('a double click on the title writes it, also once the editor of the code has loaded', async () => {
  const { code, inside } = await open('let b;');
  const around = code.element.getBoundingClientRect();
  const { x, y } = inside.getByRole('heading').element().getBoundingClientRect();
  // The position counts from the corner of the block, so that corner is subtracted from the place
  // of the heading. The click lands 4 pixels inside it.
  await userEvent.dblClick(code.element, { position: { x: x - around.x + 4, y: y - around.y + 4 } });
  await expect.poll(() => code.surface?.element.isConnected).toBe(true);
  // Typed only after the editor has loaded: had loading taken the focus, these letters would be in
  // the code and the last check would fail.
  await userEvent.keyboard('Sum{Enter}');
  await expect.element(inside.getByRole('heading')).toHaveTextContent('Sum');
  expect(code.source).toBe('let b;');
});

test('without the newer clipboard, as on a page without encryption, code is copied all the same', async () => {
  const { inside } = await open('let d;');
  vi.spyOn(navigator, 'clipboard', 'get').mockReturnValue(undefined as never);
  // Listens before the click, since the copy event fires only once. Its target is the text area
  // that the older way of copying selects.
  const copied = new Promise((resolve) =>
    document.addEventListener('copy', ({ target }) => resolve((target as HTMLTextAreaElement).value), { once: true }),
  );
  // Begins to look for the message before the click and is awaited together with it, so that one
  // that shows briefly is not missed.
  const told = expect.element(page.getByText('Code copied to clipboard!')).toBeVisible();
  await Promise.all([told, inside.getByRole('button', { name: 'Copy Code' }).click()]);
  expect(await copied).toBe('let d;');
  vi.restoreAllMocks();
});

test('a viewer copies the code and changes nothing', async () => {
  // Holds an entity and angle brackets, so a copy taken from the highlighted HTML instead of the
  // source would differ.
  const { code, inside } = await open('let c = "<&nbsp;>";', 'Reviewer');
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await inside.getByRole('button', { name: 'Copy Code' }).click();
  expect(writeText).toHaveBeenCalledWith('let c = "<&nbsp;>";');
  code.openEditor();
  await userEvent.keyboard('x');
  expect([code.surface, code.source]).toEqual([undefined, 'let c = "<&nbsp;>";']);
});

test('where the owner lets nothing out, no viewer downloads the code', async () => {
  const { editor, inside } = await open('let e;', 'Reviewer');
  Object.assign(editor.projectObj ?? {}, { checkPermission: true });
  await inside.getByRole('button', { name: 'Download Code' }).click();
  await expect.element(page.getByText('Permission denied by project owner: To export')).toBeVisible();
});

// The first row has a number with more digits than a number holds exactly, and 1.10, which would
// otherwise shrink to 1.1. Code that cannot be read, and a language without a formatter, come back
// unchanged.
test.each([
  ['json', '{"b":12345678901234567890,"a":[1.10]}', '{\n  "b": 12345678901234567890,\n  "a": [\n    1.10\n  ]\n}'],
  ['json', '{"b":', '{"b":'],
  ['javascript', 'for(let i=0;i<2;i++){a("x;{}")}', 'for (let i = 0; i < 2; i++) {\n  a("x;{}");\n}\n'],
  ['javascript', 'for(', 'for('],
  ['python', 'a  =1', 'a  =1'],
])('%s %s is formatted', async (id, code, formatted) => {
  expect(await formatCode(code, findLanguage(id))).toBe(formatted);
});

test('prompts quote the code in one line', async () => {
  const { code } = await open("a('b')\nc");
  // In the quoted code an apostrophe gets a backslash and the line break becomes the two
  // characters \n. The words of the user are put in as they are.
  expect(code.getModifyPrompt("it's")).toBe(
    "Modify this current source code with this prompt: 'it's'. The current language (file extension) is 'js'; keep this language unless the prompt asks to change it. Here is the existing code: 'a(\\'b\\')\\nc'. Return the complete modified code.",
  );
  expect(code.getConvertPrompt(' ', 'QZ_Kanban_ID', 'Kanban board')).toMatch(
    /^Convert it to Kanban board {2}from this existing source code/,
  );
});
