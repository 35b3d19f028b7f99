/*
 * Ties a graph of topics and relationships to the editor: it draws the graph, keeps what is
 * selected, and turns clicks, keys, pasted items and generated data into named changes of the
 * document. Input first settles the selection, then a change runs, and an id that it returns is
 * selected or opened for writing. The layout supplies the component's size and the way arrow keys
 * go, while springs and focus view hold movement and zoom outside the document. Either a topic or
 * a relationship is selected, and link mode is kept apart from both.
 */
import { type ListedKey, listKeys } from '#common/widgets/command.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { Resizes } from '../../model/QZ_Component.ts';
import './knowledge-graph.css';
import { defaultFont } from '#common/fonts/local-fonts.ts';
import { isLetter, keyName } from '#common/utils/key-name.ts';
import type { ListItem } from '#common/utils/pasted-items.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import {
  type GraphSeed,
  graphForMerging,
  graphForm,
  type KnowledgeGraph,
  knowledgeGraphChanges,
  type LinkedTopic,
  mergedGraph,
  readGraph,
} from '#contract/powerups/knowledge-graph.ts';
import { looseLinks } from '#contract/powerups/links.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { holdStill } from '../base/hold-still.ts';
import { type ContentSize, PowerUp } from '../base/PowerUp.ts';
import { elementAt } from '../base/places.ts';
import { StrayLinks } from '../base/StrayLinks.ts';
import { graphTopicCommands, relationshipKeys, topicKeys } from './commands.ts';
import { drawKnowledgeGraph } from './draw-knowledge-graph.ts';
import { FocusView } from './FocusView.ts';
import { GraphLayout, middlesOf } from './GraphLayout.ts';
import { Springs } from './Springs.ts';

export { QZ_KnowledgeGraph_IDQuickSettings, QZ_KnowledgeGraph_IDSettings } from './panels.ts';

export const graphThemes = { default: 'Green', blue: 'Blue', sand: 'Sand', dark: 'Dark' } as const;

const graph = {
  kbData: '',
  kbTheme: 'default',
  kbFontSize: 14,
  isGoogleFontUsed: false,
  fontType: defaultFont,
  esize: { width: 400, height: 250 },
};

/** Topics of different weight, and what they have to do with each other. */
export class QZ_KnowledgeGraph_ID extends withProperties(PowerUp<KnowledgeGraph, typeof knowledgeGraphChanges>, graph) {
  override readonly takesLetters = true;
  override readonly kindTitle = 'Knowledge graph';
  override readonly kindIcon = 'share';
  readonly mergedTexts = ['kbData'] as const;
  readonly STORE_EXPORT_DATA_PROP = 'kbData';
  readonly changes = knowledgeGraphChanges;
  protected override readonly form = graphForm;
  readonly writing = new FieldWriting(this);
  readonly layout = new GraphLayout(this);
  readonly springs = new Springs(() => this.redraw());
  /**
   * This one listens on `ground` as soon as it is made, so the base class must have set that up
   * before these fields are filled.
   */
  readonly focusView = new FocusView(this);
  selectedNodeId = '';
  selectedEdgeId = '';
  /** The topic that a relationship is drawn from: the next one that is clicked is its end. */
  linkFrom = '';
  /** All topics are new ones. */
  private isPlanted = false;
  /**
   * Drawing notes the loose links here, and bringUpToDate consults them when the graph changes.
   */
  private readonly strays = new StrayLinks();

  /** The component is as large as its drawing. */
  override get resizes(): Resizes {
    return 'none';
  }

  /** The size of its labels; shared controls know it by this name. */
  get fontSize(): number {
    // Text is accepted as well as a number: '16px' gives 16, while 0 or something unreadable gives
    // 14.
    return Number.parseInt(String(this.kbFontSize), 10) || 14;
  }

  set fontSize(size: number) {
    this.kbFontSize = size;
  }

  override get hasOwnColors(): boolean {
    return this.kbTheme === 'dark';
  }

  protected read(value: unknown): KnowledgeGraph {
    return readGraph(value);
  }

  override withIds(value: unknown): unknown {
    return graphForMerging(value);
  }

  override withoutIds(value: unknown, before: unknown): unknown {
    return mergedGraph(value, before);
  }

  protected content(graph: KnowledgeGraph): unknown {
    this.strays.note(looseLinks(graph.edges, graph.nodes));
    return drawKnowledgeGraph(this, graph);
  }

  /** The topics, and the relationships between them. */
  override getSaidContent(): unknown {
    const { nodes = [], edges = [] } = this.document ?? {};
    const labels = new Map(nodes.map(({ id, label }) => [id, label]));
    // Topics A and B joined without a label read "A → B". An end that no longer exists leaves its
    // place empty.
    const ways = edges.map(({ from, to, label }) => [labels.get(from), label || '→', labels.get(to)].join(' '));
    return [...nodes.map(({ label }) => label), ...ways].join('\n');
  }

  /**
   * In focus mode the zoom and shift of the focus view apply instead, and followEdit then leaves
   * the position alone.
   */
  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  protected override measure(): ContentSize {
    // The layout answers with 400 by 250 as long as there is no document.
    return this.layout.size;
  }

