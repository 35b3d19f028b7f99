import './library-panel.css';
import { nothing } from 'lit';
import { tellProblem } from '#common/problems.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { confirm } from '#common/widgets/questions.ts';
import { isRecord } from '#contract/plain-data.ts';
import { runGesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_FramePaletteTemplates, type TemplatedFrame, takesTemplates } from '../../canvas/project/frame-templates/FrameTemplates.ts';
import { allTemplates, hasLibrary, type LibraryFrame, type PaletteConfig } from '../../components/base/library-frame.ts';
import type {
  LibraryConfig,
  LibraryItem,
  LibraryPack,
  LibraryPage,
  LibraryProvider,
  LibraryRequest,
  LibraryTab,
} from '../../components/library/LibraryProvider.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { renderSoon } from '../../model/render-queue.ts';
import { carryItem } from './carry-item.ts';
import { LibraryBrowser, type Shop } from './LibraryBrowser.ts';
import { LibraryView } from './LibraryView.ts';
import { uncover } from './place-panel.ts';
import { ensureProvider } from './providers.ts';
import { isTemplate, listTemplates, templatesTab, templatesTabId } from './templates-tab.ts';
import { recordUse, usedItems, withUsed } from './usage.ts';

/** In pixels, with the gaps beside it. */
const ownWidth = 286;

/** The library panel, `qz_main.framePaletteController`: bound to one frame, it lists what can go into it. */
export class QZ_FramePaletteController implements Shop {
  /** The frame that the panel is open for. */
  comp: LibraryFrame | null = null;
  config: LibraryConfig | undefined;
  provider: LibraryProvider | undefined;
  palette: PaletteConfig | undefined;
  /** The frame whose provider is on its way. */
  awaited: PaletteConfig | undefined;
  readonly browser = new LibraryBrowser(this);
  private readonly view: LibraryView;
  /** The category of templates that showed last, by the name of the provider. */
  private readonly templatePacks = new Map<string, string>();
  /** The frame that was last given a template here, and what it held then. */
  private tried: { readonly comp: object; readonly content: string } | undefined;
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

  /** Whether the panel lies over the canvas, as on a board; elsewhere it has the place of the panel at the left. */
  get isFloating(): boolean {
    return qz_main.IDEAMODE === true;
  }

  get title(): string {
    return (this.awaited ?? this.comp?.getPaletteConfig())?.title ?? '';
  }

  /** Opens the library of a frame: at a pack, or where this frame had it open last. */
  async open(comp: LibraryFrame, packId?: string): Promise<void> {
    const palette = hasLibrary(comp) ? comp.getPaletteConfig() : undefined;
    if (!palette?.provider || !this.mayFill(comp)) return;
    const opening = ++this.opening;
    const wasOpen = this.isOpen();
    if (!wasOpen && this.isFloating) this.makeRoom();
    this.awaited = palette;
    this.editor.redraw();
    this.redraw();
    const provider = await ensureProvider(palette.provider).catch(() => undefined);
    const config = await Promise.resolve(provider?.config(comp)).catch(() => undefined);
    // A brand's logos go into whatever takes pictures.
    const brand =
      config && 'addPictureFromPalette' in comp ? await (await this.editor.use('brandKitController'))?.palettePack() : undefined;
    // The panel waits for templates when they were asked for.
    const templatesAlways = config?.templatesAlways || packId === allTemplates;
    const templates = config && (await templatesTab(comp, { ...config, templatesAlways }, this.templatePacks.get(palette.provider)));
    // Without templates, the pieces are what one can begin with.
    const hasPack = templates !== undefined || packId !== allTemplates;
    if (opening !== this.opening) return;
    this.awaited = undefined;
    if (!config) display_ActionIndicator('The library could not be loaded. Try again');
    if (provider && config)
      this.openWithProvider({ comp, provider, palette, config: withPack(config, brand), templates }, hasPack ? packId : undefined);
    if (!this.comp) this.giveRoomBack();
    this.editor.redraw();
    this.redraw();
    // Later the user may be about to click what would move.
    if (!wasOpen) requestAnimationFrame(() => this.fitWorkspace());
  }

  /** The sidebar of the workspace steps aside for the panel, and comes back after it. */
  private fitWorkspace(): void {
    if (!this.isFloating) return;
    if (this.comp) uncover(this.comp.element, this.view.element, this.editor.canvas.holder);
    qz_main.sidebarController?.fitCanvas();
  }

