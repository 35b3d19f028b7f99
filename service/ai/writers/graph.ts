import { knowledgeGraph } from '#contract/ai/topics.ts';
import type { KnowledgeGraph, KnowledgeTopic } from '#contract/powerups/knowledge-graph.ts';
import { readGraph } from '#contract/powerups/knowledge-graph.ts';
import { type Line, writer } from '../writer.ts';

interface Said {
  readonly topic: string;
  readonly weight: number;
  readonly links: readonly { readonly relationship: string; readonly to: string }[];
}

export default writer({
  asked: ['QZ_KnowledgeGraph_ID'],
  answers: knowledgeGraph,
  reply: ({ topics }) => answer(graphOf(topics, [])),
  changes: {
    as: 'lines',
    read(present) {
      const graph = readGraph(structuredClone(present));
      const [first] = [...graph.nodes].sort((one, other) => other.weight - one.weight);
      return { title: first?.label ?? '', lines: graph.nodes.map((node) => lineOf(node, graph)) };
    },
    write({ lines }, present) {
      const graph = readGraph(structuredClone(present));
      const said = lines.map(({ text, of }) => ({ ...topicIn(text), known: of as KnowledgeTopic | undefined }));
      return answer(graphOf(said, graph.edges));
    },
  },
});

const answer = (graph: Pick<KnowledgeGraph, 'nodes' | 'edges'>) => ({ generatedgraph: JSON.stringify(graph) });

const inOneLine = (text: string) => text.replaceAll(/[|>\s]+/g, ' ').trim();

/** As in "Espresso | 5 | is made of > Coffee". */
function lineOf(node: KnowledgeTopic, { nodes, edges }: KnowledgeGraph): Line {
  const links = edges.flatMap(({ from, to, label }) => {
    const end = nodes.find(({ id }) => id === to);
    return from === node.id && end ? [{ relationship: inOneLine(label), to: inOneLine(end.label) }] : [];
  });
  const name = inOneLine(node.label);
  const text = [name, node.weight, ...links.map(({ relationship, to }) => `${relationship} > ${to}`)].join(' | ');
  const plain = [name, ...links.map(({ relationship, to }) => `${name} ${relationship || '–'} ${to}`)].join('. ');
  return { text, plain, of: node };
}

function topicIn(text: string): Said {
  const [topic = '', ...parts] = text.split('|').map((part) => part.trim());
  const links = parts.flatMap((part) => {
    const [, relationship = '', to = ''] = /^(.*?)\s*>\s*(.+)$/.exec(part) ?? [];
    return to ? [{ relationship, to }] : [];
  });
  return { topic, weight: Number(parts.find((part) => /^\d+$/.test(part)) ?? 3), links };
}

/** What is linked with a topic that nobody has described is one too. A relationship that is there already stays the same. */
function graphOf(
  said: readonly (Said & { readonly known?: KnowledgeTopic | undefined })[],
  edges: KnowledgeGraph['edges'],
): Pick<KnowledgeGraph, 'nodes' | 'edges'> {
  const nodes = new Map<string, KnowledgeTopic>();
  const keyOf = (label: string) => inOneLine(label).toLowerCase();
  for (const { topic, weight, known } of said) {
    const isSame = known !== undefined && keyOf(known.label) === keyOf(topic);
    const label = isSame ? known.label : topic;
    if (label && !nodes.has(keyOf(label))) nodes.set(keyOf(label), { id: crypto.randomUUID(), ...known, label, weight });
  }
  // Others may still call a topic by the name that it had.
  const before = new Map(said.flatMap(({ known, topic }) => (known ? [[keyOf(known.label), nodes.get(keyOf(topic))] as const] : [])));
  const find = (label: string) => {
    const found = nodes.get(keyOf(label)) ?? before.get(keyOf(label));
    if (found) return found;
    const node = { id: crypto.randomUUID(), label, weight: 2 };
    nodes.set(keyOf(label), node);
    return node;
  };
  const links: KnowledgeGraph['edges'] = [];
  for (const { topic, links: own } of said)
    for (const { relationship: label, to } of own) {
      const [start, end] = [find(topic), find(to)];
      const isThere = links.some(({ from, to }) => (from === start.id && to === end.id) || (from === end.id && to === start.id));
      if (start === end || isThere) continue;
      const known = edges.find((edge) => edge.from === start.id && edge.to === end.id);
      links.push({ ...(known ?? { id: crypto.randomUUID(), from: start.id, to: end.id }), label });
    }
  return { nodes: [...nodes.values()], edges: links };
}
