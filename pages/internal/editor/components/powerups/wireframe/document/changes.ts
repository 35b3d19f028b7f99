/*
 * Gathers edits of a wireframe under their names, each working on the screen it is given and
 * changing its nodes in place.
 */
import { setPart } from '../drawing/parts.ts';
import { textProp } from '../drawing/registry.ts';
import { addwidget } from './adding.ts';
import { isLocked } from './blocks.ts';
import { isStack } from './containers.ts';
import { layerChanges } from './layers.ts';
import { refit } from './refit.ts';
import type { Screen } from './screen.ts';

/** All that can be done to a wireframe, by name. */
export const changes = {
  ...layerChanges,
  addwidget,

  /** The main words of a widget. */
  write({ nodes, look }: Screen, { id, text }: { id: string; text: string }): void {
    const node = nodes.find((each) => each.id === id);
    const key = node && textProp(node.type);
    if (!node || key === undefined || isLocked(nodes, node)) return;
    // Kept from before setPart, so that refit can tell the old state from the new. The props are
    // copied, as the node's own object would not keep the earlier words if a key in it were
    // replaced.
    const before = { props: { ...node.props }, ...(node.style && { style: node.style }) };
    setPart(node, { k: key }, text);
    refit(
      node,
      before,
      look,
      nodes.some((holder) => holder.id === node.parent && isStack(holder)),
    );
  },
};
