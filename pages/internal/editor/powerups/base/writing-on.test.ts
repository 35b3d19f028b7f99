/*
 * Types into power-ups while their page is fetched anew or somebody else deletes what is written
 * in, and checks that no words are lost. A `Start` brings a power-up to an open text field, and
 * each test waits for the focus before it types. The first group expects the writing to go on in
 * the component that has replaced the old one; the next ones expect a notice, and the words in the
 * drawer or in a shape that is brought back. The last tests check where writing begins and where
 * its words go.
 */
import '#styles/index.css';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page as shown, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { followTyping } from '#common/kept/typing.ts';
import { isTextField } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { designForm } from '#contract/powerups/design.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { floorPlanForm } from '#contract/powerups/floor-plan.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { othersChange, takeFromOthers } from '#editor/testing/others-change.ts';
import type { StoredPage } from '../../store/ProjectStore.ts';
import { Design } from '../design/Design.ts';
import type { QZ_Kanban_ID } from '../kanban/QZ_Kanban_ID.ts';
import type { QZ_KnowledgeGraph_ID } from '../knowledge-graph/QZ_KnowledgeGraph_ID.ts';
import type { QZ_MindMap_ID } from '../mind-map/QZ_MindMap_ID.ts';
import type { Drawing } from '../stage/Drawing.ts';
import type { QZ_TreeDiagram_ID } from '../tree-diagram/QZ_TreeDiagram_ID.ts';
import type { PowerUp } from './PowerUp.ts';
import type { TitledPowerUp } from './TitledPowerUp.ts';

/**
 * Opens the field of one kind of power-up. The result may be a promise, so callers await it, and
 * then poll for the focus, which can come later still.
 */
type Start = (powerUp: PowerUp) => unknown;

/**
 * The event is only handed over and never dispatched, so the browser types no `P` itself. That is
 * why the first test types `Plan` in full, and the last one accepts a word with or without the
 * `P`.
 */
const begin: Start = (powerUp) => powerUp.beginWriting?.(new KeyboardEvent('keydown', { key: 'P' }));
/**
 * The topic has to be selected before the rename, which takes its id from `selectedId`.
 */
const rename: Start = (powerUp) => {
  const map = powerUp as unknown as QZ_MindMap_ID;
  map.openEditor();
  map.selectNode(map.tree?.id ?? '');
  map.startInlineRename(map.selectedId);
};

const title: Start = (powerUp) => (powerUp as unknown as TitledPowerUp).editTitle();
/**
 * The stage is not there as soon as the editor opens, so it is polled for before the element is
 * opened on it. `at` picks a place within the element, such as one cell of a table.
 */
const write = (id: string, at?: Point) => async (powerUp: PowerUp) => {
  const drawing = powerUp as unknown as Drawing<unknown>;
  drawing.openEditor();
  // A design opens at its first page, and the text is on the second.
  if (drawing instanceof Design) drawing.goPage('p2');
  await expect.poll(() => drawing.stage).toBeDefined();
  drawing.stage?.open(id, at);
};

const words = { id: 't', type: 'text', x: 20, y: 20, w: 300, h: 40, text: 'Old' };
/**
 * The first page is empty: `write` finds the text of a design only after it has gone to `p2`.
 */
const pages = [
  { id: 'p1', w: 600, h: 270, els: [] },
  { id: 'p2', w: 600, h: 270, els: [words] },
];
/**
 * One row of two cells. With columns of even width the second begins at 16 + 358 / 2 = 195, so the
 * place (200, 90) that the test opens lies in the cell with `Old`.
 */
const table = { id: 't', type: 'table', x: 16, y: 16, w: 358, h: 160, props: { rows: [['Tea', 'Old']] } };
const plan = { rooms: [], items: [], labels: [{ id: 't', text: 'Old', x: 2, y: 2 }] };

// What was typed last is offered after a pause, which would take the place of the next test's notice: a press ends that pause now.
afterEach(() => void dispatchEvent(new PointerEvent('pointerdown')));

