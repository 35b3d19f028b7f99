/*
 * Two tables hold what can be done with a selected topic and a selected relationship, and the last
 * lines turn them into key tables. Buttons are drawn from the same objects, so a key and its
 * button share one `run`. The tables keep no state: the selected id is read from the graph at the
 * moment of the call.
 */
import { type Command, keyTable } from '#common/widgets/command.ts';
import type { QZ_KnowledgeGraph_ID } from './QZ_KnowledgeGraph_ID.ts';

/**
 * Used through `satisfies`, so the tables keep their literal names and `hoverPanel` accepts no
 * others.
 */
type Commands = Readonly<Record<string, Command<QZ_KnowledgeGraph_ID>>>;

/** What can be done with the selected topic. */
export const graphTopicCommands = {
  addLinked: { label: 'Add a linked topic', icon: 'plus', keys: ['Tab'], run: (graph) => graph.addConnectedNode(graph.selectedNodeId) },
  link: { label: 'Link to another topic', icon: 'arrow-up-right', run: (graph) => graph.startLink(graph.selectedNodeId) },
  lighter: { label: 'Lighter', icon: 'minus', keys: ['-'], run: (graph) => graph.adjustWeight(-1) },
  heavier: { label: 'Heavier', icon: 'plus', keys: ['+'], run: (graph) => graph.adjustWeight(1) },
  rename: { label: 'Rename', icon: 'pencil', keys: ['F2', 'Enter'], run: (graph) => graph.startEditNode(graph.selectedNodeId) },
  delete: {
    label: 'Delete',
    icon: 'trash',
    keys: ['Delete', 'Backspace'],
    isOffered: ({ document }) => document?.nodes.length !== 1,
    run: (graph) => graph.deleteSelected(),
  },
} as const satisfies Commands;

/** What can be done with the selected relationship. */
export const relationshipCommands = {
  rename: { label: 'Edit label', icon: 'pencil', keys: ['F2', 'Enter'], run: (graph) => graph.startEditEdge(graph.selectedEdgeId) },
  delete: { label: 'Delete relationship', icon: 'trash', keys: ['Delete', 'Backspace'], run: (graph) => graph.deleteSelected() },
} as const satisfies Commands;

/**
 * Kept apart from the relationship keys, since F2, Enter, Delete and Backspace occur in both.
 */
export const topicKeys = keyTable<QZ_KnowledgeGraph_ID>(Object.values(graphTopicCommands));
export const relationshipKeys = keyTable<QZ_KnowledgeGraph_ID>(Object.values(relationshipCommands));
