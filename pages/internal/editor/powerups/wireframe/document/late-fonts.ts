import type { LookSpec, WireframeNode } from '#contract/powerups/wireframe.ts';
import { nodeTheme } from '../drawing/drawn.ts';
import { look as themeOf } from '../drawing/looks/themes.ts';
import { drawnProps } from '../drawing/registry.ts';
import type { Measured } from '../drawing/words/measure.ts';
import type { WireframeNodes } from './blocks.ts';
import { isStack } from './containers.ts';
import { neededHeight } from './refit.ts';
import type { WireframeScreen } from './screen.ts';

/** Heights of widgets by their ids. */
export type Heights = Readonly<Record<string, number>>;

/** The widgets whose words say how high they are. One in a stack gets its height there. */
function fitted(nodes: WireframeNodes): WireframeNode[] {
  const stacks = new Set(nodes.flatMap((node) => (isStack(node) ? node.id : [])));
  return nodes.filter((node) => !node.fixH && !stacks.has(node.parent ?? ''));
}

/**
 * The heights that widgets get when the look of their screen changes, with some fields of the new one `measured` otherwise. One as high as its
 * words follows them. One that somebody has made higher only grows, and one that was too small for its words stays so.
 */
export function heightsInLook(nodes: WireframeNodes, before: LookSpec, now: LookSpec, measured?: Measured): Heights {
  const heights = fitted(nodes).flatMap((node) => {
    const [then, need] = [neededHeight(node, before), neededHeight(node, now, measured)];
    if (then === 0 || need === 0 || need === then || node.h < then) return [];
    return [[node.id, node.h < then + 1 ? need : Math.max(node.h, need)] as const];
  });
  return Object.fromEntries(heights);
}

/**
 * The heights of widgets whose words had room while this font was only estimated, and have none now that it is measured. One that was too
 * small for its words stays so.
 */
export function grownByFont({ nodes, look }: WireframeScreen, family: string): Heights {
  const theme = themeOf(look);
  const grown = fitted(nodes).flatMap((node) => {
    if (nodeTheme(theme, node, drawnProps(node.type, node.props)).metricFont !== family) return [];
    const need = neededHeight(node, look);
    return need > node.h && neededHeight(node, look, { noMetrics: true }) <= node.h ? [[node.id, need] as const] : [];
  });
  return Object.fromEntries(grown);
}
