import { nodeTheme } from '../drawing/drawn.ts';
import { look as themeOf } from '../drawing/looks/themes.ts';
import { drawnProps } from '../drawing/registry.ts';
import type { Places } from '../layout/new-letters.ts';
import { stacksOf } from './containers.ts';
import { neededHeight } from './refit.ts';
import type { WireframeScreen } from './screen.ts';

/**
 * The heights of widgets whose words had room while this font was only estimated, and have none now that it is measured. One in a stack gets
 * its height there, and one that was too small for its words stays so.
 */
export function grownByFont({ nodes, look }: WireframeScreen, family: string): Places {
  const stacks = stacksOf(nodes);
  const theme = themeOf(look);
  const grown = nodes.flatMap((node) => {
    if (node.fixH || stacks.has(node.parent)) return [];
    if (nodeTheme(theme, node, drawnProps(node.type, node.props)).metricFont !== family) return [];
    const need = neededHeight(node, look);
    return need > node.h && neededHeight(node, look, { noMetrics: true }) <= node.h ? [[node.id, { h: need }] as const] : [];
  });
  return Object.fromEntries(grown);
}
