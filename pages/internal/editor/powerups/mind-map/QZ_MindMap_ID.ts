import { plainWords } from '#common/utils/plain-words.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { Resizes } from '../../model/QZ_Component.ts';
import './mind-map.css';
import type { Point } from '#common/utils/geometry.ts';
import { keyName } from '#common/utils/key-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { keyTable } from '#common/widgets/command.ts';
import { isRecord } from '#contract/plain-data.ts';
import {
  type BranchSide,
  branchSides,
  looseArrows,
  type MindMap,
  mindMapChanges,
  mindMapForMerging,
  mindMapForm,
  mindMapFromMerged,
  readMap,
  settleBranches,
  sidesOfBranches,
  type Topic,
  type TopicSeed,
} from '#contract/powerups/mind-map.ts';
import { type DropZone, findParentNode, isWithin, nodesOf } from '#contract/powerups/tree.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { middleOf } from '#stage/boxes.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { holdStill } from '../base/hold-still.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { libraryFiles, picturesInStore } from '../base/pictures.ts';
import { boxInside } from '../base/places.ts';
import { StrayLinks } from '../base/StrayLinks.ts';
import { Branching, type Landing } from '../tree/Branching.ts';
import { mindMapCommands } from './commands.ts';
import { drawFromAfar } from './draw-from-afar.ts';
import { arrangeMap, drawMindMap } from './draw-mind-map.ts';
import { type Direction, mapDirection, type PlacedMap } from './place-map.ts';

export { QZ_MindMap_IDQuickSettings, QZ_MindMap_IDSettings } from './panels.ts';

export const mapThemes = { default: 'Light', plain: 'Plain', dark: 'Dark' } as const;

const map = { mindmapData: '', mindmapTheme: 'default', direction: 'center', esize: { width: 560, height: 240 } };

/** An arrow or a summary that is selected. */
interface Part {
  readonly kind: 'arrow' | 'summary';
  readonly id: string;
}

const topicKeys = keyTable(mindMapCommands);

/** Topics that branch out from the one in the middle. */
export class QZ_MindMap_ID extends withProperties(Branching<MindMap, typeof mindMapChanges, Topic>, map, powerUpFont(14)) {
  override readonly kindTitle = 'Mind map';
  override readonly kindIcon = 'hierarchy';
  readonly mergedTexts = ['mindmapData'] as const;
  override readonly mergedSets = [movable('children'), 'icons', 'tags'];
  readonly STORE_EXPORT_DATA_PROP = 'mindmapData';
  readonly changes = mindMapChanges;
  protected override readonly form = mindMapForm;
  /** The title of what the AI has made. */
  tempTitle = '';
  /** The pack of the icon that was picked last. */
  lastIconPack = '';
  /** All topics that are selected; the last one is `selectedId`. */
  chosen: readonly string[] = [];
  part: Part | undefined;
  /** The topic that an arrow is drawn from: the next one that is clicked is its end. */
  linkFrom = '';
  /** The positions in the last drawing. */
  placed: PlacedMap | undefined;
  /** The middle of the root in the last drawing. */
  middle: Point | undefined;
  /** All topics are new ones. */
  private isPlanted = false;
  private readonly strays = new StrayLinks();

  /** The component is as large as its topics. */
  override get resizes(): Resizes {
    return 'none';
  }

  override get hasOwnColors(): boolean {
    return this.mindmapTheme === 'dark';
  }

  protected read(value: unknown): MindMap {
    return readMap(value);
  }

  override withIds(value: unknown): unknown {
    return mindMapForMerging(value);
  }

  override withoutIds(value: unknown): unknown {
    return mindMapFromMerged(value);
  }

  protected rootOf({ nodeData }: MindMap): Topic {
    return nodeData;
  }

  protected content(map: MindMap): unknown {
    this.strays.note([...looseArrows(map), ...(map.lostSummaries ?? [])]);
    return drawMindMap(this, map);
  }

  protected override distantLook(): unknown {
    return this.document && drawFromAfar(this, this.document);
  }

  protected override unreadable(): string {
    try {
      this.form.read(this.data);
    } catch (error) {
      return `Error: ${(error as Error).message}`;
    }
    return super.unreadable();
  }

  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  protected override measure(): ContentSize {
    return arrangeMap(this);
  }

  protected arrange(): void {
    arrangeMap(this);
  }

  override laidOut(): void {
    if (!this.isFitted) this.arrange();
  }

  /** The root stays where it is on the page, whichever way the map grows. */
  override followEdit(changed: ReadonlySet<string>): void {
    const { middle } = this;
    super.followEdit(changed);
    if (changed.has('mindmapData') && this.isFitted && !this.isPlanted) holdStill(this, middle, this.middle);
  }

