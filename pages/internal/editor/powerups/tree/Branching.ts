import type { ScreenPoint } from '#stage/run-gesture.ts';
import { elementAt } from '../base/places.ts';
import './tree.css';
import type { Point } from '#common/utils/geometry.ts';
import { isLetter, keyName } from '#common/utils/key-name.ts';
import type { ListItem } from '#common/utils/pasted-items.ts';
import { keyTable, type ListedKey, listKeys } from '#common/widgets/command.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import type { DocumentChanges } from '#contract/powerups/document.ts';
import { type Branch, type DropZone, findNodeById, findParentNode, neighbourOf } from '#contract/powerups/tree.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { LeftWriting } from '../../model/QZ_Component.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { PowerUp } from '../base/PowerUp.ts';
import { branchCommands } from './branch-commands.ts';
import { revealInside } from './reveal.ts';

const keys = keyTable(Object.values(branchCommands));

interface Left extends LeftWriting {
  readonly selectedId: string;
}

/** The position that a dragged branch would get. */
export interface Landing {
  readonly dropId: string;
  readonly zone: DropZone;
  /** Which side of the node, where that matters. */
  readonly side?: number | undefined;
}

/** A power-up whose document is a tree: its nodes are selected, written, moved and folded with the pointer and the keys. */
export abstract class Branching<Document, Table extends DocumentChanges<never>, Node extends Branch<Node>> extends PowerUp<
  Document,
  Table
