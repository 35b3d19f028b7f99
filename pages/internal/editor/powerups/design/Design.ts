import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { LibraryTaker } from '../../features/images/placing.ts';
import './design.css';
import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import type { ColorRoles } from '#contract/brand-kits.ts';
import {
  beforeFirst,
  cleanDoc,
  covers,
  type DesignDocument,
  type DesignElement,
  type DesignPage,
  designChanges,
  designForm,
  hasIds,
  PRESETS,
  pageOf,
  preset,
  type SizePreset,
  saveForm,
  sizeCalled,
} from '#contract/powerups/design.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { uprightBox } from '#editor/model/box-around.ts';
import { keepingCorner } from '#editor/model/fit.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { LeftWriting } from '#editor/model/QZ_Component.ts';
import type { Stage } from '#stage/Stage.ts';
import { withProperties } from '../../components/base/kind.ts';
import { type PaletteConfig, rememberQuietly } from '../../components/base/library-frame.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import { picturesInStore } from '../base/pictures.ts';
import { Drawing } from '../stage/Drawing.ts';
import type { TitledSection } from '../stage/Sections.ts';
import { removeBackground } from './asking.ts';
import { DesignCanvas } from './DesignCanvas.ts';
import { DesignPictures } from './DesignPictures.ts';
import { fitTextHeights } from './drawing/text/layout.ts';
import type { PageFormat } from './formats.ts';
import type { LibraryPiece } from './library/builders.ts';
import { picker } from './picker.ts';
import { sizeOnBoard } from './size-on-board.ts';
import type { Recoloring } from './themes/without-card.ts';

const stored = { text: '', lastLibraryPack: '' };

interface LeftOnPage extends LeftWriting {
  readonly page: string | undefined;
}

/** What is drawn on pages, by hand: a design, and a video, whose pages are its scenes. */
export abstract class Design extends withProperties(Drawing<DesignDocument, typeof designChanges>, stored) implements LibraryTaker {
  abstract override readonly kindIcon: IconName;
  readonly changes: typeof designChanges = designChanges;
  /** The sizes that it is offered in. */
  readonly presets: readonly SizePreset[] = PRESETS;
  /** What fills the library panel beside it. */
  protected readonly libraryProvider: string = 'design';
  /** What its pages are called. */
  readonly pageTitle: string = 'Page';
  protected override readonly form = designForm;
  readonly canvas = new DesignCanvas();
  readonly pictures = new DesignPictures(this);
  /** The page that the user of this window has turned to, and the one that was stored then. */
  private turned: { readonly to: string; readonly from: string | undefined; readonly isWatched?: boolean } | undefined;

  /** The pages when the one that this window shows was last there. */
  private lastOrder: readonly string[] = [];
  /** The change of colours by the last colour card of this window. */
  private recoloring: Recoloring | undefined;
  /** The tab of the library panel that showed last. */
  private lastLibraryTab = '';
  /** The page that the stored text shows. */
  private storedPage: string | undefined;

  /** Reads any value as a document of this kind. */
  protected clean(value: unknown): DesignDocument {
    return cleanDoc(value);
  }

  /** Every window shows a page of its own; the stored one is where somebody has changed something last. What is watched begins at its first. */
  protected read(value: unknown): DesignDocument {
    const document = this.clean(value);
    const { turned, presence } = this;
    const stored = pageOf(document)?.id;
    this.storedPage = stored;
    if (this.isWatched) {
      const at = turned?.isWatched ? this.placeOf(turned.to, document.pages) : 0;
      document.page = Math.max(0, at);
      return document;
    }
    const isKept = presence.isInUse || stored === turned?.from || stored === turned?.to;
    const at = isKept && turned ? this.placeOf(turned.to, document.pages) : -1;
    if (at >= 0) document.page = at;
    return document;
  }

  /** The index of a page. For one that is gone it is that of a neighbour, so that a user who works inside stays near. */
  private placeOf(id: string, pages: readonly DesignPage[]): number {
    const ids = pages.map((page) => page.id);
    if (ids.includes(id)) this.lastOrder = ids;
    else if (!this.presence.isInUse) return -1;
    const { lastOrder } = this;
    const was = lastOrder.indexOf(id);
    const near = [id, ...lastOrder.slice(0, Math.max(0, was)).reverse(), ...lastOrder.slice(was + 1)];
    return ids.indexOf(near.find((each) => ids.includes(each)) ?? '');
  }