  /** Stores how the branches stand, before a change, and leaves out what nobody can bring back any more. */
  protected override bringUpToDate(_name: string, map: MindMap): void {
    settleBranches(map, this.direction);
    map.arrows = this.strays.without(map.arrows, looseArrows(map));
    const { lostSummaries = [] } = map;
    if (lostSummaries.length > 0) map.lostSummaries = this.strays.without(lostSummaries, lostSummaries);
  }

  get layout(): Direction {
    return mapDirection(this.direction);
  }

  /** Each topic set in below its own. */
  override getSaidContent(): string {
    const lines = ({ topic, children }: Topic, indent = ''): string[] => [
      indent + plainWords(topic),
      ...children.flatMap((child) => lines(child, `${indent}  `)),
    ];
    return this.tree ? lines(this.tree).join('\n') : '';
  }

  override getLayerLabel(): string {
    return (this.mindmapData && this.tree?.topic) || this.tempTitle || this.kindTitle;
  }

  /** A double click begins to write the topic that lies there. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    super.openEditor(editor, at);
    if (at && this.selectedId) this.startInlineRename(this.selectedId);
  }

  /** What was written in a field, which gives way first: the map takes its size from the words. */
  write: typeof this.change = (name, ...fields) => {
    this.writing.start('');
    return this.change(name, ...fields);
  };

  // What is selected

  /** The topics among them that are still there. */
  get chosenTopics(): Topic[] {
    return nodesOf(this.tree).filter(({ id }) => this.chosen.includes(id));
  }

  /** The one that carries the tools for all. */
  get firstChosen(): string | undefined {
    return this.chosen.length > 1 ? this.chosenTopics[0]?.id : this.chosen[0];
  }

  override selectNode(id: string): void {
    this.choose(id ? [id] : []);
  }

  /** The last one has the keys. */
  choose(ids: readonly string[]): void {
    this.part = undefined;
    this.chosen = ids;
    super.selectNode(ids.at(-1) ?? '');
    this.redraw();
  }

  /** Adds a topic to the selection or takes it out, by Ctrl or Shift. */
  toggleChosen(id: string): void {
    this.choose(this.chosen.includes(id) ? this.chosen.filter((each) => each !== id) : [...this.chosen, id]);
  }

  selectPart(part: Part): void {
    this.choose([]);
    this.part = part;
  }

  override stopInteract(): void {
    this.linkFrom = '';
    super.stopInteract();
  }

  override escape(): boolean {
    const wasBusy = this.linkFrom !== '' || this.part !== undefined || this.chosen.length > 0;
    if (this.linkFrom) this.startLink('');
    else this.choose([]);
    return wasBusy;
  }

  // Topics

  protected addChild(parentId: string): string | undefined {
    return this.change('addchild', { parentId, direction: parentId === this.tree?.id ? this.nextSide : undefined });
  }

  /** One after a main branch comes on the side of that. */
  protected addSibling(id: string): string | undefined {
    return this.change('addsibling', { id, direction: id === this.tree?.id ? this.nextSide : this.sideOf(id) });
  }

  /** A new main branch of the root comes where there are fewer. */
  private get nextSide(): BranchSide | undefined {
    if (this.layout !== 'center' || !this.tree) return undefined;
    const taken = [...sidesOfBranches(this.tree).values()];
    const on = (side: BranchSide) => taken.filter((each) => each === side).length;
    return on(branchSides.right) < on(branchSides.left) ? branchSides.right : branchSides.left;
  }

  /** The side of a main branch, in a map that grows to both. */
  private sideOf(id: string): BranchSide | undefined {
    return this.layout === 'center' && this.tree ? sidesOfBranches(this.tree).get(id) : undefined;
  }

  protected addBranches(id: string, zone: 'child' | 'after', items: readonly CopiedItem[]): readonly string[] {
    const direction = zone === 'after' ? this.sideOf(id) : undefined;
    return this.change('addtopics', { id, zone, topics: items.map(topicOf), direction }) ?? [];
  }

  protected rename(id: string, topic: string): void {
    this.change('settopic', { id, topic });
  }

  protected nameOf({ topic }: Topic): string {
    return topic;
  }

  protected copyOf({ id, topic, children, root, direction, ...fields }: Topic): CopiedItem {
    return { text: topic, fields, items: children.map((child) => this.copyOf(child)) };
  }

  /** Without those that hang from another one among them. */
  protected override get selectedNodes(): readonly Topic[] {
    const { chosenTopics } = this;
    return chosenTopics.filter((topic) => !chosenTopics.some((other) => other !== topic && isWithin(other, topic.id)));
  }

