import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { keyName } from '#common/utils/key-name.ts';
import { searchField } from '#common/widgets/controls.ts';
import { Tree } from '#common/widgets/lists/tree.ts';
import type { TreeItem } from '#common/widgets/lists/tree-model.ts';
import { isMenuKey, openMenu } from '#common/widgets/menu.ts';
import { matchesSearch } from '#contract/search.ts';
import { type Flag, type Thing, thingName } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { layerItems, layerKeys } from './menus.ts';

interface Row extends TreeItem {
  readonly thing: Thing;
}

/** Which groups are folded in the layers of a drawing, from one visit to the next. */
const folded = new WeakMap<object, Set<string>>();

/** The things of a drawing, topmost first: they are picked, named, hidden, locked and restacked there. */
export class LayersPanel {
  private search = '';
  /** What the tree shows, so that it is not built again for a mere selection. */
  private shown = '';
  private selected = '';
  readonly tree = new Tree<Row>({
    label: 'Layers',
    selectsByArrows: true,
    takesFirst: true,
    canBeUnnamed: true,
    movesFound: true,
    nameLength: 120,
    tools: (row) => this.marks(row),
    onSelect: (rows) => this.select(rows),
    canRename: ({ thing }) => !thing.isNameless,
    onRename: ({ thing }, name) => this.rename(thing, name),
    onMove: (rows, parent) => this.move(rows, parent),
    canMove: (_rows, parent) => !parent || parent.thing.isGroup === true || parent.thing.holds === true,
  });

  constructor(
    private readonly stage: Stage,
    private readonly showProperties: (() => void) | undefined,
  ) {
    const { element } = this.tree;
    this.tree.closedIds = folded.get(stage.element) ?? this.tree.closedIds;
    folded.set(stage.element, this.tree.closedIds);
    const options = { signal: stage.lifetime };
    element.addEventListener('pointerover', (event) => stage.hover(this.tree.itemAt(event)?.id), options);
    element.addEventListener('pointerleave', () => stage.hover(undefined), options);
    const { element: drawing } = stage;
    drawing.addEventListener('pointermove', (event) => this.followPointer(event), options);
    drawing.addEventListener('pointerleave', () => this.tree.hint(undefined), options);
    // A group may have been opened or closed.
    for (const type of ['click', 'keyup']) element.addEventListener(type, () => stage.redraw(), options);
    element.addEventListener('contextmenu', (event) => this.showMenu(event), options);
    element.addEventListener('keydown', (event) => this.useKey(event), { ...options, capture: true });
  }

  /** Follows a change of the drawing or its selection. */
  follow(): void {
    const { stage, tree } = this;
    const rows = this.rowsOf();
    const text = JSON.stringify(rows);
    if (text !== this.shown) tree.items = rows;
    this.shown = text;
    const { ids } = stage.selection;
    if (ids.join() === this.selected) return;
    this.selected = ids.join();
    tree.select(ids);
    // All of them show, and the first one is in view.
    for (const id of ids.toReversed()) tree.reveal(id);
  }

  /** What lies under the pointer in the drawing is outlined, and its row marked. */
  private followPointer(event: PointerEvent): void {
    const { stage, tree } = this;
    const { scene, selection, view, writing, mode } = stage;
    if (!tree.element.isConnected) return;
    const isFree = !mode && !writing.has(event.target);
    const id = isFree ? scene.pick(view.toDrawing(event), 0, selection.openGroup).at(-1)?.id : undefined;
    stage.hover(id);
    tree.hint(id);
  }

  content(): unknown {
    const { tree } = this;
    const isFound = ({ item }: { item: Row }) => tree.filter?.(item) ?? true;
    const note = tree.items.length === 0 ? 'Nothing lies here yet.' : tree.flat().some(isFound) ? '' : 'No layer found.';
    return [
      html`<div class="qz-side-tools">${searchField('Search layers', { value: this.search, write: (text) => this.find(text) })}</div>`,
      note ? html`<p class="qz-quiet stage-panel-note">${note}</p>` : tree.element,
    ];
  }

