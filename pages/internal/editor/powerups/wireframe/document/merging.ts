import type { Wireframe } from '#contract/powerups/wireframe.ts';
import { defaults } from '../drawing/registry.ts';

/**
 * A stored screen with the props that it leaves out, as its widgets have them by default: two who write in the first cells of a new
 * table change one list, and not each a list of their own.
 */
export function withDefaultProps(value: unknown): unknown {
  const { nodes } = Object(value) as Partial<Wireframe>;
  if (!Array.isArray(nodes)) return value;
  return {
    ...Object(value),
    nodes: nodes.map((node) => ({ ...node, style: { ...node?.style }, props: { ...defaults(node?.type), ...node?.props } })),
  };
}