  /** What is pasted next hangs from the same topic. */
  override deleteItems(): void {
    const parent = findParentNode(this.tree, this.chosen[0] ?? '');
    this.handleDeleteKey();
    if (parent) this.selectNode(parent.id);
  }

  protected remove(id: string): string | undefined {
    return this.change('deletetopics', { ids: [id] });
  }

  moveBranch(dragId: string, dropId: string, zone: DropZone, side?: number): void {
    const direction = (side as BranchSide | undefined) ?? (zone === 'child' ? undefined : this.sideOf(dropId));
    this.change('move', { dragId, dropId, zone, direction });
  }

  /** Everybody sees a branch folded; if a viewer folds it, only they do. */
  protected override fold(id: string, isFolded: boolean): void {
    if (this.isReadonly) super.fold(id, isFolded);
    else this.change('setexpanded', { id, expanded: !isFolded });
  }

  protected override unfold(): void {
    // The change has done it.
  }

  /** What a co-editor folds stays open for whoever writes in it: the next letters would be taken for commands. */
  override get folded(): ReadonlySet<string> {
    const folded = new Set(super.folded);
    if (folded.size === 0 || this.writing.name !== `node ${this.selectedId}`) return folded;
    for (let at = findParentNode(this.tree, this.selectedId); at; at = findParentNode(this.tree, at.id)) folded.delete(at.id);
    return folded;
  }

  protected override foldedAtFirst(root: Topic): string[] {
    return nodesOf(root).flatMap(({ id, expanded, children }) => (expanded === false && children.length > 0 ? [id] : []));
  }

  handleDeleteKey(): void {
    const { part, chosenTopics, tree } = this;
    if (this.isReadonly || !tree) return;
    if (part) {
      this.part = undefined;
      this.change(part.kind === 'arrow' ? 'deletearrow' : 'deletesummary', { id: part.id });
      this.redraw();
      return;
    }
    const ids = chosenTopics.flatMap(({ id }) => (id === tree.id ? [] : [id]));
    if (ids.length < chosenTopics.length) display_ActionIndicator('Root node cannot be deleted');
    if (ids.length === 0) return;
    const next = this.besideOf(ids);
    const parentId = this.change('deletetopics', { ids });
    this.selectNode(next ?? parentId ?? '');
  }

  /** What stands below the first of them, or above it, on its side of the root. */
  private besideOf(ids: readonly string[]): string | undefined {
    const [first = ''] = ids;
    const siblings = findParentNode(this.tree, first)?.children.map(({ id }) => id) ?? [];
    const isFree = (id: string) => !ids.includes(id) && this.sideOf(id) === this.sideOf(first);
    const at = siblings.indexOf(first);
    return siblings.slice(at).find(isFree) ?? siblings.slice(0, at).findLast(isFree);
  }

  // What joins them

  startLink(from: string): void {
    if (this.isReadonly && from) return;
    this.linkFrom = from;
    this.redraw();
  }

  /** Joins two topics by an arrow that bends a little, so that it does not lie on the branches. The user writes its label at once. */
  join(from: string, to: string): void {
    this.linkFrom = '';
    const [start, end] = [from, to].map((id) => this.placed?.topics.get(id));
    if (!start || !end) return;
    const way = { x: middleOf(end).x - middleOf(start).x, y: middleOf(end).y - middleOf(start).y };
    const aside = (share: number): Point => ({ x: Math.round(share * way.x - way.y / 4), y: Math.round(share * way.y + way.x / 4) });
    const id = this.change('addarrow', { from, to, delta1: aside(0.25), delta2: aside(-0.25) });
    if (id) this.writePart({ kind: 'arrow', id });
  }

  /** Whether one bracket can cover them: they hang from one topic, on one side of it. */
  get canSummarize(): boolean {
    const { chosen, tree } = this;
    const parents = new Set(chosen.map((id) => findParentNode(tree, id)));
    return chosen.length > 0 && parents.size === 1 && !parents.has(undefined) && new Set(chosen.map((id) => this.sideOf(id))).size === 1;
  }

  summarize(): void {
    const id = this.canSummarize && this.change('addsummary', { ids: this.chosen, hasSides: this.layout === 'center' });
    if (id) this.writePart({ kind: 'summary', id });
  }

  writePart(part: Part): void {
    if (this.isReadonly) return;
    this.selectPart(part);
    this.writing.start(`${part.kind} ${part.id}`);
    this.redrawNow();
  }

  // Keys and places