  tools(): unknown {
    if (!this.tree.flat().some(({ item }) => item.children)) return nothing;
    const isFolded = !this.hasOpen;
    const label = isFolded ? 'Open all groups' : 'Close all groups';
    return html`<button class="qz-tool is-small" aria-label=${label} @click=${() => this.foldAll()}>
      ${icon(isFolded ? 'chevrons-down' : 'chevrons-up')}
    </button>`;
  }

  private rowsOf(parent?: string): Row[] {
    return this.stage.scene
      .childrenOf(parent)
      .map((thing) => ({
        id: thing.id,
        label: thingName(thing),
        ...(thing.icon && { icon: thing.icon }),
        thing,
        ...this.childrenOf(thing),
      }))
      .reverse();
  }

  private childrenOf(thing: Thing): { children?: Row[] } {
    const children = thing.isGroup || thing.holds ? this.rowsOf(thing.id) : [];
    return children.length > 0 ? { children } : {};
  }

  private select(rows: readonly Row[]): void {
    const { selection } = this.stage;
    selection.select(rows.map(({ id }) => id));
    this.selected = selection.ids.join();
    this.tree.select(selection.ids);
  }

  private rename(thing: Thing, name: string): void {
    this.stage.change('rename', { id: thing.id, name: name === thing.label ? '' : name });
    this.listAnew();
  }

  /** The rows lie in their new place, topmost first. */
  private move(rows: readonly Row[], parent: Row | undefined): void {
    const siblings = parent?.children ?? this.tree.items;
    const at = siblings.findIndex((row) => rows.includes(row));
    const behind = siblings.slice(at).find((row) => !rows.includes(row));
    const ref = (behind ?? siblings[at - 1])?.id;
    const ids = rows.map(({ id }) => id);
    this.stage.change('move', {
      ids,
      ...(parent && { parent: parent.id }),
      ...(ref !== undefined && { ref }),
      after: behind !== undefined,
    });
    this.listAnew();
  }

  /** Lists the layers as they are stored now: the tree shows already what the user asked for. */
  private listAnew(): void {
    this.shown = '';
    this.follow();
  }

  private foldAll(): void {
    if (this.hasOpen) this.tree.collapseAll();
    else this.tree.expandAll();
    this.stage.redraw();
  }

  private get hasOpen(): boolean {
    return this.tree.flat().some(({ item }) => item.children && this.tree.isOpen(item));
  }

  private find(text: string): void {
    this.search = text;
    const words = text.trim();
    const isFound = ({ thing }: Row) => matchesSearch([thing.name, thing.label, thing.words, thing.kind].filter(Boolean).join(' '), words);
    this.tree.filter = words ? isFound : undefined;
    this.stage.redraw();
  }

  private marks({ thing }: Row): unknown {
    const toggle = (flag: Flag, label: string, on: 'eye-off' | 'lock', off: 'eye' | 'lock-open', isOn = false) =>
      html`<button class="qz-tool is-small" aria-label=${label} aria-pressed=${isOn} @click=${() => this.stage.commands.toggleFlag(flag, [thing.id])}>
        ${icon(isOn ? on : off)}
      </button>`;
    const words = thing.words && !thing.name ? html`<span class="qz-quiet qz-clip stage-words-of">${thing.words}</span>` : nothing;
    if (!this.stage.scene.edits.flag) return words;
    return [
      words,
      toggle('locked', 'Lock', 'lock', 'lock-open', thing.isLocked),
      toggle('hidden', 'Hide', 'eye-off', 'eye', thing.isHidden),
    ];
  }

  /** A right click is about the row under the pointer. */
  private showMenu(event: MouseEvent): void {
    const row = isMenuKey(event) ? this.tree.selected[0] : this.tree.itemAt(event);
    event.stopPropagation();
    if (!row || this.tree.isRenaming) return;
    if (!this.tree.isSelected(row)) this.select([row]);
    openMenu(event, layerItems(this.stage, { rename: () => this.tree.rename(row.id), showProperties: this.showProperties }));
  }

  private useKey(event: KeyboardEvent): void {
    if (event.target !== this.tree.element) return;
    const [id] = this.stage.selection.ids;
    const key = keyName(event);
    const use = key === 'Enter' ? () => id !== undefined && this.tree.rename(id) : layerKeys[key];
    if (!use) return;
    event.preventDefault();
    event.stopPropagation();
    use(this.stage);
  }
}
