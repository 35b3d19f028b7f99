import type { Box, Point } from '#common/utils/geometry.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { withOperations } from '#common/with-operations.ts';
import { EditorController } from '#editor/canvas/EditorController.ts';
import type { Keys, KeyTables } from '#editor/canvas/input/keyboard.ts';
import { keysWhileViewing } from '#editor/canvas/input/keys.ts';
import { contentBox } from '#editor/canvas/view/canvas.ts';
import type { WritableEditor } from '#editor/canvas/WritableEditor.ts';
import { noteValues } from '#editor/components/base/note-values.ts';
import { isGroup, type Owner } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { ViewportPlace } from '#editor/store/last-view.ts';
import { BoardRights } from './BoardRights.ts';
import { flyingOperations } from './flying.ts';
import { InkOnDark } from './InkOnDark.ts';
import { type HeldId, playingOperations } from './playing.ts';
import { quickAddOperations } from './quick-add.ts';
import { boardTools, toolbarOperations, wasPinned } from './toolbar.ts';
import { boardWritingOperations, enlarge } from './writing.ts';

/** Runs the canvas of a whiteboard: what it does otherwise than the wireframing editor. Its own topics lie beside this file. */
export class BoardController extends withOperations(
  EditorController,
  toolbarOperations,
  flyingOperations,
  quickAddOperations,
  playingOperations,
  boardWritingOperations,
) {
  override readonly drawingKeys = { n: 'QZ_Note2', t: 'QZ_Text', r: 'QZ_Rectangle2', o: 'QZ_Circle2', a: 'QZ_Arrowa' };
  override readonly compShortcutNames = {
    QZ_Note2: 'Note',
    QZ_Text: 'Text',
    QZ_Rectangle2: 'Rectangle',
    QZ_Circle2: 'Circle',
    QZ_Ellipse2: 'Ellipse',
    QZ_Rhombus: 'Rhombus',
    QZ_Triangle2: 'Triangle',
    QZ_Line2: 'Line',
    QZ_Arrowa: 'Arrow',
  };
  override readonly startingValues: Readonly<Record<string, object>> = { QZ_Note2: noteValues() };
  override readonly revisionTime = 8000;
  override readonly autoSaveTime = 10_000;
  override readonly pictureTime = 10_000;
  /** A new board opens in the middle of it, so that most of what is drawn has positive places. The canvas goes on beyond it. */
  override readonly smallestPage = { width: 10_000, height: 10_000 };
  override readonly copyRoot = 'mindcovecopy';
  override opensFullPanel = false;
  override readonly hasMiniMode = false;
  override readonly leaveWarnings = {
    meeting: 'You are in a meeting on this board. If you leave now, you will leave the meeting.',
    reply: 'Veka is still working on a reply. If you leave this board now, the reply will be lost.',
    generation: 'AI is still generating on this board. If you leave now, the result will be lost.',
  };

  override readonly rights = new BoardRights(this);
  pinQuickToolBar = wasPinned();
  /** What was selected when play mode began; co-editors may change or delete it meanwhile. */
  playModeSelectedIds: readonly HeldId[] = [];
  playedFrom: ViewportPlace | null = null;
  /** The group that was being edited before playing. */
  playedGroup: string | null = null;
  readonly inkOnDark = new InkOnDark(this);

  override start(): void {
    super.start();
    this.inkOnDark.follow();
    document.addEventListener('visibilitychange', () => document.hidden && super.autoSaveFunc(), { signal: this.lifetime });
  }

  /** No timer writes a file of this machine, nor revisions into it; what is unsaved is put aside as a draft. */
  override autoSaveFunc(): void {
    if (!qz_main.FILEMODE) super.autoSaveFunc();
  }

  override autoSaveRevisionFunc(): void {
    if (!qz_main.FILEMODE) super.autoSaveRevisionFunc();
  }

  override get pageSize(): { readonly width: number; readonly height: number } {
    return this.smallestPage;
  }

  /** The canvas itself has the colour. White, with which a board starts, stands for that of the theme. */
  override changeBackgroundColor(): void {
    const { page, canvas } = this;
    const color = (page?.overrideBackground ? page.backgroundColor : qz_main.gridController?.backgroundColor) ?? '#ffffff';
    const isPaper = ['transparent', '#ffffff'].includes(color.toLowerCase()) || !CSS.supports('color', color);
    page?.frames?.followBackground(color);
    canvas.holder.classList.toggle('is-transparent', color === 'transparent');
    document.documentElement.style.setProperty('--qz-board-canvas-bg', isPaper ? 'var(--qz-board)' : color);
    // What shows of a large page while that is read follows the board too.
    this.inkOnDark.readBoard();
  }

  /** The tools stand at the foot of the board. */
  override get clearHeight(): number {
    return this.canvas.holder.clientHeight - (this.rights.mayAdd ? 64 : 0);
  }

  /** All that was drawn; of an empty board its middle. */
  override get boxToFit(): Box {
    const { page, smallestPage } = this;
    if (page && page.boxes.length > 0) return contentBox(page);
    return { x: smallestPage.width / 2, y: smallestPage.height / 2, width: 0, height: 0 };
  }

  override showPageStart(): void {
    if (this.viewportStateController.restore()) this.viewportStateController.showBeginning();
  }

  override showFirstPage(): void {
    this.focusItemsFromURL();
  }

  override get keepsView(): boolean {
    return true;
  }

  /** Viewers move about on a board, so nothing is fitted for them. */
  override fitForViewing(): void {}

  /** A board has no edge. */
  override keepOnPage(place: Point): Point {
    return place;
  }

  override click(event: PointerEvent, item: Owner | null): void {
    super.click(event, item);
    const isAdding = event.shiftKey || event.ctrlKey || event.metaKey;
    if (item && !isGroup(item) && !isAdding) item.takeClick?.(event);
  }

  override startWith(component: QZ_Component, values: object): void {
    super.startWith(component, values);
    // A heading keeps the size of its style.
    if (component.NAME === 'QZ_Note2' || (component.NAME === 'QZ_Text' && !('fontSize' in values))) enlarge(component, this.SCALE);
  }

  override editText(event?: MouseEvent): void {
    super.editText(event);
    this.placeCaret(event);
  }

  /** Writes a letter in what is selected, if that holds a text. */
  override writeLetter(event: KeyboardEvent): boolean {
    return this.takeLetter(event);
  }

  /** Whether a letter would be written now, so that it can also be one of an input method. */
  override get takesLetters(): boolean {
    return this.isLetterForText;
  }

  override writeBeside(component: QZ_Component, way: 1 | -1): void {
    this.writeNextNote(component, way);
  }

  override isOnPaper(target: Element): boolean {
    return this.canvas.holder.contains(target);
  }

  /** Places a component. In play mode it is not selected, as nothing is. */
  override placeComponent(component: QZ_Component, place: Readonly<Point>, isDrawn = false, besides?: () => void): void {
    if (this.isEditing) super.placeComponent(component, place, isDrawn, besides);
    else this.loadNewComponent(component, place.x + component.width / 2, place.y + component.height / 2);
  }

  /** A board is played where a wireframe is previewed. */
  override playPage(): void {
    this.enterPlayMode();
  }

  /** The tools stay while the board is played. */
  override mayDraw(): boolean {
    return super.mayDraw() || (this.PLAYMODE && this.isViewing && !this.pageEditorLocked && this.rights.mayAdd);
  }

  /** Whether a press scrolls the board, as a drag on its background does in play mode. */
  override isPanning(event: PointerEvent): boolean {
    const isOnBackground = !(event.target as Element).closest('.qzWFCompCls, .editor-sketch, button');
    const isForTool = this.compMode || qz_main.drawController?.DRAWMODE;
    return super.isPanning(event) || (this.isViewing && event.button === 0 && isOnBackground && !isForTool);
  }

  /** Selects nothing while the board is played, whatever has just been added. */
  override selectItems(items: readonly Owner[]): void {
    super.selectItems(this.PLAYMODE ? [] : items);
  }

  override enterFocusMode(component: QZ_Component): Promise<void> {
    this.viewportStateController.save();
    return super.enterFocusMode(component);
  }

  /** No panel comes back by itself: the board has the whole window. */
  override showNavBar(): void {
    this.disableSelectMode();
    this.formAddressHash();
  }

  override closeAllSettings(): void {
    super.closeAllSettings();
    void qz_main.pinController?.leaveDialog();
  }

  /** The full panel then opens for every selection, until it is put away. */
  override showAdvancedSettings(this: WritableEditor): void {
    this.opensFullPanel = this.viewAdvancedSetting = !this.viewAdvancedSetting;
    this.showQuickSettings = true;
    this.openSetting(this.lastQuickSetting?.items ?? this.selectedItems);
  }

  override quickTools(items: readonly Owner[]): unknown {
    return [super.quickTools(items), boardTools(this, items)];
  }

  override get selectionMenu(): MenuItem[] {
    return [...super.selectionMenu, 'line', this.pinItem];
  }

  override get pageMenu(): MenuItem[] {
    return [...super.pageMenu, 'line', this.pinItem];
  }

  /** No key turns the pages of a board. */
  override get keys(): KeyTables {
    const { always, ...others } = super.keys;
    return { ...others, viewing: keysWhileViewing, always: { ...always, ...stayingHere } };
  }
}

/** A board has neither top nor end: the browser would scroll far away from all that is drawn. */
const stayingHere: Keys = { Home: () => {}, End: () => {}, 'Ctrl+Home': () => {}, 'Ctrl+End': () => {} };
