import { knowledgeGraph, onePerPair, repeatedPairs } from '#contract/ai/topics.ts';
import type { Diagram, DiagramNode } from '#contract/diagram.ts';
import { type KnowledgeGraph, readGraph } from '#contract/powerups/knowledge-graph.ts';
import { aboutDiagrams, diagramOfLines, linesOfDiagram } from '../lines/diagram-lines.ts';
import { WrongForm } from '../lines/lines.ts';
import { textPart, wordingOf } from '../lines/parts.ts';
import { writer } from '../writer.ts';

type Topic = DiagramNode & { weight?: number };

/** The form of a line, as in "Espresso | 5". */
const words = wordingOf<Topic>([
  textPart('text'),
  {
    form: /^[1-8]$/,
    say: ({ weight }) => weight,
    hear: (topic, weight) => void Object.assign(topic, weight && { weight: Number(weight) }),
  },
]);

/** A graph has no title but its largest topic. */
const titleOf = ({ nodes }: KnowledgeGraph) => nodes.toSorted((one, other) => other.weight - one.weight)[0];

const asDiagram = (graph: KnowledgeGraph): Diagram => ({
  title: titleOf(graph)?.label ?? '',
  diagramType: 'graph',
  nodeDataArray: graph.nodes.map(({ id, label, weight }) => ({ key: id, text: label, weight })),
  linkDataArray: graph.edges.map(({ from, to, label }) => ({ from, to, text: label })),
});

const answer = (graph: Pick<KnowledgeGraph, 'nodes' | 'edges'>) => ({ generatedgraph: JSON.stringify(graph) });

export default writer({
  asked: ['QZ_KnowledgeGraph_ID'],
  answers: knowledgeGraph,
  reply({ topics, links }) {
    const ids = new Map(topics.map(({ id }) => [id, crypto.randomUUID() as string]));
    const idOf = (topic: number) => ids.get(topic) ?? '';
    return answer({
      nodes: topics.map(({ id, topic, weight }) => ({ id: idOf(id), label: topic, weight })),
      edges: links.map(({ from, relationship, to }) => ({ id: crypto.randomUUID(), from: idOf(from), to: idOf(to), label: relationship })),
    });
  },
  changes: {
    as: 'lines',
    read: (present) => linesOfDiagram(asDiagram(readGraph(structuredClone(present))), words),
    hint: () => `${aboutDiagrams} The number behind a topic, from 1 to 8, says how large it is.`,
    write(changed, present) {
      const graph = readGraph(structuredClone(present));
      const { title, nodeDataArray, linkDataArray } = diagramOfLines(changed, asDiagram(graph), words);
      if (repeatedPairs(linkDataArray) > repeatedPairs(graph.edges)) throw new WrongForm(onePerPair);
      const first = titleOf(graph);
      const ids = new Map(nodeDataArray.map(({ key }) => [key, graph.nodes.some(({ id }) => id === key) ? key : crypto.randomUUID()]));
      const nodes = (nodeDataArray as Topic[]).map(({ key, text, weight = 3 }) => {
        const isTitle = key === first?.id && text === first.label;
        return { ...graph.nodes.find(({ id }) => id === key), id: ids.get(key) ?? key, label: isTitle ? title : text, weight };
      });
      const left = [...graph.edges];
      const edges = linkDataArray.map(({ from, to, text: label }) => {
        const at = left.findIndex((edge) => edge.from === from && edge.to === to);
        const known = at < 0 ? { id: crypto.randomUUID() } : left.splice(at, 1)[0];
        return { ...known, from: ids.get(from) ?? from, to: ids.get(to) ?? to, label } as KnowledgeGraph['edges'][0];
      });
      return answer({ nodes, edges });
    },
  },
});
