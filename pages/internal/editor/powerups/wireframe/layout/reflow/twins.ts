import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { defaults, WIDGETS } from '../../drawing/registry.ts';
import type { Twin } from '../../drawing/widget.ts';

/** Turns a widget into the one that stands in for it. What that does not know stays with it, for the way back. */
export function turnInto(node: WireframeNode, { type, props: names = {}, set }: Twin): void {
  const own: Record<string, unknown> = { ...set, ...node.props };
  const shown = { ...defaults(node.type), ...node.props };
  for (const name of Object.keys(names)) delete own[name];
  for (const [from, to] of Object.entries(names)) own[to] = shown[from];
  node.type = type;
  node.props = own;
}

/** The twin that can be drawn. */
export function drawableTwin({ type }: WireframeNode, kind: 'compact' | 'wide'): Twin | undefined {
  const twin = WIDGETS.get(type)?.[kind];
  return twin && WIDGETS.has(twin.type) ? twin : undefined;
}