  close(): void {
    if (!this.isOpen()) return;
    this.opening++;
    this.browser.stop();
    this.comp = null;
    this.config = undefined;
    this.provider = undefined;
    this.palette = undefined;
    this.awaited = undefined;
    this.tellToolbars();
    this.giveRoomBack();
    this.editor.redraw();
    requestAnimationFrame(() => this.fitWorkspace());
  }

  /** The user has asked for a panel at the left. */
  giveWay(): void {
    if (!this.isFloating) this.close();
  }

  private giveRoomBack(): void {
    if (this.foldedSide && !this.editor.sidebarShow) this.editor.openNavBarContent(this.foldedSide);
    this.foldedSide = '';
  }

  /** Two panels side by side may leave the canvas less than half of the window. */
  private makeRoom(): void {
    const { editor } = this;
    const isCramped = editor.canvas.holder.offsetWidth - ownWidth < innerWidth / 2;
    this.foldedSide = editor.isSideFloating || !isCramped ? '' : editor.currentNavBarEditorShown;
    if (this.foldedSide) editor.openNavBarContent('');
  }

  /** The frame remembers another pack now, which did not come from here. */
  syncIfOpen(comp: LibraryFrame): void {
    if (comp === this.comp && comp.getPaletteConfig().savedPack !== this.browser.pack) void this.open(comp);
  }

  /** What it lists besides its own has changed, such as the logos of a brand. The user stays where they are in it. */
  async refresh(): Promise<void> {
    const { comp, browser } = this;
    if (!comp) return;
    const { search, pack } = browser;
    await this.open(comp, pack);
    if (comp === this.comp && search) browser.type(search);
  }

  private openWithProvider({ templates, ...bound }: Bound, packId?: string): void {
    Object.assign(this, bound);
    const { config, palette } = bound;
    const { savedPack, savedTab } = palette;
    const has = ({ packs }: LibraryTab) => packs.some(({ id }) => id === savedPack);
    const [first, ...others] = config.tabs;
    const tabs = [first, templates, ...others]
      .filter((tab) => tab !== undefined)
      .map((tab) => (savedPack && has(tab) ? { ...tab, savedPack } : tab));
    // A pack that was asked for opens its tab; otherwise the user comes back to the tab where they were.
    const last = tabs.find(({ id }) => id === savedTab);
    this.browser.start(tabs, savedTab, packId || (!last || has(last) ? savedPack : ''));
    this.tellToolbars();
  }

  /** Redraws the toolbars, whose buttons show whether the panel is open for the selected frame. */
  private tellToolbars(): void {
    this.editor.updateQuickSettings();
    this.editor.updateFullSettings();
  }

  /** Whether the user may add to the frame: viewers have no use for the library. */
  private mayFill(comp: LibraryFrame): boolean {
    return this.editor.rights.mayAdd && comp.onPage === this.editor.page;
  }

  // What the window tells

  /** Drawn with the window. */
  part(): unknown {
    // The frame may have gone, by whomever.
    if (this.comp && !this.mayFill(this.comp)) queueMicrotask(() => this.followView());
    // The library hides while the user comments, and is open again afterwards.
    return this.isOpen() && this.editor.CURRENTMODE !== 'comment' && this.isWanted ? this.view.element : nothing;
  }

  /** The panel whose place it has comes back while something else is worked on. */
  private get isWanted(): boolean {
    const { comp, editor } = this;
    if (this.isFloating || this.awaited || !comp || editor.inside === comp) return true;
    const { frames } = editor.page ?? {};
    return editor.selectedItems.some((item) => item === comp || (!isGroup(item) && (frames?.ownerOf(item) as object | undefined) === comp));
  }

  /** Another frame that is selected has its own library here. */
  followSelection(): void {
    const [item, other] = this.editor.selectedItems;
    if (this.comp && item !== this.comp && !other && hasLibrary(item)) void this.open(item);
    if (this.comp && !this.isFloating) this.editor.redraw();
    this.followView();
  }

