import { holdKeysFor } from '#common/utils/keys.ts';
import type { Answered } from '#contract/ai/answers.ts';
import type { LibraryTaker } from '../../features/images/placing.ts';
import './wireframe.css';
import { html, nothing } from 'lit';
import { defaultFont, type FontChoice, fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { lastingAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import { encodedJSON } from '#contract/powerups/document.ts';
import { type ColorMode, type LookSpec, readWireframe, type Wireframe, type WireframePage } from '#contract/powerups/wireframe.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component, Resizes } from '#editor/model/QZ_Component.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { fill, withProperties } from '../../components/base/kind.ts';
import { type PaletteConfig, prototypeAction, rememberQuietly } from '../../components/base/library-frame.ts';
import {
  askForRendering,
  type Renderable,
  type RenderMessage,
  type RenderOptions,
  type RenderRequest,
  renderMessage,
} from '../../components/base/rendering.ts';
import { pictureItems } from '../base/ai-pictures.ts';
import type { ContentSize } from '../base/PowerUp.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import { Drawing } from '../stage/Drawing.ts';
import { fillWireframePictures, renderCopy } from './answers/pictures.ts';
import {
  pageIn,
  screenSize,
  sizeConstraint,
  wireframeAIData,
  wireframeConversionPrompt,
  wireframeModifyPrompt,
} from './answers/prompts.ts';
import { convertToPrototype, type PrototypeOptions, type PrototypeSource, prototypeSource } from './answers/prototype.ts';
import { takeWireframeAnswer } from './answers/take-wireframe-answer.ts';
import { emptyPictures, toldScreen } from './answers/told-screen.ts';
import { droppedPictureSize, paletteSize } from './arriving.ts';
import { screenChooser } from './chooser.ts';
import { DEVICE_LABELS, getSizeModeAfterSwitch } from './devices.ts';
import type { Added } from './document/adding.ts';
import { wireframeChanges } from './document/changes.ts';
import { withDefaultProps } from './document/merging.ts';
import { screenGround, type WireframeScreen } from './document/screen.ts';
import { deviceKey, device as deviceNamed, deviceOr, inset, type SizeMode, sizeMode } from './drawing/devices.ts';
import { storedForm } from './drawing/stored.ts';
import { readPageForm } from './import/page-form.ts';
import { arrangedScreen, arrangeScreen } from './layout/arrange.ts';
import { chooserSize, grownBy, keepFrame, needsLayout, type Setting } from './layout/frame-size.ts';
import { relayout } from './layout/relayout.ts';
import { type LookRiders, lookChanges } from './look.ts';
import { ScreenCanvas } from './ScreenCanvas.ts';
import { WordHeights } from './WordHeights.ts';

export { QZ_Wireframe_IDQuickSettings, QZ_Wireframe_IDSettings } from './panels.ts';

const wireframe = {
  wireframeData: '',
  wireTheme: 'outline',
  wireMode: 'light' as ColorMode,
  /** Empty for the theme's own. */
  wireAccent: '',
  device: 'phone',
  /** "blocks" draws bars in the place of words. */
  textStyle: 'theme' as 'theme' | 'blocks',
  /** Empty for the device's own. */
  sizeMode: '',
  /** The title that the user has given it. */
  text: '',
  /** The pack of widgets that the library showed last. */
  lastWidgetPack: '',
  isGoogleFontUsed: false,
  /** The default stands for the theme's own font. */
  fontType: defaultFont,
  ...fill(),
  borderColors: [''] as readonly string[],
  esize: { width: chooserSize.w, height: chooserSize.h + TITLEBAR },
};

const wireFontOf = (choice: FontChoice): string => (choice.fontType === defaultFont ? '' : fontFamilyOf(choice));

/** One screen of an application, in its device. */
export class QZ_Wireframe_ID
  extends withProperties(Drawing<Wireframe, typeof wireframeChanges, WireframeScreen>, wireframe)
  implements Renderable, LibraryTaker
{
  override readonly kindTitle = 'Wireframe';
  override readonly kindIcon = 'layout';
  /** The theme says what its colours and letters are, and its text is only a title. */
  override readonly hiddenControls = ['text', 'fillColors', 'fillType', 'fillAlpha', 'borderColors', 'fontType'];
  readonly mergedTexts = ['wireframeData'] as const;
  readonly changes = wireframeChanges;
  protected override readonly form = { ...encodedJSON, write: (document: unknown) => encodedJSON.write(storedForm(document as Wireframe)) };
  readonly canvas = new ScreenCanvas(
    (until) => this.wait(until),
    () => this.redraw(),
  );
  private readonly heights = new WordHeights(this);
  private opening: Promise<void> | undefined;
  private shown: AbortController | undefined;
  /** The tab of the library panel that showed last. */
  lastLibraryTab = '';

  /** A frame whose device says how large it is has no handles, and one that scrolls is as high as its content. */
  override get resizes(): Resizes {
    if (!this.isSizedByHand) return 'none';
    return this.getSizeMode() === 'scroll' ? 'width' : 'both';
  }

  protected read(value: unknown): Wireframe {
    return readWireframe(value);
  }

  override withIds(value: unknown): unknown {
    return withDefaultProps(value);
  }

  override withoutIds(value: unknown): unknown {
    return storedForm(value as Wireframe);
  }

  protected content(document: Wireframe): unknown {
    if (this.presence.isInUse) queueMicrotask(() => this.followScreen());
    this.heights.followDrawing();
    const inside = needsLayout(document) ? screenChooser(this) : this.drawing(document);
    return html`${this.titleBar.draw(viewerTools(this, this.isBlank, () => this.openExport()))}<div class="powerup-drawing">${inside}</div>`;
  }

  private drawing(document: Wireframe): unknown {
    if (this.stage) this.stage.show(document as WireframeScreen);
    else this.drawScreen(this.arranged(document));
    const { w, h } = this.canvas.size;
    // In focus mode one screen of it fits the window, and the rest scrolls.
    const sizes = `--w: ${w}; --h: ${h}; --screen: ${Math.min(h, Math.max(deviceOr(this.device).h, w / 2))}`;
    return html`<div class="wireframe-room" style=${sizes}>${this.canvas.svg}${this.stage?.tools ?? nothing}</div>`;
  }

  drawScreen(screen: WireframeScreen, moving?: ReadonlySet<string>): void {
    this.canvas.draw(screen, { blocks: this.textStyle === 'blocks', edit: this.stage !== undefined, ...(moving && { moving }) });
  }

  /** The screen as it shows: with all that follows from the document and from what the component keeps beside it. */
  arranged(document: Wireframe): WireframeScreen {
    return arrangedScreen(document, this.setting, this.wireLook);
  }

  protected override bringUpToDate(_name: string, document: Wireframe): void {
    const { size } = arrangeScreen(document, this.setting, this.wireLook);
    if (document.frame && this.getSizeMode() === 'free') document.frame = size;
  }

  /** A free frame grows with what is put beyond its edge. */
  protected override followChange(_name: string, { nodes }: Wireframe, before: Wireframe): void {
    if (this.getSizeMode() !== 'free' || needsLayout(before)) return;
    const { w, h } = grownBy(this.setting.hand, before.nodes, nodes, this.device);
    this.takeSize({ width: w, height: h + TITLEBAR });
  }

  // The size and the look

  get setting(): Setting {
    return { device: this.device, sizeMode: this.sizeMode, hand: { w: this.width, h: this.height - TITLEBAR } };
  }

  get wireLook(): LookSpec {
    return this.lookWith({});
  }

  /** The look that the frame has with other values of its properties. */
  lookWith(values: Readonly<Record<string, unknown>>): LookSpec {
    const { wireTheme, wireMode, wireAccent, fontType, isGoogleFontUsed } = this;
    const look = { wireTheme, wireMode, wireAccent, fontType, isGoogleFontUsed, ...values };
    return { theme: look.wireTheme, mode: look.wireMode, accent: look.wireAccent, font: wireFontOf(look) };
  }

  /** Empty for the theme's own. */
  getWireFont(): string {
    return wireFontOf(this);
  }

  getSizeMode(): SizeMode {
    return sizeMode(this.device, this.sizeMode);
  }

  /** The screens are light or dark by a setting of their own. */
  override get hasOwnColors(): boolean {
    return !this.isBlank;
  }

  private get isSizedByHand(): boolean {
    return (deviceOr(this.device).fluid === true || this.getSizeMode() === 'free') && !this.isBlank;
  }

  /** Nobody has chosen a screen yet. */
  get isBlank(): boolean {
    return this.document !== undefined && needsLayout(this.document);
  }

  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  protected override measure(): ContentSize {
    const { document, width, height } = this;
    if (!document) return { width, height };
    const { w, h } = this.arranged(document).size;
    return { width: w, height: h + TITLEBAR };
  }

  /** The size follows from the document alone. */
  override get neededSize(): ContentSize | undefined {
    return this.isFitted ? this.measure() : undefined;
  }

  /** A screen for another device; for an empty frame, its first one. */
  switchDevice(device: string): void {
    const { document, isReadonly, isBlank } = this;
    if (isReadonly || !document || !deviceNamed(device) || (device === this.device && !isBlank)) return;
    this.stage?.writing.end();
    const screen = isBlank ? { nodes: [] } : this.arranged(document);
    relayout(screen, device, this.wireLook);
    this.replace(screen, { device, sizeMode: isBlank ? '' : getSizeModeAfterSwitch(device, this.sizeMode) });
  }

  /** "phone screen" names a device: whoever looked for one goes on inside. */
  override beginAs(words: string): void {
    const wanted = words.toLowerCase().split(/\s+/);
    const [device] = Object.entries(DEVICE_LABELS).find(([, label]) => wanted.includes(label.toLowerCase())) ?? [];
    if (!device || !this.isBlank) return;
    this.switchDevice(device);
    this.editor.showBox(this);
    this.presence.enter();
  }

  setSizeMode(mode: string): void {
    const { document, isReadonly } = this;
    if (isReadonly || !document || mode === this.sizeMode) return;
    const screen = this.arranged(document);
    keepFrame(screen, sizeMode(this.device, mode));
    this.replace(screen, { sizeMode: mode });
  }

  /** Puts a document in the place of the present one and changes what goes with it, as one undo step. */
  private replace(document: Wireframe, values: Partial<typeof wireframe>): void {
    QZ_ChangeManager.edit([this], () => {
      Object.assign(this, values);
      if (document.frame) this.takeSize({ width: document.frame.w, height: document.frame.h + TITLEBAR });
      this.storeDocument(document);
    });
    if (this.presence.isInUse) this.startInteract();
  }

  lookChangesFrom(riders: LookRiders): { prop: string; value: unknown }[] {
    return lookChanges(this, riders);
  }

  // Working inside

  override startInteract(): void {
    if (!this.isReadonly && this.document && !this.isBlank) this.opening ??= this.openStage();
  }

  override stopInteract(): void {
    this.opening = undefined;
    this.closeStage();
  }

  /** An undo may take the screen from under who works on it, and a co-editor may bring it. */
  private followScreen(): void {
    if (this.isBlank) this.stopInteract();
    else if (this.presence.isInUse) this.startInteract();
  }

  protected async openStage(): Promise<void> {
    const { openWireframe } = await holdKeysFor(import('./open-wireframe.ts'));
    if (this.stage || !this.presence.isInUse) return;
    this.takeStage(openWireframe(this));
  }

  // What the library panel and the image library hand over

  getPaletteConfig(): PaletteConfig {
    return {
      provider: 'wireframe',
      title: this.getFrameTitle(),
      savedPack: this.lastWidgetPack || 'common',
      savedTab: this.lastLibraryTab,
      ...prototypeAction((frames) => this.convertFramesToPrototype(frames)),
    };
  }

  rememberPalettePack(pack: string): void {
    rememberQuietly(this, 'lastWidgetPack', pack);
  }

  rememberPaletteTab(tab: string): void {
    this.lastLibraryTab = tab;
  }

  /** Adds a widget at a place on the board, or in the middle of what shows of the screen. */
  addWidgetFromPalette(key: string, x?: number, y?: number, props?: Readonly<Record<string, unknown>>): void {
    if (key) this.add({ key, props }, x === undefined || y === undefined ? undefined : this.toScreen({ x, y }));
  }

  addPictureFromPalette(picture: Pick<QZ_Image, 'imageURL' | 'width' | 'height'>, x?: number, y?: number): void {
    const at = x === undefined || y === undefined ? undefined : this.toScreen({ x, y });
    this.add({ key: 'image', props: { src: picture.imageURL }, natural: paletteSize(picture) }, at);
  }

  /** Whether it takes a picture of the project's library that was dropped there. */
  takePicture(picture: QZ_Image, at: Readonly<Point>): boolean {
    if (this.isReadonly || !['', 'image', 'svg'].includes(picture.type)) return false;
    const place = this.toScreen(at);
    void droppedPictureSize(picture).then((natural) =>
      this.add({ key: 'image', props: { src: lastingAddress(picture.id) }, natural }, place),
    );
    return true;
  }

  /** Files of the clipboard join the library first. */
  async pastePictures(files: readonly File[], at?: Readonly<Point>): Promise<void> {
    const library = await this.editor.use('imageController');
    for (const stored of library?.addFiles(files, ['image']) ?? []) {
      const { image } = (await stored) ?? {};
      if (image) this.add({ key: 'image', props: { src: lastingAddress(image.id) }, natural: await droppedPictureSize(image) }, at);
    }
  }

  /** Loads again what was missing during an outage. */
  retryMissing(): void {
    this.canvas.retryMissing();
  }

  /** Puts a widget at a place of the frame and selects it, as one who works inside. */
  private add(added: Added, at?: Readonly<Point>): void {
    if (this.isReadonly) return;
    const near = this.middleInSight;
    this.presence.enter();
    this.stage?.writing.end();
    let id: string | undefined;
    QZ_ChangeManager.edit([this], () => {
      if (this.isBlank) this.switchDevice(this.device);
      id = this.change('addwidget', { ...added, x: at?.x, y: at?.y, near });
    });
    this.startInteract();
    if (id) this.select([id]);
  }

  /** A point of the board, as widgets see it. A frame without a screen is upright. */
  private toScreen({ x, y }: Readonly<Point>): Point {
    const ground = screenGround({ device: this.device, size: { w: 0, h: 0 } });
    return this.toDrawing({ x, y }) ?? { x: x - this.x + ground.x, y: y - this.y - TITLEBAR + ground.y };
  }

  /** Another screen in the place of this one, with all that it says of device, title and look. */
  useTemplate({ page }: { readonly page?: WireframePage } = {}, isSeed = false, sizeMode = ''): void {
    if (this.isReadonly || !page) return;
    if (!isSeed) this.presence.enter();
    const { title, theme, mode, accent, font, w, h, nodes } = page;
    const device = deviceKey(page.device, { ...(w && { w }), ...(h && { h }) }) ?? 'none';
    const look = this.lookChangesFrom({ wireTheme: theme, wireMode: mode, wireAccent: accent, wireFont: font });
    const values = {
      device,
      sizeMode,
      ...(title && { text: title }),
      ...Object.fromEntries(look.map(({ prop, value }) => [prop, value])),
    };
    this.replace(readWireframe({ nodes, device, ...(w && h && { frame: { w, h } }) }), values);
  }

  /** Takes a screen that came from elsewhere, as text or read; one without widgets leaves the present one. */
  applyImport(result: unknown): void {
    if (this.isReadonly) return;
    const page = readPageForm(result);
    if (page) this.useTemplate({ page });
    else display_ActionIndicator('Import failed: the file has no widgets', 5000);
  }

  async openImport(): Promise<void> {
    if (this.isReadonly) return;
    const { QZ_WireframeImportController } = await import('./import/ImportDialog.ts');
    await new QZ_WireframeImportController(this).open();
  }

  get exports(): Record<string, () => unknown> {
    return { 'Export…': () => this.openExport() };
  }

  /** People who may only look can do this too, as far as the owner lets anything be exported. */
  async openExport(): Promise<void> {
    if (!(await this.editor.use('exportController'))?.mayExport()) return;
    const { QZ_WireframeExportController } = await import('./export/ExportDialog.ts');
    await new QZ_WireframeExportController(this).open();
  }

  /** The screen for others; nothing for an empty one. */
  getTemplatePage(): WireframePage | undefined {
    const { document, text: title } = this;
    if (!document || document.nodes.length === 0) return undefined;
    const { frame, nodes } = storedForm(document);
    const { w, h } = frame && this.getSizeMode() !== 'free' ? frame : this.setting.hand;
    return { device: this.device, w, h, nodes, ...(title && { title }) };
  }

  /** The size that templates are to have; any, while there is no screen. */
  getTemplateSize(): { readonly w: number; readonly h: number } | undefined {
    if (this.isBlank) return undefined;
    const { fluid, w, h } = deviceOr(this.device);
    return fluid ? this.setting.hand : { w, h };
  }

  // What the AI makes of it

  get generating() {
    const hint = 'What is the screen for? (e.g. Booking a haircut)';
    const { isBlank, device } = this;
    return { noun: 'wireframe', hint, onlyCreates: isBlank, fields: isBlank ? {} : { device } };
  }

  /** An empty wireframe can be changed, too: that makes its first screen. */
  override get MODIFYAI(): boolean {
    return true;
  }

  override get CONVERTAI(): boolean {
    return !this.isBlank;
  }

  get moreForAI() {
    return this.isBlank ? [] : pictureItems(this, () => emptyPictures(this).length === 0);
  }

  /** The widgets as one reads them: their positions follow from the order. */
  override get generatedContent(): unknown {
    return toldScreen(this);
  }

  /** The whole wireframe, for programs that take all of it. */
  getAIData(): string {
    return wireframeAIData(this);
  }

  /** @public */
  getScreenSize(): { readonly w: number; readonly h: number } {
    return screenSize(this);
  }

  /** @public */
  getSizeConstraint(): string {
    return sizeConstraint(this);
  }

  override getModifyPrompt(prompt: string): string {
    return wireframeModifyPrompt(this, prompt);
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return wireframeConversionPrompt(this, prompt, toCompName);
  }

  /** @public */
  getReferenceData(): { readonly wireframeReference: WireframePage; readonly width: number; readonly height: number } | undefined {
    const page = pageIn(this);
    const look = { theme: this.wireTheme, mode: this.wireMode, accent: this.wireAccent };
    return page && { wireframeReference: { ...page, ...look }, width: page.w, height: page.h };
  }

  override sendGenText({ data }: Answered): void {
    const { isInUse } = this.presence;
    takeWireframeAnswer(this, data?.generatedwireframe);
    if (!isInUse) closeToolbarOf(this);
  }

  /** An empty frame asks at once what the screen is for. */
  openAIMenu(): void {
    const toolbar = askingToolbar(this.editor, [this]);
    if (this.isBlank) toolbar?.ask?.({ type: 'createai' });
    else toolbar?.openAIMenu?.();
  }

  /** Has pictures drawn for the places that have none. Answers whether there is something to draw. */
  fillImages(prompt?: string): boolean {
    return fillWireframePictures(this, prompt);
  }

  lastRenderOpts: RenderOptions | undefined;
  readonly renderCopy = renderCopy;

  /** The screen without its device. */
  getClipRect(): Box {
    const { l, t, r, b } = inset(deviceOr(this.device));
    const { x, y, width, height } = this;
    return { x: x + l, y: y + TITLEBAR + t, width: width - l - r, height: height - TITLEBAR - t - b };
  }

  async startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage> {
    const { style, model, prompt } = request;
    this.lastRenderOpts = { style, model, prompt };
    return this.onRenderReply(await askForRendering(request, 'genwireframerender', { wireframeDoc: toldScreen(this) }, signal));
  }

  onRenderReply(answer: Partial<AIAnswer>): RenderMessage {
    return renderMessage(answer, 'generatedwireframerender');
  }

  /** Nothing for an empty screen. */
  getPrototypeSource(): PrototypeSource | undefined {
    return prototypeSource(this);
  }

  convertFramesToPrototype(frames: readonly QZ_Component[], options?: PrototypeOptions): Promise<void> {
    return convertToPrototype(frames, options);
  }

  override enter(layer: HTMLElement): void {
    this.shown = new AbortController();
    this.canvas.followFonts(this.shown.signal);
    this.heights.start(this.shown.signal);
    super.enter(layer);
  }

  override followEdit(changed: ReadonlySet<string>, before: Readonly<Record<string, unknown>> = {}): void {
    this.heights.followLook(changed, before);
    super.followEdit(changed);
  }

  override followOthers(name: string): void {
    this.heights.followOthers(name);
  }

  override leaveLayer(): void {
    this.shown?.abort();
    super.leaveLayer();
  }
}