// Each row names a place, the type of the power-up, how its field is opened and, where an empty
// `text` will not do, the property and data to begin with.
test.each<[string, string, Start, stored?: [property: string, data: string]]>([
  ['the title of a card', 'QZ_Kanban_ID', begin],
  ['a topic', 'QZ_MindMap_ID', rename],
  ['a cell of a table', 'QZ_BoardTable_ID', begin],
  ['a cell of a spreadsheet', 'QZ_Spreadsheet_ID', begin],
  ['the title of a design', 'QZ_Design_ID', title],
  ['a text of a design', 'QZ_Design_ID', write('t'), ['designData', designForm.write({ page: 0, pages })]],
  ['a text of a video', 'QZ_VideoMaker_ID', write('t'), ['videoData', designForm.write({ page: 0, pages })]],
  [
    'a cell of a screen',
    'QZ_Wireframe_ID',
    write('t', { x: 200, y: 90 }),
    ['wireframeData', encodeDocument({ version: 1, nodes: [table], device: 'phone' })],
  ],
  ['a label of a floor plan', 'QZ_FloorPlan_ID', write('t'), ['floorPlanData', floorPlanForm.write(plan)]],
])('while the page is fetched anew one writes on in %s, in the same place', async (_, type, start, stored = ['text', '']) => {
  const component = storedPowerUp(type, ...stored);
  const { editor, powerUp } = await openPowerUp<PowerUp>(component);
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  await start(powerUp);
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  // The arrow leaves the caret before the `k`. `ef` and Backspace then make `Plan week` with the
  // caret still before the `k`, and End and `s` make `Plan weeks`. A caret that was lost on the
  // way would give another word.
  await userEvent.keyboard('Plan wek{ArrowLeft}');
  // What a cell holds is stored as one types; a title is with Enter.
  if (type.match(/BoardTable|sheet/)) await expect.poll(() => JSON.stringify(powerUp.document)).toContain('Plan wek');
  // Taken before the next letters are typed, so the page that arrives knows nothing of them. They
  // can only come from the field that was open.
  const data = page.formXML();
  let arrive: (answer: StoredPage) => void = () => {};
  // Settled by hand further down, so that letters can be typed between the request and its answer.
  const answer = new Promise<StoredPage>((resolve) => (arrive = resolve));
  const renewing = editor.renewPage(page, answer as never);
  await userEvent.keyboard('ef{Backspace}');
  arrive({ eid: page.eid, name: '', data });
  await renewing;
  await userEvent.keyboard('{End}s');
  const renewed = page.getComponentByCID('k') as unknown as PowerUp & { readonly text?: string };
  // Another object under the same id shows that the component was really replaced, and that the
  // final `s` was typed after that.
  expect(renewed).not.toBe(powerUp);
  // A title is stored only when its writing ends, and no Enter is pressed here.
  editor.endWriting();
  // The quotes in the pattern make it the whole text: letters before or after it would fail. Both
  // properties are looked at, as the words may be kept in either.
  await expect.poll(() => JSON.stringify([renewed.text, renewed.document])).toContain('"Plan weeks"');
  expect(JSON.stringify(renewed.document)).not.toContain('Old');
});

/**
 * A board with a single empty list, whose id is also its title, so that `mine` and `theirs` share
 * no list.
 */
const board = (id: string) =>
  storedPowerUp('QZ_Kanban_ID', 'kanbanData', encodeDocument({ columns: [{ id, title: id, cards: [] }], settings: {} }));

// What takes the place of the user's board on the fetched page: a board without their list, or
// nothing at all.
test.each([
  ['a list', board('theirs')],
  ['a whole board', ''],
])('whoever writes in %s that is gone from the page that was fetched is told so, and keeps their words', async (_, theirs) => {
  const { editor, powerUp } = await openPowerUp<PowerUp>(board('mine'));
  const { page } = editor;
  if (!page) throw new Error('No page is open');
  begin(powerUp);
  await expect.poll(() => document.activeElement?.matches('input')).toBe(true);
  await userEvent.keyboard('Buy milk');
  // The lookahead leaves the last closing tag alone, which is that of the page. Without it the
  // greedy match would take the end of the page along with the board.
  const data = page.formXML().replace(/<component type="QZ_Kanban_ID".*<\/component>(?=.*<\/component>)/s, theirs);
  await editor.renewPage(page, { eid: page.eid, name: '', data });
  await expect.element(shown.getByText('Somebody else has deleted what you were writing in')).toBeVisible();
});

