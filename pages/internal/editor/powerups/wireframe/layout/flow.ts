/*
 * Turns a described screen into a flat list of placed nodes. flowScreen goes through the sections
 * from top to bottom and adds up the heights that one Flow answers. A section hands its rows to
 * place, which sends widgets to placeWidget and groups to placeGroup, and these come back to place
 * for what they hold. A holder's height is known only after its contents, so it is pushed first
 * and gets its real height afterwards. The nodes, the ids in use and the counter are shared by the
 * whole run. At the end the stacks are laid out, and then the bars are docked.
 */
import { isRecord } from '#contract/plain-data.ts';
import type { WireframeNode, WireframePage } from '#contract/powerups/wireframe.ts';
import { GAP, GRID } from '../document/pins.ts';
import { neededHeight } from '../document/refit.ts';
import { screenOf } from '../document/screen.ts';
import { deviceKey, deviceOr } from '../drawing/devices.ts';
import { nodeTheme } from '../drawing/drawn.ts';
import { cleanStyle } from '../drawing/looks/style.ts';
import { followed } from '../drawing/looks/style-uses.ts';
import { look as themeOf, type WireframeLook } from '../drawing/looks/themes.ts';
import { drawnProps, type Registered, type StoredProps, WIDGETS } from '../drawing/registry.ts';
import { textWidth } from '../drawing/words/measure.ts';
import {
  asList,
  type DescribedAlign,
  type DescribedItem,
  type DescribedScreen,
  type DescribedSection,
  describedLabel,
  insideOf,
  isBar,
  isForm,
  isItem,
  positive,
  propsOf,
  readAlign,
  rowsOfSection,
  widgetOf,
} from './described.ts';
import { dockBottom, dockedIn } from './relayout.ts';
import { stackLayout, stackOf } from './stacks.ts';

/** Makes widgets of a screen that was described. `taken` are the ids of those that stand beside them. */
export function flowScreen(
  { device: wanted, size, title, sections }: DescribedScreen,
  look: WireframeLook,
  taken: Iterable<string> = [],
): WireframePage {
  const device = deviceKey(wanted) ?? 'phone';
  const { w, h } = size ?? deviceOr(device);
  // Widgets are placed in the room that screenOf answers, while the returned page states the full
  // w and h.
  const room = screenOf({ device, size: { w, h } });
  const run = new Flow(look, room.w, taken);
  // Starting as if something bleeding stood above lets a bar at the top begin at 0, while ordinary
  // content gets a gap first.
  let [y, wasBleeding] = [0, true];
  for (const section of asList(sections).filter(isRecord)) {
    // A section without usable rows counts as bleeding too, but its height is 0, so it is skipped
    // below.
    const bleed = section.bleed === true || rowsOfSection(section).every(isBar);
    const gap = bleed && wasBleeding ? 0 : run.usualGap;
    const height = run.placeSection({ ...section, bleed }, y + gap, 0, room.w);
    // Leaving before y and wasBleeding change keeps an empty section from adding a gap or parting
    // two bleeding neighbours.
    if (height === 0) continue;
    y += gap + height;
    wasBleeding = bleed;
  }
  const { nodes } = run;
  stackLayout(nodes, look);
  dockBottom(nodes, dockedIn(nodes), [], room.h);
  return { device, w, h, nodes, ...(typeof title === 'string' && title && { title }) };
}

/** No line is longer on a wide screen. */
const widestContent = 1120;

/** Places what was described, in screen pixels, and notes the widgets in the order in which it places them. */
export class Flow {
  /**
   * A holder stands before its contents. The callers rely on this: the node at the former length
   * of the list is the outermost of what was placed since.
   */
  readonly nodes: WireframeNode[] = [];
  private readonly taken: Set<string>;
  private count = 0;

  constructor(
    private readonly look: WireframeLook,
    private readonly screenW: number,
    taken: Iterable<string> = [],
  ) {
    this.taken = new Set(taken);
  }

  get usualGap(): number {
    return this.screenW < 600 ? 16 : 24;
  }

