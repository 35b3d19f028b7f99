/*
 * Turns a wireframe document into things that a stage can pick, move and write in. Each show
 * arranges the document, indexes its nodes by id and draws them, and the other methods answer from
 * that state until the next show. Edits go the other way, as named changes handed to the stage.
 * The scene also remembers which text of a widget is written, so that the place survives a redraw,
 * a changed table or a handover to another scene. The functions at the end find the words and the
 * icon that a Thing carries.
 */
import type { IconName } from '#common/icons.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { keyTable } from '#common/widgets/command.ts';
import { cutText } from '#contract/cut-text.ts';
import type { Wireframe, WireframeNode } from '#contract/powerups/wireframe.ts';
import { clipTags } from '#stage/clip-tags.ts';
import type { Host, Scene, Thing, Turn, Words } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { blockOf, type Rect } from './document/blocks.ts';
import { wireframeChanges } from './document/changes.ts';
import { heldWhole, isContainer, isGroup, isStack } from './document/containers.ts';
import { screenGround, screenOf, type WireframeScreen } from './document/screen.ts';
import { gridOf } from './document/tables.ts';
import { inkSize } from './drawing/ink.ts';
import type { WireframeLook } from './drawing/looks/themes.ts';
import { isWordsProp } from './drawing/props.ts';
import { drawnProps, picProp, textProp, WIDGETS } from './drawing/registry.ts';
import { clipChain, containersOf, hiddenIds, lockedIds, type NodeMap, nodeMap, visibleBox } from './drawing/tree.ts';
import { listOf, storedPropText } from './drawing/values.ts';
import { richPlain } from './drawing/words/rich-text.ts';
import { hostAt } from './layout/slots.ts';
import { stackOf } from './layout/stacks.ts';
import { stackCommands } from './stack-actions.ts';
import { isSamePath, nearestTo, pathAfter, type WidgetText, widgetTexts, wordsToWrite } from './texts.ts';
import { toolKeys } from './WidgetTool.ts';

/** What works out and draws a screen. */
export interface ScreenDrawing {
  /** The screen as it shows; a drawn document may lack what follows from it. */
  arranged(document: Wireframe): WireframeScreen;
  /** Draws the screen. The `moving` widgets are not cut by a container that they leave. */
  draw(screen: WireframeScreen, moving?: ReadonlySet<string>): void;
  elementOf(id: string): SVGElement | null;
  /** Bars stand in the place of all words. */
  hasBlocks?(): boolean;
  /** The field in which they are written stands in their place. */
  hideWords(words: { readonly id: string; readonly box: Rect } | undefined): void;
}

/** The screen of a wireframe as a stage sees it. */
export class WireframeScene implements Scene<WireframeScreen> {
  readonly edits = wireframeChanges;
  readonly clipTag = clipTags.QZ_Wireframe_ID;
  readonly isUpright = true;
  readonly isWhole = true;
  readonly pastesAtPointer = true;
  readonly entersGroups = true;
  /**
   * Where both tables have the same key, the one of toolKeys wins, because it is spread last.
   */
  readonly keys = { ...keyTable<Stage<WireframeScreen>>(stackCommands), ...toolKeys };
  written: string | undefined;
  pasteOther?: (data: DataTransfer | null) => boolean;
  /** Which text of a widget is written, or was last. */
  private text: { readonly id: string; readonly part: WidgetText } | undefined;
  /** The widget whose next text comes now. */
  private turned: string | undefined;
  private screen: WireframeScreen | undefined;
  private byId: NodeMap = new Map();
  private hidden: ReadonlySet<string> = new Set();
  private locked: ReadonlySet<string> = new Set();
  /**
   * The ids that are drawn uncut, or undefined when nothing that moves is clipped by a container
   * left behind. It lasts through redraws until the next lift.
   */
  private moving: ReadonlySet<string> | undefined;
  /**
   * Filled by find on demand and emptied by show, since a Thing copies positions and flags that a
   * new document may change.
   */
  private readonly things = new Map<string, Thing>();

  constructor(private readonly drawing: ScreenDrawing) {}

  get ground(): Box {
    const { x, y, w, h } = screenGround(this.screen ?? { device: '', size: { w: 1, h: 1 } });
    return { x, y, width: w, height: h };
  }

  get alignedTo(): Box {
    const { w, h } = screenOf(this.screen ?? { device: '', size: { w: 1, h: 1 } });
    return { x: 0, y: 0, width: w, height: h };
  }