  /** What stood there already stays where it is on the page. */
  override followEdit(changed: ReadonlySet<string>): void {
    // Must be taken before the base class follows the edit, because a new layout replaces
    // `placed`. Only topics found in both drawings count towards the two middles; with none in
    // common there is nothing to compare. A planted graph is skipped altogether.
    const before = this.layout.placed;
    super.followEdit(changed);
    if (changed.has('kbData') && this.isFitted && !this.isPlanted) holdStill(this, ...middlesOf(before, this.layout.placed));
  }

  protected override bringUpToDate(_name: string, graph: KnowledgeGraph): void {
    // The theme lives in a property of the component and is copied into the graph here, with
    // 'default' for an empty one.
    graph.theme = this.kbTheme || 'default';
    graph.edges = this.strays.without(graph.edges, looseLinks(graph.edges, graph.nodes));
  }

  protected override selectAt(at: ScreenPoint): boolean {
    const element = elementAt(this, at, '.graph-topic, .graph-chip');
    const id = element?.dataset.id;
    if (id) this.select(element.matches('.graph-topic') ? { node: id } : { edge: id });
    return id !== undefined;
  }

  /** A double click begins to write the topic or the relationship that lies there. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    super.openEditor(editor, at);
    const { selectedNodeId: node, selectedEdgeId: edge } = this;
    if (at && node) this.startEditNode(node);
    else if (at && edge) this.startEditEdge(edge);
  }

  // What is selected

  select({ node = '', edge = '' }: { readonly node?: string; readonly edge?: string }): void {
    // An argument that is left out counts as empty, so selecting a topic drops the relationship
    // and `select({})` drops both. An unchanged selection costs no redraw.
    if (node === this.selectedNodeId && edge === this.selectedEdgeId) return;
    this.selectedNodeId = node;
    this.selectedEdgeId = edge;
    this.redraw();
  }

  override get told(): Told | undefined {
    const { nodes = [], edges = [] } = this.document ?? {};
    const nameOf = (id: string) => nodes.find((node) => node.id === id)?.label ?? '';
    // The relationship is looked up first; an id that is no longer in the document falls through
    // to the topic, and then to undefined.
    const edge = edges.find(({ id }) => id === this.selectedEdgeId);
    if (edge) return { id: edge.id, words: `${nameOf(edge.from)}, ${edge.label || 'to'}, ${nameOf(edge.to)}`, kind: 'relationship' };
    const node = nodes.find(({ id }) => id === this.selectedNodeId);
    if (!node) return undefined;
    // Links count in both directions: with A → B and C → A, topic A is told as "linked with B, C".
    const linked = edges.flatMap(({ from, to }) => (from === node.id ? nameOf(to) : to === node.id ? nameOf(from) : []));
    const words = [node.label || 'Unnamed', `weight ${node.weight}`, linked.length > 0 && `linked with ${linked.join(', ')}`];
    return { id: node.id, words: words.filter(Boolean).join(', '), kind: 'topic' };
  }

  override stopInteract(): void {
    this.cancelLinkMode();
    this.select({});
  }

  override escape(): boolean {
    // Has to be read before anything is cleared below. The first press leaves link mode and keeps
    // the selection; the next one clears the selection.
    const wasBusy = Boolean(this.linkFrom || this.selectedNodeId || this.selectedEdgeId);
    if (this.linkFrom) this.cancelLinkMode();
    else this.select({});
    return wasBusy;
  }

  // Topics and relationships

  /** The first word names a new graph, and later ones a new topic. */
  override beginWriting(): void {
    const id = this.document?.nodes[0]?.id;
    if (!id) return;
    this.presence.enter();
    // Empty data beside an existing first topic means that nothing has been stored yet, so that
    // topic is named rather than given a neighbour.
    if (this.kbData) this.addConnectedNode(id);
    else this.startEditNode(id);
  }

  /** Adds a topic beside another one, whose name the user then writes. */
  addConnectedNode(id: string): void {
    // The change returns the id of the new topic; without one, no writing begins.
    const added = this.change('addConnectedNode', { id });
    if (added) this.startEditNode(added);
  }

  /** All of its name is chosen, unless somebody `goesOn` with it. */
  startEditNode(id: string, goesOn = false): void {
    if (this.isReadonly) return;
    this.select({ node: id });
    this.writing.start(`topic ${id}`, goesOn);
    // Needed even after `select`, which does not redraw when this topic was selected already.
    this.redrawNow();
  }

  startEditEdge(id: string): void {
    if (this.isReadonly) return;
    this.select({ edge: id });
    this.writing.start(`relationship ${id}`);
    this.redrawNow();
  }

  startLink(from: string): void {
    if (this.isReadonly) return;
    this.linkFrom = from;
    this.redraw();
  }

  cancelLinkMode(): void {
    this.linkFrom = '';
    this.redraw();
  }

