/*
 * Checks that a merge of two deletions, each allowed by itself, does not leave a graph without
 * topics.
 */
import { expect, test } from 'vitest';
import { mergeTexts } from '#editor/model/sharing/merge.ts';
import { graphForMerging, graphForm, knowledgeGraphChanges, mergedGraph, readGraph } from './knowledge-graph.ts';

const form = { read: (text: unknown) => graphForMerging(JSON.parse(decodeURIComponent(String(text)))), store: mergedGraph };

test('of the last two topics, which two people delete at once, one stays', () => {
  const nodes = ['a', 'b'].map((id) => ({ id, label: id, weight: 3 }));
  const text = graphForm.write(readGraph({ nodes, edges: [{ id: 'e', from: 'a', to: 'b', label: '' }] }));
  const without = (id: string) => {
    const graph = readGraph(graphForm.read(text));
    knowledgeGraphChanges.deleteNode(graph, { id });
    return graphForm.write(graph);
  };
  // Together the two deletions empty the merged list, so `mergedGraph` takes the topics of the
  // last text given, `without('b')`, which still holds a.
  const left = readGraph(graphForm.read(mergeTexts(text, without('a'), without('b'), undefined, form)));
  expect([left.nodes.map(({ id }) => id), left.edges]).toEqual([['a'], []]);
});
