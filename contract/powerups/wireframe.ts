import { clamp } from '../clamp.ts';
import { isRecord } from '../plain-data.ts';
import { giveIds, recordsOf } from './planning.ts';

/** One screen of an application: a list of widgets, of which a later one is drawn over an earlier one. */
export interface Wireframe {
  version?: 1;
  nodes: WireframeNode[];
  /** The whole frame with the device's bars, once a size is fixed. */
  frame?: WireframeSize;
  /** The device that the widgets are laid out for. */
  device?: string;
  /** Is kept as it came. */
  layouts?: unknown;
}

/** A widget. Its place is in pixels of the screen, inside the device's bars, also when a container holds it. */
export interface WireframeNode extends WireframeSize {
  id: string;
  /** The key of the widget in the registry. */
  type: string;
  x: number;
  y: number;
  /** The container that holds it. */
  parent?: string;
  /** Fills its stack. */
  fillW?: true;
  fillH?: true;
  /** Keeps its height, whatever its words need. */
  fixH?: true;
  /** How it follows a container that is no stack; without a pin that depends on its place there. */
  pinX?: NodePin;
  pinY?: NodePin;
  name?: string;
  hidden?: true;
  locked?: true;
  /** The styles that differ from the theme. */
  style?: Record<string, unknown>;
  /** The values that differ from the widget's defaults. */
  props?: Record<string, unknown>;
}

export interface WireframeSize {
  w: number;
  h: number;
}

export type NodePin = 'start' | 'end' | 'center' | 'stretch' | 'scale';

export type ColorMode = 'light' | 'dark';

/** How a screen is drawn. An empty accent or font is the theme's own. */
export interface LookSpec {
  theme: string;
  mode: ColorMode;
  accent: string;
  font: string;
}

/** A screen on its way: a template, an import, what the AI is told. */
export interface WireframePage extends Partial<LookSpec>, Partial<WireframeSize> {
  device?: string;
  title?: string;
  nodes: WireframeNode[];
}

/** What a widget measures when nobody says so. */
export const unsized: WireframeSize = { w: 40, h: 24 };

/** The largest coordinate: more than any screen has, and little enough to be drawn. */
const furthest = 100_000;

const flags = ['fillW', 'fillH', 'fixH', 'hidden', 'locked'] as const;
const pins: readonly unknown[] = ['end', 'center', 'stretch', 'scale'] satisfies NodePin[];
/** Any other text holds a widget at the start. */
const readPin = (pin: unknown) => (pins.includes(pin) ? (pin as NodePin) : textOf(pin) ? 'start' : undefined);

/**
 * Throws when the value is no wireframe. Crossing edits of two people, pasted and generated screens may leave one id twice,
 * a container that is gone or inside itself, or a widget before its container: every reader mends that alike.
 */
export function readWireframe(value: unknown): Wireframe {
  if (!isRecord(value)) throw new TypeError('This is no wireframe');
  const records = recordsOf(value.nodes);
  giveIds(records, 'widget');
  const nodes = records.map(readNode);
  const frame = isRecord(value.frame) ? readSize(value.frame) : undefined;
  return { ...(value as object), version: 1, nodes: inOrder(nodes), frame, device: textOf(value.device) || undefined };
}

function readNode(record: Record<string, unknown>): WireframeNode {
  const { x, y, props, style, parent, name } = record;
  const node = { ...record, type: textOf(record.type), x: within(x) ?? 0, y: within(y) ?? 0, ...readSize(record) } as WireframeNode;
  for (const flag of flags) if (node[flag] !== true) delete node[flag];
  for (const axis of ['pinX', 'pinY'] as const) {
    const pin = readPin(node[axis]);
    if (pin) node[axis] = pin;
    else delete node[axis];
  }
  if (!isRecord(props)) delete node.props;
  if (!isRecord(style)) delete node.style;
  if (typeof name !== 'string') delete node.name;
  if (parent === undefined || parent === null) delete node.parent;
  else node.parent = String(parent);
  return node;
}

const readSize = ({ w, h }: Record<string, unknown>): WireframeSize => ({ w: within(w) ?? unsized.w, h: within(h) ?? unsized.h });
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const within = (value: unknown) => (typeof value === 'number' && !Number.isNaN(value) ? clamp(value, -furthest, furthest) : undefined);

/** Containers before what they hold, all else as it was. */
function inOrder(nodes: WireframeNode[]): WireframeNode[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const waiting = new Map<string, WireframeNode[]>();
  const placed = new Set<WireframeNode>();
  const place = (first: WireframeNode) => {
    const next = [first];
    for (let node = next.pop(); node; node = next.pop()) {
      placed.add(node);
      next.push(...(waiting.get(node.id) ?? []).reverse());
      waiting.delete(node.id);
    }
  };
  for (const node of nodes) {
    const parent = node.parent === undefined ? undefined : byId.get(node.parent);
    if (!parent) delete node.parent;
    if (!parent || placed.has(parent)) place(node);
    else waiting.set(parent.id, [...(waiting.get(parent.id) ?? []), node]);
  }
  // What still waits is held by itself, through others: the first of each round gets free.
  for (const node of nodes) {
    if (placed.has(node) || !isInside(node, node, byId)) continue;
    delete node.parent;
    place(node);
  }
  return [...placed];
}

function isInside(node: WireframeNode, container: WireframeNode, byId: ReadonlyMap<string, WireframeNode>): boolean {
  const seen = new Set<WireframeNode>();
  for (let above = byId.get(node.parent ?? ''); above && !seen.has(above); above = byId.get(above.parent ?? '')) {
    if (above === container) return true;
    seen.add(above);
  }
  return false;
}
