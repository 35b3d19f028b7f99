/*
 * Sends made-up clipboard events to opened power-ups and compares the documents they leave behind
 * with what was copied or pasted. A case selects something, `send` hands over a `DataTransfer`
 * that the power-up fills or reads, and the stored JSON or the undo list tells what came of it.
 * The same transfer can go from a cut into a paste, while `textData` stands for text from
 * elsewhere. Order matters: the selection and the focus at the moment of sending decide who takes
 * the event.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { isTextField } from '#common/utils/focus.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_GanttChart_ID } from '../gantt/QZ_GanttChart_ID.ts';
import type { QZ_Kanban_ID } from '../kanban/QZ_Kanban_ID.ts';
import type { QZ_KnowledgeGraph_ID } from '../knowledge-graph/QZ_KnowledgeGraph_ID.ts';
import type { QZ_MindMap_ID } from '../mind-map/QZ_MindMap_ID.ts';
import type { QZ_StoryBoard_ID } from '../storyboard/QZ_StoryBoard_ID.ts';
import type { QZ_TreeDiagram_ID } from '../tree-diagram/QZ_TreeDiagram_ID.ts';
import type { PowerUp } from './PowerUp.ts';

/**
 * Indentation makes the levels, and the markers are not part of the words: this gives Design with
 * Logo and Colours below it, then Print.
 */
const list = '1. Design\n\t• Logo\n\t• Colours\n2. Print';

/** What the system sends where the focus is. */
function send(type: 'copy' | 'cut' | 'paste', clipboardData = new DataTransfer()): DataTransfer {
  const target = isTextField(document.activeElement) ? document.activeElement : document.body;
  // Dispatching is synchronous, so a copy or cut has already filled `clipboardData` when it is
  // returned. A scripted event makes the browser insert nothing by itself; whatever changes comes
  // from the listeners.
  target.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  return clipboardData;
}

/**
 * Holds no data in the power-ups' own format, so `itemsIn` has to read the lines of the text, and
 * the items get words but no `fields`.
 */
const textData = (text: string) => {
  const data = new DataTransfer();
  data.setData('text/plain', text);
  return data;
};

/** All words of a document, in their order. */
const words = ({ document }: PowerUp) =>
  Array.from(JSON.stringify(document).matchAll(/"(?:topic|name|label|title)":"([^"]+)"/g), ([, word]) => word);

/**
 * The parameter is `never` so that functions for different classes fit one record; callers have to
 * cast. `more` must occur nowhere else in the document, because it has to be gone after the cut.
 */
interface Case {
  /** Selects something that is called "Old". */
  readonly select: (powerUp: never) => unknown;
  /** What it holds besides its name, as it is stored. */
  readonly more: string;
}

const cases: Readonly<Record<string, Case>> = {
  QZ_MindMap_ID: {
    select(map: QZ_MindMap_ID) {
      map.change('settopic', { id: 'topic-1', topic: 'Old' });
      // A topic below the selected one shows that the whole branch is taken along, not just the
      // topic itself.
      map.change('addchild', { parentId: 'topic-1', topic: 'Below' });
      map.selectNode('topic-1');
    },
    more: '"topic":"Below"',
  },
  QZ_TreeDiagram_ID: {
    select(diagram: QZ_TreeDiagram_ID) {
      diagram.pickFlavor('orgchart');
      diagram.change('updateNode', { id: 'node1', node: { name: 'Old', role: 'Chair' } });
      diagram.selectNode('node1');
    },
    more: '"role":"Chair"',
  },
  QZ_KnowledgeGraph_ID: {
    select(graph: QZ_KnowledgeGraph_ID) {
      graph.change('setlabel', { id: 'topic-2', label: 'Old' });
      // `more` expects the resulting weight, not the delta: 7 after adding 4, so it depends on the
      // node starting at 3.
      graph.change('adjustWeight', { id: 'topic-2', delta: 4 });
      graph.select({ node: 'topic-2' });
    },
    more: '"weight":7',
  },
  QZ_GanttChart_ID: {
    select(gantt: QZ_GanttChart_ID) {
      const taskId = gantt.change('addtask', { groupId: 'group-2', title: 'Old' }) ?? '';
      gantt.change('settaskday', { taskId, name: 'endDate', day: '2031-05-04' });
      gantt.selectTask(taskId);
    },
    more: '"endDate":"2031-05',
  },
  QZ_StoryBoard_ID: {
    select(storyboard: QZ_StoryBoard_ID) {
      const id = storyboard.change('addframe', { frame: { title: 'Old', description: 'A door' } });
      storyboard.redrawNow();
      storyboard.selectFrames([id ?? '']);
    },
    more: '"description":"A door"',
  },
};