  /** Answers the height, as all that place something do. */
  placeSection(section: DescribedSection, y: number, x0: number, columnWidth: number): number {
    const margin = this.screenW < 600 ? 16 : this.screenW < 1000 ? 32 : 40;
    // Content wider than the limit is centred: a column of 1440 leaves (1440 - 1120) / 2 = 160 on
    // each side. In a narrower column the margin wins.
    const side = section.bleed === true ? 0 : Math.max(margin, Math.round((columnWidth - widestContent) / 2));
    const gap = gapOf(section.gap, this.usualGap);
    let used = 0;
    for (const row of rowsOfSection(section)) {
      // The gap counts only between rows that have a height, so it is added together with the row
      // below it.
      const above = used > 0 ? gap : 0;
      const height = this.place([row], x0 + side, y + used + above, columnWidth - 2 * side, readAlign(section.align), gap);
      if (height > 0) used += above + height;
    }
    return used;
  }

  /** One under another. A stack holds each of them as one. */
  place(items: readonly unknown[], x: number, y: number, columnWidth: number, align: DescribedAlign, gap: number, parent?: string): number {
    let used = 0;
    for (const item of items.filter(isItem)) {
      const top = used > 0 ? used + Math.max(GRID, gap) : 0;
      const first = this.nodes.length;
      const height = widgetOf(item)
        ? this.placeWidget(item, x, y + top, columnWidth, align)
        : this.placeGroup(item, x, y + top, columnWidth, readAlign(item.align, align), parent !== undefined);
      const node = this.nodes[first];
      // An item that placed nothing leaves used as it is, so the next one takes no second gap.
      if (!node) continue;
      if (parent !== undefined) {
        node.parent = parent;
        // Rounding can make a node differ from its column by a pixel, and it still counts as
        // filling it.
        if (Math.abs(node.w - columnWidth) <= 1) node.fillW = true;
      }
      used = top + height;
    }
    return used;
  }

  placeWidget(item: DescribedItem, x: number, y: number, columnWidth: number, align: DescribedAlign): number {
    // Callers must have checked that the type is a known widget.
    const widget = widgetOf(item) as Registered;
    const wanted = positive(item.w);
    // A wanted width is raised to the widget's minimum, but the column limits even that. Without
    // one, a fixed widget keeps its own width and others fill the column.
    const width = Math.min(columnWidth, wanted ? Math.max(wanted, widget.minW ?? 0) : widget.fixed ? widget.w : columnWidth);
    const left = x + { left: 0, center: (columnWidth - width) / 2, right: columnWidth - width }[align];
    const props = propsOf(item, align);
    const inside = insideOf(item);
    if (inside.length === 0) {
      const height = this.heightOf(item, width, props);
      this.push(item, props, left, y, width, height);
      return height;
    }
    const gap = gapOf(item.gap);
    const least = positive(item.h) ?? 0;
    if (!widget.stack) {
      // Without a stack the contents get no parent: they only lie inside the widget's bounds.
      const node = this.push(item, props, left, y, width, 0);
      node.h = Math.round(Math.max(least, this.place(inside, left + GAP, y + GAP, width - 2 * GAP, align, gap) + 2 * GAP));
      return node.h;
    }
    // An alignment among the widget's own props goes before that of the column.
    const stackProps = { ...props, layout: 'vertical', gap, align: props.align ?? stackAligns[align] };
    const node = this.push(item, stackProps, left, y, width, 0);
    const { head, pad: ownPad } = stackOf(node);
    const pad = Math.max(0, ownPad);
    const hug = Math.round(head + 2 * pad + this.place(inside, left + pad, y + head + pad, width - 2 * pad, align, gap, node.id));
    // An asked height is only a minimum. If the contents need 148, asking for 60 gives 148 and
    // hugs, while asking for 400 gives 400 and stores it as minH.
    node.h = Math.max(least, hug);
    node.props = { ...node.props, ...(node.h > hug ? { sizing: 'fixed', minH: node.h } : { sizing: 'hug' }) };
    return node.h;
  }