  /** A relationship that stood there already is opened instead. */
  joinTopics(from: string, to: string): void {
    // Link mode ends first, so that it is over even when the change returns no id.
    this.cancelLinkMode();
    const id = this.change('addEdge', { from, to });
    if (id) this.startEditEdge(id);
  }

  deleteSelected(): void {
    const { selectedNodeId: node, selectedEdgeId: edge, document } = this;
    // The last topic cannot be deleted: with one left, the method returns early and the selection
    // stays. Otherwise the selection is cleared, as its id would point to nothing.
    if (edge) this.change('deleteEdge', { id: edge });
    else if (node && (document?.nodes.length ?? 0) > 1) this.change('deleteNode', { id: node });
    else return;
    this.select({});
  }

  override copyItems(): readonly CopiedItem[] {
    const node = this.document?.nodes.find(({ id }) => id === this.selectedNodeId);
    return node ? [{ text: node.label, fields: { weight: node.weight }, items: [] }] : [];
  }

  /** What is pasted next is linked from the same topic. */
  override deleteItems(): void {
    // Looked up before the deletion, while the topic and the relationship leading to it are still
    // in the document. A topic that nothing leads to leaves the selection empty.
    const link = this.document?.edges.find(({ to }) => to === this.selectedNodeId);
    this.deleteSelected();
    if (link) this.select({ node: link.from });
  }

  /** The new topics are linked from the selected one, or else from the first. */
  override pasteItems(items: readonly CopiedItem[]): void {
    const id = this.selectedNodeId || this.document?.nodes[0]?.id;
    // The change returns the ids of the new topics, and the last of them becomes selected. Without
    // a topic to link from, nothing is pasted.
    const last = id && this.change('addtopics', { id, topics: items.map(topicOf) })?.at(-1);
    if (last) this.select({ node: last });
  }

  /** A list that is pasted in place of a name: the topic is its first item, and the others are linked from where it is. */
  writeList(id: string, [first, ...others]: readonly ListItem[]): void {
    // Say T is linked from P, and the list A (with A1 below it), B, C is pasted into T. Then T is
    // renamed A, A1 is linked from T, and B and C from P. A topic that nothing leads to takes B
    // and C itself.
    const from = this.document?.edges.find(({ to }) => to === id)?.from ?? id;
    this.writing.start('');
    // The three changes belong to one edit, since together they stand for a single paste.
    QZ_ChangeManager.edit([this], () => {
      this.change('setlabel', { id, label: first?.text ?? '' });
      this.change('addtopics', { id, topics: (first?.items ?? []).map(topicOf) });
      this.change('addtopics', { id: from, topics: others.map(topicOf) });
    });
  }

  adjustWeight(delta: number, id = this.selectedNodeId): void {
    this.change('adjustWeight', { id, delta });
  }

  override listKeys(): readonly ListedKey[] {
    return listKeys<QZ_KnowledgeGraph_ID>(Object.values(graphTopicCommands), this);
  }

  override pressKey(event: KeyboardEvent): void {
    const { selectedNodeId: node, selectedEdgeId: edge } = this;
    const name = keyName(event);
    const keys = node ? topicKeys : edge ? relationshipKeys : {};
    // Arrow keys only move the selection, so they work in a read-only graph too; the other keys
    // need the right to edit.
    const act = name.startsWith('Arrow') ? () => this.selectTowards(name) : !this.isReadonly && keys[name];
    // The letter goes into the field.
    if (!act && node && isLetter(event)) this.startEditNode(node, this.kbData !== '');
    // The default action is left alone here, so a letter typed on a selected topic still reaches
    // the field just opened.
    if (!act) return;
    event.preventDefault();
    act(this);
  }

  /** The next topic that way; at first the first one. */
  private selectTowards(key: string): void {
    // With a relationship selected there is no topic to start from, so the first one is chosen
    // then too.
    const next = this.selectedNodeId ? this.layout.neighbour(this.selectedNodeId, key) : this.document?.nodes[0]?.id;
    if (next) this.select({ node: next });
  }

  override startFocusMode(): void {
    // Reset on entering and on leaving, so each focus mode starts at zoom 1 without any shift.
    this.focusView.reset();
    super.startFocusMode();
  }

  override stopFocusMode(): void {
    this.focusView.reset();
    super.stopFocusMode();
  }

  // What the AI makes of it

  readonly generating = { noun: 'knowledge graph' };

  protected override get toldContent(): string {
    return JSON.stringify({ kbData: this.document });
  }

  protected override takeGenerated(graph: Readonly<Record<string, unknown>>): boolean {
    if (!Array.isArray(graph.nodes)) return false;
    // followEdit reads this flag while the change runs, so it must be set before and lowered
    // after. A generated graph shares no topics with the old one that should hold their place.
    this.isPlanted = true;
    this.change('plant', graph as unknown as GraphSeed);
    this.isPlanted = false;
    return true;
  }
}

/**
 * Calls itself for the items below, so a nested list becomes topics linked at the same depth.
 */
const topicOf = ({ text, fields, items }: CopiedItem): LinkedTopic => ({ label: text, weight: fields?.weight, topics: items.map(topicOf) });