  show(document: Wireframe): void {
    const screen = this.drawing.arranged(document);
    const before = this.byId;
    this.screen = screen;
    this.byId = nodeMap(screen.nodes);
    // The order counts here. The old nodes are needed beside the new ones, and the new screen must
    // already be set because its look decides which texts there are.
    this.followText(before);
    this.hidden = hiddenIds(screen.nodes, this.byId);
    this.locked = lockedIds(screen.nodes, this.byId);
    this.things.clear();
    this.drawing.draw(screen, this.moving);
    const isWritten = this.text && this.text.id === this.written;
    this.drawing.hideWords(isWritten && this.text ? { id: this.text.id, box: this.text.part } : undefined);
  }

  find(id: string): Thing | undefined {
    const node = this.byId.get(id);
    if (node && !this.things.has(id)) this.things.set(id, this.thingOf(node));
    return this.things.get(id);
  }

  nodeOf(id: string): WireframeNode | undefined {
    return this.byId.get(id);
  }

  childrenOf(id?: string): readonly Thing[] {
    // Without an id this gives the nodes that have no parent.
    return this.nodes.flatMap((node) => (node.parent === id ? (this.find(node.id) ?? []) : []));
  }

  /**
   * All of a widget's box counts, also where it draws only lines. A gap in a group leads to what lies behind. In a list the groups that
   * are its rows are taken, and not what binds the whole list.
   */
  pick(point: Point, tolerance: number, group?: string): readonly Thing[] {
    const isHit = (node: WireframeNode, slack: number) => {
      if (this.hidden.has(node.id) || isGroup(node) || this.locked.has(node.id)) return false;
      // Once a group is entered, only what lies in it can be hit, at whatever depth.
      if (group !== undefined && !containersOf(node, this.byId).some(({ id }) => id === group)) return false;
      const box = visibleBox(node, this.byId);
      if (!box) return false;
      const isBetween = (at: number, from: number, to: number) => at >= from - slack && at <= to + slack;
      return isBetween(point.x, box.x0, box.x1) && isBetween(point.y, box.y0, box.y1);
    };
    // An exact hit wins over one within the tolerance, even if the near one comes later in the
    // list. Within each pass the last node that fits is taken.
    const hit = this.nodes.findLast((node) => isHit(node, 0)) ?? this.nodes.findLast((node) => isHit(node, tolerance));
    if (!hit) return [];
    const groups = containersOf(hit, this.byId).filter(isGroup).reverse();
    // This is the index just after the entered group, or 0 when none is entered, because findIndex
    // then gives -1.
    const inside = groups.findIndex(({ id }) => id === group) + 1;
    // A placed group is one that stands in a stack. With the groups [list, row, part] and none
    // entered, inside is 0 and row is 1, so list is cut out and [row, part] stays before the hit.
    // Once row is entered, inside is 2, no further group is placed, and nothing is cut.
    const row = groups.findIndex(({ id }, index) => index >= inside && this.find(id)?.isPlaced);
    if (row > inside) groups.splice(inside, row - inside);
    return [...groups, hit].flatMap(({ id }) => this.find(id) ?? []);
  }

  /** Words may run past their box. */
  drawnBox(id: string): Box | undefined {
    const node = this.byId.get(id);
    if (!node) return undefined;
    const ink = inkSize(node, this.look, this.drawing.hasBlocks?.());
    // The box grows to the right and downwards only, and never gets smaller than the widget.
    return { x: node.x, y: node.y, width: Math.max(node.w, ink.w), height: Math.max(node.h, ink.h) };
  }

  /** What moves along attracts nothing, nor does a group that it belongs to. The screen comes last. */
  attractorsFor(ids: readonly string[]): readonly Box[] {
    const moving = new Set(blockOf(this.nodes, ids));
    const around = new Set([...moving].flatMap((node) => containersOf(node, this.byId).filter(isGroup)));
    const still = this.nodes.filter((node) => !this.hidden.has(node.id) && !moving.has(node) && !around.has(node));
    return [...still.flatMap(({ id }) => this.drawnBox(id) ?? []), this.alignedTo];
  }

  lift(ids: readonly string[]): void {
    const moving = blockOf(
      this.nodes,
      heldWhole(this.nodes, ids).map(({ id }) => id),
    );
    // Only a container that does not move along makes a difference. One that is lifted with its
    // content goes on clipping it.
    const isCut = moving.some((node) => clipChain(node, this.byId).some((container) => !moving.includes(container)));
    this.moving = isCut ? new Set(moving.map(({ id }) => id)) : undefined;
    if (isCut && this.screen) this.drawing.draw(this.screen, this.moving);
  }

