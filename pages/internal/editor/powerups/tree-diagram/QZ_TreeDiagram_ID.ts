/*
 * Keeps a tree of nodes as one stored text, with its flavour, theme and title beside it, and draws
 * it as a diagram as large as the tree. The text is read by the flavour in force and handed to the
 * drawing, and edits go back through named changes. A whole new tree, be it a starter, an import
 * or an answer of the AI, passes through `plant`, which swaps flavour and tree together and drops
 * folds and selection of the old one. The panel of a node and the dialogs for import and export
 * are loaded when they are first asked for.
 */
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { Resizes } from '../../model/QZ_Component.ts';
import './tree-diagram.css';
import { notice } from '#common/widgets/notice.ts';
import { decoded } from '#contract/decoded.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type DropZone, nodesOf } from '#contract/powerups/tree.ts';
import {
  firstTree,
  normalizeNode,
  readTree,
  type Seed,
  serializeNode,
  starterDoc,
  type TreeDocument,
  type TreeNode,
  treeDiagramChanges,
  treeForm,
} from '#contract/powerups/tree-diagram.ts';
import { defaultFlavour, type Flavour, flavourOf, flavours, isFlavour } from '#contract/powerups/tree-flavours.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { movable } from '#editor/model/sharing/moving-items.ts';
import { fill, withProperties } from '../../components/base/kind.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { type ContentSize, powerUpFont } from '../base/PowerUp.ts';
import { placeInside } from '../base/places.ts';
import { Branching } from '../tree/Branching.ts';
import type { Listed } from '../tree/place-tree.ts';
import { revealFrame } from '../tree/reveal.ts';
import { arrangeNodes, drawTreeDiagram, titleHeight } from './draw-tree-diagram.ts';
import { nodeLink, siteOrigin } from './links.ts';
import type { TreeNodePanel } from './TreeNodePanel.ts';

export { QZ_TreeDiagram_IDQuickSettings, QZ_TreeDiagram_IDSettings } from './panels.ts';

/**
 * The keys are what `treeTheme` stores, so renaming one would strand the diagrams that hold it.
 */
export const treeThemes = { default: 'Light', branches: 'Branches', plain: 'Plain', dark: 'Dark' } as const;

/**
 * The stored properties with their first values. An empty `designType` means that no flavour has
 * been chosen yet. `autoFold` is a text, and only 'false' switches the folding off; empty leaves
 * it on.
 */
const diagram = {
  treeData: '',
  treeTheme: 'default',
  designType: '',
  /** The title that the user has given it. */
  text: '',
  autoFold: '',
  ...fill({ fillType: 'none' }),
  /** The colour of the lines; empty for that of the theme. */
  borderColors: [''] as readonly string[],
  esize: { width: 660, height: 320 },
};

/** The number of nodes from which on a tree begins with its lower branches folded. */
const largeTree = 60;