  protected override keyDownwards(key: string, id: string): string {
    if (this.layout === 'top') return key;
    const isLeft = (this.placed?.topics.get(id)?.x ?? 0) < (this.placed?.topics.get(this.tree?.id ?? '')?.x ?? 0);
    const [outwards, inwards] = isLeft || this.layout === 'left' ? ['ArrowLeft', 'ArrowRight'] : ['ArrowRight', 'ArrowLeft'];
    return { [outwards]: 'ArrowDown', [inwards]: 'ArrowUp', ArrowUp: 'ArrowLeft', ArrowDown: 'ArrowRight' }[key] ?? key;
  }

  /** Finds the neighbour of a topic. Those of a main branch stand on its own side. */
  protected override neighbour(id: string, key: string): Topic | undefined {
    const side = this.sideOf(id);
    const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (side === undefined || !step) return super.neighbour(id, key);
    const beside = this.tree?.children.filter((topic) => this.sideOf(topic.id) === side) ?? [];
    return beside[beside.findIndex((topic) => topic.id === id) + step];
  }

  override pressKey(event: KeyboardEvent): void {
    const name = keyName(event);
    const { tree } = this;
    const isRoot = tree !== undefined && this.selectedId === tree.id;
    const side = { ArrowLeft: branchSides.left, ArrowRight: branchSides.right }[name];
    const first =
      isRoot && this.layout === 'center' && !this.folded.has(tree.id) && tree.children.find(({ id }) => this.sideOf(id) === side);
    if (name === 'Ctrl+a')
      this.choose(
        nodesOf(tree)
          .map(({ id }) => id)
          .reverse(),
      );
    else if (topicKeys[name]) topicKeys[name](this);
    else if (side !== undefined && isRoot && this.layout === 'center') {
      if (first) this.selectNode(first.id);
    } else {
      super.pressKey(event);
      return;
    }
    event.preventDefault();
  }

  /** A half of the root takes a branch to its side. A main branch can also be dropped anywhere there. */
  override landingAt(at: Point, dragId: string): Landing | undefined {
    const { tree, placed, layout } = this;
    if (!tree || !placed || layout !== 'center') return undefined;
    const { x, y } = this.fromRoot(at);
    const over = [...placed.topics].find(([, box]) => x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height);
    const side = x < 0 ? branchSides.left : branchSides.right;
    const own = this.sideOf(dragId);
    if (over && (over[0] !== tree.id || own === side)) return undefined;
    if (own === undefined) return over ? { dropId: tree.id, zone: 'child', side } : undefined;
    const there = tree.children.filter(({ id }) => id !== dragId && this.sideOf(id) === side);
    const next = there.find(({ id }) => middleOf(placed.topics.get(id) ?? { x: 0, y: 0, width: 0, height: 0 }).y > y);
    const last = there.at(-1);
    if (next) return { dropId: next.id, zone: 'before', side };
    return last ? { dropId: last.id, zone: 'after', side } : { dropId: tree.id, zone: 'child', side };
  }

  /** A place within the component, counted from the middle of the root. */
  private fromRoot({ x, y }: Point): Point {
    const root = this.nodeElement(this.tree?.id ?? '');
    const middle = root ? middleOf(boxInside(this, root)) : { x: 0, y: 0 };
    return { x: x - middle.x, y: y - middle.y };
  }

  // Pictures

  /** Lets the user take a picture for a topic from a library. The topic may be gone when they have chosen. */
  async addImageToNode(id: string, kind: 'image' | 'icon', anchor: HTMLElement): Promise<void> {
    if (this.isReadonly) return;
    const { pickTopicPicture: pickPicture } = await import('./pick-topic-picture.ts');
    await pickPicture(this, id, kind, anchor);
  }

  getFileAssets(): string[] {
    return libraryFiles(nodesOf(this.tree).map(({ image }) => String(image?.url ?? '')));
  }

  getStoreExportData(data: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, data, storeTemplateID);
  }

  // What the AI makes of it

  readonly generating = {
    noun: 'mind map',
    hint: 'Prompt to generate new mindmap',
    changeHint: 'Prompt to modify current mindmap',
  };

  protected override get subject(): string {
    return 'mindmap';
  }

  protected override get toldContent(): string {
    return JSON.stringify({ mindmapData: this.document });
  }

  protected override takeGenerated({ nodeData: root }: Readonly<Record<string, unknown>>): boolean {
    if (!isRecord(root)) return false;
    this.tempTitle = String(root.topic || this.tempTitle);
    this.isPlanted = true;
    this.change('plant', { root });
    this.isPlanted = false;
    return true;
  }
}

const topicOf = ({ text, fields, items }: CopiedItem): TopicSeed => ({ ...fields, topic: text, children: items.map(topicOf) });
