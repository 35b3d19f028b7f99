/*
 * Drives the power-up with keys, clicks and direct calls, then compares what the graph holds or
 * what is drawn. `graphOf` turns a short text into a graph, `open` stores it and opens the editor
 * on it, and `present` writes the current graph back in the same notation. Expected results can
 * therefore be read as plain text, with topics first and relationships after them.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { graphForm } from '#contract/powerups/knowledge-graph.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_KnowledgeGraph_ID } from './QZ_KnowledgeGraph_ID.ts';

/** Written as "Bees Honey-makes-Bees": topics, and relationships between them. */
const graphOf = (written: string) => {
  // A word with a hyphen is a relationship, any other a topic. The label serves as the id too, so
  // tests can select a topic by its name.
  const words = written.split(' ');
  const nodes = words.filter((word) => !word.includes('-')).map((label) => ({ id: label, label, weight: 3 }));
  const edges = words
    .filter((word) => word.includes('-'))
    .map((word) => {
      // "Bees--Wax" splits into "Bees", an empty label and "Wax".
      const [from = '', label = '', to = ''] = word.split('-');
      return { id: word, from, to, label };
    });
  return { nodes, edges, theme: 'default' };
};

async function open(written: string, role?: 'Reviewer') {
  const data = written && graphForm.write(graphOf(written));
  const opened = await openPowerUp<QZ_KnowledgeGraph_ID>(storedPowerUp('QZ_KnowledgeGraph_ID', 'kbData', data), role);
  const graph = opened.powerUp;
  graph.openEditor();
  // Reads the document anew at each call. Topics added later have ids unlike their labels, hence
  // the lookup; an end without a topic shows as "?".
  const present = () => {
    const { nodes = [], edges = [] } = graph.document ?? {};
    const nameOf = (id: string) => nodes.find((node) => node.id === id)?.label ?? '?';
    return [...nodes.map(({ label }) => label), ...edges.map(({ from, to, label }) => `${nameOf(from)}-${label}-${nameOf(to)}`)].join(' ');
  };
  return { ...opened, graph, present };
}

test('topics and relationships are added, named and removed with the keyboard', async () => {
  const { graph, present, inside } = await open('Bees Honey Honey-is-Bees');
  graph.select({ node: 'Bees' });
  await userEvent.keyboard('{Tab}Hive{Escape}');
  expect(present()).toBe('Bees Honey Hive Honey-is-Bees Bees--Hive');
  // Blanks are no name for a topic, so Hive keeps its own. The label of a relationship, emptied
  // just below, may be empty.
  await userEvent.keyboard('{F2}  {Enter}');
  await inside.getByText('is', { exact: true }).dblClick();
  await userEvent.keyboard('{Control>}a{/Control}{Delete}{Enter}');
  expect(present()).toBe('Bees Honey Hive Honey--Bees Bees--Hive');
  graph.select({ node: 'Bees' });
  // Deleting Bees takes both of its relationships along, and a single undo brings all three back.
  await userEvent.keyboard('{Delete}');
  expect(present()).toBe('Honey Hive');
  QZ_ChangeManager.execUndo();
  expect(present()).toBe('Bees Honey Hive Honey--Bees Bees--Hive');
});

test('the last topic stays, and a weight ends at 1 and 8 without a change', async () => {
  const { graph, editor } = await open('Bees');
  graph.select({ node: 'Bees' });
  // Delete leaves the only topic in place and adds no undo step. Five steps up from 3 reach 8,
  // which makes five undo entries; the sixth adds none.
  await userEvent.keyboard('{Delete}{+}{+}{+}{+}{+}');
  expect([graph.document?.nodes, editor.page?.undo.length]).toMatchObject([[{ weight: 8 }], 5]);
  await userEvent.keyboard('{+}');
  expect(editor.page?.undo.length).toBe(5);
});

test('two topics that stand already are linked once', async () => {
  // Bees and Wax are linked already, without a label. Linking them again writes "make" on that
  // relationship, which keeps its position, while the one to Honey is appended.
  const { inside, present } = await open('Bees Honey Wax Bees--Wax');
  for (const label of ['Honey', 'Wax']) {
    await inside.getByText('Bees').click();
    await inside.getByRole('button', { name: 'Link to another topic' }).click();
    await inside.getByText(label).click();
    await userEvent.keyboard('make{Enter}');
  }
  expect(present()).toBe('Bees Honey Wax Bees-make-Wax Bees-make-Honey');
});

test('a topic that was dragged springs back, and nothing has changed', async () => {
  const { graph, all } = await open('Bees Honey Bees-make-Honey');
  // Looked up at each call; index 1 is Honey, the second topic in the document.
  const topic = () => all('.graph-topic')[1] as HTMLElement;
  const [before, data] = [topic().style.left, graph.kbData];
  graph.springs.drag('Honey', { x: 60, y: 20 });
  // Draws at once, so that the style can be read in the next line.
  graph.redrawNow();
  expect(topic().style.left).not.toBe(before);
  graph.springs.startSpringBack();
  // The way back takes time, so the test polls for rest before it compares.
  await expect.poll(() => graph.springs.areAtRest).toBe(true);
  graph.redrawNow();
  expect([topic().style.left, graph.kbData]).toEqual([before, data]);
});

test('whoever came to the same graph in another way sees the same picture', async () => {
  const one = await open('Bees Honey');
  one.graph.change('addEdge', { from: 'Bees', to: 'Honey' });
  one.graph.change('adjustWeight', { id: 'Bees', delta: 4 });
  const added = one.graph.change('addConnectedNode', { id: 'Honey' }) ?? '';
  one.graph.change('setlabel', { id: added, label: 'Beekeepers of the town' });
  // A topic that was added and deleted again must leave no trace in the places of the others.
  one.graph.change('deleteNode', { id: one.graph.change('addConnectedNode', { id: 'Bees' }) ?? '' });
  one.graph.redrawNow();
  const picture = () => one.all('.graph-topic').map(({ style }) => `${style.left} ${style.top}`);
  const [drawn, { kbData }] = [picture(), one.graph];
  // The second graph gets nothing but the stored data, so equal places show that they follow from
  // the document and not from the steps that led to it.
  const { powerUp, all } = await openPowerUp<QZ_KnowledgeGraph_ID>(storedPowerUp('QZ_KnowledgeGraph_ID', 'kbData', kbData));
  expect(all('.graph-topic').map(({ style }) => `${style.left} ${style.top}`)).toEqual(drawn);
  expect([powerUp.width, powerUp.height]).toEqual([one.graph.width, one.graph.height]);
});

test('a relationship that lost its topic long ago goes with the next change', async () => {
  // "Gone" is no topic here. The graph still draws, and a change to something unrelated removes
  // the relationship.
  const { graph, present, inside } = await open('Bees Honey Honey-of-Gone Bees-make-Honey');
  await expect.element(inside.getByText('make')).toBeVisible();
  graph.change('adjustWeight', { id: 'Bees', delta: 1 });
  expect(present()).toBe('Bees Honey Bees-make-Honey');
});

test('a Reviewer selects no relationship and changes nothing', async () => {
  const { graph, inside } = await open('Bees Honey Bees-make-Honey', 'Reviewer');
  const before = graph.kbData;
  await inside.getByText('make').dblClick();
  expect(graph.selectedEdgeId).toBe('');
  // Selecting by call gives the keys a target, so it is the role that keeps them from changing the
  // data.
  graph.select({ node: 'Bees' });
  await userEvent.keyboard('{Tab}{Delete}{+}');
  expect(graph.kbData).toBe(before);
});
