import type { WireframeNode } from '#contract/powerups/wireframe.ts';

/** What the ids of widgets begin with that arrive together. */
export const newBatch = (): string => crypto.randomUUID().slice(0, 8);

/** The same widgets under ids that no other screen has. */
export function withNewIds(nodes: readonly WireframeNode[]): WireframeNode[] {
  const batch = newBatch();
  const ids = new Map(nodes.map(({ id }, index) => [id, `${batch}-${index}`]));
  return nodes.map(({ id, parent, ...node }) => {
    const holder = parent === undefined ? undefined : ids.get(parent);
    return { ...node, id: ids.get(id) as string, ...(holder && { parent: holder }) };
  });
}