  /** Closes the library when its frame is gone, or when the user may no longer fill it. */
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
    const { pack, query, tab, allPacks } = request;
    if (tab === templatesTabId && config.templates)
      return listTemplates(config.templates, takesTemplates(comp) ? comp.getTemplateSize?.() : null, request);
    if (this.browser.tab.hasColors) {
      const page = await provider.list(comp, request);
      return { ...page, items: [...(qz_main.brandKitController?.colourCards(query) ?? []), ...page.items] };
    }
    const ofBrand = tab === config.tabs[0]?.id && !request.next ? (qz_main.brandKitController?.paletteItems(comp, query) ?? []) : [];
    if (pack === brandPackId && !allPacks) return { items: ofBrand };
    if (allPacks && ofBrand.length > 0) {
      const page = await provider.list(comp, request);
      return { ...page, items: [...ofBrand.map((item) => ({ ...item, group: item.group || 'Brand' })), ...page.items] };
    }
    const isLeading = !query && pack === config.leadingPack;
    if (!isLeading && (query || pack !== config.usedPack)) return provider.list(comp, request);
    const common = (await provider.commonItems?.(comp)) ?? [];
    if (isLeading && config.usedPack) return { items: common };
    const drawn = await provider.usedItems?.(usedItems(palette.provider).map(({ payload }) => payload));
    return { items: withUsed(palette.provider, common, { isAlone: !isLeading, ...(drawn && { drawn }) }) };
  }

  /** Asks before a template replaces what is there, unless that comes from another template that the user has just tried. */
  private async mayReplace(comp: TemplatedFrame): Promise<boolean> {
    const content = contentOf(comp);
    if (!content || (comp === this.tried?.comp && content === this.tried.content)) return true;
    return confirm('Replace what is there with this template?', { action: 'Replace' });
  }

  /** Puts an item into the frame: at a point of the page, or where the user sees it. */
  async take(item: LibraryItem, at?: Readonly<Point>): Promise<void> {
    const { comp, provider, palette, editor } = this;
    editor.closeCompMode();
    if (!comp || !provider || !palette || !editor.isHandlingPointer || !this.mayFill(comp)) return;
    if (isTemplate(item.payload)) {
      if (takesTemplates(comp) && (await this.mayReplace(comp))) {
        await QZ_FramePaletteTemplates.use(comp, item.payload.template);
        this.tried = { comp, content: contentOf(comp) };
      }
      return;
    }
    if (isOfBrand(item.payload)) {
      await qz_main.brandKitController?.handlePaletteItem(comp, item.payload, at);
      return;
    }
    const { hasColors } = this.browser.tab;
    try {
      await provider.place(comp, item.payload, at);
      if (!hasColors) recordUse(palette.provider, item);
    } catch (error) {
      tellProblem(error);
    }
  }

  press(event: PointerEvent, item: LibraryItem): void {
    const { comp, editor } = this;
    editor.closeCompMode();
    if (event.button !== 0 || !comp || !editor.isHandlingPointer) return;
    runGesture(event, editor.lifetime, () => carryItem(editor, comp, this.config?.dropHint, (at) => this.view.take(item, at)));
  }

  /** Opens the form with which the staff add the frame to the templates, or change one that is listed. */
  async curate(item?: LibraryItem): Promise<void> {
    const { comp, config, editor, browser } = this;
    if (!config?.templates || !takesTemplates(comp)) return;
    const { openCuratorForm } = await import('./curator-form.ts');
    const template = item && isTemplate(item.payload) ? item.payload.template : undefined;
    if ((await openCuratorForm(editor, comp, config.templates, template)) && comp === this.comp) void this.open(this.comp, browser.pack);
  }

  tabChosen(tab: string): void {
    this.comp?.rememberPaletteTab?.(tab);
  }

  packChosen(pack: string, tab: string): void {
    if (tab === templatesTabId && this.palette) this.templatePacks.set(this.palette.provider, pack);
    else this.comp?.rememberPalettePack?.(pack, tab);
  }
}

const contentOf = (comp: TemplatedFrame): string => JSON.stringify(comp.getTemplatePage?.() ?? '').replace(/^""$/, '');

const brandPackId = 'brand';

const isOfBrand = (payload: unknown): payload is { brandKit: string } => isRecord(payload) && 'brandKit' in payload;

/** The first tab has it, after the pack that leads. */
function withPack(config: LibraryConfig, pack: LibraryPack | undefined): LibraryConfig {
  const [first, ...others] = config.tabs;
  if (!pack || !first) return config;
  return { ...config, tabs: [{ ...first, packs: [...first.packs.slice(0, 1), pack, ...first.packs.slice(1)] }, ...others] };
}

interface Bound {
  readonly comp: LibraryFrame;
  readonly provider: LibraryProvider;
  readonly palette: PaletteConfig;
  readonly config: LibraryConfig;
  readonly templates: LibraryTab | undefined;
}

declare global {
  interface QZ_Main {
    framePaletteController?: QZ_FramePaletteController;
  }
}
