/*
 * Runs the document component in a real browser and checks what it stores and shows. The helper
 * `open` puts a component with given ops on a page, and `enter` opens its text editor and hands it
 * over. A test then types or runs commands, leaves with presence.leave(), and compares the ops
 * with what should be stored. Setting `doctext` from outside plays the part of a co-editor, and
 * sendGenText that of the AI. A few tests at the end of their groups call plain functions such as
 * placeBar and need no page.
 */
import '#styles/index.css';
import { closeHistory } from '@tiptap/pm/history';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { followTyping, keepTyped } from '#common/kept/typing.ts';
import { storeUnfinished } from '#common/unfinished.ts';
import type { Op } from '#contract/powerups/rich-text.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { unwrapCode, wrapCode } from './dialogs.ts';
import { withNewWords } from './new-words.ts';
import { placeBar } from './place-bar.ts';
import { type QZ_Document_ID, titleIn } from './QZ_Document_ID.ts';

/**
 * The ops are JSON within JSON, so a line feed in them shows up doubly escaped in `doctext`, while
 * plain words can be replaced there directly. `more` adds fields beside the blocks.
 */
const storedText = (ops: readonly Op[], more: object = {}) =>
  JSON.stringify({ ...more, blocks: [{ quilljs_editor: JSON.stringify({ ops }) }] });

const badge = { insert: { qznumbering: { num: 7 } } };

async function open(ops: readonly Op[], role: 'Owner' | 'Reviewer' = 'Owner') {
  const text = storedText(ops, { aitone: 'casual' }).replaceAll('<', '&lt;');
  const { editor, powerUp, inside, all } = await openPowerUp<QZ_Document_ID>(storedPowerUp('QZ_Document_ID', 'doctext', text), role);
  // The editor comes some time after openEditor, so this waits until its surface is in the page;
  // before that the view may be undefined.
  const enter = async () => {
    powerUp.openEditor();
    await expect.poll(() => powerUp.surface?.element.isConnected).toBe(true);
    return powerUp.view?.editor as NonNullable<QZ_Document_ID['view']>['editor'];
  };
  return { editor, powerUp, inside, all, enter };
}

test('what is written is stored beside what else the document holds', async () => {
  const { powerUp, enter } = await open([{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }]);
  // The first visit types nothing, and the stored string must then be the very same, so opening
  // and leaving alone may not rewrite a document.
  const before = powerUp.doctext;
  await enter();
  powerUp.presence.leave();
  expect(powerUp.doctext).toBe(before);
  const text = await enter();
  text.commands.focus('end');
  await userEvent.keyboard(' for spring{Enter}We begin.');
  powerUp.presence.leave();
  // `aitone` was put in by `open` and has nothing to do with the text; it must outlast the writing
  // of new blocks.
  expect(powerUp.document).toMatchObject({ aitone: 'casual' });
  expect(powerUp.ops.map(({ insert }) => insert).join('')).toBe('Plan for spring\nWe begin.\n');
  expect(powerUp.ground.querySelector('h1')?.textContent).toBe('Plan for spring');
});

test('what is written in a document is kept nowhere else once that has it, also lines of a list and a word of which half is bold', async () => {
  // Ends the listening when the test is over, also when it fails, so that later tests are not
  // followed.
  const window = new AbortController();
  onTestFinished(() => window.abort());
  followTyping(window.signal);
  const { powerUp, enter } = await open([{ insert: 'One' }, { insert: '\n', attributes: { list: 'bullet' } }]);
  const text = await enter();
  text.commands.focus('end');
  // On a busy machine the typing takes longer than the text waits to be stored.
  const { setTimeout: later } = globalThis;
  // Swallows timers of exactly 1000 milliseconds, the wait before storing, and passes the others
  // on. Without this, a slow run could store the text during the typing, and there would be
  // nothing kept to look at.
  const storing = vi
    .spyOn(globalThis, 'setTimeout')
    .mockImplementation(((work: () => void, time?: number) => (time === 1000 ? 1 : later(work, time))) as typeof setTimeout);
  await userEvent.keyboard('{Enter}Two half{Control>}b{/Control}bold');
  storing.mockRestore();
  await keepTyped();
  // The new list item begins a new line in the kept words, but the change to bold within
  // 'halfbold' must not split the word.
  expect((await keptHere()).map(({ words }) => words)).toEqual(['One\nTwo halfbold']);
  // Once the text is stored in the document, the copy kept beside it has to go.
  await storeUnfinished();
  expect(await keptHere()).toEqual([]);
  powerUp.presence.leave();
});

test('while one writes in a long text, what somebody else adds to it shows, the box has room for it, and both are stored', async () => {
  // Long enough that drawing and measuring take noticeable work, with the caret at the far end
  // from where the other one writes.
  const rows = 'A row of the report\n'.repeat(2000);
  const { powerUp, enter } = await open([{ insert: rows }]);
  const text = await enter();
  text.commands.focus('end');
  await userEvent.keyboard('Ada');
  const { height } = powerUp;
  // The co-editor's version is built from the current ops with 100 lines put in front, so it
  // contains what was typed before.
  powerUp.e2xml.setProperty('doctext', storedText([{ insert: 'Grace\n'.repeat(100) }, ...powerUp.ops]));
  // 100 new lines must add more than 2000 pixels, which is over 20 for each.
  await expect.poll(() => powerUp.height).toBeGreaterThan(height + 2000);
  expect(text.state.doc.firstChild?.textContent).toBe('Grace');
  // Nothing sets the caret again: these letters land behind 'Ada' only if the caret has moved
  // along with the lines put in above.
  await userEvent.keyboard(' Byron');
  powerUp.presence.leave();
  const stored = powerUp.ops.map(({ insert }) => insert).join('');
  expect([stored.startsWith('Grace\n'), stored.endsWith('Ada Byron\n')]).toEqual([true, true]);
});

/**
 * A second page to go to, with its own undo list.
 */
const another = () => Object.assign(new QZ_Page(), { eid: 'two' });