> {
  override readonly takesLetters = true;
  readonly writing = new FieldWriting(this);
  selectedId = '';
  landing: Landing | undefined;
  /** The node that Enter has just ended: the next words are a new one. */
  private endedId = '';
  /** What the user has folded or opened; others see their own. */
  private readonly folds = new Map<string, boolean>();

  protected abstract rootOf(document: Document): Node | undefined;

  /** Answers the id of the new node. */
  protected abstract addChild(parentId: string): string | undefined;
  protected abstract addSibling(id: string): string | undefined;
  /** Answers the id of its parent. */
  protected abstract remove(id: string): string | undefined;
  /** Puts a list beneath a node, or behind it. Answers the ids of those that have nothing above them in the list. */
  protected abstract addBranches(id: string, zone: 'child' | 'after', items: readonly CopiedItem[]): readonly string[];
  protected abstract copyOf(node: Node): CopiedItem;
  protected abstract nameOf(node: Node): string;
  protected abstract rename(id: string, name: string): void;
  abstract moveBranch(dragId: string, dropId: string, zone: DropZone, side?: number): void;

  /** Gives the drawn nodes their places, which follow from their heights. */
  protected abstract arrange(): void;

  /** The ids of what is folded until the user opens it. */
  protected foldedAtFirst?(root: Node): Iterable<string>;
  /** Other positions for a branch than on or beside the node under the pointer. */
  landingAt?(at: Point, dragId: string): Landing | undefined;
  /** Another node is selected. */
  protected selectionChanged?(id: string): void;

  get tree(): Node | undefined {
    return this.document && this.rootOf(this.document);
  }

  get folded(): ReadonlySet<string> {
    const folded = new Set(this.tree && this.foldedAtFirst?.(this.tree));
    for (const [id, isFolded] of this.folds) {
      if (isFolded) folded.add(id);
      else folded.delete(id);
    }
    return folded;
  }

  toggleFold(id: string): void {
    this.fold(id, !this.folded.has(id));
    this.revealNode(id);
  }

  protected fold(id: string, isFolded: boolean): void {
    this.folds.set(id, isFolded);
    this.redraw();
  }

  /** Shows what has just come beneath a node. */
  protected unfold(id: string): void {
    this.folds.set(id, false);
  }

  protected forgetFolds(): void {
    this.folds.clear();
  }

  get selectedNode(): Node | undefined {
    return findNodeById(this.tree, this.selectedId);
  }

  override get told(): Told | undefined {
    const { selectedNode: node, tree } = this;
    if (!node) return undefined;
    const { length } = node.children;
    const parent = findParentNode(tree, node.id);
    const below = length > 0 && `${length} below${this.folded.has(node.id) ? ', folded' : ''}`;
    const place = parent && `${parent.children.indexOf(node) + 1} of ${parent.children.length} under ${this.nameOf(parent)}`;
    const words = [this.nameOf(node) || 'Unnamed', below, place].filter(Boolean).join(', ');
    return { id: node.id, words, kind: 'topic' };
  }

  override get selectedElement(): Element | null {
    return this.selectedId ? this.nodeElement(this.selectedId) : super.selectedElement;
  }

  protected get selectedNodes(): readonly Node[] {
    return this.selectedNode ? [this.selectedNode] : [];
  }

  /** An empty id selects none. */
  selectNode(id: string): void {
    this.endedId = '';
    if (id === this.selectedId) return;
    this.selectedId = id;
    this.redraw();
    this.selectionChanged?.(id);
  }

  protected override selectAt(at: ScreenPoint): boolean {
    const { id } = elementAt(this, at, '.tree-node')?.dataset ?? {};
    if (id) this.selectNode(id);
    return id !== undefined;
  }

  /** Begins to write at the first letter: the name of a tree that is new, also one that shows examples, or else a new child of the root. */
  override beginWriting(): void {
    const { tree } = this;
    if (!tree) return;
    this.presence.enter();
    this.selectNode(tree.id);
    if (this.data && tree.children.length > 0) this.addChildNode(tree.id);
    else this.startInlineRename(tree.id);
  }

  override stopInteract(): void {
    this.selectNode('');
  }

  override handOver(): Left | undefined {
    const left = super.handOver();
    return left && { ...left, selectedId: this.selectedId };
  }

  override continueWriting(left: Left): void {
    this.selectNode(left.selectedId);
    super.continueWriting(left);
  }

  override escape(): boolean {
    const wasSelected = this.selectedId !== '';
    this.selectNode('');
    return wasSelected;
  }

  addChildNode(parentId: string): void {
    const id = this.addChild(parentId);
    if (id) this.unfold(parentId);
    this.commitNewNode(id);
  }

  addSiblingNode(id: string): void {
    this.commitNewNode(this.addSibling(id));
  }

  /** Selects a new node, whose name the user then writes. */
  protected commitNewNode(id: string | undefined): void {
    if (!id) return;
    this.selectNode(id);
    this.startInlineRename(id);
    this.revealNode(id);
  }

  deleteNode(id: string): void {
    const parentId = this.remove(id);
    if (parentId) this.selectNode(parentId);
  }

  /** A list that is pasted in place of a name: the node is its first item, and the others stand behind it. */
  writeList(id: string, [first, ...others]: readonly ListItem[]): void {
    this.writing.start('');
    let ids: readonly string[] = [];
    QZ_ChangeManager.edit([this], () => {
      this.rename(id, first?.text ?? '');
      this.addBranches(id, 'child', first?.items ?? []);
      ids = this.addBranches(id, 'after', others);
    });
    this.goTo(ids.at(-1) ?? id);
  }

  override copyItems(): readonly CopiedItem[] {
    return this.selectedNodes.map((node) => this.copyOf(node));
  }

  override deleteItems(): void {
    this.deleteNode(this.selectedId);
  }

  override pasteItems(items: readonly CopiedItem[]): void {
    const parent = this.selectedNode ?? this.tree;
    if (!parent) return;
    const ids = this.addBranches(parent.id, 'child', items);
    this.unfold(parent.id);
    this.goTo(ids.at(-1) ?? parent.id);
  }

  /** The next words go on from there. */
  private goTo(id: string): void {
    this.selectNode(id);
    this.revealNode(id);
    this.endNode(id);
  }

  /** All of its name is chosen, unless somebody `goesOn` with it. */
  startInlineRename(id: string, goesOn = false): void {
    if (this.isReadonly) return;
    this.endedId = '';
    this.writing.start(`node ${id}`, goesOn);
    // The next letter belongs into the field already.
    this.redrawNow();
  }

  /** Notes which node has just been written: a user who writes one after the other needs Enter only once between them. */
  endNode(id: string): void {
    this.endedId = id;
  }

  /** The arrow key that would mean the same if the tree grew downwards at this node. */
  protected keyDownwards(key: string, _id: string): string {
    return key;
  }

  /** The neighbour to which an arrow key leads, in a tree that grows downwards. */
  protected neighbour(id: string, key: string): Node | undefined {
    return neighbourOf(this.tree, id, key, this.folded.has(id));
  }

  /** Answers whether an arrow key has led anywhere. */
  navigateFromSelected(key: string): boolean {
    const target = this.neighbour(this.selectedId, key);
    if (!target) return false;
    this.selectNode(target.id);
    this.redrawNow();
    this.revealNode(target.id);
    return true;
  }

  nodeElement(id: string): HTMLElement | null {
    return this.root.querySelector(`.tree-node[data-id="${CSS.escape(id)}"]`);
  }

  /** Scrolls to a node: within the component in focus mode, else on the board. */
  revealNode(id: string): void {
    this.redrawNow();
    this.arrange();
    const element = this.nodeElement(id);
    if (element) revealInside(this, element);
  }

  override listKeys(): readonly ListedKey[] {
    const arrows = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];
    return [
      ...arrows.map((key) => ({ label: 'Go from topic to topic', keys: [key] })),
      ...arrows.map((key) => ({ label: 'Move the branch', keys: [`Alt+${key}`] })),
      { label: 'Fold or unfold the branch', keys: [' '] },
      ...listKeys(Object.values(branchCommands), this),
    ];
  }

  /** Arrow keys go from node to node. With Alt they move the branch: among its siblings, or up beside its parent. */
  override pressKey(event: KeyboardEvent): void {
    const { selectedId: id, tree } = this;
    const name = keyName(event).replace(/Arrow\w+/, (key) => this.keyDownwards(key, id));
    const arrow = /^(Alt\+)?(Arrow\w+)$/.exec(name);
    if (arrow && !arrow[1]) {
      event.preventDefault();
      if (findNodeById(tree, id)) this.navigateFromSelected(name);
      else if (tree) this.selectNode(tree.id);
      return;
    }
    if (!findNodeById(tree, id)) {
      if (isLetter(event) && !this.isReadonly) this.beginWriting();
      return;
    }
    const moves: Record<string, () => unknown> = {
      'Alt+ArrowLeft': () => this.moveBeside(id, 'ArrowLeft', 'before'),
      'Alt+ArrowRight': () => this.moveBeside(id, 'ArrowRight', 'after'),
      'Alt+ArrowUp': () => this.moveBeside(id, 'ArrowUp', 'after'),
      'Alt+ArrowDown': () => this.moveIntoPrevious(id),
    };
    const edit = keys[name];
    const act = name === ' ' ? () => this.toggleFold(id) : this.isReadonly ? undefined : edit ? () => edit(this) : moves[name];
    if (!act && isLetter(event)) this.writeOnFrom(id);
    if (!act) return;
    event.preventDefault();
    act();
  }

  /** Goes on with the words when letters are typed, as in a note, but not with those of an example; after Enter they begin the next node. */
  private writeOnFrom(id: string): void {
    if (this.endedId !== id) this.startInlineRename(id, this.data !== '');
    else if (id === this.tree?.id) this.addChildNode(id);
    else this.addSiblingNode(id);
  }

  private moveBeside(id: string, key: string, zone: DropZone): void {
    const target = this.neighbour(id, key);
    if (target) this.dropBranch(id, { dropId: target.id, zone });
  }

  private moveIntoPrevious(id: string): void {
    const target = this.neighbour(id, 'ArrowLeft');
    if (target) this.dropBranch(id, { dropId: target.id, zone: 'child' });
  }

  dropBranch(id: string, { dropId, zone, side }: Landing): void {
    this.moveBranch(id, dropId, zone, side);
    if (zone === 'child' && findParentNode(this.tree, id)?.id === dropId) this.unfold(dropId);
    this.redraw();
  }
}
