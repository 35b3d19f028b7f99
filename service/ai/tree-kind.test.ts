import { expect, test } from 'vitest';
import type { TreeAnswer } from '../../contract/ai/tree.ts';
import tree from './kinds/tree.ts';

const asked = 'QZ_TreeDiagram_ID';
const line = (level: number, name: string, detail = '') => ({ level, name, detail });

test('lines become a tree with one root, and what was there keeps its ids and colours', () => {
  const present = {
    type: 'orgchart',
    tree: { id: 'a', name: 'Ada', backgroundColor: '#112233', children: [{ id: 'g', name: 'Grace', role: 'Tester', children: [] }] },
  };
  const answer: TreeAnswer = {
    title: 'Team',
    kind: 'people',
    lines: [line(1, 'Ada'), line(3, 'Lin', 'Engineer'), line(2, 'Grace', 'Lead'), line(1, 'Kim')],
  };
  const { generatedtree } = tree.reply(answer, { asked, present, data: {} });
  expect(JSON.parse(String(generatedtree))).toMatchObject({
    designType: 'orgchart',
    nodeData: {
      ...{ id: 'a', backgroundColor: '#112233' },
      children: [{ name: 'Lin', role: 'Engineer' }, { id: 'g', role: 'Lead' }, { name: 'Kim' }],
    },
  });
  expect(tree.changes?.read(present, { asked, data: {} })).toEqual({
    title: '',
    kind: 'people',
    lines: [line(1, 'Ada'), line(2, 'Grace', 'Tester')],
  });
});
