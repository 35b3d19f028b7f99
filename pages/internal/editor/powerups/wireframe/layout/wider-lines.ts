import { areOverlapping } from '#common/utils/geometry.ts';
import type { LookSpec, WireframeNode } from '#contract/powerups/wireframe.ts';
import type { Rect, WireframeNodes } from '../document/blocks.ts';
import { stacksOf } from '../document/containers.ts';
import { drawWidget, wordNotes } from '../drawing/drawn.ts';
import { look as themeOf } from '../drawing/looks/themes.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { nodeMap } from '../drawing/tree.ts';

/** What stays free beside others, and at the edge of what holds the widget. */
const distance = 8;

/**
 * Widens what is one line of words, such as a button or a link, where the whole line showed in the look `before` and ends in "…" in this one.
 * It keeps the side that is nearer to an edge, and its width where others leave it no room.
 */
export function widenLines(nodes: WireframeNodes, screen: Rect, before: LookSpec, now: LookSpec): void {
  const boxes = nodeMap(nodes);
  const stacks = stacksOf(nodes);
  for (const node of nodes) {
    const way = stacks.has(node.parent) ? 0 : missingWidth(node, before, now);
    if (way === 0) continue;
    const holder: Rect = boxes.get(node.parent ?? '') ?? screen;
    const [left, right] = [node.x - holder.x, holder.x + holder.w - node.x - node.w];
    const share = Math.abs(left - right) <= 1 ? 0.5 : left < right ? 0 : 1;
    const wider = { x: node.x - Math.round(way * share), y: node.y, w: node.w + way, h: node.h };
    const isInside = wider.x >= holder.x + distance && wider.x + wider.w <= holder.x + holder.w - distance;
    const isNear = (other: WireframeNode, { x, y, w, h }: Rect, room: number) =>
      areOverlapping({ x: x - room, y, width: w + 2 * room, height: h }, { x: other.x, y: other.y, width: other.w, height: other.h });
    const touches = nodes.some(
      (other) => other !== node && other.parent === node.parent && isNear(other, wider, distance) && !isNear(other, node, 0),
    );
    if (isInside && !touches) Object.assign(node, wider);
  }
}

/** How much wider one must be for its line; 0 for what has room, had none before either, or is no single line. */
function missingWidth(node: WireframeNode, before: LookSpec, now: LookSpec): number {
  const widget = WIDGETS.get(node.type);
  if (!widget || widget.fit || widget.control === 'text') return 0;
  const lineIn = (look: LookSpec, w = node.w) => {
    const [line, other] = wordNotes(drawWidget({ ...node, w }, themeOf(look)).notes);
    return line && !line.multi && !other ? line : undefined;
  };
  const isCut = (line: ReturnType<typeof lineIn>) => line?.text.endsWith('…') && !line.words.endsWith('…');
  const line = lineIn(now);
  if (!line || !isCut(line) || isCut(lineIn(before))) return 0;
  return Math.ceil((lineIn(now, endless)?.w ?? 0) - line.w);
}

const endless = 4000;