  hostAt(point: Point, ids: readonly string[]): Host {
    // This calls the imported function of the same name and not the method itself.
    return hostAt(this.nodes, point, ids);
  }

  /**
   * Moves widgets by the arrow keys. Those along a stack lead to the next place in it, and the others nowhere. Several at once stay where
   * they are.
   */
  step(ids: readonly string[], x: number, y: number, stage: Stage<WireframeScreen>): boolean {
    const [id = '', other] = ids;
    // True means that the keys are dealt with, though nothing moves. One widget outside a stack is
    // enough to make it false for all of them.
    if (other !== undefined) return ids.every((each) => this.find(each)?.isPlaced);
    const stack = this.byId.get(this.byId.get(id)?.parent ?? '');
    if (!stack || !isStack(stack)) return false;
    // A wrapping stack follows x as a horizontal one does. In a vertical stack a step of x 1 and y
    // 0 gives 0: nothing is changed, yet the key counts as used.
    const way = stackOf(stack).layout === 'vertical' ? y : x;
    if (way !== 0) stage.change<typeof wireframeChanges, 'step'>('step', { id, by: way > 0 ? 1 : -1 });
    return true;
  }

  hasWords(id: string): boolean {
    const node = this.byId.get(id);
    return node !== undefined && !this.locked.has(id) && !isGroup(node) && widgetTexts(node, this.look).length > 0;
  }

  wordsOf(id: string, at?: Point): Words | undefined {
    const node = this.byId.get(id);
    const texts = node && !this.locked.has(id) ? widgetTexts(node, this.look) : [];
    if (!node) return undefined;
    // A widget that is being written, or that turnWords or pasteCells has just marked, keeps the
    // text chosen before. The mark serves once and is cleared next. Otherwise a point chooses the
    // nearest text, measured from the corner of the widget, and without a point the first one is
    // taken.
    const isOpen = this.written === id || this.turned === id;
    this.turned = undefined;
    if (at || !isOpen) {
      const part = at && texts.length > 0 ? nearestTo(texts, { x: at.x - node.x, y: at.y - node.y }) : texts[0];
      this.text = part && { id, part };
    }
    return this.text && texts.length > 0 ? wordsToWrite(node, this.text.part, texts) : undefined;
  }

  takeWords({ text, byId }: WireframeScene): void {
    this.text = text;
    // followText does nothing unless something is written, so written is set just for that call.
    // turned stays set, and so the next wordsOf without a point keeps the place instead of going
    // to the first text.
    this.turned = this.written = text?.id;
    this.followText(byId);
    this.written = undefined;
  }

  /** Goes to the next words. A user who goes on behind the last cell of a table adds a row. */
  turnWords(id: string, turn: Turn, stage: Stage<WireframeScreen>): boolean {
    const node = this.byId.get(id);
    const present = this.text?.part.path;
    if (!node || !present) return false;
    let texts = widgetTexts(node, this.look);
    const at = texts.findIndex(({ path }) => isSamePath(path, present));
    // The columns are one fewer than the entries in cols. A widget without a grid gets 0, which
    // below marks it as no table.
    const columns = (gridOf(node)?.cols.length ?? 1) - 1;
    // In a table of three columns, cell 4 leads to 5, 3, 7 and 1 in this order.
    const step = { next: 1, previous: -1, below: columns, above: -columns }[turn];
    let next = at < 0 ? 0 : at + step;
    // Outside a table the texts go round: of three, 2 leads on to 0, and 0 leads back to 2. The
    // "|| 1" avoids a remainder by zero when there are none. In a table, going above from the
    // first row stays in the same cell.
    if (columns === 0) next = (next + texts.length) % (texts.length || 1);
    else if (next < 0) next = turn === 'above' ? at : columns - 1;
    else if (next >= texts.length && turn === 'below') return false;
    else if (next >= texts.length) {
      stage.writing.join(() => stage.change<typeof wireframeChanges, 'insertrow'>('insertrow', { id }));
      // The texts are read again because next points just past the old end, which exists only once
      // the row is there.
      texts = widgetTexts(this.byId.get(id) ?? node, this.look);
    }
    const part = texts[next];
    this.text = part && { id, part };
    this.turned = id;
    return part !== undefined;
  }

