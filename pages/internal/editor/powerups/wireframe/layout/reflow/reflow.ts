/*
 * Moves and resizes widgets so that a layout made for one width keeps its reading order at
 * another. The top-level nodes become a tree of bands, columns, floating parts and leaves, each
 * with its old box, and that tree is then walked from the top. Widths and `y` go down the walk and
 * heights come back up, since a band gets its `y` only once the ones above it are placed. Nodes
 * are written in `putLeaf` alone; proportions come from the old boxes in the tree.
 */
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { WireframeNodes } from '../../document/blocks.ts';
import { GAP, GRID } from '../../document/pins.ts';
import { WIDGETS } from '../../drawing/registry.ts';
import {
  type Bands,
  build,
  gapsOf,
  hasTile,
  isFixed,
  isTileOf,
  type Leaf,
  leastWidth,
  mostWidth,
  type ReflowColumns,
  type ReflowTree,
  sumOf,
} from './tree.ts';
import { drawableTwin, turnInto } from './twins.ts';

/** The height that a widget has at its new width; 0 for the one that it has. */
type Measure = (node: WireframeNode) => number;

interface Span {
  readonly x: number;
  readonly w: number;
}

/** Lays widgets out anew that stood on a screen of one width, for a screen of another. Changes the nodes. */
export function reflow(nodes: WireframeNodes, fromW: number, toW: number, measure: Measure): void {
  const ids = new Set(nodes.map(({ id }) => id));
  const top = nodes.filter(({ parent }) => parent === undefined || !ids.has(parent));
  if (top.length === 0 || fromW === toW) return;
  const tree = build(top, nodes);
  new Reflow(measure).place(tree, { x: 0, w: fromW }, { x: 0, w: toW }, tree.from.y);
}

class Reflow {
  constructor(private readonly measure: Measure) {}

  /** Puts a part that stood in one room into another, from `y` on, and answers how high it is there. */
  place(tree: ReflowTree, old: Span, room: Span, y: number): number {
    if (tree.k === 'leaf') return this.putLeaf(tree, span(tree, old, room), y);
    if (tree.k === 'v') return this.putBands(tree, old, room, y);
    if (tree.k === 'h') return this.putColumns(tree, old, room, y);
    const height = this.place(tree.base, old, room, y + tree.base.from.y - tree.from.y);
    const { over, base, from } = tree;
    // What hangs at the foot of the others still does.
    const isLow = over.from.y + over.from.h / 2 > base.from.y + base.from.h / 2;
    // With a base from 0 to 600 and a widget at 540, this is 60; if the base becomes 900 high, the
    // widget goes to 840. The clamp to `y` below keeps it from rising above its part when the base
    // shrinks.
    const fromFoot = base.from.y + base.from.h - over.from.y;
    const top = isLow ? y + base.from.y - from.y + height - fromFoot : y + over.from.y - from.y;
    const below = this.putLeaf(over, span(over, old, room), Math.max(y, top));
    return Math.max(base.from.y - from.y + height, Math.max(y, top) + below - y);
  }

  private putLeaf(tree: Leaf, { x, w }: Span, y: number): number {
    const { node, from, kids } = tree;
    // A compact twin wins. A wide one is tried only where the widget has grown, and taken only if
    // the new width reaches what that twin needs. Either brings its own height from the registry,
    // as the old one belonged to another type.
    const compact = w < leastWidth(tree) ? drawableTwin(node, 'compact') : undefined;
    const wide = !compact && w > from.w ? drawableTwin(node, 'wide') : undefined;
    const widget = WIDGETS.get(wide?.type ?? '');
    const twin = compact ?? (wide && widget && w >= (widget.minW ?? widget.w) ? wide : undefined);
    if (twin) {
      turnInto(node, twin);
      node.h = WIDGETS.get(twin.type)?.h ?? node.h;
    }
    Object.assign(node, { x, y: Math.round(y), w });
    // An estimate that keeps the area: 200 by 40 at width 100 gives 80, rounded up to the grid. It
    // stands only where `measure` answers 0.
    if (!twin && WIDGETS.get(node.type)?.wrap && w < from.w) node.h = Math.ceil((from.w * from.h) / w / GRID) * GRID;
    const measured = this.measure(node);
    if (measured > 0) node.h = Math.round(measured);
    if (kids) {
      // The inside is placed last because it needs the final place and width of its holder. Its
      // margins stay, and the holder can grow for it but not shrink: 20 above, 150 inside and 10
      // below make at least 180.
      const [above, below] = [kids.from.y - from.y, from.y + from.h - kids.from.y - kids.from.h];
      const inside = this.place(kids, from, node, node.y + above);
      node.h = Math.max(node.h, Math.round(above + inside + below));
    }
    return node.h;
  }

