/*
 * Draws compact layouts into frames of a test editor and checks the boxes, children and undo steps
 * that result. Layouts go in as the JSON text of an answer, through the same entry that shows the
 * AI's results, so parsing, filling and undo are exercised together. A first drawing makes a
 * frame, and later ones name it by its cid to replace or change what it holds. The tests compare
 * the page's XML before and after, so a step that undoes too much or too little shows up.
 */
import '#styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { QZ_ImageComp } from '../components/pictures/QZ_ImageComp.ts';
import type { QZ_DesignFrame_ID } from '../components/sections/designs/QZ_DesignFrame_ID.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import { openTestEditor } from '../testing/openTestEditor.ts';
import { loadAITools } from './load-ai-tools.ts';

beforeEach(() => document.body.replaceChildren());

const emptyPage = '<component type="Page" w="800" h="600"><settings></settings><children></children></component>';
const c: CompactComponent[] = [
  { t: 'QZ_Rectangle2', x: 12, y: 40, w: 300, h: 200, text: '', fc: ['#ffeecc'] },
  { t: 'QZ_Text', x: 40, y: 60, w: 200, h: 40, text: 'Summer party' },
];

async function open() {
  const { editor, pageOf } = await openTestEditor({ one: emptyPage });
  const page = pageOf('one');
  const tools = await loadAITools(editor);
  // Passing `data` replaces the default as a whole: a call with `{ frame: cid }` no longer carries
  // `container`, and so goes into the named frame rather than a new one.
  const draw = async (aitype: string, layout: object, data: object = { container: true }) => {
    const [filled] = await tools.showResults({ aitype, data: { ...data, generatedui: JSON.stringify(layout) } });
    return filled as QZ_DesignFrame_ID;
  };
  return { editor, page, draw };
}

test.each([
  ['gendesigner2', 'QZ_DesignFrame_ID', 0],
  ['genmoodboard', 'QZ_MoodFrame_ID', 30],
  ['genwhiteboard', 'QZ_WhiteboardFrame_ID', 30],
])('%s goes into a %s with even margins of %d, and undo and redo keep them', async (aitype, kind, margin) => {
  const { page, draw } = await open();
  const frame = await draw(aitype, { title: 'Party', c });
  const { width, height, x, y, children, headingHeight } = frame;
  expect([frame.NAME, frame.text, width, height, page.undo.length]).toEqual([
    kind,
    'Party',
    300 + 2 * margin,
    200 + 2 * margin + headingHeight,
    1,
  ]);
  // The ground starts at 12, 40 in the layout, yet lands exactly at the margin: the layout's own
  // offset is taken off. The text lies inside the ground, so the extent is 300 by 200, and a
  // margin of 30 gives a width of 360.
  expect([children[0]?.x, children[0]?.y]).toEqual([x + margin, y + headingHeight + margin]);
  const before = page.formXML();
  await draw(aitype, { c: [{ ...c[0], w: 500 }] }, { frame: frame.cid });
  expect([frame.width, frame.children.length]).toEqual([500 + 2 * margin, 1]);
  const after = page.formXML();
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
  QZ_ChangeManager.execRedo();
  expect(page.formXML()).toBe(after);
});

test('a change names only what changes: what people do meanwhile stays, and is undone by itself', async () => {
  const { page, draw } = await open();
  const frame = await draw('gendesigner2', { title: 'Party', c });
  const [ground, text] = frame.children;
  const edit = (component: QZ_Component | undefined, values: object) =>
    QZ_ChangeManager.edit([component], () => Object.assign(component ?? {}, values));
  edit(text, { text: 'Winter party' });
  const before = page.formXML();
  const changes = {
    c: [
      { id: ground?.cid, fc: ['#0000ff'] },
      { id: 'gone', text: 'x' },
      { ...c[1], y: 300 },
    ],
    removed: [{ id: 'lost' }],
  };
  // The frame is a design frame although the answer is of another kind. Ids that match nothing, in
  // `c` or in `removed`, are passed over, and the entry without an id becomes a third child.
  await draw('genmoodboard', changes, { frame: frame.cid });
  expect([Reflect.get(text ?? {}, 'text'), Reflect.get(ground ?? {}, 'fillColors')[0], frame.children.length]).toEqual([
    'Winter party',
    '#0000ff',
    3,
  ]);
  // The new text ends at 300 + 40 = 340, and a design frame has no margin to add.
  expect(frame.height).toBe(frame.headingHeight + 340);
  QZ_ChangeManager.execUndo();
  expect(page.formXML()).toBe(before);
});

test('what is put into a frame after the AI was asked is not replaced', async () => {
  const { page, draw } = await open();
  const frame = await draw('gendesigner2', { c });
  const held = frame.children.map(({ cid }) => cid);
  const mine = frame.children[1];
  QZ_ChangeManager.edit([null], () => page.removeComponent(frame.children[0]?.eid ?? ''));
  // The text's cid is left out of `held`, as if it had been put in after the question, so it
  // outlives the replacement. The cid of the removed rectangle is still listed and does no harm.
  await draw('gendesigner2', { c: [c[0]] }, { frame: frame.cid, held: held.filter((cid) => cid !== mine?.cid) });
  expect(frame.children.map(({ NAME }) => NAME).sort()).toEqual(['QZ_Rectangle2', 'QZ_Text']);
  expect(mine?.onPage).toBe(page);
});

test('a design that has come without its pictures says why', async () => {
  const { draw } = await open();
  await draw('gendesigner2', { title: 'Party', c }, { container: true, problem: 'The pictures are missing.' });
  await expect.poll(() => document.body.textContent).toContain('The pictures are missing.');
});

test('a picture that is drawn for an empty box in a frame fills that box', async () => {
  const { draw } = await open();
  const frame = await draw('gendesigner2', { c: [{ t: 'QZ_ImageComp', x: 0, y: 0, w: 200, h: 200, iid: '', text: 'A kite' }] });
  const [picture] = frame.children as QZ_ImageComp[];
  picture?.sendGenText({ data: { imageID: 'kite', width: 1000, height: 500 } });
  // A picture of 1000 by 500 covers the box when scaled to 400 by 200, so half its width is
  // cropped while the box keeps its size.
  expect(picture).toMatchObject({
    imageID: 'kite',
    width: 200,
    height: 200,
    crop: '0,100,0,25',
    originalEsize: { width: 1000, height: 500 },
  });
});
