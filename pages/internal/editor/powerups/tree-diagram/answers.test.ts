/*
 * Checks on a diagram without a page what an answer of the AI or an import does to title, tree and
 * flavour, and what the AI is told of a stored text that is no tree.
 */
import { expect, test } from 'vitest';
import { powerUpAlone } from '#editor/testing/power-up-alone.ts';
import { QZ_TreeDiagram_ID } from './QZ_TreeDiagram_ID.ts';

test('an answer of the AI keeps the title that stands there, and comes to nobody who only looks', () => {
  const nodeData = { name: 'Eve', children: [{ name: 'Bo' }] };
  const answer = (title: string) => ({ data: { generatedtree: { title, designType: 'orgchart', nodeData } } });
  const diagram = powerUpAlone(new QZ_TreeDiagram_ID());
  diagram.applyImport({ root: { name: 'Ada', children: [{ name: 'Grace' }] } });
  // Taken before the answers arrive, so the watched copy below starts from Ada's tree.
  const { treeData } = diagram;
  diagram.sendGenText(answer(''));
  // The diagram had no title and gets none: the first line is the top node, and only `tempTitle`
  // takes its name.
  expect([diagram.getSaidContent(), diagram.tempTitle]).toEqual(['Eve\n  Bo', 'Eve']);
  diagram.sendGenText(answer('Team'));
  expect(diagram.getSaidContent()).toBe('Team\nEve\n  Bo');
  const watched = powerUpAlone(new QZ_TreeDiagram_ID(), { treeData }, false);
  watched.sendGenText(answer('Team'));
  expect(watched.getSaidContent()).toBe('Ada\n  Grace');
});

test('a tree that comes into an empty diagram without a flavour is a site map; a chosen flavour stays', () => {
  const diagram = powerUpAlone(new QZ_TreeDiagram_ID());
  diagram.applyImport({ root: { name: 'Home' } });
  expect(diagram.designType).toBe('sitemap');
  diagram.applyImport({ root: { name: 'Ada' }, flavor: 'orgchart' });
  // 'unknown' is no flavour, so the 'orgchart' of the import before it stays.
  diagram.applyImport({ root: { name: 'Lin' }, flavor: 'unknown' });
  expect(diagram.designType).toBe('orgchart');
});

// In the second text '%E0' begins a character of several bytes that never ends, so it cannot be
// decoded and is passed on unchanged.
test.each([
  ['%7Bhalf%20a%20tree', '{half a tree'],
  ['%7Bcut%E0', '%7Bcut%E0'],
])('the stored tree %s, which cannot be read, goes to the AI as it stands', (treeData, told) => {
  expect(powerUpAlone(new QZ_TreeDiagram_ID(), { treeData }).getAITreeData()).toBe(told);
});