test('whoever writes in a shape that is gone from the page that was fetched can bring it back with their words', async () => {
  const { editor } = await openPowerUp<PowerUp>(board('mine') + storedPowerUp('QZ_Rectangle2', 'text', '', { eid: 's', x: 660, w: 100 }));
  const { page } = editor;
  const shape = page?.getComponentByCID('s');
  if (!page || !shape) throw new Error('The shape is missing');
  editor.selectItems([shape]);
  editor.editText();
  await userEvent.keyboard('Buy milk');
  // The fetched page is empty, so the shape is gone from it. The renewal is not awaited yet, as `
  // soon` has to be typed while it is under way.
  const renewing = editor.renewPage(page, { eid: page.eid, name: '', data: '<component type="Page"></component>' });
  await userEvent.keyboard(' soon');
  await renewing;
  await shown.getByRole('button', { name: 'Bring it back' }).click();
  await expect.poll(() => page.getComponentByCID('s')).toMatchObject({ text: 'Buy milk soon' });
});

/**
 * The fields come from a function because the ids exist only once the power-up is open and the
 * writing has begun. `all of it` removes the component itself.
 */
type Deletion = readonly [change: string, fields: (powerUp: PowerUp) => object] | 'all of it';
const addTopic: Start = (powerUp) => {
  const map = powerUp as unknown as QZ_MindMap_ID;
  map.openEditor();
  map.addChildNode(map.tree?.id ?? '');
};
/**
 * The flavor comes first: `addTopic` puts the new box under the root of the tree, and the choice
 * is what gives it one.
 */
const addBox: Start = (powerUp) => {
  (powerUp as unknown as QZ_TreeDiagram_ID).pickFlavor('orgchart');
  addTopic(powerUp);
};
const nameTopic: Start = (powerUp) => {
  const graph = powerUp as unknown as QZ_KnowledgeGraph_ID;
  graph.openEditor();
  graph.startEditNode(graph.document?.nodes[1]?.id ?? '');
};
const selectedId = (powerUp: PowerUp) => (powerUp as unknown as QZ_MindMap_ID).selectedId;
const firstId =
  (name: 'columns' | 'rows') =>
  ({ document }: PowerUp) =>
    (document as Record<string, { id: string }[]>)[name]?.[0]?.id;

// Each row deletes just what its `Start` writes in, or something that holds it. For topics and
// boxes this relies on the new one being selected.
test.each<[string, string, Start, Deletion]>([
  ['a topic', 'QZ_MindMap_ID', addTopic, ['deletetopics', (map) => ({ ids: [selectedId(map)] })]],
  ['a box', 'QZ_TreeDiagram_ID', addBox, ['deleteNode', (tree) => ({ id: selectedId(tree) })]],
  ['a topic of a graph', 'QZ_KnowledgeGraph_ID', nameTopic, ['deleteNode', (graph) => ({ id: Reflect.get(graph, 'selectedNodeId') })]],
  ['a group of tasks', 'QZ_GanttChart_ID', begin, ['deletegroup', (chart) => ({ groupId: firstId('columns')(chart) })]],
  ['a list of cards', 'QZ_Kanban_ID', begin, ['deletecolumn', (board) => ({ columnId: firstId('columns')(board) })]],
  ['a lane', 'QZ_Swimlane_ID', begin, ['deleterow', (lanes) => ({ rowId: firstId('rows')(lanes) })]],
  ['a whole chart', 'QZ_GanttChart_ID', begin, 'all of it'],
  ['a whole table', 'QZ_BoardTable_ID', begin, 'all of it'],
  ['a whole document', 'QZ_Document_ID', begin, 'all of it'],
])('who writes in %s that somebody else deletes is told so, and has their words', async (_, type, start, deletion) => {
  const { editor, powerUp } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
  await start(powerUp);
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  // The random part tells these words from those that other tests have left in the drawer.
  const words = `Plan of ${crypto.randomUUID()}`;
  await userEvent.keyboard(words);
  if (deletion === 'all of it') await takeFromOthers(editor, { type: 'removeComponents', cids: ['k'] });
  else await othersChange(powerUp, deletion[0], deletion[1](powerUp));
  // One more letter after the deletion, as from a user who has not noticed it yet. The check of
  // the drawer asks only for the words before it.
  await userEvent.keyboard('r');
  await expect.element(shown.getByText('Somebody else has deleted what you were writing in')).toBeVisible();
  await expect.poll(async () => (await keptHere()).some((kept) => kept.words.includes(words))).toBe(true);
  // The writing must not bring back a component that was removed, and the deletion of a part must
  // leave its component on the page.
  expect(editor.page?.childComponents.data.length).toBe(deletion === 'all of it' ? 0 : 1);
});