  pasteCells(id: string, text: string, stage: Stage<WireframeScreen>): void {
    const { i = 0, j } = this.text?.part.path ?? {};
    // A path without j is a column heading and gets row -1: i 2 gives row -1, column 2, while i 1
    // with j 3 gives row 1, column 3. With no text chosen the cells start at the first heading.
    const place = j === undefined ? { row: -1, column: i } : { row: i, column: j };
    stage.writing.join(() => stage.change<typeof wireframeChanges, 'pastecells'>('pastecells', { id, text, ...place }));
    this.turned = id;
  }

  /** What has no words has its properties. */
  open(_id: string, stage: Stage<WireframeScreen>): undefined {
    stage.showProperties();
  }

  elementOf(id: string): readonly SVGElement[] {
    return blockOf(this.nodes, [id]).flatMap((node) => this.drawing.elementOf(node.id) ?? []);
  }

  /** All of it: a gesture may change what holds a widget, and its place among the others. */
  recordOf(document: WireframeScreen): object {
    return document;
  }

  copy(_document: WireframeScreen, ids: readonly string[]): object {
    // The nodes come from the screen shown last and not from the document that is passed in.
    return { nodes: blockOf(this.nodes, ids) };
  }

  /** Others may have put a row above the cell that somebody writes in. */
  private followText(before: NodeMap): void {
    const { id = '', part } = this.text ?? {};
    const [old, now] = [before.get(id), this.byId.get(id)];
    if (this.written === undefined || !part || !old || !now) return;
    const path = pathAfter(part.path, old, now);
    // The text is looked up anew because its box may have moved too. If none has the new path, the
    // former part is kept with that path. If the path itself is gone, no text is chosen any more.
    const place = path && widgetTexts(now, this.look).find((each) => isSamePath(each.path, path));
    this.text = path && { id, part: place ?? { ...part, path } };
  }

  get look(): WireframeLook {
    return this.screen?.look ?? {};
  }

  private get nodes(): readonly WireframeNode[] {
    return this.screen?.nodes ?? [];
  }

  private thingOf(node: WireframeNode): Thing {
    const { id, type, x, y, w, h, name, parent } = node;
    const widget = WIDGETS.get(type);
    const words = mainWords(node);
    const holder = this.byId.get(parent ?? '');
    return {
      id,
      label: widget?.label ?? type,
      kind: type,
      icon: iconOf(node),
      x,
      y,
      width: w,
      height: h,
      angle: 0,
      isHidden: this.hidden.has(id),
      isLocked: this.locked.has(id),
      holds: isContainer(node),
      isGroup: isGroup(node),
      ...(name && { name }),
      ...(words && { words }),
      ...(parent !== undefined && { parent }),
      ...(holder && isStack(holder) && { isPlaced: true }),
    };
  }
}

const longestWords = 60;

/** The main words of a widget, without their marks. */
function mainWords({ type, props }: WireframeNode): string {
  const values = drawnProps(type, props);
  // The properties of a widget that hold words, in the order of its definition. The first of them
  // serves where the type has no text property.
  const lists = Object.entries(WIDGETS.get(type)?.props ?? {}).filter(([key, each]) => isWordsProp(key, each));
  const value = values[textProp(type) ?? lists[0]?.[0] ?? ''];
  // A list becomes one line: "Ada | London" and "Milk" read "Ada London Milk", as bars and
  // repeated blanks shrink to one space.
  return cutText(
    richPlain(Array.isArray(value) ? listOf(value).join(' ').replaceAll('|', ' ') : storedPropText(value))
      .replace(/\s+/g, ' ')
      .trim(),
    longestWords,
  );
}

function iconOf(node: WireframeNode): IconName {
  // The first match decides, so a stack gets the icon of its layout even where it also counts as a
  // container.
  if (isGroup(node)) return 'folder';
  if (isStack(node)) return stackIcons[stackOf(node).layout];
  if (isContainer(node)) return 'box';
  if (picProp(node.type)) return 'photo';
  return icons[WIDGETS.get(node.type)?.cat ?? ''] ?? 'shape';
}

const stackIcons = { vertical: 'layout-rows', horizontal: 'layout-columns', wrap: 'layout-grid' } as const;
const icons: Readonly<Record<string, IconName>> = {
  text: 'letter-t',
  data: 'table',
  shapes: 'shape',
  controls: 'adjustments-horizontal',
  content: 'layout-kanban',
  navigation: 'layout-navbar',
  mobile: 'device-mobile',
  ios: 'device-mobile',
  android: 'device-mobile',
  blocks: 'layout-grid',
};
