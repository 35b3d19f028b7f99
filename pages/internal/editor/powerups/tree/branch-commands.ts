/*
 * Lists the commands for the selected node with their keys, apart from the tree that carries them
 * out. `Branching` makes its key table from this list and passes itself to `run`; it fits
 * `Selecting` by its shape.
 */
import type { Command } from '#common/widgets/command.ts';

/** What a tree says and does about its selected node. */
interface Selecting {
  readonly selectedId: string;
  readonly tree: { readonly id: string } | undefined;
  addChildNode(id: string): void;
  addSiblingNode(id: string): void;
  startInlineRename(id: string): void;
  deleteNode(id: string): void;
}

/**
 * False for the root alone, which can have no siblings and must stay. An empty selection passes,
 * so `pressKey` looks the node up first.
 */
const isBelow = ({ tree, selectedId }: Selecting) => selectedId !== tree?.id;

/** What can be done with the selected node of any tree. */
export const branchCommands = {
  addBelow: { label: 'Add below', icon: 'plus', keys: ['Tab'], run: (tree) => tree.addChildNode(tree.selectedId) },
  addBeside: {
    label: 'Add beside',
    icon: 'corner-down-right',
    keys: ['Enter'],
    isOffered: isBelow,
    run: (tree) => tree.addSiblingNode(tree.selectedId),
  },
  rename: { label: 'Rename', keys: ['F2'], run: (tree) => tree.startInlineRename(tree.selectedId) },
  delete: {
    label: 'Delete',
    icon: 'trash',
    keys: ['Delete', 'Backspace'],
    isOffered: isBelow,
    run: (tree) => tree.deleteNode(tree.selectedId),
  },
} as const satisfies Readonly<Record<string, Command<Selecting>>>;