// Only the first case returns a promise, which the test awaits. The other two go on at once, so
// the keys are still waiting when the user leaves.
test.each<[string, (opened: Awaited<ReturnType<typeof open>>) => unknown]>([
  ['stays until it has come', ({ powerUp }) => expect.poll(() => powerUp.surface?.element.textContent).toBe('PlanA')],
  ['leaves at once', () => {}],
  ['goes to another page at once', ({ editor }) => void editor.viewPage(another())],
])('what is typed while the editor still loads is a heading and a list all the same; the user %s', async (_what, goOn) => {
  const opened = await open([{ insert: '\n' }]);
  const { editor, powerUp } = opened;
  const { page } = editor;
  // '# ' and '- ' begin a heading and a list as they would in the editor. 'm' and Backspace make
  // sure that a correction is replayed as well and not just the letters.
  const keys = ['#', ' ', 'P', 'l', 'a', 'm', 'Backspace', 'n', 'Enter', '-', ' ', 'A'];
  const press = (key: string) => new KeyboardEvent('keydown', { key, cancelable: true });
  // The first key begins the writing and the rest follow through pressKey, before the editor can
  // have loaded.
  powerUp.beginWriting(press(keys[0] as string));
  for (const key of keys.slice(1)) powerUp.pressKey(press(key));
  const waited = goOn(opened);
  if (waited) await waited;
  powerUp.presence.leave();
  const list = { insert: '\n', attributes: { list: 'bullet' } };
  // Polled, because the keys may be worked off after the user has left.
  await expect
    .poll(() => powerUp.ops)
    .toEqual([{ insert: 'Plan' }, { insert: '\n', attributes: { header: expect.anything() } }, { insert: 'A' }, list]);
  expect([powerUp.surface, powerUp.ground.contains(document.activeElement)]).toEqual([undefined, false]);
  // It can be undone where it stands, and not on the page that one has gone to.
  expect(page?.undo).toHaveLength(1);
  expect(editor.page === page ? [] : editor.page?.undo).toEqual([]);
});

// The pressed keys are x, Ctrl+Z, Enter, A. The x is taken back, Enter opens a line behind 'Plan',
// and A goes there, which gives 'Plan\nA\n'.
test('while the editor still loads, a first Enter begins a line, an undo takes the letters alone, and a window that closes waits for them', async () => {
  const { editor, powerUp } = await open([{ insert: 'Plan\n' }]);
  const press = (key: string, more = {}) => {
    // `cancelable` is needed, as otherwise defaultPrevented stays false even for a key that was
    // taken.
    const event = new KeyboardEvent('keydown', { key, cancelable: true, ...more });
    powerUp.pressKey(event);
    return event.defaultPrevented;
  };
  powerUp.openEditor();
  expect([press('x'), press('z', { ctrlKey: true }), press('Enter'), press('A')]).toEqual([true, true, true, true]);
  // Awaited without polling: when this promise is done, the waiting keys must already be in the
  // ops.
  await editor.finishWork();
  expect(powerUp.ops).toEqual([{ insert: 'Plan\nA\n' }]);
});

test('a heading keeps its id, also when its copy is pasted above it', async () => {
  const { powerUp, enter } = await open([{ insert: 'Plan' }, { insert: '\n', attributes: { header: '{"id":"plan","num":"1"}' } }]);
  const text = await enter();
  // Put at the very start, so the copy comes before the original. Keeping the id for whichever
  // comes first would give it to the wrong heading.
  text.commands.insertContentAt(0, '<h1 data-id="plan">Copy</h1>');
  // Maps the words of each block to its id, so the order of the blocks does not matter below.
  const ids = Object.fromEntries(
    text.getJSON().content?.map(({ attrs, content }) => [Reflect.get(content?.[0] ?? {}, 'text'), attrs?.id]) ?? [],
  );
  expect(ids).toMatchObject({ Plan: 'plan', Copy: expect.not.stringMatching(/^plan$/) });
  powerUp.presence.leave();
});

// Pasting into a list or a quote may nest blocks in ways that the stored form has to be able to
// say, so the outcome is compared between editor and page.
test.each([{ list: 'bullet' }, { blockquote: true }])('what is pasted behind %o is where others see it', async (attributes) => {
  const { powerUp, enter, all } = await open([{ insert: 'One' }, { insert: '\n', attributes }]);
  const text = await enter();
  text.commands.focus('end');
  text.view.pasteHTML('<p>Ask</p><h2>Plan</h2><p>Build</p><ul><li><p>Ship</p></li></ul>');
  // Each line is its words, its tag and the tag around it; a line that lost its list or quote when
  // stored would differ in the last.
  const lines = () => all('h2, p').map((line) => [line.textContent, line.localName, line.parentElement?.localName]);
  const written = lines();
  expect(written.map(([words]) => words)).toContain('Ship');
  powerUp.presence.leave();
  // The editor must be gone first, or the second look would read the editor itself instead of the
  // drawn document.
  await expect.poll(() => all('.ProseMirror')).toHaveLength(0);
  expect(lines()).toEqual(written);
});

test.each([{}, { blockquote: true }, { list: 'ordered' }])(
  'several chosen lines with %o become a list, and lines again',
  async (attributes) => {
    // Words and line end are separate ops, since the attributes of a block belong to the line
    // feed.
    const line = (insert: string) => [{ insert }, { insert: '\n', attributes }];
    const { powerUp, enter } = await open([...line('One'), ...line('Two')]);
    const text = await enter();
    text.commands.focus('start');
    // The positions of both ends are read from the selection, as they differ between a plain line,
    // a quote and a list.
    const { from } = text.state.selection;
    text.commands.focus('end');
    text.commands.setTextSelection({ from, to: text.state.selection.to });
    const items = () => Array.from(text.view.dom.querySelectorAll('ul > li'), (item) => item.textContent);
    text.commands.toggleBulletList();
    expect(items()).toEqual(['One', 'Two']);
    text.commands.toggleBulletList();
    // The second toggle leaves two paragraphs directly in the text in all three cases, so a line
    // that began as a quote or a numbered item ends as a plain one.
    expect([items(), text.view.dom.querySelectorAll(':scope > p').length]).toEqual([[], 2]);
    powerUp.presence.leave();
  },
);

