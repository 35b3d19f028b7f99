/*
 * Keeps a tree of layers in step with the open page, and turns what is done in the tree into
 * selections and edits on the page. Changes of the page arrive through renderNow, which waits for
 * a rest before it lists the layers again. The selection travels both ways: selectDefaultComp
 * brings it from the canvas, choose takes it there. After its own edits the panel lists the layers
 * at once. While the panel is hidden, a listing only empties what is followed.
 */
import { smallButton } from '#common/widgets/controls.ts';
import { matchesSearch } from '#contract/search.ts';
import './layers.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { searchField } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { Tree } from '#common/widgets/lists/tree.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { askText } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { getCompText, kindTitleOf, type Layer, layerId, layerName, layersOf } from '../../components/base/layers.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import { moveLayers } from './move-layers.ts';

/** How long the tree waits for the page to rest while something on it keeps changing, as in a drag. In milliseconds. */
const restTime = 120;

/**
 * Each entry is used as a search text, except ':all', which clears the search.
 */
const filters = [':all', ':notes', ':texts', ':images', ':icons', ':sections', ':connectors', ':drawings'];

/** The layers panel, `qz_main.layersController`: it picks, renames, hides and regroups what lies on the open page. */
export class LayersController implements Follower {
  readonly getCompText = getCompText;
  readonly treeview = new Tree<Layer>({
    label: 'Layers',
    tools: (layer) => this.eye(layer),
    onSelect: (layers, last) => this.choose(layers, last),
    canDrag: () => this.canEdit,
    // Without a parent the target is the top level. Otherwise it has to be a group, since a
    // component holds no layers.
    canMove: (_layers, parent) => this.canEdit && (!parent || isGroup(parent.owner)),
    onMove: (layers, parent) => this.move(layers, parent),
  });
  /** The page and its components, while the panel shows. */
  followed: readonly Redrawable[] = [];
  private search = '';
  /**
   * What the fold button did last. Groups that the user opens or closes one by one do not change
   * it.
   */
  private isFolded = false;
  private timer = 0;

  constructor(private readonly editor: EditorController) {
    const { element } = this.treeview;
    const rename = (layer?: Layer) => layer && void this.rename(layer.owner);
    element.addEventListener('dblclick', (event) => {
      // A double click on a button or a toggle is two clicks on that control, and must not ask for
      // a name.
      if (!(event.target as Element).closest('button, .qz-tree-toggle')) rename(this.treeview.itemAt(event));
    });
    element.addEventListener('keydown', ({ key, target }) => {
      if (key === 'F2') rename(this.treeview.selected[0]);
      // What is selected here is selected on the page, which then hears the key.
      else if (target === element && (key === 'Delete' || key === 'Backspace')) focusCanvas(element);
    });
    followers.add(this);
    // Otherwise the set of followers would hold this controller after its editor has ended.
    editor.lifetime.addEventListener('abort', () => followers.delete(this));
  }

  get layersOpen(): boolean {
    // Chosen is enough, before the tree is in the document; so is a tree that is still there.
    return this.editor.currentNavBarEditorShown === 'qzNavLayersBtn' || this.treeview.element.isConnected;
  }

  private get canEdit(): boolean {
    return this.editor.rights.mayChangePage && !this.editor.SELECTMODE;
  }

  panelTools(): unknown {
    return [
      qz_main.IDEAMODE ? smallButton('Special filters', 'filter', (event) => this.showFilters(event)) : nothing,
      this.canEdit ? smallButton('Show all', 'eye', () => this.showAllLayers()) : nothing,
      smallButton(this.isFolded ? 'Open all groups' : 'Close all groups', this.isFolded ? 'chevrons-down' : 'chevrons-up', () =>
        this.fold(),
      ),
    ];
  }

  panelContent(): unknown {
    const { element } = this.treeview;
    // A tree outside the document may be out of date, since nothing is followed while the panel is
    // hidden. Once it is connected, listLayers keeps it current.
    if (!element.isConnected) this.mapComps();
    if (this.treeview.items.length === 0)
      return emptyState('No layers yet', { icon: 'stack-2', text: 'What lies on this page is listed here.' });
    return html`<div class="qz-side-tools">${searchField('Search layers', { value: this.search, write: (text) => this.find(text) })}</div>
      <div class="layers-tree">${element}</div>`;
  }

