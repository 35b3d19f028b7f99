import type { ScreenStep, WidgetWords } from '#contract/ai/wireframe.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { itemFor } from '../answers/described-screen.ts';
import { isWordless, propsFor } from '../answers/words.ts';
import { colorUses, fitStyle, followed } from '../drawing/looks/style-uses.ts';
import { pictureKey } from '../drawing/props.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { containersOf, nodeMap } from '../drawing/tree.ts';
import { type DescribedItem, isBar } from '../layout/described.ts';
import { Flow } from '../layout/flow.ts';
import { dockBottom, dockedIn, ridersOf } from '../layout/relayout.ts';
import { stackLayout } from '../layout/stacks.ts';
import { blockOf, childrenOf, insertBlock, isWidgetLocked } from './blocks.ts';
import { isStack } from './containers.ts';
import { widgetLayerChanges } from './layers.ts';
import { GAP } from './pins.ts';
import { neededHeight } from './refit.ts';
import { screenOf, type WireframeScreen } from './screen.ts';
import { changeWidgets } from './widget-changes.ts';

/**
 * Does what somebody has said in words, one step after the other, to the screen as it is by then. What comes in, or grows, makes room for
 * itself, and what goes leaves none. A step for a widget that has gone or is locked does nothing. Answers the new widgets.
 */
export function amend(screen: WireframeScreen, { steps }: { steps: readonly ScreenStep[] }): readonly string[] {
  const amending = new Amending(screen);
  const added = steps.flatMap((step) => amending.take(step));
  amending.dock();
  return added.filter((id) => screen.nodes.some((node) => node.id === id));
}

/** The place for something new, with the room that its row has. */
interface Place {
  readonly parent: string | undefined;
  /** The neighbour in the list. */
  readonly beside: WireframeNode | undefined;
  readonly isAfter: boolean;
  readonly x: number;
  readonly y: number;
  readonly w: number;
}

class Amending {
  private readonly nodes: WireframeNode[];
  private readonly room: { readonly w: number; readonly h: number };
  /** What lies on the bars at the foot goes with them. */
  private readonly riders: readonly WireframeNode[];

  constructor(private readonly screen: WireframeScreen) {
    this.nodes = screen.nodes;
    this.room = screenOf(screen);
    this.riders = ridersOf(this.nodes, dockedIn(this.nodes));
  }

  /** Answers the new widgets. */
  take(step: ScreenStep): string[] {
    const { nodes } = this;
    const isInStack = (node: WireframeNode) => containersOf(node, nodeMap(nodes)).some(isStack);
    const stacks = nodes.flatMap((node) => (isStack(node) && !isInStack(node) ? [{ stack: node, bottom: node.y + node.h }] : []));
    const added = step.do === 'add' ? this.add(step, step.id, step.after) : [];
    const node = nodes.find(({ id }) => id === step.id);
    if (node && !isWidgetLocked(nodes, node)) this.change(node, step);
    // A stack grows with what it holds.
    stackLayout(nodes, this.screen.look);
    for (const { stack, bottom } of stacks)
      if (nodes.includes(stack)) this.shiftBelow(stack.parent, bottom, stack.y + stack.h - bottom, [stack]);
    return added;
  }

  /** The bars at the foot come right below what now reaches lower. */
  dock(): void {
    const docked = dockedIn(this.nodes);
    const lowest = Math.max(0, ...this.contentOf(undefined).map(({ y, h }) => y + h));
    const riders = this.riders.filter((node) => this.nodes.includes(node));
    if (docked.some(({ y }) => y < lowest)) dockBottom(this.nodes, docked, riders, this.room.h);
  }

  private change(node: WireframeNode, step: ScreenStep): void {
    if (step.do === 'write') this.write(node, step);
    if (step.do === 'move') this.move(node, step.after);
    if (step.do === 'style') this.paint(node, step.color);
    if (step.do === 'picture') this.edit(node, { props: { [pictureKey]: step.image, crop: undefined } });
    if (step.do === 'remove') {
      this.closeUp(node);
      widgetLayerChanges.delete(this.screen, { ids: [node.id] });
    }
  }