// In these rows each '>' is one level of depth. The two numbers are indexes of lines, and the
// selection runs from the end of the one to the end of the other: [3, 4] goes from the end of the
// fourth line to the end of the fifth, and [1, 1] is a mere caret.
test.each([
  ['Enter', 'over an item and what is below it', ['A', '', '>C', '', '>E'], [3, 4], ['A', '', '>C', '']],
  ['Enter', 'over lines of several depths', ['A', '>B', 'C'], [1, 2], ['A', '>B', '>']],
  ['Enter', 'in an empty item between others', ['A', '>B', '>', '>D'], [2, 2], ['A', '>B', '', '>D']],
  ['Delete', 'before an item below', ['A', '>B', '>>C', '>D'], [1, 1], ['A', '>B', '>C', '>D']],
] as const)('%s %s leaves a list as others see it', async (key, _where, items, [first, last], expected) => {
  // '>>C' gives the indent 2 and the words 'C'. For 'A' the indent is 0 and is left out of the
  // attributes, as in stored lists.
  const item = (words: string) => {
    const indent = words.lastIndexOf('>') + 1;
    return [{ insert: words.slice(indent) }, { insert: '\n', attributes: { list: 'bullet', ...(indent && { indent }) } }];
  };
  const { powerUp, enter, all } = await open(items.flatMap(item));
  const text = await enter();
  const shown = () =>
    all('p').map((line) => {
      // Starts at -1 and counts the list items around the line: one makes 0, so no '>' is shown,
      // and two make one '>'. A line outside a list is marked as such, so it cannot pass for an
      // item of the first level.
      let depth = -1;
      for (let at = line.closest('li'); at; at = at.parentElement?.closest('li') ?? null) depth++;
      return (depth < 0 ? 'no item: ' : '>'.repeat(depth)) + line.textContent;
    });
  const ends: number[] = [];
  // A text block at `place` begins its content one further on, so adding the size of the content
  // gives the end of its words.
  text.state.doc.descendants((node, place) => void (node.isTextblock && ends.push(place + 1 + node.content.size)));
  text.commands.setTextSelection({ from: ends[first] ?? 0, to: ends[last] ?? 0 });
  await userEvent.keyboard(`{${key}}`);
  expect(shown()).toEqual(expected);
  // One undo must bring back all that the key did, and redo must lead to the same list. After
  // leaving, the drawn document is compared once more, as it comes from the stored ops and not
  // from the editor.
  text.commands.undo();
  expect(shown()).toEqual(items);
  text.commands.redo();
  powerUp.presence.leave();
  await expect.poll(() => all('.ProseMirror')).toHaveLength(0);
  expect(shown()).toEqual(expected);
});

test('one saves and zooms without leaving the text, with the last letter', async () => {
  const { editor, powerUp, enter } = await open([{ insert: 'One\n' }]);
  (await enter()).commands.focus('end');
  let saved = '';
  // Stands in for the real saving and notes what is stored at that moment, so a last letter that
  // comes too late would be missing.
  editor.saveProject = async () => {
    saved = powerUp.doctext;
    return true;
  };
  // Control is held for both s and =, so it saves and zooms; ' three' then has to arrive in the
  // text without a new click.
  await userEvent.keyboard(' two{Control>}s={/Control} three');
  // The text holds two backslashes before the n, because the ops are JSON inside JSON.
  expect(saved).toContain('One two\\\\n');
  expect(editor.SCALE).toBeGreaterThan(1);
  powerUp.presence.leave();
  expect(powerUp.ops).toEqual([{ insert: 'One two three\n' }]);
});

test('Tab indents in a list, and nowhere leads out of the text', async () => {
  const item = { insert: '\n', attributes: { list: 'bullet' } };
  const { powerUp, enter } = await open([{ insert: 'One' }, item, { insert: 'Two' }, item]);
  (await enter()).commands.focus('start');
  // The first item has none above it to go below, so Tab changes nothing there, but it must not
  // move the focus away either: 'A ' still lands in the text.
  await userEvent.keyboard('{Tab}A ');
  // The second item can go one level down, and gets the indent 1.
  await userEvent.keyboard('{ArrowDown}{Tab}{End}!');
  powerUp.presence.leave();
  expect(powerUp.ops.map(({ insert }) => insert).join('')).toBe('A One\nTwo!\n');
  expect(powerUp.ops.filter(({ attributes }) => attributes?.list).map(({ attributes }) => attributes?.indent)).toEqual([undefined, 1]);
});

test('Shift+Tab leads out of a text, and in a list one level up', async () => {
  const { powerUp, enter } = await open([{ insert: 'Plan\nOne' }, { insert: '\n', attributes: { list: 'bullet' } }]);
  (await enter()).commands.focus('end');
  // The first press takes 'One' out of its list and stays in the text. The second finds no list to
  // lift from, and leaves.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(powerUp.presence.isEntered).toBe(true);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(powerUp.presence.isEntered).toBe(false);
  expect(powerUp.ops).toEqual([{ insert: 'Plan\nOne\n' }]);
});

test('the box follows its text, also when that becomes shorter', async () => {
  const { powerUp, enter } = await open([{ insert: 'One\nTwo\nThree\nFour\n' }]);
  const text = await enter();
  // Waits until the box has come down to four lines; measuring earlier would give a height that is
  // not that of the text.
  await expect.poll(() => powerUp.height).toBeLessThan(240);
  const before = powerUp.height;
  text.commands.setContent('<p>One</p>', { emitUpdate: true });
  // Three lines fewer must take away more than 60 pixels.
  await expect.poll(() => powerUp.height).toBeLessThan(before - 60);
});

