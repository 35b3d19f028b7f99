import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { isWidgetLocked } from './blocks.ts';
import { isStack } from './containers.ts';
import { refit } from './refit.ts';
import type { WireframeScreen } from './screen.ts';

/** Changes what these widgets say and how they look. One whose words need another height gets that, unless it `keepsBox`. */
export function changeWidgets(
  { nodes, look }: WireframeScreen,
  ids: readonly string[],
  work: (node: WireframeNode) => void,
  keepsBox: (node: WireframeNode) => boolean = () => false,
): void {
  for (const node of nodes) {
    if (!ids.includes(node.id) || isWidgetLocked(nodes, node)) continue;
    const before = { props: { ...node.props }, style: { ...node.style } };
    node.props = { ...node.props };
    work(node);
    const isInStack = nodes.some((holder) => holder.id === node.parent && isStack(holder));
    if (!keepsBox(node)) refit(node, before, look, isInStack);
  }
}