  /**
   * Each call starts the wait anew: changes at 0, 50 and 100 ms give one listing, at 220 ms.
   */
  renderNow(): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.listLayers(), restTime);
  }

  /** Builds the tree of the open page anew. */
  listLayers(): void {
    const wasEmpty = this.treeview.items.length === 0;
    if (this.layersOpen) this.mapComps();
    else this.followed = [];
    // panelContent chooses between the tree and the empty state, so it has to run again when the
    // first layer comes or the last one goes. From 3 layers to 4 the tree alone is enough.
    if (wasEmpty !== (this.treeview.items.length === 0)) this.editor.redraw();
  }

  /** Selects in the tree what the canvas has selected. */
  selectDefaultComp(): void {
    if (!this.layersOpen) return;
    const ids = this.editor.selectedItems.map(layerId);
    this.treeview.select(ids);
    // While the tree has the focus it does not scroll, so the rows stay where the user is working.
    if (ids[0] && document.activeElement !== this.treeview.element) this.treeview.reveal(ids[0]);
  }

  /** Shows every hidden component and group of the open page, in one undo step. */
  showAllLayers(): void {
    if (this.canEdit) this.editor.editManager.showAllHandler();
    this.listLayers();
  }

  async rename(owner: Owner): Promise<void> {
    if (!this.canEdit) return;
    const title = isGroup(owner) ? 'Edit Group Name' : `Edit Comp Name: ${kindTitleOf(owner)}`;
    const name = await askText(title, { label: 'Name', value: layerName(owner), action: 'Rename' });
    // While the question was open, the owner may have gone or the right to edit been lost, so both
    // are checked after it. An empty or unchanged name leaves no undo step.
    if (!name || name === layerName(owner) || !isPresent(owner) || !this.canEdit) return;
    QZ_ChangeManager.edit([owner], () => Object.assign(owner, isGroup(owner) ? { groupname: name } : { compname: name }));
    this.listLayers();
  }

  /** What the user is dragging stays the same item. */
  private mapComps(): void {
    const { page, pageloaded, isEditing, selectedItems } = this.editor;
    const { treeview } = this;
    // Writes the new values into the object that the tree already has for this id, so references
    // held during a drag stay good. All lookups happen before the tree gets its new items.
    // Children are always written, even as undefined, so that old ones do not linger.
    const keep = (layer: Layer): Layer =>
      Object.assign(treeview.find(layer.id)?.item ?? {}, layer, { children: layer.children?.map(keep) });
    treeview.items = page && pageloaded ? layersOf(page).map(keep) : [];
    this.followed = page ? [page, ...page.childComponents] : [];
    if (isEditing) treeview.select(selectedItems.map(layerId));
  }

  /** A viewer only sees what is hidden. */
  private eye({ owner, shide }: Layer): unknown {
    if (!this.canEdit) return shide ? html`<span class="layers-hidden" title="Hidden">${icon('eye-off')}</span>` : nothing;
    const toggle = () => {
      QZ_ChangeManager.edit([owner], () => Object.assign(owner, { HIDE: !owner.HIDE }));
      this.listLayers();
    };
    return html`<button class="qz-tool is-small" aria-label="Hide" aria-pressed=${shide} @click=${toggle}>
      ${icon(shide ? 'eye-off' : 'eye')}
    </button>`;
  }

  /** Only siblings are selected together; for members, their group is opened. */
  private choose(layers: Layer[], last: Layer): void {
    const { editor, treeview } = this;
    // The layer picked last decides: with a top-level layer selected and a group member added,
    // only the member stays selected.
    const parent = treeview.find(last.id)?.parent;
    const siblings = layers.filter(({ id }) => treeview.find(id)?.parent === parent);
    const owners = siblings.map(({ owner }) => owner).filter(isPresent);
    treeview.select(siblings.map(({ id }) => id));
    if (editor.isHandlingPointer) {
      // The group is opened before its members are selected. One that is already open is left
      // alone.
      if (!parent) editor.closeGroupEditing([]);
      else if (editor.currentGroupEdit !== parent.owner.GROUPID) editor.performGroupEditing(parent.owner.GROUPID, true);
      editor.selectItems(owners);
    }
    if (editor.SPECMODE && !isGroup(last.owner)) qz_main.specController?.openSpecSheet(last.owner);
    if (owners.includes(last.owner)) editor.scrollToComponent(last.owner);
  }

  private move(layers: Layer[], parent: Layer | undefined): void {
    const { editor } = this;
    const owners = (all: Layer[]) => all.map(({ owner }) => owner).filter(isPresent);
    if (!editor.page) return;
    editor.closeGroupEditing([]);
    // moveLayers reads the new height from the order of these siblings, so they are taken from the
    // tree before listLayers builds it again. Without a parent the group id is empty and the
    // siblings are the top level.
    moveLayers(editor.page, owners(layers), parent?.owner.GROUPID ?? '', owners(parent?.children ?? this.treeview.items));
    this.listLayers();
    // Group editing was closed for the move, so the selection is made again from the moved layers.
    this.choose(layers, layers[0] as Layer);
  }

  private find(text: string): void {
    this.search = text;
    const words = text.trim().toLowerCase();
    this.treeview.filter = words ? (layer) => isFound(layer, words) : undefined;
  }

  private showFilters({ currentTarget }: Event): void {
    const entry = (label: string) => ({
      label,
      run: () => {
        this.find(label === ':all' ? '' : label);
        // The search field has to show the text that came from the menu and was not typed there.
        this.editor.redraw();
      },
    });
    openMenu(currentTarget as HTMLElement, filters.map(entry));
  }

  private fold(): void {
    this.isFolded = !this.isFolded;
    if (this.isFolded) this.treeview.collapseAll();
    else this.treeview.expandAll();
    this.editor.redraw();
  }
}

/** Whether a search finds the layer by its label; words that begin with a colon, as ":images", ask for its kind. */
function isFound({ label, owner }: Layer, words: string): boolean {
  if (!words.startsWith(':')) return matchesSearch(label, words);
  // ":images" loses its last s and its colon, and "image" is then found in a name such as
  // 'QZ_ImageComp'. Groups have no kind and never match.
  return !isGroup(owner) && `${owner.NAME} ${kindTitleOf(owner)}`.toLowerCase().includes(words.replace(/s$/, '').slice(1));
}

declare global {
  interface QZ_Main {
    layersController?: LayersController;
  }
}