test('the caret of a co-editor takes no room between blocks and cells, and the box follows where it wraps a row otherwise', async () => {
  const heading = { insert: '\n', attributes: { header: '{"id":"plan","num":"1"}' } };
  const cells = ['A cell of many words that goes on in other rows', 'Few words'].map((insert, id) => ({
    id,
    ops: [{ insert: `${insert}\n` }],
  }));
  // A table with a long and a short cell, since a caret that takes room there could change how the
  // words wrap and so the height of the row.
  const table = { insert: { qztable: { id: 't', rows: [{ id: 'r', cells }] } } };
  const quote = { insert: '\n', attributes: { blockquote: true } };
  const { powerUp, enter } = await open([{ insert: 'Plan' }, heading, { insert: 'One' }, quote, table, { insert: 'Last\n' }]);
  const { doc } = (await enter()).state;
  const body = powerUp.ground.querySelector('.written-body') as HTMLElement;
  // Narrow on purpose, so that the words of the first cell wrap.
  body.style.width = '260px';
  // Takes each place whose parent is no text block: between blocks, rows and cells. A caret drawn
  // there has no line of words to stand in.
  const between = Array.from({ length: doc.content.size + 1 }, (_, place) => place).filter(
    (place) => !doc.resolve(place).parent.isTextblock,
  );
  // Shows one co-editor at the given place and measures at once; reading offsetHeight makes the
  // browser lay out the page first.
  const heightWith = (place: number) => {
    powerUp.surface?.showPeers([{ name: 'Grace', color: 'red', place }]);
    return body.offsetHeight;
  };
  const before = body.offsetHeight;
  expect(between.filter((place) => heightWith(place) !== before)).toEqual([]);
  // Makes the body taller without a change of the document. The signal that a co-editor's caret
  // has moved must then be enough for the box to be fitted again.
  body.style.paddingBottom = '300px';
  powerUp.applyPeerSignal('grace', { caret: 3 }, true);
  await expect.poll(() => Math.abs(powerUp.height - body.offsetHeight)).toBeLessThan(4);
});

test('one takes back what one has written last, also after somebody else has written above and below', async () => {
  const { powerUp, enter } = await open([{ insert: 'One\nTwo\nLast\n' }]);
  const text = await enter();
  // 'One' with its paragraph takes the places 0 to 5, so the words 'Two' run from 6 to 9, and 9 is
  // their end.
  text.commands.focus(9);
  await userEvent.keyboard(' mine');
  powerUp.doctext = powerUp.doctext.replace('One', 'One theirs').replace('Last', 'Last theirs');
  // getText puts two line feeds between blocks, hence the empty lines.
  await expect.poll(() => text.getText()).toBe('One theirs\n\nTwo mine\n\nLast theirs');
  // Only ' mine' goes; what the other one has added above has moved it, and what was added below
  // stays too.
  text.commands.undo();
  expect(text.getText()).toBe('One theirs\n\nTwo\n\nLast theirs');
});

test.each<[string, Op[], string]>([
  ['a line', [{ insert: 'Tea for all of us\n' }], '{Delete}'],
  [
    'a heading and a list',
    [{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }, { insert: 'Tea' }, { insert: '\n', attributes: { list: 'bullet' } }],
    '{Delete}',
  ],
  ['two lines, in whose place one has written', [{ insert: 'Tea\nfor all\n' }], 'Coffee'],
])('whoever deletes all of %s and takes that back leaves what somebody else has written there since', async (_, ops, keys) => {
  const { powerUp, enter } = await open(ops);
  const text = await enter();
  const before = text.getText();
  await userEvent.keyboard(`{Control>}a{/Control}${keys}`);
  await storeUnfinished();
  // The deleted text must be stored before the co-editor's version comes, so that this one builds
  // on the empty line and not on the old words.
  expect(powerUp.ops).toEqual([{ insert: `${keys === '{Delete}' ? '' : keys}\n` }]);
  powerUp.doctext = storedText([{ insert: `${keys === '{Delete}' ? '' : `${keys} `}and theirs\n` }]);
  await expect.poll(() => text.getText()).toContain('theirs');
  // Goes through undo and redo twice, since a step can work once and be mapped wrongly the next
  // time. In the last case 'Coffee and theirs' becomes both old lines followed by ' and theirs',
  // and then 'Coffee and theirs' again.
  for (let time = 0; time < 2; time++) {
    text.commands.undo();
    expect(text.getText()).toBe(`${before} and theirs`);
    text.commands.redo();
    expect(text.getText()).toBe(keys === '{Delete}' ? 'and theirs' : `${keys} and theirs`);
  }
});

test('one takes back an earlier step also when somebody else has deleted what came of the last one', async () => {
  const { powerUp, enter } = await open([{ insert: 'Plan\n' }]);
  const text = await enter();
  text.commands.focus('end');
  await userEvent.keyboard(' one');
  // Closes the step in the history. Typed so quickly, ' one' and ' two' would otherwise be a
  // single step.
  text.view.dispatch(closeHistory(text.state.tr));
  await userEvent.keyboard(' two');
  await storeUnfinished();
  // The co-editor removes ' two', which is all that the last step had put in.
  powerUp.doctext = storedText([{ insert: 'Plan one\n' }]);
  await expect.poll(() => text.getText()).toBe('Plan one');
  const seen = (['undo', 'undo', 'redo', 'redo'] as const).map((command) => {
    text.commands[command]();
    return text.getText();
  });
  // The first undo finds nothing left to remove, so the text stays 'Plan one', and the second
  // takes ' one'. Redo brings both back, also the word that the other one had deleted.
  expect(seen).toEqual(['Plan one', 'Plan', 'Plan one', 'Plan one two']);
});

test('what one has taken back in a new list above another can be done again, also after somebody else has written just above', async () => {
  const { powerUp, enter } = await open([{ insert: 'One\nPoint' }, { insert: '\n', attributes: { list: 'bullet' } }]);
  const text = await enter();
  // The words 'One' run from 1 to 4, so this is their end; Enter and '- ' begin a new list right
  // above the one with 'Point'.
  text.commands.focus(4);
  await userEvent.keyboard('{Enter}- mine');
  text.commands.undo();
  expect(text.getText()).not.toContain('mine');
  // Stores the state after the undo, so that the co-editor's change is made to a text without
  // 'mine' and the redo has to be carried over it.
  await storeUnfinished();
  powerUp.doctext = powerUp.doctext.replace('One', 'One theirs');
  await expect.poll(() => text.getText()).toContain('One theirs');
  text.commands.redo();
  expect(text.getText()).toContain('mine');
});