  get page(): DesignPage | undefined {
    return this.document && pageOf(this.document);
  }

  /** Nobody has chosen a size yet. */
  isBlankState(): boolean {
    return this.page === undefined;
  }

  override get hasOwnColors(): boolean {
    return this.page !== undefined;
  }

  /** The one that its page was made for, or that has the same size. */
  get format(): SizePreset | undefined {
    return this.page && this.formatOf(this.page);
  }

  formatOf(page: DesignPage): SizePreset | undefined {
    const isSized = (each: SizePreset | undefined) => each?.w === page.w && each.h === page.h;
    const picked = preset(this.document?.preset);
    return isSized(picked) ? picked : this.presets.find(isSized);
  }

  /** What one without a name is called, also as a file. */
  protected get unnamed(): string {
    return this.kindTitle;
  }

  override getFrameTitle(): string {
    return this.text || this.format?.label || this.unnamed;
  }

  protected content(document: DesignDocument): unknown {
    const page = pageOf(document);
    this.anchor(page);
    if (!page) this.closeStage();
    else if (this.presence.isInUse && !this.isReadonly && !this.stage) void this.openStage();
    if (this.stage) this.stage.show(document);
    else this.drawPage(page);
    return html`${this.titleBar.draw(this.titleTools())}<div class="powerup-drawing">${page ? this.drawing() : picker(this)}${this.stage?.tools ?? nothing}</div>`;
  }

  /** The page that shows, and what lies over it for all. */
  protected drawing(): unknown {
    return this.canvas.svg;
  }

  /** The tools at the end of the title bar. */
  protected titleTools(): unknown {
    return nothing;
  }

  /** Further ways to begin, below the sizes. */
  startTools(): unknown {
    return nothing;
  }

  drawPage(page: DesignPage | undefined, skip?: ReadonlySet<string>): void {
    this.canvas.draw(page, (until) => this.wait(until), skip);
  }

  /** Only these elements of the page have changed. */
  drawSome(elements: readonly DesignElement[]): void {
    this.canvas.drawSome(elements);
  }

  /** Shows another page in this window alone. It is stored with the next change. */
  goPage(id: string): void {
    if (id === this.page?.id) return;
    this.stage?.writing.end();
    this.stage?.selection.select([]);
    this.turnTo(id);
  }

  /** An empty one, or a copy with all that is being written. */
  addPage(duplicate = false): void {
    this.stage?.writing.end();
    this.change('addPage', { duplicate });
  }

  deletePage(): void {
    this.stage?.writing.end();
    this.change('deletePage');
  }

  private turnTo(id: string | undefined): void {
    this.turned = id === undefined ? undefined : { to: id, from: this.storedPage, isWatched: this.isWatched };
    this.readAnew();
    this.render('esize');
  }

  /** The page may have been deleted, and at rest the window follows those who change something. */
  private anchor(page: DesignPage | undefined): void {
    if (this.turned?.to === page?.id) return;
    this.turned = this.presence.isInUse && page ? { to: page.id, from: page.id } : undefined;
  }

  /** Stores texts as high as they are drawn, for programs that read the document. */
  protected override bringUpToDate(_name: keyof typeof designChanges, document: DesignDocument): void {
    fitTextHeights(pageOf(document) ?? { els: [] });
  }

  protected override followChange(_name: keyof typeof designChanges, document: DesignDocument): void {
    const page = pageOf(document);
    if (!page || page.id === this.turned?.to) return;
    this.turned = { to: page.id, from: page.id };
    this.readAnew();
  }

  /** What is stored has the proportions of the stored page, whichever shows in this window. */
  override followEdit(changed: ReadonlySet<string>): void {
    const { document, esize } = this;
    const page = document?.pages.find(({ id }) => id === this.storedPage);
    if (!page || !(changed.has(this.mergedTexts[0]) || changed.has('esize'))) return;
    const size = sizeOnBoard(page, esize);
    if (size.width === esize.width && size.height === esize.height) return;
    keepingCorner(this, () => {
      this.esize = size;
    });
  }