  /**
   * Positions are rounded and both sides are at least GRID, so a holder pushed with height 0 has
   * that height until its caller sets the real one.
   */
  push(item: DescribedItem, props: StoredProps, x: number, y: number, w: number, h: number): WireframeNode {
    const type = item.type as string;
    // A style that is no record is not lost: propsOf passes it on as a prop if the widget has one
    // of that name.
    const style = isRecord(item.style) ? cleanStyle(item.style) : undefined;
    const node: WireframeNode = {
      id: this.idFor(item.id),
      type,
      x: Math.round(x),
      y: Math.round(y),
      w: Math.max(GRID, Math.round(w)),
      h: Math.max(GRID, Math.round(h)),
      props: { ...props, ...followed(type, style) },
      ...(style && { style }),
      ...(typeof item.layer === 'string' && { name: item.layer }),
    };
    this.nodes.push(node);
    return node;
  }

  heightOf(item: DescribedItem, width: number, props: StoredProps): number {
    const { h } = widgetOf(item) as Registered;
    // The asked height counts only where neededHeight answers 0, and the widget's usual height
    // comes last.
    return neededHeight(this.measured(item, width, props), this.look) || (positive(item.h) ?? h);
  }

  /** The width that an item needs. Its label is never cut, whatever width was asked for. */
  naturalW(item: DescribedItem, props: StoredProps, max: number): number {
    const widget = widgetOf(item) as Registered;
    const all = drawnProps(item.type as string, props);
    const theme = nodeTheme(themeOf(this.look), this.measured(item, widget.w, props), all);
    const label = describedLabel(item, props);
    const hasIcon = Object.entries(widget.props).some(([key, { icon, d }]) => icon && !Array.isArray(d) && all[key]);
    const need = label ? textWidth(label, 14, theme) + 40 + (hasIcon ? 24 : 0) : 0;
    const wanted = positive(item.w);
    // The column limits even the label's need, so a long label can still end up wider than its
    // room.
    if (wanted) return Math.min(max, Math.max(wanted, need));
    if (!label) return Math.min(max, widget.w);
    // A fixed widget keeps its width while the label exceeds it by 8 at most. Beyond that it is
    // measured again with smaller letters and less room at the sides.
    if (widget.fixed) return Math.min(max, need > widget.w + 8 ? textWidth(label, 13, theme) + 24 : widget.w);
    // With a usual width of 200, a label of 60 needs 100 and gets 120, and one of 150 gets 190.
    return Math.min(max, Math.max(Math.round(0.6 * widget.w), need));
  }

  /** Places a group. In a stack it is a container that draws nothing, so that its members stay together. */
  private placeGroup(group: DescribedItem, x: number, y: number, columnWidth: number, align: DescribedAlign, isHeld: boolean): number {
    const items = asList(group.items).filter(isItem);
    const gap = gapOf(group.gap);
    const widths = group.type === 'row' ? this.widthsFor(items, columnWidth, gap) : undefined;
    if (items.length === 0) return 0;
    const box = { type: 'box', border: 'none', fill: 'none', pad: 0 };
    // A row that does not fit is treated like a column from here on.
    if (!widths) {
      if (isHeld) return this.placeWidget({ ...box, id: group.id, gap, items }, x, y, columnWidth, align);
      return this.place(items, x, y, columnWidth, align, gap);
    }
    const props = { ...propsOf(box, 'left'), layout: 'horizontal', gap, align: isForm(items) ? 'end' : 'center' };
    // The holder is pushed before its members, since they need its id as their parent.
    const holder = isHeld ? this.push({ ...box, id: group.id }, props, x, y, columnWidth, 0) : undefined;
    const height = this.placeRow(items, widths, x, y, columnWidth, align, gap, holder?.id);
    if (holder) holder.h = Math.round(height);
    return height;
  }

