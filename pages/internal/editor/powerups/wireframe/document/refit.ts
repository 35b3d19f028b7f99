import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { nodeTheme } from '../drawing/drawn.ts';
import { TYPE_KEYS } from '../drawing/looks/style.ts';
import { look as themeOf, type WireframeLook } from '../drawing/looks/themes.ts';
import { drawnProps, type StoredProps, WIDGETS } from '../drawing/registry.ts';
import type { Measured } from '../drawing/words/measure.ts';
import { GRID } from './pins.ts';

/** The height that a widget's words need at its width, with some fields `measured` otherwise; 0 for one that has any height. */
export function neededHeight(node: WireframeNode, look: WireframeLook, measured?: Measured): number {
  const fit = WIDGETS.get(node.type)?.fit;
  if (!fit) return 0;
  const props = drawnProps(node.type, node.props);
  try {
    const need = fit({ w: node.w, h: node.h, props }, { ...nodeTheme(themeOf(look), node, props), ...measured });
    return need > 0 ? Math.ceil(need) : 0;
  } catch {
    return 0;
  }
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/**
 * Gives a widget the size that its new props or its new type ask for. Spare room takes growth first, and stays when words go. One in a
 * stack gets its height there.
 */
export function refit(node: WireframeNode, before: Pick<WireframeNode, 'props' | 'style'>, look: WireframeLook, isInStack: boolean): void {
  const widget = WIDGETS.get(node.type);
  if (!widget) return;
  const [old, now] = [drawnProps(node.type, before.props), drawnProps(node.type, node.props)];
  const hasChanged = (flag: 'refit' | 'reshape') =>
    Object.entries(widget.props).some(([key, each]) => each[flag] && !isSame(old[key], now[key]));
  const isRestyled = TYPE_KEYS.some((key) => before.style?.[key] !== node.style?.[key]);
  if (widget.fit && !isInStack && (hasChanged('refit') || isRestyled)) {
    const [then, need] = [neededHeight({ ...node, ...before }, look), neededHeight(node, look)];
    if (then > 0 && need > 0) {
      // One that was cut by hand does not lose what it still shows.
      const fewer = Math.max(node.h + need - then, Math.min(node.h, need));
      node.h = Math.max(GRID, Math.ceil(need > then ? Math.max(node.h, need) : fewer));
      return;
    }
  }
  if (widget.reshape && hasChanged('reshape')) reshape(node, old, now, look);
}

function reshape(node: WireframeNode, old: StoredProps, now: StoredProps, look: WireframeLook): void {
  try {
    const size = WIDGETS.get(node.type)?.reshape?.({ w: node.w, h: node.h, props: now }, nodeTheme(themeOf(look), node, now), old);
    if (size) Object.assign(node, { w: Math.max(GRID, Math.round(size.w)), h: Math.max(GRID, Math.round(size.h)) });
  } catch (error) {
    console.error(error);
  }
}
