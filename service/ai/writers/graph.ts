import { knowledgeGraph } from '#contract/ai/topics.ts';
import type { KnowledgeGraph, KnowledgeTopic, Relationship } from '#contract/powerups/knowledge-graph.ts';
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
  reply: ({ topics }) => answer(graphOf(topics)),
  changes: {
    as: 'lines',
    read(present) {
      const graph = readGraph(structuredClone(present));
      return { title: titleOf(graph), lines: graph.nodes.map((node) => lineOf(node, graph)) };
    },
    write({ title, lines }, present) {
      const graph = readGraph(structuredClone(present));
      const changed = changedGraph(lines, graph);
      // It has no title but its first topic.
      const [first] = graph.nodes.filter(({ label }) => label === titleOf(graph));
      const topic = changed.nodes.find(({ id, label }) => id === first?.id && label === first.label);
      if (topic && title) topic.label = title;
      return answer(changed);
    },
  },
});

const answer = (graph: Pick<KnowledgeGraph, 'nodes' | 'edges'>) => ({ generatedgraph: JSON.stringify(graph) });

const titleOf = ({ nodes }: KnowledgeGraph) => [...nodes].sort((one, other) => other.weight - one.weight)[0]?.label ?? '';

const inOneLine = (text: string) => text.replaceAll(/[|>\s]+/g, ' ').trim();
const keyOf = (label: string) => inOneLine(label).toLowerCase();

/** A relationship that begins at a topic, as its line has it. */
interface ToldLink {
  readonly edge: Relationship;
  readonly relationship: string;
  readonly to: string;
}

const linksOf = ({ id }: KnowledgeTopic, { nodes, edges }: KnowledgeGraph): ToldLink[] =>
  edges.flatMap((edge) => {
    const end = nodes.find((node) => node.id === edge.to);
    return edge.from === id && end ? [{ edge, relationship: inOneLine(edge.label), to: inOneLine(end.label) }] : [];
  });

/** As in "Espresso | 5 | is made of > Coffee". */
function lineOf(node: KnowledgeTopic, graph: KnowledgeGraph): Line {
  const links = linksOf(node, graph);
  const name = inOneLine(node.label);
  const text = [name, node.weight, ...links.map(({ relationship, to }) => `${relationship} > ${to}`)].join(' | ');
  return { text, of: node };
}

function topicIn(text: string): Said {
  const [topic = '', ...parts] = text.split('|').map((part) => part.trim());
  const links = parts.flatMap((part) => {
    const [, relationship = '', to = ''] = /^(.*?)\s*>\s*(.+)$/.exec(part) ?? [];
    return to ? [{ relationship, to }] : [];
  });
  return { topic, weight: Number(parts.find((part) => /^\d+$/.test(part)) ?? 3), links };
}

/** Topics are known by their ids: several may have one name. What is gone takes its relationships along, whoever still speaks of it. */
function changedGraph(lines: readonly Line[], graph: KnowledgeGraph): Pick<KnowledgeGraph, 'nodes' | 'edges'> {
  const told = new Map(graph.nodes.map((node) => [node.id, lineOf(node, graph).text]));
  const nodes: KnowledgeTopic[] = [];
  /** What each line says anew, by its topic. */
  const wishes: { readonly node: KnowledgeTopic; readonly known: KnowledgeTopic | undefined; readonly said: Said }[] = [];
  for (const { text, of } of lines) {
    const known = graph.nodes.find(({ id }) => id === (of as KnowledgeTopic | undefined)?.id);
    if (known && told.get(known.id) === text) {
      nodes.push(known);
      continue;
    }
    const said = topicIn(text);
    const same = known ? undefined : nodes.find(({ label }) => keyOf(label) === keyOf(said.topic));
    const isRenamed = said.topic !== '' && (!known || said.topic !== inOneLine(known.label));
    const hasWeight = !known || /\|\s*\d+\s*(?:\||$)/.test(text);
    const node = same ?? {
      id: crypto.randomUUID(),
      label: '',
      weight: 3,
      ...known,
      ...(isRenamed && { label: said.topic }),
      ...(hasWeight && { weight: said.weight }),
    };
    if (!same && node.label) nodes.push(node);
    wishes.push({ node, known, said });
  }
  const stays = new Set(nodes.map(({ id }) => id));
  const gone = new Set(graph.nodes.filter(({ id }) => !stays.has(id)).map(({ label }) => keyOf(label)));
  const find = (label: string): KnowledgeTopic | undefined => {
    const found = nodes.find((node) => keyOf(node.label) === keyOf(label));
    // Others may still call a topic by the name that it had.
    const before = found ?? nodes.find(({ id }) => keyOf(graph.nodes.find((node) => node.id === id)?.label ?? '') === keyOf(label));
    if (before || gone.has(keyOf(label))) return before;
    const node = { id: crypto.randomUUID(), label, weight: 2 };
    nodes.push(node);
    return node;
  };
  const edges = graph.edges.filter(({ from, to }) => stays.has(from) && stays.has(to));
  for (const { node, known, said } of wishes) {
    const left = new Set(known ? linksOf(known, graph).filter(({ edge }) => edges.includes(edge)) : []);
    const take = (isMeant: (link: ToldLink) => boolean) => {
      const link = [...left].find(isMeant);
      if (link) left.delete(link);
      return link;
    };
    const fresh = said.links.filter(({ relationship, to }) => !take((link) => link.relationship === relationship && link.to === to));
    const isNamed = (id: string, label: string) => nodes.some((each) => each.id === id && keyOf(each.label) === keyOf(label));
    for (const { relationship, to } of fresh) {
      // Of several with one name each keeps its own relationships.
      const same = take((link) => isNamed(link.edge.to, to)) ?? take((link) => keyOf(link.to) === keyOf(to));
      const end = same ? undefined : find(to);
      const isThere = edges.some(({ from, to }) => (from === node.id && to === end?.id) || (from === end?.id && to === node.id));
      if (same) edges.splice(edges.indexOf(same.edge), 1, { ...same.edge, label: relationship });
      else if (end && end !== node && !isThere) edges.push({ id: crypto.randomUUID(), from: node.id, to: end.id, label: relationship });
    }
    // A line that speaks of none only says something else of its topic.
    const isLeftOut = said.links.length > 0 || (node.label === known?.label && node.weight === known.weight);
    if (isLeftOut) for (const { edge } of left) edges.splice(edges.indexOf(edge), 1);
  }
  return { nodes, edges };
}

/** What a model has described anew. What is linked with a topic that it has not described is one too. */
function graphOf(said: readonly Said[]): Pick<KnowledgeGraph, 'nodes' | 'edges'> {
  const nodes = new Map<string, KnowledgeTopic>();
  for (const { topic, weight } of said)
    if (!nodes.has(keyOf(topic))) nodes.set(keyOf(topic), { id: crypto.randomUUID(), label: topic, weight });
  const find = (label: string) => {
    const node = nodes.get(keyOf(label)) ?? { id: crypto.randomUUID(), label, weight: 2 };
    nodes.set(keyOf(label), node);
    return node;
  };
  const edges: KnowledgeGraph['edges'] = [];
  for (const { topic, links } of said)
    for (const { relationship: label, to } of links) {
      const [start, end] = [find(topic), find(to)];
      const isThere = edges.some(({ from, to }) => (from === start.id && to === end.id) || (from === end.id && to === start.id));
      if (start !== end && !isThere) edges.push({ id: crypto.randomUUID(), from: start.id, to: end.id, label });
    }
  return { nodes: [...nodes.values()], edges };
}