test('numbers go on in the colours of the one before, and what the document remembers outlasts the visit', async () => {
  const { powerUp, enter } = await open([{ insert: 'Steps \n' }]);
  const text = await enter();
  text.commands.focus('end');
  // Three badges in a row get the numbers 1 to 3 in the default colours.
  for (let time = 0; time < 3; time++) powerUp.inserting.badge();
  powerUp.change('remember', { numbering_bgcolor: '#aa0000' });
  powerUp.inserting.badge();
  powerUp.presence.leave();
  // Only the ops are passed on, not what the first document remembered, so the number 5 and its
  // colour have to come from the badge before it.
  const reopened = await open(powerUp.ops);
  (await reopened.enter()).commands.focus('end');
  reopened.powerUp.inserting.badge();
  reopened.powerUp.presence.leave();
  // The last op is the line feed, so the badge is the one before.
  expect(reopened.powerUp.ops.at(-2)).toMatchObject({ insert: { qznumbering: { num: 5, bgcolor: '#aa0000' } } });
  const badges = powerUp.ops.flatMap(({ insert }) => (typeof insert === 'object' ? [insert.qznumbering] : []));
  expect(badges).toMatchObject([{ num: 1 }, { num: 2, bgcolor: '#1f6feb' }, { num: 3 }, { num: 4, bgcolor: '#aa0000' }]);
  expect(powerUp.document?.remData).toEqual({ numbering_bgcolor: '#aa0000' });
});

test('an answer of the AI takes the place of the document, in markdown or HTML, and keeps the objects that it names', async () => {
  const { powerUp } = await open([{ insert: 'Old ' }, badge, { insert: '\n' }]);
  // An object cannot be written in markdown, so it appears as a picture with its kind and a
  // number; the answer names it in the same way to keep it.
  expect(powerUp.generatedContent).toBe('Old ![qznumbering](#object-0)');
  powerUp.sendGenText({ data: { generatedDoc: '# New\n\nWith ![qznumbering](#object-0) kept' } }, true);
  expect(powerUp.ground.textContent).toContain('NewWith 7 kept');
  powerUp.sendGenText('<h2>More <b>here</b></h2><script>alert(1)</script><ul><li>One<ul><li>Two</li></ul></li></ul>');
  expect(powerUp.tempTitle).toBe('More here');
  // The inner list of the HTML becomes an indent of 1 on a line of its own, as the stored form
  // knows no nesting.
  expect(powerUp.ops.slice(-4)).toEqual([
    { insert: 'One' },
    { insert: '\n', attributes: { list: 'bullet' } },
    { insert: 'Two' },
    { insert: '\n', attributes: { list: 'bullet', indent: 1 } },
  ]);

  // Covers a picture within a line, one that stands alone, and a tag inside of code, which must
  // stay text and become no picture.
  const generatedDoc = "See <img alt='A bee' src='https://a.org/1.png'> and `<img src=x>`\n\n<img src='https://a.org/2.png'>\n\nEnd";
  powerUp.sendGenText({ data: { generatedDoc } }, true);
  expect(powerUp.ops).toMatchObject([
    { insert: 'See ' },
    { insert: { image: { url: 'https://a.org/1.png', alt: 'A bee' } } },
    { insert: ' and ' },
    { insert: '<img src=x>', attributes: { code: true } },
    { insert: '\n' },
    { insert: { image: { url: 'https://a.org/2.png' } } },
    { insert: '\nEnd\n' },
  ]);
});

test('a change by the AI keeps what markdown cannot say', async () => {
  const line = (insert: string, attributes?: object) => [
    { insert },
    { insert: '\n', ...(attributes && { attributes: { ...attributes } }) },
  ];
  // The ids and the width of a column have no place in markdown, so they can survive only if they
  // are taken over from the old cells.
  const cell = (id: string, insert: string) => ({ id, ops: [{ insert: `${insert}\n` }], colwidth: [120] });
  const table = { qztable: { id: 't', rows: [{ id: 'r', cells: [cell('a', 'One'), cell('b', 'Two')] }] } };
  const { powerUp } = await open([
    ...line('Plan', { header: '{"id":"plan","num":"2"}' }),
    ...line('Mind the gap', { qzcallout: { type: 'warning' } }),
    { insert: 'We ' },
    { insert: 'begin', attributes: { underline: true, color: '#ff0000' } },
    ...line(' soon'),
    { insert: table },
    ...line('Gone', { qzcallout: { type: 'info' } }),
  ]);
  // Holds the text as it was when the AI was asked, which the answer is compared with to see what
  // it has changed.
  const asked = new Map([['doctext', powerUp.doctext]]);
  // Changes one word each in the callout, the line and the table, and drops the last callout. The
  // looks of all the others must come through, and the dropped one must not return.
  const generatedDoc = powerUp.generatedContent
    .replace('gap', 'big gap')
    .replace('soon', 'today')
    .replace('Two', 'Three')
    .replace('> Gone', '');
  powerUp.sendGenText({ data: { generatedDoc } }, true, asked);
  expect(powerUp.ops).toEqual([
    ...line('Plan', { header: '{"id":"plan","num":"2"}' }),
    ...line('Mind the big gap', { qzcallout: { type: 'warning' } }),
    { insert: 'We ' },
    { insert: 'begin', attributes: { underline: true, color: '#ff0000' } },
    { insert: ' today\n' },
    { insert: { qztable: { id: 't', rows: [{ id: 'r', cells: [cell('a', 'One'), cell('b', 'Three')] }] } } },
  ]);
});

test('a section that the AI moves keeps its looks, also where some of its words change', async () => {
  // The sum is underlined, so there is something to lose when the sentence moves and the sum
  // changes at once.
  const paid = (sum: string) => [{ insert: 'We pay ' }, { insert: sum, attributes: { underline: true } }, { insert: ' to the band\n' }];
  const { powerUp } = await open([
    { insert: 'First\n' },
    ...paid('800 euros'),
    { insert: 'Rain does not matter to anybody here\nIt is only rain\n' },
  ]);
  const asked = new Map([['doctext', powerUp.doctext]]);
  // The sentence moves to the end and 800 becomes 900, so neither its place nor its exact words
  // can be used to find it.
  const generatedDoc = 'First\n\nRain does not matter to anybody here\n\nIt is only rain\n\nWe pay 900 euros to the band';
  powerUp.sendGenText({ data: { generatedDoc } }, true, asked);
  // 'We pay ' is plain and joins the plain text before it into one op, hence the slice that leaves
  // it out.
  expect(powerUp.ops).toEqual([
    { insert: 'First\nRain does not matter to anybody here\nIt is only rain\nWe pay ' },
    ...paid('900 euros').slice(1),
  ]);
});