test.each(Object.entries(cases))(
  'what is selected in a %s is copied, cut and pasted with all that it holds, and lists become items',
  async (type, { select, more }) => {
    const { powerUp, editor } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
    powerUp.openEditor();
    select(powerUp as never);
    // Still contains "Old". Cutting and pasting must bring back exactly these words, but perhaps
    // in another place, which is why both sides are sorted before they are compared.
    const rest = words(powerUp);
    const steps = () => editor.page?.undo.length ?? 0;
    const cut = send('cut');
    // Only the first line is the selected thing; for the mind map the text goes on with a tab and
    // "Below".
    expect(cut.getData('text/plain').split('\n')[0]).toBe('Old');
    // The closing tag is left out because a nested list may come before it, as in
    // `<li>Old<ul><li>Below</li></ul></li>`.
    expect(cut.getData('text/html')).toContain('<li>Old');
    expect(words(powerUp)).not.toContain('Old');
    expect(JSON.stringify(powerUp.document)).not.toContain(more);
    const first = steps();
    // The kind in the data matches that of the holder, so `readItem` keeps the `fields`; as plain
    // text, the role or the weight would be lost.
    send('paste', cut);
    expect(steps()).toBe(first + 1);
    expect(JSON.stringify(powerUp.document)).toContain(more);
    expect(words(powerUp).toSorted()).toEqual(rest.toSorted());
    send('paste', textData(list));
    expect(words(powerUp)).toEqual(expect.arrayContaining([...rest, 'Design', 'Logo', 'Colours', 'Print']));
    // A single undo must remove all four pasted items, which shows that they were added as one
    // step.
    QZ_ChangeManager.execUndo();
    expect(words(powerUp).toSorted()).toEqual(rest.toSorted());
  },
);

/**
 * "3. May" looks like a numbered item but keeps its number in all the expected results, and "2031"
 * is a date only for the timeline.
 */
const pasted = 'Fair\n\t3. May: Bread\n\t2031 Cake\nEnd';

// The board turns "Fair" into a list with two cards, while "End", with nothing below it, becomes a
// card of the first list. The other two kinds put all four in one row.
test.each([
  ['QZ_Kanban_ID', 'To Do(End) In Progress Done Fair(3. May: Bread 2031 Cake)'],
  ['QZ_Timeline_ID', 'Fair 3. May: Bread 2031: Cake End'],
  ['QZ_CustomerJourney_ID', 'Fair 3. May: Bread 2031 Cake End'],
])('a list that is pasted into a %s where nothing is selected becomes items, as one step', async (type, expected) => {
  const { powerUp, editor } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
  powerUp.openEditor();
  send('paste', textData(pasted));
  type Item = { readonly title?: string; readonly stage?: string; readonly date?: string; readonly cards?: readonly Item[] };
  // Writes a date only if it has four characters, so `{ title: 'Cake', date: '2031' }` becomes
  // "2031: Cake" and longer dates are left out.
  const told = ({ title, stage, date = '', cards = [] }: Item): string =>
    `${date.length === 4 ? `${date}: ` : ''}${title ?? stage}${cards.length > 0 ? `(${cards.map(told).join(' ')})` : ''}`;
  // Takes the first array in the document, because each kind stores its items under a name of its
  // own.
  const items = Object.values(powerUp.document as Record<string, readonly Item[]>).find(Array.isArray);
  expect([items?.map(told).join(' '), editor.page?.undo.length]).toEqual([expected, 1]);
});

test.each(['QZ_Kanban_ID', 'QZ_BoardTable_ID', 'QZ_Spreadsheet_ID', 'QZ_GanttChart_ID'])(
  'a list that is pasted right after a %s was placed comes into it, and later ones beside it',
  async (type) => {
    const { powerUp, editor } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
    editor.selectItems([powerUp]);
    editor.justPlaced = powerUp;
    await editor.pasteText('Bread\nCake', { x: 0, y: 0 });
    expect(JSON.stringify(powerUp.document)).toMatch(/"Bread".*"Cake"/);
    // From here on the power-up is neither open nor selected. Nothing in the test resets
    // `justPlaced`, so keeping the second text out is up to the editor.
    powerUp.closeEditor();
    editor.clearSelection();
    await editor.pasteText('Jam\nHoney', { x: 0, y: 0 });
    expect(JSON.stringify(powerUp.document)).not.toContain('Jam');
  },
);