  private edit(node: WireframeNode, { props, style }: Pick<WireframeNode, 'props' | 'style'>): void {
    changeWidgets(this.screen, [node.id], (each) => {
      each.props = { ...each.props, ...props };
      if (style) each.style = { ...each.style, ...style };
    });
  }

  private paint(node: WireframeNode, color: string): void {
    const style = colorUses(node.type).size > 0 ? fitStyle(node.type, { accent: color }) : { text: color };
    this.edit(node, { style, props: followed(node.type, style) });
  }

  private write(node: WireframeNode, words: WidgetWords): void {
    const { look } = this.screen;
    const bottom = node.y + node.h;
    const type = isContent(node.type) && isContent(words.widget) ? words.widget : node.type;
    const isOther = type !== node.type;
    if (isOther) Object.assign(node, { type, h: WIDGETS.get(type)?.h ?? node.h, props: {} });
    if (isWordless(type) && words.text) node.name = words.text;
    this.edit(node, { props: propsFor({ ...words, widget: type }, isOther) });
    if (isOther) node.h = neededHeight(node, look) || node.h;
    if (type === 'button') {
      const beside = this.besides(node).flatMap(({ x }) => (x >= node.x + node.w ? x - GAP : []));
      const room = Math.min(this.room.w - GAP, ...beside) - node.x;
      node.w = Math.max(node.w, Math.round(new Flow(look, room).naturalW({ type, w: node.w }, node.props ?? {}, room)));
    }
    this.shiftBelow(node.parent, bottom, Math.max(0, node.y + node.h - bottom), [node]);
  }

  private add(words: WidgetWords, id: string, after: string | undefined): string[] {
    const { nodes, room } = this;
    const item = itemFor(words);
    if (!item || nodes.some((node) => node.id === id)) return [];
    if (WIDGETS.get(item.type ?? '')?.shell === 'bottom') return this.addAtFoot({ ...item, id });
    const { parent, beside, isAfter, x, y, w } = this.placeAfter(after);
    const flow = new Flow(this.screen.look, room.w, idsOf(nodes));
    const height = flow.place([{ ...item, id }], x, y, w, 'left', GAP);
    this.shiftBelow(parent, isAfter ? y - GAP : y, height + GAP);
    for (const node of flow.nodes) if (node.parent === undefined && parent !== undefined) node.parent = parent;
    insertBlock(nodes, flow.nodes, beside, isAfter);
    return idsOf(flow.nodes);
  }

  /** Adds a widget above the bars that stand at the foot of the screen. */
  private addAtFoot(item: DescribedItem): string[] {
    const { nodes, room } = this;
    const flow = new Flow(this.screen.look, room.w, idsOf(nodes));
    const height = flow.place([item], 0, 0, room.w, 'left', GAP);
    const y = Math.min(room.h, ...dockedIn(nodes).map((node) => node.y)) - height;
    for (const node of flow.nodes) node.y += y;
    nodes.push(...flow.nodes);
    return idsOf(flow.nodes);
  }

  private move(node: WireframeNode, after: string | undefined): void {
    const block = blockOf(this.nodes, [node.id]);
    if (!isContent(node.type) || block.some(({ id }) => id === after)) return;
    this.closeUp(node);
    const { parent, beside, isAfter, x, y } = this.placeAfter(after, block);
    this.shiftBelow(parent, isAfter ? y - GAP : y, node.h + GAP, block);
    const way = { x: Math.min(x, this.room.w - node.w) - node.x, y: y - node.y };
    for (const each of block) Object.assign(each, { x: each.x + way.x, y: each.y + way.y });
    const place = { ...(parent !== undefined && { parent }), ...(beside && { ref: beside.id }), after: isAfter };
    widgetLayerChanges.move(this.screen, { ids: [node.id], ...place });
  }