test('whoever is to point at a component goes on where they wrote, with its link or without', async () => {
  const { editor, powerUp, enter } = await open([{ insert: 'See it\n' }]);
  const { x, y } = powerUp.element.getBoundingClientRect();
  // Place 5 is behind 'See ', as the text begins at 1.
  (await enter()).commands.focus(5);
  // designLink ends only when one has pointed or given up, so its promise is held while the
  // component waits for the choice, and awaited after it.
  const point = async (how: () => Promise<unknown>) => {
    const done = powerUp.inserting.designLink();
    await expect.poll(() => editor.SELECTMODE).toBe(true);
    await how();
    await done;
  };
  await point(() => userEvent.keyboard('{Escape}'));
  await userEvent.keyboard('all of ');
  // Points at the document itself, so the link carries its words, 'See all of it'. The space
  // before 'and' is not typed here; it comes in with the link.
  await point(async () => powerUp.element.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: x + 5, clientY: y + 5 })));
  await userEvent.keyboard('and ');
  powerUp.presence.leave();
  expect(powerUp.ops.map(({ insert, attributes }) => [insert, attributes?.link !== undefined])).toEqual([
    ['See all of ', false],
    ['See all of it', true],
    [' and it\n', false],
  ]);
});

test('what is put in leaves the selected words, and a link takes only these', async () => {
  const { powerUp, enter } = await open([{ insert: 'We begin soon\n' }]);
  const text = await enter();
  // 4 to 9 is 'begin'. The badge and a space go in before it, so it moves to 6 to 11, and the
  // emoji, which counts as two, moves it on to 8 to 13. Each selection below rests on the one
  // before, so what is put in must not replace the word.
  text.commands.setTextSelection({ from: 4, to: 9 });
  powerUp.inserting.badge();
  text.commands.setTextSelection({ from: 6, to: 11 });
  powerUp.inserting.emoji('🎉');
  text.commands.setTextSelection({ from: 8, to: 13 });
  const link = async (address: string) => {
    await userEvent.keyboard('{Control>}k{/Control}');
    await page.getByRole('textbox', { name: 'Address' }).fill(address);
    await page.getByRole('button', { name: 'Save' }).click();
    // Waits until the dialog is gone, as the next keys are meant for the text.
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  };
  await link('example.com');
  // Typed right behind the linked word, and must not become part of the link.
  await userEvent.keyboard('!');
  // Takes 'be' alone, so an empty address removes the link there and leaves it on 'gin'.
  text.commands.setTextSelection({ from: 8, to: 10 });
  await link('');
  powerUp.presence.leave();
  // The link is stored as JSON in a string. The typed 'example.com' is expected back with https in
  // front.
  expect(powerUp.ops.map(({ insert, attributes }) => [insert, attributes?.link && JSON.parse(String(attributes.link)).href])).toEqual([
    ['We ', undefined],
    [{ qznumbering: expect.objectContaining({ num: 1 }) }, undefined],
    [' 🎉be', undefined],
    ['gin', 'https://example.com'],
    ['! soon\n', undefined],
  ]);
});

// In the first case 'June' keeps its looks and the badge stays right behind it, while the new full
// stop gets none. In the second the whole line looks the same, so the new words do too. In the
// third the answer has as many blocks as before, and each takes the looks of the one in its place.
test.each([
  [
    'words within a line',
    [{ insert: 'We ship before ' }, { insert: 'June', attributes: { underline: true, color: '#ff0000' } }, badge, { insert: '\n' }],
    'Shipping is possible until June.',
    [
      { insert: 'Shipping is possible until ' },
      { insert: 'June', attributes: { underline: true, color: '#ff0000' } },
      // What stood behind the word still does.
      badge,
      { insert: '.\n' },
    ],
  ],
  [
    'words that all look alike',
    [{ insert: 'We ship it soon', attributes: { underline: true } }, { insert: '\n' }],
    'It will be shipped!',
    [{ insert: 'It will be shipped!', attributes: { underline: true } }, { insert: '\n' }],
  ],
  [
    'several blocks',
    [
      { insert: 'Dates' },
      { insert: '\n', attributes: { header: '{"id":"d","num":"2"}' } },
      { insert: 'Mind the gap' },
      { insert: '\n', attributes: { qzcallout: { type: 'warning' } } },
      { insert: 'We ship it in June\n' },
    ],
    'All dates\n\nPlease mind the wide gap\n\nIt ships in June',
    [
      { insert: 'All dates' },
      { insert: '\n', attributes: { header: '{"id":"d","num":"2"}' } },
      { insert: 'Please mind the wide gap' },
      { insert: '\n', attributes: { qzcallout: { type: 'warning' } } },
      { insert: 'It ships in June\n' },
    ],
  ],
])('other words by the AI for %s keep how they look', (_name, before, answer, after) => {
  expect(withNewWords(answer, before)).toEqual(after);
});

test.each([
  ['a callout', { qzcallout: { type: 'info' } }, 'One', 'One\u2028\u2028Two'],
  ['nine cells', { 'flex-table': true }, 'One\t\t\t\t\t\t\t\t', 'One\u2028\u2028Two\t\t\t\t\t\t\t\t'],
])('Enter stays within %s', async (_name, attributes, before, after) => {
  const { powerUp, enter } = await open([{ insert: before }, { insert: '\n', attributes }]);
  const text = await enter();
  // The words without breaks are 3 long in both cases. The end of 'One' is one place further in a
  // callout, and two in a cell, which lies within the table.
  text.commands.focus(text.state.doc.textBetween(0, text.state.doc.content.size).length + (before.includes('\t') ? 2 : 1));
  // Two presses give two line separators within the same block and not two new lines; the eight
  // tabs of the table stay where they were.
  await userEvent.keyboard('{Enter}{Enter}Two');
  powerUp.presence.leave();
  expect(powerUp.ops).toEqual([{ insert: after }, { insert: '\n', attributes }]);
});