test('a list of a Kanban board is copied with its cards', async () => {
  const { powerUp: kanban } = await openPowerUp<QZ_Kanban_ID>(storedPowerUp('QZ_Kanban_ID', 'text', ''));
  kanban.openEditor();
  const [first] = kanban.document?.columns ?? [];
  const cardId = kanban.change('addcard', { columnId: first?.id ?? '', title: 'Bread' }) ?? '';
  kanban.change('updatecard', { cardId, card: { description: 'Rye' } });
  kanban.selectColumn(first?.id ?? '');
  const copied = send('copy');
  expect(copied.getData('text/plain')).toBe('To Do\n\tBread');
  send('paste', copied);
  const [card] = kanban.document?.columns.at(-1)?.cards ?? [];
  expect(card).toMatchObject({ title: 'Bread', description: 'Rye' });
  // Three lists and the pasted one make four. The colour comes along, but the card needs a new id,
  // since the original is still on the board.
  expect([kanban.document?.columns.length, kanban.document?.columns.at(-1)?.color, card?.id === cardId]).toEqual([4, first?.color, false]);
});

/**
 * Writes a branch as one line, with what lies below in brackets: "Design(Logo Colours)".
 */
const shapeOf = ({ text, items }: { text: string; items: readonly never[] }): string =>
  text + (items.length > 0 ? `(${items.map(shapeOf).join(' ')})` : '');

test.each(['QZ_MindMap_ID', 'QZ_TreeDiagram_ID'])(
  'a list that is pasted as the name of a new topic of a %s becomes topics',
  async (type) => {
    const { powerUp } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
    const tree = powerUp as unknown as QZ_MindMap_ID;
    tree.openEditor();
    cases[type]?.select(powerUp as never);
    tree.addChildNode(tree.selectedId);
    // `send` picks its target by the focus. Before the field has it, the paste would go to the
    // body and not to the name being written.
    await expect.poll(() => isTextField(document.activeElement)).toBe(true);
    send('paste', textData(list));
    // The field is still open after the paste, so the typed name becomes one more topic, behind
    // those from the list.
    await userEvent.keyboard('Post{Enter}');
    tree.selectNode(tree.tree?.children[0]?.id ?? '');
    const [copied] = tree.copyItems();
    // "Below" is optional because only the mind map's case adds it.
    expect(shapeOf(copied as never)).toMatch(/^Old\((Below )?Design\(Logo Colours\) Print Post\)$/);
  },
);

// Items that are set in become cards where the kind can fill its lists; in `nameByList` they are
// dropped where there is no `fill`, and the swimlanes show only the two names.
test.each([
  ['QZ_Kanban_ID', 'To do(Logo Colours) Done'],
  ['QZ_GanttChart_ID', 'To do(Logo Colours) Done'],
  ['QZ_Swimlane_ID', 'To do Done'],
])('a list that is pasted as the name of the first list of a %s goes on in new ones', async (type, expected) => {
  const { powerUp, editor } = await openPowerUp<PowerUp>(storedPowerUp(type, 'text', ''));
  powerUp.openEditor();
  type Named = { readonly id: string; readonly title: string; readonly cards?: readonly Named[] };
  const lists = () => Object.values(powerUp.document as Record<string, readonly Named[]>).find(Array.isArray) as readonly Named[];
  const count = lists().length;
  const id = lists()[0]?.id ?? '';
  // The key of the field differs by kind: the bare id for a swimlane, otherwise a word before it,
  // such as "group group-2".
  powerUp.writings
    .find((writing) => !writing.name)
    ?.start(type === 'QZ_Swimlane_ID' ? id : `${type === 'QZ_Kanban_ID' ? 'list' : 'group'} ${id}`);
  await expect.poll(() => isTextField(document.activeElement)).toBe(true);
  const steps = editor.page?.undo.length ?? 0;
  send('paste', textData('To do\n\tLogo\n\tColours\nDone'));
  const told = ({ title, cards = [] }: Named): string => title + (cards.length > 0 ? `(${cards.map(told).join(' ')})` : '');
  // Here the paste itself ends the writing, unlike with the topics above, so the document is read
  // only once the field has lost the focus.
  await expect.poll(() => isTextField(document.activeElement)).toBe(false);
  const shown = [lists()[0], lists().find(({ title }) => title === 'Done')].map((list) => list && told(list)).join(' ');
  // "To do" renames the first list and only "Done" adds one, hence `count + 1`. The count matters
  // for the board, which has a "Done" from the start.
  expect([shown, lists().length, editor.page?.undo.length]).toEqual([expected, count + 1, steps + 1]);
});