  private get ownSize(): Required<ContentSize> {
    const page = this.turned && this.page;
    return page && page.id !== this.storedPage ? sizeOnBoard(page, this.esize) : this.esize;
  }

  /** Another page may have other proportions. */
  override get outerBox(): Box {
    return uprightBox(this);
  }

  override get width(): number {
    return this.ownSize.width;
  }

  override set width(width: number) {
    super.width = width;
  }

  override get height(): number {
    return this.ownSize.height;
  }

  override set height(height: number) {
    super.height = height;
  }

  /** The handles keep the proportions. */
  get maintainSize(): boolean {
    return this.page !== undefined;
  }

  /** A double click on an empty place for a picture asks for that at once. */
  override openEditor(editor?: EditorController, event?: ScreenPoint): void {
    const at = editor && event && this.page ? this.toDrawing(editor.canvas.toPage(event, editor.SCALE)) : undefined;
    const slot = at && !this.isReadonly && this.pictures.slotAt(at);
    super.openEditor(editor, event);
    if (slot) void this.pictures.pick([slot.id]);
  }

  override startInteract(): void {
    // From now on others may work on another page.
    this.turnTo(this.page?.id);
    // Not only in the next frame: the keys that follow are for what is on the page.
    if (!this.isReadonly) void this.openStage();
  }

  override stopInteract(): void {
    const { page, turned } = this;
    // What is being written belongs to the page that shows, whichever others have changed last.
    if (page) this.turned = { to: page.id, from: this.storedPage };
    this.closeStage();
    // From now on that one shows, which the next change is made to.
    this.turned = turned;
    this.readAnew();
    this.render('esize');
  }

  /** Names the open page, too, so that a user who writes there goes on. */
  override handOver(): LeftOnPage | undefined {
    const left = super.handOver();
    return left && { ...left, page: this.page?.id };
  }

  override continueWriting(left: LeftOnPage): Promise<void> {
    if (left.page !== undefined) this.goPage(left.page);
    return super.continueWriting(left);
  }

  protected async openStage(): Promise<void> {
    const open = await holdKeysFor(this.loadStage());
    if (this.stage || !this.presence.isInUse || !this.page) return;
    this.takeStage(open());
  }

  /** What opens the stage with all that stands around it. */
  protected async loadStage(): Promise<() => Stage<DesignDocument>> {
    const { openDesign } = await import('./open-design.ts');
    return () => openDesign(this);
  }

  takePicture(image: QZ_Image, at: Point): boolean {
    if (this.isReadonly || !this.page) return false;
    this.presence.enter();
    void this.pictures.add(image, this.toDrawing(at));
    return true;
  }

  /** Adds a picture from the library beside the design, or from a brand kit; `x` and `y` are a point of the board. */
  addPictureFromPalette(image: QZ_Image, x?: number, y?: number): void {
    if (this.isReadonly) return;
    this.presence.enter();
    void this.pictures.add(image, this.placeFor(x, y), 0.2);
  }

  /** "poster" names a size: whoever looked for one goes on inside. */
  override beginAs(words: string): void {
    const size = sizeCalled(words, this.presets);
    if (!size || this.page) return;
    this.beginWith({ w: size.w, h: size.h, preset: size.key });
    this.presence.enter();
  }

  /** The first page, which the user sees whole. */
  beginWith(format: PageFormat): void {
    this.change('resizePage', format);
    if (!this.editor.focusMode) this.editor.showAll([this]);
  }

  /** What is added to a design without a page begins with the first size. */
  ensurePage(): void {
    if (!this.page) this.change('resizePage', this.presets[0] as SizePreset);
  }

  /** A piece of the library, about a point of the board, or at a free place that the user sees of the design. One without a page begins with one. */
  async addFromPalette(key: string, x?: number, y?: number): Promise<void> {
    if (!key || this.isReadonly) return;
    this.presence.enter();
    const at = this.placeFor(x, y);
    const [piece, { putPiece }] = await Promise.all([this.findPiece(key), import('./library/put-piece.ts')]);
    if (piece) await putPiece(this, piece, at);
  }

  /** What the user points at on the board, as it shows now: the design may move while something for it is loaded. */
  private placeFor(x?: number, y?: number): Point | 'free' | undefined {
    return x === undefined || y === undefined ? 'free' : this.toDrawing({ x, y });
  }