  private putBands(tree: Bands, old: Span, room: Span, y: number): number {
    const column = contentColumn(tree, old, room);
    let [at, last] = [y, tree.from.y];
    for (let index = 0; index < tree.items.length; ) {
      const band = tree.items[index] as ReflowTree;
      // `last` is a coordinate of the old screen and `at` one of the new. The old gap is carried
      // over unscaled, and bands that overlapped by a little count as touching.
      at += Math.max(0, band.from.y - last);
      const place = isEdge(band, old) ? room : column;
      const run = tilesFrom(tree.items, index);
      if (run.length > 1) {
        const [first, second] = run as [Leaf, Leaf];
        at += this.putGrid(run, span(first, old, place), at, Math.max(GAP, second.from.y - first.from.y - first.from.h));
      } else {
        at += this.place(band, old, place, at);
      }
      index += Math.max(1, run.length);
      const end = (tree.items[index - 1] as ReflowTree).from;
      last = end.y + end.h;
    }
    return at - y;
  }

  private putGrid(run: readonly Leaf[], { x, w }: Span, y: number, gap: number): number {
    const [first] = run as [Leaf];
    const usual = WIDGETS.get(first.node.type)?.w ?? first.from.w;
    const cell = Math.round(Math.max(leastWidth(first), 0.8 * usual));
    // As n cells need n * cell + (n - 1) * gap, one gap is added on both sides of the division.
    // The next line evens out the rows: 5 tiles with room for 4 take 2 rows, so 3 columns, which
    // gives 3 and 2 instead of 4 and 1.
    const fitting = Math.min(run.length, Math.max(1, Math.floor((w + gap) / (cell + gap))));
    const columns = Math.ceil(run.length / Math.ceil(run.length / fitting));
    const wide = (w - gap * (columns - 1)) / columns;
    let at = y;
    for (let start = 0; start < run.length; start += columns) {
      const heights = run.slice(start, start + columns).map((tile, index) => {
        const left = Math.round(x + index * (wide + gap));
        return this.putLeaf(tile, { x: left, w: Math.round(x + index * (wide + gap) + wide) - left }, at);
      });
      at += Math.max(...heights) + gap;
    }
    return at - gap - y;
  }

  /** Side by side as long as that works, and else one under another. */
  private putColumns(tree: ReflowColumns, old: Span, room: Span, y: number): number {
    const { items } = tree;
    const gaps = gapsOf(items);
    const { x, w } = span(tree, old, room);
    const widths = share(items, gaps, w);
    if (!widths) return this.stackColumns(items, old, room, y);
    let [at, deepest] = [x, 0];
    for (const [index, column] of items.entries()) {
      const wide = widths[index] as number;
      const down = column.from.y - tree.from.y;
      const place = { x: Math.round(at), w: Math.round(at + wide) - Math.round(at) };
      // A leaf takes its share directly, since `span` could inset or narrow it again. Any other
      // part gets its own old box as the old room, so that its insides are measured against
      // itself.
      const height = column.k === 'leaf' ? this.putLeaf(column, place, y + down) : this.place(column, column.from, place, y + down);
      deepest = Math.max(deepest, down + height);
      at += wide + (gaps[index] ?? 0);
    }
    return deepest;
  }

  private stackColumns(items: readonly ReflowTree[], old: Span, room: Span, y: number): number {
    const [first] = items;
    const inset = Math.min(GAP, Math.max(0, (first?.from.x ?? 0) - old.x));
    const place = { x: room.x + inset, w: Math.max(GRID, room.w - 2 * inset) };
    let at = y;
    for (const item of items) {
      const width = isFixed(item) ? Math.min(item.from.w, place.w) : place.w;
      const own = { x: place.x, w: width };
      at += (item.k === 'leaf' ? this.putLeaf(item, own, at) : this.place(item, item.from, own, at)) + GAP;
    }
    return at - GAP - y;
  }
}

