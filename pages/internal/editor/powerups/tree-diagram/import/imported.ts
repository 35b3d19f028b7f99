import type { Seed } from '#contract/powerups/tree-diagram.ts';

/** A tree that was read, and what the user should know of it. */
export interface ImportedTree {
  readonly root: Seed;
  /** What the source is; nothing where it does not tell. */
  readonly flavor?: string;
  readonly notes?: readonly string[];
}

/** The reason why a tree cannot be imported. Its message is for the user, and addresses that may help are offered as links. */
export class TreeImportProblem extends Error {
  constructor(
    message: string,
    readonly addresses: readonly string[] = [],
  ) {
    super(message);
  }
}

/** Keeps so many nodes, those near the root first. */
export function pruneTree(root: Seed, max: number): Seed {
  const kept = new Set<Seed>([root]);
  for (const node of kept) for (const child of node.children ?? []) if (kept.size < max) kept.add(child);
  const prune = (node: Seed): Seed => ({ ...node, children: (node.children ?? []).filter((child) => kept.has(child)).map(prune) });
  return prune(root);
}

export const countNodes = (root: Seed): number => (root.children ?? []).reduce((count, child) => count + countNodes(child), 1);