  /** A piece of the library. */
  protected async findPiece(key: string): Promise<LibraryPiece | undefined> {
    return (await import('./library/catalogue.ts')).libraryItem(key);
  }

  /** Gives the page that shows the colours of a card, each to what it is there for. */
  async applyKitColors(card: ColorRoles): Promise<void> {
    if (this.isReadonly) return;
    this.presence.enter();
    const [{ recolored }, { withoutCard }] = await Promise.all([import('./themes/recoloring.ts'), import('./themes/without-card.ts')]);
    if (!this.onPage || this.isReadonly) return;
    this.stage?.writing.end();
    QZ_ChangeManager.edit([this], () => {
      this.ensurePage();
      if (!this.page) return;
      const before = this.recoloring ? withoutCard(this.page, this.recoloring) : this.page;
      const { bg, els } = recolored(before, card);
      this.change('setBackground', { bg });
      this.change('applyTheme', { els, withLocked: true });
      this.recoloring = { before, after: this.page };
    });
  }

  /** What the user has selected on the page. */
  get selected(): readonly DesignElement[] {
    const ids = new Set(this.stage?.selection.parts.map(({ id }) => id));
    return this.page?.els.filter(({ id }) => ids.has(id)) ?? [];
  }

  /** Sections of the properties that a kind built on this one has above ours; nothing selected stands for the page. */
  moreSections(_selected: readonly DesignElement[]): readonly TitledSection[] {
    return [];
  }

  /** Adds elements on top of all, or of the open group, and selects them; with `isBehind`, behind all but the ground. Answers their ids. */
  addElements(els: readonly DesignElement[], isBehind = false): readonly string[] {
    const { stage, page } = this;
    stage?.writing.end();
    const ground = page?.els.findLast((element) => covers(page, element));
    const above = isBehind ? ground?.id : stage?.selection.openGroup;
    const ids = this.change('addEls', { els, bottom: isBehind, ...(above && { above }) }) ?? [];
    this.select(ids);
    return ids;
  }

  getPaletteConfig(): PaletteConfig {
    return { provider: this.libraryProvider, title: this.getFrameTitle(), savedPack: this.lastLibraryPack, savedTab: this.lastLibraryTab };
  }

  rememberPalettePack(pack: string): void {
    rememberQuietly(this, 'lastLibraryPack', pack);
  }

  rememberPaletteTab(tab: string): void {
    this.lastLibraryTab = tab;
  }

  /** Puts a template in the place of the page that shows. A seed comes along with a new design, which the user has not gone into. */
  useTemplate({ page }: { readonly page?: unknown }, isSeed = false): void {
    if (!page || this.isReadonly) return;
    if (!isSeed) this.presence.enter();
    this.stage?.writing.end();
    this.change('useTemplate', { page });
  }

  /** The page that shows, for others; nothing for an empty one. */
  getTemplatePage(): DesignPage | undefined {
    return this.page?.els.length ? this.page : undefined;
  }

  /** The size that a template must have to fit. */
  getTemplateSize(): { w: number; h: number } | null {
    return this.page ? { w: this.page.w, h: this.page.h } : null;
  }

  /** The document for a template of the store; null when it stays as it is. */
  getStoreExportData(encodedData: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, encodedData, storeTemplateID);
  }

  removePictureBackground(id: string, src: string): Promise<void> {
    return removeBackground(this, id, src);
  }

  override firstText(_name: string, after: string): string | undefined {
    const document = this.readText(after);
    return document && this.form.write(beforeFirst(document));
  }

  override withIds(value: unknown): unknown {
    return value === undefined || hasIds(value) ? value : saveForm(this.clean(value));
  }

  override enter(layer: HTMLElement): void {
    shown.add(this);
    // Viewers begin at the first page, whichever was changed last.
    if (!this.turned && this.isReadonly && !this.isPicture) this.goPage(this.document?.pages[0]?.id ?? '');
    super.enter(layer);
  }

  override leaveLayer(): void {
    shown.delete(this);
    super.leaveLayer();
  }
}

const shown = new Set<Design>();

// Letters that were late are wider or narrower than those that stood in for them.
document.fonts.addEventListener('loadingdone', ({ fontfaces }) => {
  for (const design of shown) if (design.canvas.isWrittenIn(fontfaces)) design.redraw();
});