  /** Finds the place below a widget and those beside it; without one, at the top of the screen. */
  private placeAfter(after: string | undefined, without: readonly WireframeNode[] = []): Place {
    const { nodes, room } = this;
    const named = nodes.find(({ id }) => id === after);
    const content = this.contentOf(undefined).filter((node) => !without.includes(node));
    const usual = room.w < 600 ? GAP : 2 * GAP;
    // In line with the rest, which may keep further from the sides.
    const margin = Math.min(...content.flatMap(({ type, x }) => (isContent(type) ? x : [])));
    const side = margin < room.w / 4 ? Math.max(usual, margin) : usual;
    const whole = { x: side, w: room.w - 2 * side };
    // Nothing stands below the bar at the foot.
    const isAtFoot = named !== undefined && dockedIn(nodes).includes(named);
    const beside = isAtFoot ? content.toSorted((one, other) => other.y + other.h - one.y - one.h)[0] : named;
    if (!beside) {
      const top = content.filter(({ type }) => isContent(type)).toSorted((one, other) => one.y - other.y)[0];
      const bar = Math.max(0, ...content.filter(({ type }) => !isContent(type)).map(({ y, h }) => y + h));
      return { parent: undefined, beside: top, isAfter: false, y: top?.y ?? bar + GAP, ...whole };
    }
    const band = [beside, ...this.besides(beside)].filter((node) => !without.includes(node));
    const [left, right] = [Math.min(...band.map(({ x }) => x)), Math.max(...band.map(({ x, w }) => x + w))];
    const y = Math.max(...band.map((node) => node.y + node.h)) + GAP;
    return { parent: beside.parent, beside, isAfter: true, y, ...(isContent(beside.type) ? { x: left, w: right - left } : whole) };
  }

  /** What stands below moves on, in a container and then below that. A stack places its rows itself, and bars stay at the foot. */
  private shiftBelow(parent: string | undefined, from: number, way: number, staying: readonly WireframeNode[] = []): void {
    const holder = this.nodes.find(({ id }) => id === parent);
    if (way === 0 || (holder && isStack(holder))) return;
    this.lift(
      this.contentOf(parent).filter((node) => !staying.includes(node) && node.y >= from - 1),
      way,
    );
    if (!holder) return;
    const bottom = holder.y + holder.h;
    holder.h += way;
    this.shiftBelow(holder.parent, bottom, way, [holder]);
  }

  /** Closes the gap before a widget goes: those below take its place, unless others stand beside it. */
  private closeUp(node: WireframeNode): void {
    const holder = this.nodes.find(({ id }) => id === node.parent);
    const below = this.contentOf(node.parent).filter(({ y }) => y >= node.y + node.h - 1);
    if (below.length === 0 || this.besides(node).length > 0 || (holder && isStack(holder))) return;
    this.lift(below, node.y - Math.min(...below.map(({ y }) => y)));
  }

  private lift(some: readonly WireframeNode[], way: number): void {
    for (const node of blockOf(this.nodes, idsOf(some))) node.y += way;
  }

  /** What shows in a container, or on the screen without its bars at the foot. */
  private contentOf(parent: string | undefined): WireframeNode[] {
    const foot = [...dockedIn(this.nodes), ...this.riders];
    return childrenOf(this.nodes, parent).filter((node) => !node.hidden && !foot.includes(node));
  }

  /** The widgets in the same row, which is as high as its columns make it. */
  private besides(node: WireframeNode): WireframeNode[] {
    const row = new Set([node]);
    const others = this.contentOf(node.parent).toSorted((one, other) => one.y - other.y);
    let [top, bottom, count] = [node.y, node.y + node.h, 0];
    while (count < row.size) {
      count = row.size;
      for (const other of others) {
        if (other.y >= bottom - 1 || other.y + other.h <= top + 1) continue;
        row.add(other);
        [top, bottom] = [Math.min(top, other.y), Math.max(bottom, other.y + other.h)];
      }
    }
    row.delete(node);
    return [...row];
  }
}

/** No bar at an edge of the screen. */
const isContent = (type: string): boolean => WIDGETS.has(type) && !isBar({ type });

const idsOf = (nodes: readonly WireframeNode[]) => nodes.map(({ id }) => id);