/** The place of a part in a new room, by the one that it had in the old. */
export function span(tree: ReflowTree, old: Span, room: Span): Span {
  const { x, w } = tree.from;
  const [left, right] = [x - old.x, old.x + old.w - x - w];
  // From 400 to 800 the scale is 2. A part at 20 that is 360 wide goes to 40 and becomes 720 wide.
  // One that is 100 wide keeps its width and its nearer side: at 20 it goes to 40, and at 280,
  // which is 20 from the right, to 660, which is 40 from the right.
  const scale = room.w / old.w;
  if (!isFixed(tree)) {
    if (left <= 1 && right <= 1) return { x: room.x, w: room.w };
    if (w >= 0.75 * old.w) {
      const [start, end] = [Math.round(left * scale), Math.round(right * scale)];
      return { x: room.x + start, w: Math.max(GRID, room.w - start - end) };
    }
  }
  const isCut = w > room.w;
  const width = Math.round(isCut ? Math.max(GRID, room.w - 2 * GAP) : w);
  const spare = Math.max(0, room.w - width);
  // What has no room for its own inset keeps clear of both edges.
  if (isCut || Math.abs(left - right) <= GAP) return { x: Math.round(room.x + spare / 2), w: width };
  const inset = Math.min(spare, Math.max(0, Math.min(left, right) * scale));
  return { x: Math.round(left < right ? room.x + inset : room.x + spare - inset), w: width };
}

/** Reaches from one side of its room to the other, as a bar does. */
const isEdge = ({ from }: ReflowTree, old: Span): boolean => from.x - old.x <= 1 && old.x + old.w - from.x - from.w <= 1;

/** What stands between the bars need not become as wide as a larger screen. */
function contentColumn(tree: Bands, old: Span, room: Span): Span {
  if (room.w <= old.w || hasTile(tree)) return room;
  const content = tree.items.filter((band) => !isEdge(band, old));
  const [worth, widest] = [Math.max(0, ...content.map(mostWidth)), Math.max(0, ...content.map(({ from }) => from.w))];
  if (!worth || !widest) return room;
  // With an old width of 400, content 360 wide that gains up to 720 gets a column of 800, centred
  // at 200 in a room of 1200. The column is never narrower than the old screen.
  const width = Math.min(room.w, Math.max(Math.min(room.w, old.w), Math.round(old.w * (worth / widest))));
  return { x: room.x + Math.round((room.w - width) / 2), w: width };
}

function tilesFrom(items: readonly ReflowTree[], start: number): Leaf[] {
  const first = items[start];
  if (first?.k !== 'leaf' || !isTileOf(first, first.node.type)) return [];
  const end = items.findIndex((item, index) => index > start && !isTileOf(item, first.node.type));
  return items.slice(start, end < 0 ? undefined : end) as Leaf[];
}

/** The widths of columns side by side; nothing when they do not fit. */
export function share(columns: readonly ReflowTree[], gaps: readonly number[], width: number): number[] | undefined {
  const fixed = sumOf(columns.filter(isFixed).map(({ from }) => from.w));
  const room = width - sumOf(gaps) - fixed;
  if (room < 0) return undefined;
  const free = columns.filter((column) => !isFixed(column));
  const source = sumOf(free.map(({ from }) => from.w)) || 1;
  const widthsBy = (widthOf: (column: ReflowTree) => number) =>
    columns.map((column) => (isFixed(column) ? column.from.w : widthOf(column)));
  const even = (column: ReflowTree) => (room * column.from.w) / source;
  const least = (column: ReflowTree) => Math.min(leastWidth(column), width);
  if (free.every((column) => even(column) >= least(column) - 0.5)) return widthsBy(even);
  // Each gets its least width first, and the rest goes by old width. Columns of 100 and 300 in a
  // room of 160 would get 40 and 120; with a least width of 64 each, the 32 left over make that 72
  // and 88.
  const spare = room - sumOf(free.map(least));
  return spare < 0 ? undefined : widthsBy((column) => least(column) + (spare * column.from.w) / source);
}
