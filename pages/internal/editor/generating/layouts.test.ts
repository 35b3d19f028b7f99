/*
 * Gives made-up answers of a model to the AI tools and checks what becomes of a page that starts
 * with two notes. An answer reaches `showResults` as JSON text in `generatedui`: `genwhiteboard`
 * adds a whole layout and returns what was placed, while `genselection` changes what is there by
 * its id. One test goes the other way and reads what is copied for a model.
 */
import '#styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import type { QZ_Note2 } from '../components/notes/QZ_Note2.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { loadAITools } from './load-ai-tools.ts';

beforeEach(() => document.body.replaceChildren());

/**
 * Both ids are the same, so a test can find a note by the letter it was made with.
 */
const note = (id: string) =>
  `<component type="QZ_Note2" eid="${id}" cid="${id}" x="20" y="20" w="100" h="100"><settings></settings></component>`;
const saved = `<component type="Page" w="800" h="600"><settings></settings><children>${note('a')}${note('b')}</children></component>`;

test('a layout comes with its groups and connectors, and what a model made up is left out', async () => {
  const { editor } = await openTestEditor({ one: saved });
  // The first two records share the group path `1/2`, and one gives its `y` as a string, which
  // must not keep it out. Of the four records only the unknown type is dropped, so three are
  // placed.
  const c = [
    { id: 'i0', t: 'QZ_Note2', x: 0, y: 0, w: 100, h: 100, text: 'One', g: '1/2' },
    {
      id: 'i1',
      t: 'QZ_Note2',
      x: 200,
      y: '0',
      w: 100,
      h: 100,
      text: 'Two and much more than this note has room for',
      g: '1/2',
      fontSize: 30,
    },
    { id: 'i2', t: 'QZ_Hologram', x: 0, y: 0, w: 1, h: 1 },
    { t: 'QZ_ConnectorPath', x: 0, y: 0, w: 0, h: 0, from: { id: 'i0' }, to: { id: 'i1' } },
  ];
  const placed = await (await loadAITools(editor)).showResults({ aitype: 'genwhiteboard', data: { generatedui: JSON.stringify({ c }) } });
  const [one, two, connector] = placed;
  expect(placed).toHaveLength(3);
  // The text is too long for a note of 100 by 100 at size 30, so the size must shrink, yet stay
  // above 5.
  const { fontSize } = two as QZ_Note2;
  expect([fontSize > 5, fontSize < 30]).toEqual([true, true]);
  // Two missing group ids would also be equal, so the count matters: `1/2` gives a group inside
  // another, hence 2. Only the distance in x is compared, 200 - 0, wherever the layout lands.
  expect([
    one?.GROUPID === two?.GROUPID,
    editor.page?.groupManager.withParents(one?.GROUPID ?? '').length,
    (two?.x ?? 0) - (one?.x ?? 0),
  ]).toEqual([true, 2, 200]);
  // The ids `i0` and `i1` hold only within the answer, so the ends must carry the cids of the
  // placed notes.
  expect(connector).toMatchObject({ startComp: { compid: one?.cid, side: 'right' }, endComp: { compid: two?.cid, side: 'left' } });
  // One undo takes back the whole layout, which leaves the two saved notes.
  QZ_ChangeManager.execUndo();
  expect(editor.page?.childComponents.size()).toBe(2);
});

test('a selection is copied as a model reads it, and no selection copies nothing', async () => {
  const { editor } = await openTestEditor({ one: saved });
  const copied: string[] = [];
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(async (text) => void copied.push(text));
  const tools = await loadAITools(editor);
  // Nothing is selected yet. Had this call copied something, the list below would have two entries
  // and not match.
  await tools.debug_modifyai();
  editor.selectItems([editor.page?.getComponentByCID('b') as QZ_Note2]);
  await tools.debug_modifyai();
  expect(copied.map((text) => JSON.parse(text))).toMatchObject([{ c: [{ id: 'i0', t: 'QZ_Note2', x: 20, w: 100 }] }]);
});

test('a line that names no shapes joins those in whose middle it ends', async () => {
  const { editor } = await openTestEditor({ one: saved });
  const box = { t: 'QZ_Rectangle2', y: 0, w: 40, h: 40 };
  // The line runs from x 69 to 250 at the height of the middles, which lie at x 20 and 300. It
  // comes first in the list, so its ends must be found among shapes that follow it.
  const c = [
    { t: 'QZ_ConnectorPath', x: 69, y: 20, w: 181, h: 0 },
    { ...box, x: 0 },
    { ...box, x: 280 },
  ];
  const placed = await (await loadAITools(editor)).showResults({ aitype: 'genwhiteboard', data: { generatedui: JSON.stringify({ c }) } });
  // The one lies 49 from its middle, the other 50.
  expect(placed[0]).toMatchObject({ startComp: { compid: placed[1]?.cid, side: 'right' }, endComp: { compid: '' } });
});

test('what somebody has written in a text while the model changed it stays', async () => {
  const { editor } = await openTestEditor({ one: saved });
  const a = editor.page?.getComponentByCID('a') as QZ_Note2;
  const textOf = () => a.text;
  const take = async (asked: string, written: string) => {
    // `layout` holds the text as the model was given it, `generatedui` what it made of that.
    const data = { layout: { c: [{ id: 'a', text: asked }] }, generatedui: JSON.stringify({ c: [{ id: 'a', text: written }] }) };
    await (await loadAITools(editor)).showResults({ aitype: 'genselection', data });
  };
  Object.assign(a, { text: 'The login is slow. Ask Grace.' });
  // The second sentence was not in what the model was given, so it counts as written meanwhile and
  // is kept.
  await take('The login is slow.', 'Slow login.');
  expect(textOf()).toBe('Slow login. Ask Grace.');
  // Now the model was given the whole text, so nothing is left to keep.
  await take('Slow login. Ask Grace.', 'Slow.');
  expect(textOf()).toBe('Slow.');
});

test('a change reaches what is still there, and only what it names', async () => {
  const { editor } = await openTestEditor({ one: saved });
  const [a, b] = ['a', 'b'].map((id) => editor.page?.getComponentByCID(id));
  a?.moveBy(50, 0);
  const changes = {
    c: [
      { id: 'a', text: 'Hola' },
      { id: 'gone', text: 'x' },
    ],
    removed: [{ id: 'b' }, { id: 'lost' }],
  };
  await (await loadAITools(editor)).showResults({ aitype: 'genselection', data: { generatedui: JSON.stringify(changes) } });
  // The answer names no `x` for the first note, so the move stands: 20 + 50 = 70. Unknown ids are
  // passed over, and the undo list holds a single step.
  expect([a?.x, Reflect.get(a ?? {}, 'text'), b?.onPage, editor.page?.undo.length]).toEqual([70, 'Hola', null, 1]);
});

test('a section grows with the notes that the AI adds to it', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="900" y="0" w="300" h="200"><settings/></component>';
  const { editor } = await openTestEditor({ one: saved.replace('</children>', `${section}</children>`) });
  const note = { t: 'QZ_Note2', x: 920, y: 160, w: 100, h: 80, text: 'More' };
  const data = { layout: { c: [{ id: 's', t: 'QZ_Section' }] }, generatedui: JSON.stringify({ c: [note] }) };
  await (await loadAITools(editor)).showResults({ aitype: 'genselection', data });
  // The new note ends at 160 + 80 = 240, below the section's 200, and 20 more stay free under it.
  expect(editor.page?.getComponentByCID('s')?.height).toBe(260);
});
