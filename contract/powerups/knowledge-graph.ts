import { recordsIn, scalarText } from '../plain-data.ts';
import type { DocumentChanges, DocumentForm } from './document.ts';
import type { DocumentLink } from './links.ts';
import { giveIds } from './planning.ts';

export interface KnowledgeTopic {
  id: string;
  label: string;
  /** How large it is, from 1 to 8. */
  weight: number;
}

export interface Relationship extends DocumentLink {
  label: string;
}

/** Places are no part of it: they follow from the order of its topics. */
export interface KnowledgeGraph {
  nodes: KnowledgeTopic[];
  edges: Relationship[];
  theme: string;
}

export const graphForm: DocumentForm = {
  read: (text) => (text ? (Object(JSON.parse(decodeURIComponent(text))).kbData ?? {}) : {}),
  write: (graph) => encodeURIComponent(JSON.stringify({ kbData: graph })),
};

const firstNodes = (): KnowledgeTopic[] => [
  { id: 'topic-1', label: 'Main topic', weight: 5 },
  { id: 'topic-2', label: 'Another topic', weight: 3 },
  { id: 'topic-3', label: 'One more', weight: 3 },
];
const firstEdges = (): Relationship[] => [
  { id: 'edge-1', from: 'topic-1', to: 'topic-2', label: '' },
  { id: 'edge-2', from: 'topic-1', to: 'topic-3', label: '' },
];

/** The value itself, made a graph. One without topics is a new one. Whoever reads the same finds the same ids. */
export function readGraph(value: unknown): KnowledgeGraph {
  const graph = Object(value) as Record<string, unknown>;
  const isNew = recordsIn(graph.nodes).length === 0;
  const [nodes, edges] = [recordsIn(isNew ? firstNodes() : graph.nodes), recordsIn(isNew ? firstEdges() : graph.edges)];
  giveIds(nodes, 'topic');
  giveIds(edges, 'edge');
  for (const node of nodes) Object.assign(node, { label: scalarText(node.label), weight: weightOf(node.weight) });
  for (const edge of edges) Object.assign(edge, { from: scalarText(edge.from), to: scalarText(edge.to), label: scalarText(edge.label) });
  return Object.assign(graph, { nodes, edges, theme: scalarText(graph.theme) || 'default' }) as unknown as KnowledgeGraph;
}

/** Prepares a knowledge graph for merging. An empty text counts as the first graph, which two people may change at once. */
export function graphForMerging(value: unknown): unknown {
  return { kbData: readGraph(structuredClone(Object(value).kbData ?? {})) };
}

/** The last topic stays, also where two people delete the last two at once. `before` is what the later one came to. */
export function mergedGraph(value: unknown, before: unknown): unknown {
  const [graph, last] = [value, before].map((each) => (each as { kbData: KnowledgeGraph }).kbData) as [KnowledgeGraph, KnowledgeGraph];
  return graph.nodes.length > 0 ? value : { kbData: { ...graph, nodes: last.nodes } };
}

/** What a graph is made of. */
export interface GraphSeed {
  readonly nodes: readonly Readonly<Partial<KnowledgeTopic>>[];
  readonly edges?: readonly Readonly<Partial<Relationship>>[];
}

/** A topic with those that are linked from it. */
export interface LinkedTopic {
  readonly label: string;
  readonly weight?: unknown;
  readonly topics: readonly LinkedTopic[];
}

type OfThing = { id: string };

/** What can be done to a graph. What is gone by then is left alone. */
export const knowledgeGraphChanges = {
  /** Puts other topics in the place of all. */
  plant(graph: KnowledgeGraph, { nodes, edges = [] }: GraphSeed): void {
    const planted = readGraph(structuredClone({ nodes, edges }));
    Object.assign(graph, { nodes: planted.nodes, edges: planted.edges });
  },
  /** Answers the id of a new topic, which is linked from that one. */
  addConnectedNode({ nodes, edges }: KnowledgeGraph, { id: from }: OfThing): string | undefined {
    if (!nodes.some(({ id }) => id === from)) return undefined;
    const id = crypto.randomUUID();
    nodes.push({ id, label: 'New Topic', weight: 3 });
    edges.push({ id: crypto.randomUUID(), from, to: id, label: '' });
    return id;
  },
  /** Adds topics that are linked from that one, and from each the ones below it. Answers the ids of the first. */
  addtopics(graph: KnowledgeGraph, { id, topics }: OfThing & { topics: readonly LinkedTopic[] }): string[] {
    return topics.flatMap(({ label, weight, topics }) => {
      const added = knowledgeGraphChanges.addConnectedNode(graph, { id });
      if (!added) return [];
      const node = graph.nodes.at(-1) as KnowledgeTopic;
      Object.assign(node, { label: label.trim() || node.label, weight: weightOf(weight) });
      knowledgeGraphChanges.addtopics(graph, { id: added, topics });
      return added;
    });
  },
  /** Answers the relationship between two topics, which may have stood there already. */
  addEdge({ nodes, edges }: KnowledgeGraph, { from, to }: { from: string; to: string }): string | undefined {
    const known = edges.find((edge) => (edge.from === from && edge.to === to) || (edge.from === to && edge.to === from));
    if (known || from === to || ![from, to].every((end) => nodes.some(({ id }) => id === end))) return known?.id;
    const id = crypto.randomUUID();
    edges.push({ id, from, to, label: '' });
    return id;
  },
  /** Deletes a topic with its relationships. The last topic stays. */
  deleteNode(graph: KnowledgeGraph, { id }: OfThing): void {
    if (graph.nodes.length < 2 || !graph.nodes.some((node) => node.id === id)) return;
    graph.edges = graph.edges.filter(({ from, to }) => from !== id && to !== id);
    graph.nodes = graph.nodes.filter((node) => node.id !== id);
  },
  deleteEdge(graph: KnowledgeGraph, { id }: OfThing): void {
    graph.edges = graph.edges.filter((edge) => edge.id !== id);
  },
  adjustWeight({ nodes }: KnowledgeGraph, { id, delta }: OfThing & { delta: number }): void {
    const node = nodes.find((each) => each.id === id);
    if (node) node.weight = weightOf(node.weight + delta);
  },
  /** A topic keeps its name rather than having none. */
  setlabel({ nodes }: KnowledgeGraph, { id, label }: OfThing & { label: string }): void {
    const node = nodes.find((each) => each.id === id);
    if (node && label.trim()) node.label = label.trim();
  },
  setrelationship({ edges }: KnowledgeGraph, { id, label }: OfThing & { label: string }): void {
    const edge = edges.find((each) => each.id === id);
    if (edge) edge.label = label.trim();
  },
} satisfies DocumentChanges<KnowledgeGraph>;

function weightOf(value: unknown): number {
  const weight = Math.round(Number(value ?? 3));
  return Number.isNaN(weight) ? 3 : Math.max(1, Math.min(8, weight));
}
