import './library-panel.css';
import { nothing } from 'lit';
import { problemText } from '../../../common/problems.ts';
import type { Point } from '../../../common/utils/geometry.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { runGesture } from '../../../stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { hasLibrary, type LibraryFrame, type PaletteConfig } from '../../components/base/library-frame.ts';
import type { LibraryConfig, LibraryItem, LibraryPage, LibraryProvider, LibraryRequest } from '../../components/library/LibraryProvider.ts';
import { ensureProvider } from '../../components/library/providers.ts';
import { renderSoon } from '../../model/render-queue.ts';
import { Browser, type Shop } from './Browser.ts';
import { carryItem } from './carry-item.ts';
import { LibraryView } from './LibraryView.ts';
import { recordUse, withUsed } from './usage.ts';

/** The library panel, `qz_main.framePaletteController`: bound to one frame, it lists what can go into it. */
export class QZ_FramePaletteController implements Shop {
  /** The frame that the panel is open for. */
  comp: LibraryFrame | null = null;
  config: LibraryConfig | undefined;
  provider: LibraryProvider | undefined;
  palette: PaletteConfig | undefined;
  /** The frame whose provider is on its way. */
  awaited: PaletteConfig | undefined;
  readonly browser = new Browser(this);
  private readonly view: LibraryView;
  /** The side panel that has made room for it. */
  private foldedSide = '';
  /** Counts what opens and closes it: a step that comes late finds another number. */
  private opening = 0;

  constructor(readonly editor: EditorController) {
    this.view = new LibraryView(this);
  }

  isOpen(): boolean {
    return this.comp !== null || this.awaited !== undefined;
  }

  /** With a pack it opens there, and otherwise where this frame had it open last. */
  async open(comp: LibraryFrame, packId?: string): Promise<void> {
    const palette = hasLibrary(comp) ? comp.getPaletteConfig() : undefined;
    if (!palette?.provider || !this.mayFill(comp)) return;
    const opening = ++this.opening;
    if (!this.isOpen()) this.makeRoom();
    this.awaited = palette;
    this.editor.redraw();
    const provider = await ensureProvider(palette.provider).catch(problemText);
    if (opening !== this.opening) return;
    this.awaited = undefined;
    if (typeof provider === 'string') display_ActionIndicator('The library could not be loaded. Try again');
    if (typeof provider === 'object') this.openWithProvider(comp, provider, palette, packId);
    this.editor.redraw();
    this.redraw();
  }

  close(): void {
    if (!this.isOpen()) return;
    this.opening++;
    this.browser.stop();
    Object.assign(this, { comp: null, config: undefined, provider: undefined, palette: undefined, awaited: undefined });
    this.tellToolbars();
    if (this.foldedSide && !this.editor.sidebarShow) this.editor.openNavBarContent(this.foldedSide);
    this.foldedSide = '';
    this.editor.redraw();
  }

  /** Two panels side by side would leave the canvas too little. */
  private makeRoom(): void {
    const { editor } = this;
    this.foldedSide = editor.isSideFloating ? '' : editor.currentNavBarEditorShown;
    if (this.foldedSide) editor.openNavBarContent('');
  }

  /** The frame remembers another pack now, which did not come from here. */
  syncIfOpen(comp: LibraryFrame): void {
    if (comp === this.comp) void this.open(comp);
  }

  private openWithProvider(comp: LibraryFrame, provider: LibraryProvider, palette: PaletteConfig, packId?: string): void {
    const config = provider.config(comp);
    Object.assign(this, { comp, provider, palette, config });
    this.browser.start(config.tabs, palette.savedTab, packId || palette.savedPack);
    this.tellToolbars();
  }

  /** Their buttons show whether it is open for the frame that is selected. */
  private tellToolbars(): void {
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  /** Who only looks at the page has no use for it. */
  private mayFill(comp: LibraryFrame): boolean {
    return this.editor.canAdd && this.editor.EDITOR && comp.onPage === this.editor.page;
  }

  // What the window tells

  /** Drawn with the window. */
  part(): unknown {
    return this.isOpen() ? this.view.element : nothing;
  }

  /** Another frame that is selected has its own library here. */
  followSelection(): void {
    const [item, other] = this.editor.selectedItems;
    if (this.comp && item !== this.comp && !other && hasLibrary(item)) void this.open(item);
    this.followView();
  }

  /** It closes with its frame, and when the user may no longer fill it. */
  followView(): void {
    if (this.comp && !this.mayFill(this.comp)) this.close();
  }

  redraw(): void {
    renderSoon(this.view);
  }

  // What the browser asks

  async list(request: LibraryRequest): Promise<LibraryPage> {
    const { comp, provider, config, palette } = this;
    if (!comp || !provider || !config || !palette) return { items: [] };
    const { pack, query } = request;
    const isLeading = !query && pack === config.leadingPack;
    if (!isLeading && (query || pack !== config.usedPack)) return provider.list(comp, request);
    const common = (await provider.commonItems?.(comp)) ?? [];
    if (isLeading && config.usedPack) return { items: common };
    return { items: withUsed(palette.provider, common, { isAlone: !isLeading }) };
  }

  /** Puts an item into the frame: at a point of the page, or where the user sees it. */
  take(item: LibraryItem, at?: Readonly<Point>): void {
    const { comp, provider, palette } = this;
    if (!comp || !provider || !palette || !this.editor.isHandlingPointer || !this.mayFill(comp)) return;
    provider.place(comp, item.payload, at);
    recordUse(palette.provider, item);
  }

  press(event: PointerEvent, item: LibraryItem): void {
    const { comp, editor } = this;
    if (event.button !== 0 || !comp || !editor.isHandlingPointer) return;
    runGesture(event, editor.lifetime, () => carryItem(editor, comp, this.config?.dropHint, (at) => this.take(item, at)));
  }

  tabChosen(tab: string): void {
    this.comp?.rememberPaletteTab?.(tab);
  }

  packChosen(pack: string, tab: string): void {
    this.comp?.rememberPalettePack?.(pack, tab);
  }
}

declare global {
  interface QZ_Main {
    framePaletteController?: QZ_FramePaletteController;
  }
}