/** Organisations, work plans and site maps. */
export class QZ_TreeDiagram_ID extends withProperties(
  Branching<TreeDocument, typeof treeDiagramChanges, TreeNode>,
  diagram,
  powerUpFont(13),
) {
  override readonly kindTitle = 'Tree diagram';
  override readonly kindIcon = 'hierarchy';
  readonly mergedTexts = ['treeData'] as const;
  override readonly mergedSets = [movable('children')];
  readonly changes = treeDiagramChanges;
  protected override readonly form = treeForm;
  /** The title of what the AI has made. */
  tempTitle = '';
  /** The pack of the icon that was picked last. */
  lastIconPack = '';
  /** What the last drawing shows. */
  listed: readonly Listed<TreeNode>[] = [];
  /**
   * Asks for one reveal after the next layout; `laidOut` clears it again.
   */
  revealOnResize = false;
  private panel: TreeNodePanel | undefined;
  /**
   * The tree for which `foldedAtFirst` last judged the size, and the verdict, kept so that growth
   * does not change it.
   */
  private foldedFor = { key: '', isLarge: false };

  /** The component is as large as its tree. */
  override get resizes(): Resizes {
    return 'none';
  }

  get flavour(): Flavour {
    return flavourOf(this.designType);
  }

  override get hasOwnColors(): boolean {
    return this.treeTheme === 'dark';
  }

  /**
   * The flavour takes part in the reading, so the same text may read differently once `designType`
   * changes.
   */
  protected read(value: unknown): TreeDocument {
    return readTree(value, this.flavour);
  }

  override firstText(_name: string, after: string): string {
    return firstTree(after, this.flavour);
  }

  protected rootOf({ nodeData }: TreeDocument): TreeNode | undefined {
    return nodeData;
  }

  protected content({ nodeData }: TreeDocument): unknown {
    return drawTreeDiagram(this, nodeData);
  }

  /**
   * In focus mode the diagram is not sized by its content.
   */
  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  protected override measure(): ContentSize {
    return arrangeNodes(this);
  }

  protected arrange(): void {
    arrangeNodes(this);
  }

  override laidOut(): void {
    // `measure` arranges the nodes as well, so this is for the case where the diagram is not
    // fitted and has no need of a measured size.
    if (!this.isFitted) this.arrange();
    if (this.revealOnResize) revealFrame(this);
    this.revealOnResize = false;
  }

  protected override bringUpToDate(_name: string, document: TreeDocument): void {
    // `treeTheme` is what counts; the theme inside the document is a copy that follows it.
    document.theme = this.treeTheme;
  }

  /**
   * An emptied title falls back to the label of the flavour, and without a flavour to 'Tree
   * diagram'.
   */
  get title(): string {
    return this.text || this.getLayerLabel();
  }

  override getDisplayTitle(): string {
    return this.title;
  }

  override getLayerLabel(): string {
    return isFlavour(this.designType) ? flavours[this.designType].label : this.kindTitle;
  }

  /** A double click on the title begins to write it. */
  override openEditor(editor?: EditorController, at?: ScreenPoint): void {
    super.openEditor(editor, at);
    // Without a point, as when the editor is opened from code, the title is left alone.
    if (at && placeInside(this, at).y < titleHeight) this.editTitle();
  }

  setTitle(text: string): void {
    if (this.isReadonly) return;
    QZ_ChangeManager.edit([this], () => {
      this.text = text;
    });
  }

  /** What shows to viewers while there is no tree. */
  get starter(): TreeNode {
    return normalizeNode(starterDoc(this.flavour), this.flavour);
  }

  get exports(): Record<string, () => unknown> {
    return { 'Export…': () => this.openExport() };
  }

  editTitle(): void {
    this.writing.start('title');
  }

  /** The flavour and its first tree are one undo step. */
  pickFlavor(key: string): void {
    // A key that is no flavour changes nothing.
    if (isFlavour(key)) this.plant(starterDoc(flavours[key]), key);
  }

  /** The first words after that name what stands at the top. */
  override beginWriting(): void {
    const { tree } = this;
    // A top node that still bears the starter's name counts as not yet named, so the writing goes
    // there. Once it has a name of its own, the usual way of the base class applies.
    if (!tree || tree.name !== this.starter.name) {
      super.beginWriting();
      return;
    }
    this.presence.enter();
    this.selectNode(tree.id);
    this.startInlineRename(tree.id);
  }

  /** Takes a tree that was read or written elsewhere, with the flavour that it implies; else it keeps its own. */
  applyImport({ root, flavor }: { readonly root: Seed; readonly flavor?: string }): void {
    // A known flavour that comes with the tree wins, then the one the diagram has, then the
    // default. So 'unknown' brought into an 'orgchart' leaves it an 'orgchart', while a tree
    // without a flavour in an empty diagram becomes a 'sitemap'.
    this.plant(root, isFlavour(flavor) ? flavor : this.designType || defaultFlavour);
  }

  private plant(root: Seed, flavour: string): void {
    if (this.isReadonly) return;
    // Folds and selection refer to nodes of the old tree, so they go before it does.
    this.forgetFolds();
    this.selectNode('');
    QZ_ChangeManager.edit([this], () => {
      // Set before the tree, because the document is read by the flavour in force.
      this.designType = flavour;
      this.change('plant', { root });
    });
    // The settings depend on the flavour, so they are drawn anew once it has changed.
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  protected addChild(parentId: string): string | undefined {
    return this.change('addChildNode', { parentId, name: this.flavour.defaultNodeName });
  }

  protected addSibling(id: string): string | undefined {
    return this.change('addSiblingNode', { id, name: this.flavour.defaultNodeName });
  }

  protected addBranches(id: string, zone: 'child' | 'after', items: readonly CopiedItem[]): readonly string[] {
    // Gives an empty list where the change yields no ids.
    return this.change('addnodes', { id, zone, nodes: items.map(seedOf) }) ?? [];
  }

  protected rename(id: string, name: string): void {
    this.change('updateNode', { id, node: { name } });
  }

  protected nameOf({ name }: TreeNode): string {
    return name;
  }

  /**
   * `id` and `root` are taken out so that they do not end up in `fields`: a pasted branch must not
   * repeat the ids of its original. `seedOf` turns the result back into nodes.
   */
  protected copyOf({ id, name, children, root, ...fields }: TreeNode): CopiedItem {
    return { text: name, fields, items: children.map((child) => this.copyOf(child)) };
  }

  protected remove(id: string): string | undefined {
    return this.change('deleteNode', { id });
  }

  moveBranch(dragId: string, dropId: string, zone: DropZone): void {
    // Dropped as a child, the branch goes beneath the target. Any other zone makes it a sibling,
    // behind the target for 'after' and before it otherwise.
    if (zone === 'child') this.change('moveNode', { dragId, dropId });
    else this.change('moveNodeBeside', { dragId, dropId, after: zone === 'after' });
  }

  /** Lower branches of a large tree. It stays so while the tree grows while its users work. */
  protected override foldedAtFirst(root: TreeNode): string[] {
    // Another root, flavour or setting makes another key, and only then are the nodes counted
    // again. A tree that began with 59 therefore stays unfolded when it reaches 60, and one that
    // began with 60 stays large when it shrinks.
    const key = `${root.id} ${this.designType} ${this.autoFold}`;
    if (this.foldedFor.key !== key) {
      this.forgetFolds();
      this.foldedFor = { key, isLarge: nodesOf(root).length >= largeTree };
    }
    if (!this.foldedFor.isLarge || !this.flavour.folds || this.autoFold === 'false') return [];
    // Begins at the grandchildren of the root, so the root and its children are never folded here.
    // Nodes without children drop out, as they have nothing to fold.
    const lower = root.children.flatMap(({ children }) => children).flatMap((node) => nodesOf(node));
    return lower.filter(({ children }) => children.length > 0).map(({ id }) => id);
  }

  /** Shows the fields of a node beside it. */
  async editNode(id: string): Promise<void> {
    const { TreeNodePanel: NodePanel } = await import('./TreeNodePanel.ts');
    // One panel serves the whole diagram and is moved from node to node.
    this.panel ??= new NodePanel(this);
    this.selectNode(id);
    this.panel.show(id);
  }

  /** The panel stays open beneath the icons. It gives way to the dialog of the images, and comes back. */
  async openLibraryPicker(id: string, kind: 'icon' | 'image', anchor = this.nodeElement(id)): Promise<void> {
    // A node that is not drawn has no element to open beside, so nothing happens then.
    if (this.isReadonly || !anchor) return;
    const { pickNodePicture: pickPicture } = await import('./TreeNodePanel.ts');
    await pickPicture(this, id, kind, anchor);
    if (kind === 'image') await this.editNode(id);
  }

  override navigateFromSelected(key: string): boolean {
    const hasMoved = super.navigateFromSelected(key);
    // An open panel follows the selection; a closed one is not opened by the arrow keys.
    if (hasMoved && this.panel?.isOpen) this.panel.show(this.selectedId);
    return hasMoved;
  }

  override stopInteract(): void {
    // The panel stands beside a node, so it closes before the editing ends, and likewise before
    // focus mode starts or stops.
    this.panel?.close();
    super.stopInteract();
  }

  override startFocusMode(): void {
    this.panel?.close();
    super.startFocusMode();
  }

  override stopFocusMode(): void {
    this.panel?.close();
    super.stopFocusMode();
  }

  openLink(node: TreeNode): void {
    const address = nodeLink(node, siteOrigin(this.tree));
    if (address) void qz_main.openURL?.(address, true);
  }

  async openImport(): Promise<void> {
    if (this.isReadonly) return;
    const { importTree } = await import('./import/ImportDialog.ts');
    await importTree(this);
  }

  async openExport(): Promise<void> {
    // Catches just the failure to load; an error within `exportTree` still reaches the caller.
    const exporter = await import('./export/ExportDialog.ts').catch(() => undefined);
    if (exporter) await exporter.exportTree(this);
    else notice("Couldn't load the exporter. Check your connection and try again.", { time: 6000 });
  }

  // What the AI makes of it

  get generating() {
    const noun = this.getLayerLabel().toLowerCase();
    // Without a chosen flavour the noun is 'tree diagram' and the AI gets no instruction about the
    // form.
    const creating = isFlavour(this.designType) ? { instructions: `Write it as: ${noun}.` } : {};
    return { noun, fields: { designType: this.designType }, creating };
  }

  override get generatedContent(): unknown {
    return this.tree && { type: this.designType, title: this.text, tree: serializeNode(this.tree) };
  }

  /** Each node set in below its own, with all that is known of it. */
  override getSaidContent(): string {
    // Two more spaces of indent for each level: Ada with a child Grace gives 'Ada' and then '
    // Grace'. Empty fields and the status 'none' leave no gap between the commas.
    const lines = (node: TreeNode, indent = ''): string[] => {
      const { name, role, department, owner, url, note, status, blocks, children } = node;
      const own = [name, role, department, owner, url, note, status === 'none' ? '' : status, ...blocks.map((block) => block.name)];
      return [indent + own.filter(Boolean).join(', '), ...children.flatMap((child) => lines(child, `${indent}  `))];
    };
    return [this.text, ...(this.tree ? lines(this.tree) : [])].filter(Boolean).join('\n');
  }

  getAITreeData(): string {
    // If the text cannot be read as a tree, the AI gets the text itself, decoded where that is
    // possible: '%7Bhalf%20a%20tree' goes out as '{half a tree'.
    return this.tree ? JSON.stringify({ type: this.designType, tree: inAIForm(this.tree) }) : decoded(this.treeData);
  }

  protected override get toldContent(): string {
    return this.getAITreeData();
  }

  protected override takeGenerated({ nodeData, title, designType }: Readonly<Record<string, unknown>>): boolean {
    // An answer without a node at its top is refused before anything changes.
    if (!isRecord(nodeData)) return false;
    const ownTitle = String(title ?? '').trim();
    // The name of the top node stands in for a missing title. With title '' and a node 'Eve' this
    // becomes 'Eve', though a diagram that already has a tree keeps its `text`.
    this.tempTitle = ownTitle || String(nodeData.name ?? '');
    // Whether there was a tree has to be asked before the import, since there is one afterwards.
    QZ_ChangeManager.edit([this], () => {
      // A tree that is changed goes on without a title of its own.
      if (ownTitle || !this.tree) this.text = this.tempTitle;
      this.applyImport({ root: nodeData as Seed, flavor: String(designType ?? '') });
    });
    return true;
  }
}

/** The tree as the AI reads it, without ids, colours and pictures. */
function inAIForm({ name, url, status, role, department, note, owner, blocks, children }: TreeNode): object {
  // Empty texts are left out, and 'none' is made empty first so that it goes too. A bare node is
  // thus told by its name alone.
  const texts = Object.entries({ url, status: status === 'none' ? '' : status, role, department, note, owner }).filter(([, text]) => text);
  return {
    name,
    ...Object.fromEntries(texts),
    ...(blocks.length > 0 && { sections: blocks.map((section) => section.name) }),
    ...(children.length > 0 && { children: children.map(inAIForm) }),
  };
}

/**
 * The reverse of `copyOf`. Name and children come after the fields, so they win over entries of
 * the same key there.
 */
const seedOf = ({ text, fields, items }: CopiedItem): Seed => ({ ...fields, name: text, children: items.map(seedOf) });
