import { giveMissingRoom } from '../../components/base/edit-letters.ts';
import type { FeatureMode } from '../../features/Feature.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { renderSoon } from '../../model/render-queue.ts';
import { openInFront } from '../../model/undo/front.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** How far the page has moved for a mode at the right side. */
let wayIntoRoom = 0;

/** Switches the mode of the window: editing, or one of those that its features bring. */
export const modeOperations = {
  /** The user may edit, and neither tries the pages out nor inspects them nor reads their code. */
  get isEditing(): boolean {
    return this.EDITOR && !this.PLAYMODE && !this.SPECMODE && this.CURRENTMODE !== 'build';
  },

  /** The modes in the order of the switch in the top bar. */
  get modes(): FeatureMode[] {
    return this.activeFeatures.flatMap(({ mode }) => (mode && (mode.isOffered?.(this) ?? true) ? mode : []));
  },

  /** Leaves all other modes and enters this one; without one the window edits, or shows the project to a viewer. */
  async switchMode(next?: FeatureMode): Promise<void> {
    if (next?.isOn(this)) return;
    this.disableSelectMode();
    leaveModes(this);
    await next?.enter(this);
    this.redraw();
  },

  /** The window shows the page for this until `leaveMode()`, and nothing is edited meanwhile. */
  enterMode(mode: 'specs' | 'build'): void {
    this.putToolsDown();
    this.mode = mode;
    this.tellView();
  },

  leaveMode(): void {
    this.mode = '';
    this.tellView();
  },

  /** The editing view, from the preview. */
  showEditor(): void {
    if (!this.PLAYMODE) return;
    this.leaveMode();
    const { page, canvas, editedView } = this;
    if (editedView?.panel) this.openNavBarContent(editedView.panel);
    if (!editedView || qz_main.IDEAMODE) return;
    this.showAtScale(editedView.scale);
    const show = (isAgain = false) => {
      if (page === editedView.page) canvas.holder.scrollTo({ ...editedView, behavior: 'instant' });
      // A link has led to another one, which lies where the preview had room for it.
      else if (isAgain && this.keepsView) this.viewportStateController.restore(true);
      else this.showPageStart();
    };
    show();
    // The panel takes its room again, and the canvas makes up for that.
    if (editedView.panel) void this.whenSidesRest().then(() => this.isEditing && this.page === page && show(true));
  },

  /**
   * Shows the project to someone who may edit it as a viewer sees it: the page, and what is asked for beside it. The side panel stays for
   * who has asked from there.
   */
  showPreview(keepsPanel = false): void {
    if (!this.isEditing) return;
    leaveModes(this);
    this.putToolsDown();
    const { page, SCALE: scale } = this;
    const { scrollLeft: left, scrollTop: top } = this.canvas.holder;
    this.editedView = { page, scale, left, top, panel: this.currentNavBarEditorShown };
    this.mode = 'play';
    openInFront(() => this.PLAYMODE);
    if (this.sidebarShow && !keepsPanel) this.openNavBarContent('');
    this.tellView();
    this.fitted = null;
    void this.whenSidesRest().then(() => this.fitForViewing());
  },

  /** What the list of pages does for its play button. */
  playPage(): void {
    this.showPreview();
  },

  /** Ends what edits, before a mode in which nothing is edited. */
  putToolsDown(): void {
    this.disableSelectMode();
    this.disableCropMode();
    this.closeCompMode();
    this.stopEditingText();
    this.closeGroupEditing([]);
    this.clearSelection();
  },

  /** Another page shows, or the page shows in another way. Only while editing do the master pages let the pointer through. */
  tellView(): void {
    for (const [index, page] of this.loadedPages.entries()) {
      if (this.pageloaded) page.element.inert = index > 0 && this.isEditing && !this.SELECTMODE;
    }
    const { classList } = this.canvas.holder;
    classList.toggle('is-viewing', this.VIEWER || this.PLAYMODE);
    classList.toggle('is-inspecting', this.SPECMODE);
    for (const { viewChanged } of this.features) viewChanged?.(this);
    if (this.page) void giveMissingRoom(this.page);
    this.redraw();
  },

  /** Comments and documents take the right side, and the left one folds until `clearModes`. */
  openSideMode(mode: 'comment' | 'docs'): void {
    leaveModes(this);
    this.clearModes();
    this.LASTNAVBAR = this.sidebarShow ? 'show' : 'hide';
    this.mode = mode;
    this.hideNavBar();
    this.tellView();
    // The left side has folded, and the page moves into its room.
    void this.whenSidesRest().then(() => {
      if (this.CURRENTMODE !== mode) return;
      const { holder } = this.canvas;
      const before = holder.scrollLeft;
      this.keepInView(this.boxToFit, { x: this.splitterPosition[mode] ?? 0, y: 0 });
      wayIntoRoom = holder.scrollLeft - before;
    });
  },

  /** Ends when sides that open or close have their room, and the canvas has scrolled to make up for it. */
  whenSidesRest(): Promise<void> {
    return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  },

  /** Leaves pick, comment and documents modes. */
  clearModes(): void {
    if (this.RENDER) return;
    this.disableSelectMode();
    const left = this.CURRENTMODE;
    if (left !== 'comment' && left !== 'docs') return;
    this.mode = '';
    for (const { sideModeEnded } of this.features) sideModeEnded?.(left);
    if (this.LASTNAVBAR === 'show') this.showNavBar();
    else this.hideNavBar();
    this.tellView();
    // The left side takes its room again, and the page goes back out of it.
    this.canvas.holder.scrollBy({ left: -wayIntoRoom, behavior: 'instant' });
    wayIntoRoom = 0;
  },

  /** Handles a click on a button of a toolbar that names a kind in `data-comp`. */
  selectCompMode(event: Event): void {
    const item = (event.target as Element).closest<HTMLElement>('[data-comp]');
    if (!item?.dataset.comp || item.matches('.qzNavAssetHoverBtn')) return;
    event.stopPropagation();
    if (!this.pageloaded || this.pageEditorLocked) return;
    qz_main.closeDialog?.();
    void this.drawThisComp(item.dataset.comp);
  },

  /** A picture is cropped, or with a component panned in its box, until the signal ends: when something else is selected, at the latest. */
  startCropMode(panningComponent: QZ_Component | null = null): AbortSignal {
    this.disableSelectMode();
    this.disableCropMode();
    this.pressing = panningComponent ? 'pan' : 'crop';
    this.panningComponent = panningComponent;
    this.cropping = new AbortController();
    this.selectorResize.renderNow();
    return AbortSignal.any([this.cropping.signal, this.lifetime]);
  },

  /** Leaves crop mode and panning mode. */
  disableCropMode(): void {
    if (!this.CROPMODE && !this.PANNINGMODE) return;
    this.pressing = '';
    this.panningComponent = null;
    this.cropping?.abort();
    renderSoon(this.selectorResize);
    this.updateFullSettings();
    this.updateQuickSettings();
  },
} satisfies ThisType<WritableEditor>;

function leaveModes(editor: EditorController): void {
  for (const { mode } of editor.features) if (mode?.isOn(editor)) mode.leave(editor);
}
