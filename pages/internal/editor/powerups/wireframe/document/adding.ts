import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { WireframeNode, WireframeSize } from '#contract/powerups/wireframe.ts';
import { deviceOr } from '../drawing/devices.ts';
import { type Registered, WIDGETS } from '../drawing/registry.ts';
import { hostAt } from '../layout/slots.ts';
import { dropInto } from './layers.ts';
import { GAP, GRID } from './pins.ts';
import { neededHeight } from './refit.ts';
import { screenOf, type WireframeScreen } from './screen.ts';

export interface Added {
  /** The key of the widget. */
  readonly key: string;
  /** The middle of the new widget; that of the screen when left out. */
  readonly x?: number | undefined;
  readonly y?: number | undefined;
  /** The point at which the user looks. The widget comes there, a little aside if another one has done so, and a bar to its edge. */
  readonly near?: Readonly<Point> | undefined;
  /** The values of props. `_preset` names one of the widget's presets. */
  readonly props?: Readonly<Record<string, unknown>> | undefined;
  /** What its picture measures. */
  readonly natural?: WireframeSize | undefined;
  /** The size with which the widget was drawn, at whatever place. */
  readonly size?: WireframeSize | undefined;
}

/** Puts a new widget on the screen and answers its id; nothing for a key that no widget has. */
export function addwidget(
  screen: WireframeScreen,
  { key, x, y, near, props: given = {}, natural, size: drawn }: Added,
): string | undefined {
  const widget = WIDGETS.get(key);
  if (!widget) return undefined;
  const { _preset, ...own } = given;
  const preset = widget.presets?.find(({ id }) => id === _preset);
  const props = { ...preset?.props, ...own };
  const room = screenOf(screen);
  const size = drawn ? { w: leastOf(drawn.w), h: leastOf(drawn.h) } : sizeFor(widget, preset ?? widget, natural, room);
  const node: WireframeNode = { id: crypto.randomUUID(), type: key, x: 0, y: 0, ...size, ...(Object.keys(props).length > 0 && { props }) };
  node.h = Math.max(node.h, widget.fit ? neededHeight(node, screen.look) : 0);
  const at = { x: x ?? near?.x ?? room.w / 2, y: y ?? near?.y ?? room.h / 2 };
  if (drawn) return put(screen, Object.assign(node, { x: Math.round(at.x - drawn.w / 2), y: Math.round(at.y - drawn.h / 2) }));
  node.x = Math.round(within(at.x - node.w / 2, node.w, room.w));
  node.y = Math.round(Math.max(0, at.y - node.h / 2));
  const edge = widget.shell === 'bottom' ? footFor(node, screen) : 0;
  if (widget.shell && (y === undefined || Math.abs(node.y - edge) < node.h)) node.y = edge;
  else if (x === undefined) stepAside(node, screen.nodes);
  return put(screen, node);
}

const leastOf = (length: number) => Math.max(GRID, Math.round(length));

/** Into whatever lies beneath its middle. */
function put({ nodes }: WireframeScreen, node: WireframeNode): string {
  nodes.push(node);
  dropInto(nodes, [node.id], hostAt(nodes, { x: node.x + node.w / 2, y: node.y + node.h / 2 }, [node.id]));
  return node.id;
}

/** The foot of the screen; of one that scrolls, right below all that stands on it. */
function footFor({ h }: WireframeSize, screen: WireframeScreen): number {
  const foot = Math.max(0, screenOf(screen).h - h);
  const scrolls = screen.size.h > deviceOr(screen.device).h;
  return scrolls ? Math.max(foot, ...screen.nodes.map((node) => node.y + node.h)) : foot;
}

/** Bars are as wide as the screen, and nothing is wider. */
function sizeFor({ shell }: Registered, { w, h }: WireframeSize, natural: WireframeSize | undefined, room: WireframeSize): WireframeSize {
  if (shell) return { w: room.w, h };
  const most = room.w - 2 * GAP;
  if (!natural?.w || !natural.h) return { w: Math.round(w >= room.w ? room.w : Math.min(w, most)), h };
  const share = Math.min(1, most / natural.w, (room.h - 2 * GAP) / natural.h);
  return { w: Math.max(GRID, Math.round(natural.w * share)), h: Math.max(GRID, Math.round(natural.h * share)) };
}

const within = (at: number, size: number, room: number) => clamp(at, 0, Math.max(0, room - size));

/** Several that come to the middle one after another do not hide each other. */
function stepAside(node: WireframeNode, others: readonly WireframeNode[]): void {
  while (others.some(({ x, y }) => x === node.x && y === node.y)) {
    node.x += 2 * GRID;
    node.y += 2 * GRID;
  }
}