test('a picture comes where it is dropped in the text', async () => {
  const { editor, powerUp, enter, all } = await open([{ insert: 'One\nTwo\n' }]);
  await enter();
  const image = { id: 'red.png', name: 'Red' };
  // Replaces what takes in files, so the picture is there at once and nothing is uploaded.
  Object.assign(editor, { use: async () => ({ addFiles: () => [Promise.resolve({ image })] }) });
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['red'], 'red.png', { type: 'image/png' }));
  const { left, top } = all('.written-text p')[0]?.getBoundingClientRect() ?? new DOMRect();
  // 300 pixels to the right of the first line, well past its word, so the picture belongs behind
  // 'One'.
  const drop = new DragEvent('drop', { dataTransfer, clientX: left + 300, clientY: top + 8, bubbles: true, cancelable: true });
  all('.written-text p')[0]?.dispatchEvent(drop);
  await expect.poll(() => powerUp.view?.editor.getJSON().content?.[0]?.content).toMatchObject([{ text: 'One' }, { attrs: { alt: 'Red' } }]);
  // If the drop were not taken, the browser would open the file in place of the page.
  expect(drop.defaultPrevented).toBe(true);
});

test('the AI rewrites a part while others write in it, and cells of a table', async () => {
  const cells = ['Alpha', 'Beta'].map((text) => ({ id: text, ops: [{ insert: `${text}\n` }] }));
  const { powerUp, enter } = await open([{ insert: 'One two three\n' }, { insert: { qztable: { id: 't', rows: [{ id: 'r', cells }] } } }]);
  const text = await enter();
  let answer = (_text: string) => {};
  // Keeps the way to answer in a variable, so the test decides when the AI is done and can change
  // the text before that.
  const askAI = () =>
    new Promise((done) => {
      answer = (generatedtext) => done({ data: { generatedtext } });
    });
  // Replaces the connection with just what a rewrite calls here.
  Object.assign(qz_main, { rtc: { checkCredits() {}, askAI, isKept: () => false, changeSync() {} } });
  const ask = () => powerUp.rewriting.ask(powerUp.view as NonNullable<typeof powerUp.view>, 'rephrase');
  text.commands.setTextSelection({ from: 1, to: 14 });
  const first = ask();
  // A co-editor writes into the selected part while the answer is still awaited.
  powerUp.doctext = powerUp.doctext.replace('two', 'two 2');
  await expect.poll(() => text.getText()).toContain('two 2');
  answer('Now one, two three');
  await first;
  // The answer does not know of the '2'. Its new words come in, and the '2' must stay all the
  // same.
  expect(text.getText()).toMatch(/^Now .*two 2 three/);
  // Skips the first line and then the openings of table and row, which is the place of the first
  // cell. The next cell is its five letters and four further on, for the opening and closing of
  // the cell and of its paragraph.
  const anchorCell = text.state.doc.child(0).nodeSize + 2;
  text.commands.setCellSelection({ anchorCell, headCell: anchorCell + 'Alpha'.length + 4 });
  const second = ask();
  // For selected cells the answer is a markdown table, whose cells go back one by one into those
  // of the document.
  answer('| Alphas | Betas |\n| --- | --- |');
  await second;
  powerUp.presence.leave();
  expect(powerUp.ops.slice(1)).toMatchObject([
    { insert: { qztable: { id: 't', rows: [{ cells: ['Alphas', 'Betas'].map((text) => ({ ops: [{ insert: `${text}\n` }] })) }] } } },
  ]);
});

test('a column is pulled wider, and stays so at rest', async () => {
  const cells = ['a', 'b'].map((id) => ({ id, ops: [{ insert: `${id}\n` }] }));
  const rows = ['r', 's'].map((id) => ({ id, cells: cells.map((cell) => ({ ...cell, id: id + cell.id })) }));
  const { editor, powerUp, enter, all } = await open([{ insert: { qztable: { id: 't', rows } } }, { insert: 'End\n' }]);
  // At half the size, 50 pixels of the pointer must make the column 100 wider; without the zoom
  // taken into account it would be 50.
  editor.zoomTo(0.5);
  await enter();
  const [first] = all('td') as [HTMLElement];
  const { right, top } = first.getBoundingClientRect();
  const before = first.offsetWidth;
  const at = (type: string, clientX: number) =>
    first.dispatchEvent(new MouseEvent(type, { clientX, clientY: top + 4, bubbles: true, cancelable: true, buttons: 1 }));
  // Just inside the right edge, as the line can be taken only from close by.
  at('mousedown', right - 1);
  at('mousemove', right + 49);
  at('mouseup', right + 49);
  const widths = () => all('td').map(({ offsetWidth }) => offsetWidth);
  const wide = widths();
  expect(Math.abs((wide[0] ?? 0) - before - 100)).toBeLessThan(3);
  powerUp.presence.leave();
  // The page without the editor has to draw the same widths from the stored ones.
  expect(widths()).toEqual(wide);
});

test('two documents take a background theme and a padding in one step each', async () => {
  const text = storedText([{ insert: 'One\n' }]);
  // The second one gets its own id and stands further right, so both can be found and selected
  // together.
  const both = storedPowerUp('QZ_Document_ID', 'doctext', text) + storedPowerUp('QZ_Document_ID', 'doctext', text, { eid: 'l', x: 700 });
  const { editor, powerUp } = await openPowerUp<QZ_Document_ID>(both);
  const other = editor.page?.getComponentByCID('l') as unknown as QZ_Document_ID;
  editor.showQuickSettings = true;
  editor.selectItems([powerUp, other]);
  const looks = () => [powerUp, other].map(({ backgroundTheme, padding }) => [backgroundTheme, padding]);
  await page.getByRole('button', { name: 'Background theme' }).click();
  await page.getByRole('menuitemcheckbox', { name: 'Grid' }).click();
  expect(looks()).toEqual([
    ['grid', 24],
    ['grid', 24],
  ]);
  await page.getByRole('button', { name: 'Font', exact: true }).click();
  await page.getByRole('spinbutton', { name: 'Padding' }).fill('0');
  await userEvent.keyboard('{Enter}');
  expect(looks()).toEqual([
    ['grid', 0],
    ['grid', 0],
  ]);
  // One undo takes the padding back for both documents, and the next one the theme. A step for
  // each document would leave them unequal here.
  QZ_ChangeManager.execUndo();
  expect(looks()).toEqual([
    ['grid', 24],
    ['grid', 24],
  ]);
  QZ_ChangeManager.execUndo();
  expect(looks()).toEqual([
    ['none', 24],
    ['none', 24],
  ]);
});

