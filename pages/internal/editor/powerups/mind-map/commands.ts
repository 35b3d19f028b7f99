/*
 * Lists menu entries as data, each with its own condition for being offered, and reuses two branch
 * commands of the tree with conditions that fit a map.
 */
import type { Command } from '#common/widgets/command.ts';
import { branchCommands } from '../tree/branch-commands.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

const isOne = ({ chosen }: QZ_MindMap_ID) => chosen.length === 1;
/**
 * False while several topics are chosen, even if the root is among them.
 */
const isRoot = ({ chosen, tree }: QZ_MindMap_ID) => chosen.length === 1 && chosen[0] === tree?.id;

/** What else can be done with the selected topics. */
export const mindMapCommands: readonly Command<QZ_MindMap_ID>[] = [
  { ...branchCommands.addBeside, keys: [], shownKey: 'Enter', isOffered: (map) => isOne(map) && !isRoot(map) },
  { label: 'Link to another topic', icon: 'arrow-up-right', isOffered: isOne, run: (map) => map.startLink(map.selectedId) },
  {
    label: 'Link these topics',
    icon: 'arrow-up-right',
    isOffered: ({ chosen }) => chosen.length === 2,
    // The cast holds because the entry is offered for exactly two chosen ids.
    run: (map) => map.join(...(map.chosen as [string, string])),
  },
  { label: 'Summary', icon: 'brackets-contain-end', isOffered: ({ canSummarize }) => canSummarize, run: (map) => map.summarize() },
  {
    ...branchCommands.delete,
    isOffered: (map) => !isRoot(map),
    run: (map) => map.handleDeleteKey(),
  },
];