  /**
   * Needs at least one item and a width for each, which placeGroup sees to; the highest of no
   * items would be minus infinity.
   */
  private placeRow(
    items: readonly DescribedItem[],
    widths: readonly number[],
    x: number,
    y: number,
    columnWidth: number,
    align: DescribedAlign,
    gap: number,
    parent: string | undefined,
  ): number {
    // With 300 pixels, widths of 100 and 80 and a gap of 16, 104 are spare, so a centred row
    // starts 52 further in. Where a member grows, nothing is spare.
    const spare = columnWidth - widths.reduce((sum, width) => sum + width, gap * (items.length - 1));
    let at = x + { left: 0, center: spare / 2, right: spare }[align];
    const placed = items.map((item, index) => {
      const width = widths[index] as number;
      const first = this.nodes.length;
      const height = this.place([widgetOf(item) ? { ...item, w: width } : item], at, y, width, 'left', gap, parent);
      // Each member fills its own slot, so place has marked it as filling. That holds only for
      // those that grow. The item is asked without the width added above, which would make it look
      // fixed.
      if (parent !== undefined && !this.grows(item)) delete this.nodes[first]?.fillW;
      at += width + gap;
      return { height, nodes: this.nodes.slice(first) };
    });
    // With heights of 64 and 40, the lower widget moves down by 24 in a form and by 12 elsewhere.
    const highest = Math.max(...placed.map(({ height }) => height));
    // Single widgets stand in one line; what has parts begins at the top.
    if (placed.every(({ nodes }) => nodes.length === 1))
      for (const { height, nodes } of placed) for (const node of nodes) node.y += Math.round((highest - height) / (isForm(items) ? 1 : 2));
    return highest;
  }

  /** Side by side; nothing where they do not fit. */
  private widthsFor(items: readonly DescribedItem[], columnWidth: number, gap: number): number[] | undefined {
    const room = columnWidth - gap * (items.length - 1);
    const own = items.map((item) => (this.grows(item) ? undefined : this.naturalW(item, propsOf(item, 'left'), columnWidth)));
    const left = room - own.reduce<number>((sum, width) => sum + (width ?? 0), 0);
    // Two fields in 358 pixels with a gap of 16 get 171 each. Where nothing grows this divides by
    // zero, but then the share is not used.
    const share = left / own.filter((width) => width === undefined).length;
    const least = (item: DescribedItem) => widgetOf(item)?.minW ?? narrowest;
    const fits = left >= 0 && items.every((item, index) => own[index] !== undefined || share >= least(item));
    return fits ? own.map((width) => width ?? share) : undefined;
  }

  /** Whether it takes what others in its row leave. A label says how wide a button is. */
  private grows(item: DescribedItem): boolean {
    const widget = widgetOf(item);
    if (!widget) return true;
    const { fixed, tile, wrap, fit, control } = widget;
    const isRoomy = tile || wrap || fit || control === 'text' || insideOf(item).length > 0 || !describedLabel(item, propsOf(item, 'left'));
    return !positive(item.w) && !fixed && Boolean(isRoomy);
  }

  /**
   * Builds a node just for measuring. It never enters the list and takes no id.
   */
  private measured({ type, style }: DescribedItem, w: number, props: StoredProps): WireframeNode {
    const own = isRecord(style) ? { style } : {};
    return { id: '', type: type as string, x: 0, y: 0, w, h: WIDGETS.get(type as string)?.h ?? GRID, props, ...own };
  }

  /** A model may use one twice. */
  private idFor(wanted: unknown): string {
    let id = typeof wanted === 'string' ? wanted : '';
    // The counter only goes up and passes over ids in use: with "f1" taken, the first made id is
    // "f2".
    while (!id || this.taken.has(id)) id = `f${++this.count}`;
    this.taken.add(id);
    return id;
  }
}

/** Widgets never touch. */
const gapOf = (given: unknown, usual = GAP) => Math.max(GRID, typeof given === 'number' && Number.isFinite(given) ? given : usual);

/**
 * The least share for a growing member without a minimum of its own, such as a group; below it the
 * row is stacked.
 */
const narrowest = 72;
const stackAligns = { left: 'start', center: 'center', right: 'end' } as const;