// A width beyond the text is held to its 500 pixels. A height that is missing becomes 320.
test.each([
  [{ width: '240', height: '90' }, [240, 90]],
  [{ width: '9000' }, [500, 320]],
  [{}, [500, 320]],
])('a web page with %j has this size', async (attributes, size) => {
  const { powerUp, all } = await open([{ insert: { embedframe: 'https://example.com/' }, attributes }, { insert: 'End\n' }]);
  // Adds padding and border on both sides, so exactly 500 pixels are left for the text.
  powerUp.esize = { width: 500 + 2 * powerUp.padding + 2 * powerUp.borderWidth, height: 300 };
  await expect.poll(() => all('.written-frame').map(({ offsetWidth, offsetHeight }) => [offsetWidth, offsetHeight])).toEqual([size]);
});

test('a Reviewer goes through the contents, and changes nothing', async () => {
  const { powerUp, inside } = await open([{ insert: 'Dates' }, { insert: '\n', attributes: { header: 2 } }], 'Reviewer');
  await inside.getByRole('button', { name: 'Contents' }).click();
  await expect.poll(() => document.querySelector('#qzTOClisting')?.textContent).toContain('Dates');
  // The same call replaces the text for an Owner; here the two ops of the heading must remain.
  powerUp.sendGenText('# New', true);
  expect(powerUp.ops).toHaveLength(2);
});

// The first heading counts, at whatever level and in markdown or HTML, without the tags inside it.
// Without a heading the title is empty.
test.each([
  ['## Plan for Q3\ntext', 'Plan for Q3'],
  ['<p>a</p><h2>Roadmap <b>2025</b></h2>', 'Roadmap 2025'],
  ['no heading', ''],
])('the title of %j', (text, title) => {
  expect(titleIn(text)).toBe(title);
});

// The bar is 200 by 40 in a window of 1000 by 800. Over a selection from 400 to 500 it is centred
// at 450, so it starts at 350, and it ends 10 above 300, at 250. At a top of 110 it would begin at
// 60, above the text at 100, so it goes 10 below the selection instead. Near the edges it keeps 10
// free at the right, 790, and 5 at the left.
test.each([
  ['above', { left: 400, right: 500, top: 300, bottom: 320 }, { left: 350, top: 250 }],
  ['below at the upper edge of the text', { left: 400, right: 500, top: 110, bottom: 130 }, { left: 350, top: 140 }],
  ['within the right edge', { left: 960, right: 990, top: 300, bottom: 320 }, { left: 790, top: 250 }],
  ['within the left edge', { left: 0, right: 20, top: 300, bottom: 320 }, { left: 5, top: 250 }],
])('the toolbar of a selection stands %s', (_name, selected, place) => {
  expect(placeBar(selected, { top: 100 }, { width: 200, height: 40 }, { width: 1000, height: 800 })).toEqual(place);
});

test('code that is no whole page is put into one, and edited without it', () => {
  expect(unwrapCode(wrapCode('<b>1</b>'))).toBe('<b>1</b>');
  // A whole page gets no marks, so it is stored just as it was typed.
  expect(wrapCode('<html>1</html>')).toBe('<html>1</html>');
});

test('nothing moves when the editor opens', async () => {
  // A block of HTML is drawn in its own way at rest and in the editor, which makes it a likely
  // cause of a jump.
  const block = { insert: { qzhtmlframe: { block: '<p>Live</p>' } } };
  const { enter, all } = await open([
    { insert: 'One\n' },
    block,
    { insert: '\nTwo\n' },
    { insert: 'Three' },
    { insert: '\n', attributes: { list: 'bullet' } },
  ]);
  // Rounded, so that fractions of a pixel do not count as a move.
  const tops = () => all('.written-text > *').map((element) => Math.round(element.getBoundingClientRect().top));
  const atRest = tops();
  await enter();
  await expect.poll(tops).toEqual(atRest);
});

test('the caret comes to the line that one has pressed', async () => {
  const { powerUp, all } = await open([{ insert: 'One\nTwo\nThree\n' }]);
  const { left, top } = (all('.written-text > p')[1] as Element).getBoundingClientRect();
  // A point just inside the second line; the caret has to be found from the place on the screen,
  // as the editor opens only now.
  await powerUp.write({ x: left + 2, y: top + 5 });
  expect(powerUp.view?.editor.state.selection.$from.parent.textContent).toBe('Two');
});

test('what one types where one has pressed stands there, also for whoever leaves before the editor has come', async () => {
  const { powerUp, all } = await open([{ insert: 'One\nTwo\nThree\n' }]);
  const line = all('.written-text > p')[1] as Element;
  const { left, top } = line.getBoundingClientRect();
  // The press comes before the editor is opened, and its place must be remembered until the editor
  // can turn it into a caret.
  line.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, clientX: left + 1, clientY: top + 5 }));
  powerUp.openEditor();
  powerUp.pressKey(new KeyboardEvent('keydown', { key: 'x' }));
  // Leaves before the editor has come, so the x must still be worked in afterwards, before 'Two'
  // and not at the start or end of the text.
  powerUp.presence.leave();
  await expect.poll(() => powerUp.ops).toEqual([{ insert: 'One\nxTwo\nThree\n' }]);
});

test('a change draws only its own line anew, also among headings whose ids are not stored', async () => {
  const { powerUp, all } = await open([{ insert: 'Plan' }, { insert: '\n', attributes: { header: 1 } }, { insert: 'One\nLast\n' }]);
  const shown = () => all('.written-text > *');
  const [heading, line] = shown();
  powerUp.doctext = powerUp.doctext.replace('Last', 'Last of all');
  await expect.poll(() => shown().at(-1)?.textContent).toBe('Last of all');
  // Compares the elements themselves, not their words: a heading drawn anew would look the same
  // and yet fail. The heading is stored as a bare 1, so an id made up at each drawing could make
  // it seem changed.
  expect(shown()[0]).toBe(heading);
  expect(shown()[1]).toBe(line);
});