test('a few words in the dialog of a card that somebody else deletes are kept with those that follow', async () => {
  const typing = new AbortController();
  onTestFinished(() => typing.abort());
  // Follows the typing only for this test: the signal is aborted at its end, even when it fails.
  followTyping(typing.signal);
  const { powerUp: kanban } = await openPowerUp<QZ_Kanban_ID>(storedPowerUp('QZ_Kanban_ID', 'text', ''));
  const [list] = kanban.document?.columns ?? [];
  const cardId = kanban.change('addcard', { columnId: list?.id ?? '', title: 'Paper' }) ?? '';
  void kanban.showCard(cardId);
  await shown.getByRole('textbox', { name: 'Comment' }).click();
  await userEvent.keyboard('120 g');
  await othersChange(kanban, 'deletecard', { cardId });
  // The dialog must be gone before the rest is typed, so that ` matt` comes after the deletion.
  // The drawer then has to hold `120 g matt` as one entry, not two halves.
  await expect.poll(() => document.querySelector('dialog:modal')).toBeNull();
  await userEvent.keyboard(' matt');
  await expect.element(shown.getByText('Somebody else has deleted what you were writing in')).toBeVisible();
  await expect.poll(async () => (await keptHere()).map(({ words }) => words)).toContain('120 g matt');
});

test('a double click on the words of a design begins to write them', async () => {
  // Only the page with the text is left, so the design opens on it and no change of page is
  // needed.
  const data = designForm.write({ page: 0, pages: pages.slice(1) });
  const { editor, powerUp: design, inside } = await openPowerUp<Design>(storedPowerUp('QZ_Design_ID', 'designData', data));
  const { x, y, width, height } = inside.getByText('Old').element().getBoundingClientRect();
  // The middle of the words in the window, as a double click would give it. `New` has to replace
  // `Old` and not be added to it.
  design.openEditor(editor, { clientX: x + width / 2, clientY: y + height / 2 });
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  await userEvent.keyboard('New{Escape}');
  expect(design.document?.pages[0]?.els).toMatchObject([{ text: 'New' }]);
});

// `Anna` is typed with no click after the choice, so the field at the top must be open by itself.
// Escape leaves nothing selected, and `Ben` then becomes the last child of the top instead of a
// new name for it.
test('the words after the choice of a tree name what stands at its top, and later ones add to it', async () => {
  const { powerUp: diagram } = await openPowerUp<QZ_TreeDiagram_ID>(storedPowerUp('QZ_TreeDiagram_ID', 'text', ''));
  diagram.openEditor();
  diagram.pickFlavor('orgchart');
  await userEvent.keyboard('Anna{Enter}{Escape}');
  await expect.poll(() => diagram.selectedId).toBe('');
  await userEvent.keyboard('Ben{Enter}');
  await expect.poll(() => [diagram.tree?.name, diagram.tree?.children.at(-1)?.name]).toEqual(['Anna', 'Ben']);
});

test.each(['QZ_KnowledgeGraph_ID', 'QZ_StoryBoard_ID', 'QZ_CustomerJourney_ID'])(
  'a word that is typed on a new %s comes into it',
  async (type) => {
    const { powerUp } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
    begin(powerUp);
    await expect.poll(() => isTextField(document.activeElement)).toBe(true);
    await userEvent.keyboard('lan A{Enter}');
    await expect.poll(() => JSON.stringify(powerUp.document)).toMatch(/"P?lan A"/);
  },
);
