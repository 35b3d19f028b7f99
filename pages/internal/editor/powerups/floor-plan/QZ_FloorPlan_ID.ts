import { holdKeysFor } from '#common/utils/keys.ts';
import type { Answered } from '#contract/ai/answers.ts';
import type { Resizes } from '../../model/QZ_Component.ts';
import type { StoredOtherwise } from '../../model/QZ_ComponentXML.ts';
import './floor-plan.css';
import { html, nothing } from 'lit';
import { fontFamilyOf, quotedFamily } from '#common/fonts/local-fonts.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { StampCatalogue } from '#contract/powerups/floor-plan/library.ts';
import {
  blankFrame,
  type FloorPlan,
  floorPlanChanges,
  floorPlanForm,
  isBlank,
  isSelfContained,
  MIN_FRAME_H,
  MIN_FRAME_W,
  middleOfRect,
  type PlanRect,
  readFloorPlan,
  type Stamp,
  settleFrame,
  stampOf,
  U,
  withEdges,
  withoutEdges,
} from '#contract/powerups/floor-plan.ts';
import { closeToolbarOf, modifyPrompt } from '../../components/base/GeneratingToolbar.ts';
import { fill, withProperties } from '../../components/base/kind.ts';
import { type PaletteConfig, rememberQuietly } from '../../components/base/library-frame.ts';
import {
  askForRendering,
  type RenderMessage,
  type RenderOptions,
  type RenderRequest,
  renderMessage,
} from '../../components/base/rendering.ts';
import { mayRender, renderItem, renderNow } from '../base/ai-pictures.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import { Drawing } from '../stage/Drawing.ts';
import { planContent, planConversionPrompt, takePlanAnswer, wordsOfPlan } from './answers.ts';
import { openPlanMenu, planChooser } from './chooser.ts';
import { drawPlan } from './drawing/draw-plan.ts';
import { followRooms, layoutLabels, type Plate } from './drawing/labels.ts';
import { type FloorPlanLook, themeOf } from './drawing/look.ts';
import { type Extent, planExtent } from './extent.ts';
import { PlanCanvas } from './PlanCanvas.ts';
import { RoomChip } from './RoomChip.ts';
import { isRefused, tellPlanRefusal } from './refusals.ts';
import { renderCopyOf, viewsOf } from './render-copy.ts';
import { putImport, putTemplate } from './replacing.ts';
import { artworkOf, loadLibrary, touchRecent } from './stamp-library.ts';
import type { PlanTools } from './tools/PlanTools.ts';

export { QZ_FloorPlan_IDQuickSettings, QZ_FloorPlan_IDSettings } from './panels.ts';

const { isGoogleFontUsed, fontType } = powerUpFont();

const floorPlan = {
  floorPlanData: '',
  floorTheme: 'soft',
  planType: 'apartment',
  /** "true" draws the size of each room. */
  showDims: 'false',
  units: 'm',
  fontScale: 'm',
  /** The title that the user has given it. */
  text: '',
  /** The pack of stamps that the library showed last. */
  lastStampPack: '',
  /** "true" while the plan has the entries of all its stamps. */
  nocatalog: 'true',
  isGoogleFontUsed,
  fontType,
  ...fill(),
  borderColors: [''] as readonly string[],
  esize: { width: MIN_FRAME_W, height: MIN_FRAME_H + TITLEBAR },
};

/** Finer than anybody sees, and coarse enough that adding and taking away leads back. */
const rounded = (at: number) => Math.round(at * 1000) / 1000 + 0;

/**
 * Rooms, doors, windows and furniture to scale. Its place and size follow from the plan, which grows to any side while its rooms stand still
 * on the board. So `ecoordinates` is stored as the place of the plan's origin, which only moving the component and its first room
 * change, whoever extends the plan meanwhile; assigned, read and saved in files it is the corner of the component, as that of any other.
 */
export class QZ_FloorPlan_ID extends withProperties(Drawing<FloorPlan, typeof floorPlanChanges>, floorPlan) implements StoredOtherwise {
  override readonly kindTitle = 'Floor plan';
  override readonly kindIcon = 'home';
  /** The theme says what its colours are, and its text is only a title. */
  override readonly hiddenControls = ['text', 'fillColors', 'fillType', 'fillAlpha', 'borderColors'];
  override readonly CANNOT_ROTATE = true;
  readonly mergedTexts = ['floorPlanData'] as const;
  readonly changes = floorPlanChanges;
  protected override readonly form = floorPlanForm;
  readonly canvas = new PlanCanvas();
  private readonly chip = new RoomChip(this);
  private tools: PlanTools | undefined;
  private hasLibrary = false;
  private known: { readonly plan: FloorPlan; readonly look: string; readonly extent: Extent } | undefined;

  override get resizes(): Resizes {
    return 'none';
  }

  static {
    Object.defineProperties(QZ_FloorPlan_ID.prototype, {
      ecoordinates: {
        get(this: QZ_FloorPlan_ID): Point {
          const { x, y } = this.cornerFromOrigin;
          return { x: rounded(this.origin.x + x), y: rounded(this.origin.y + y) };
        },
        set(this: QZ_FloorPlan_ID, place: Point) {
          this.e2xml.write('ecoordinates', this.originAt(place));
        },
      },
      esize: {
        get(this: QZ_FloorPlan_ID) {
          const { frame } = this.extent ?? {};
          return frame ? { width: rounded(frame.w * U), height: rounded(frame.h * U) + TITLEBAR } : this.e2xml.settings.properties.esize;
        },
        set(this: QZ_FloorPlan_ID, size: object) {
          this.e2xml.write('esize', size);
        },
      },
    });
  }

  /** The position of the plan's origin on the board. */
  get origin(): Point {
    return this.e2xml.settings.properties.ecoordinates as Point;
  }

  private get cornerFromOrigin(): Point {
    const { x, y } = this.extent?.frame ?? { x: 0, y: 0 };
    return { x: x * U, y: y * U };
  }

  private originAt(corner: Point): Point {
    const { x, y } = this.cornerFromOrigin;
    return { x: rounded(corner.x - x), y: rounded(corner.y - y) };
  }

  wasRead(): void {
    // What was read is the corner.
    this.e2xml.setProperty('ecoordinates', this.originAt(this.origin));
  }

  /** Nothing while the document cannot be read. */
  get extent(): Extent | undefined {
    const { document: plan } = this;
    if (!plan) return undefined;
    const look = JSON.stringify(this.look);
    if (this.known?.plan !== plan || this.known.look !== look) this.known = { plan, look, extent: planExtent(plan, this.look) };
    return this.known.extent;
  }

  get look(): FloorPlanLook {
    const { floorTheme, showDims, units, fontScale, fontType } = this;
    return { theme: floorTheme, showDims: showDims === 'true', units, fontScale, isNarrow: fontType === floorPlan.fontType };
  }

  protected read(value: unknown): FloorPlan {
    return readFloorPlan(value);
  }

  override withIds(value: unknown): unknown {
    return withEdges(value);
  }

  override withoutIds(value: unknown): unknown {
    return withoutEdges(value);
  }

  protected override followChange(_name: keyof typeof floorPlanChanges, plan: FloorPlan, before: FloorPlan): void {
    const [old, now] = [planExtent(before, this.look), planExtent(plan, this.look)];
    const frame = settleFrame(old.bounds && old.frame, now.bounds, old.bounds);
    if (frame) plan.frame = frame;
    else delete plan.frame;
    this.floorPlanData = this.form.write(plan);
    // A first room comes to the middle of the sheet: that stays where it lies, and so does one whose last room goes.
    if (!old.bounds !== !now.bounds) {
      const { x, y } = this.origin;
      const { frame: sheet } = planExtent(plan, this.look);
      this.e2xml.write('ecoordinates', { x: rounded(x + (old.frame.x - sheet.x) * U), y: rounded(y + (old.frame.y - sheet.y) * U) });
    }
    this.nocatalog = String(isSelfContained(plan));
  }

  /** The position and the size of the component follow from the plan. */
  override render(changed = ''): void {
    super.render(changed === 'floorPlanData' ? 'esize' : changed);
  }

  protected content(plan: FloorPlan): unknown {
    if (this.presence.isInUse && !this.isReadonly && !this.stage) void this.openStage();
    if (this.stage) this.stage.show(plan);
    else this.drawPlan(plan);
    const start = () => (this.isReadonly || this.isPicture ? html`<p class="plan-note">Nothing is drawn here yet.</p>` : planChooser(this));
    // A user who has undone the first step inside chooses again how to begin.
    const isDrawing = this.presence.isInUse && !(this.stage && !this.stage.mode);
    const note = isBlank(plan) && !isDrawing ? start() : nothing;
    return html`${this.titleBar.draw(viewerTools(this, isBlank(plan), () => this.openExport()))}
      <div class="powerup-drawing" style="--w: ${this.frame.w * U}; --h: ${this.frame.h * U}" @pointermove=${this.chip.follow} @pointerdown=${this.chip.hide} @pointerleave=${this.chip.hide}>${this.canvas.svg}${note}${this.stage?.tools ?? nothing}</div>`;
  }

  /** Answers where the names of its rooms stand. `written` is the room or label whose words are being written now. */
  drawPlan(plan: FloorPlan, written?: string): readonly Plate[] {
    const { look, canvas, frame } = this;
    if (written !== undefined) this.chip.hide();
    this.chip.keepTo(plan);
    const { document, extent } = this;
    const plates = (document && extent && followRooms(extent.plates, document, plan)) ?? layoutLabels(plan, look);
    const drawing = drawPlan(plan, look, { plates, written, artwork: (key) => this.artworkOf(plan, key) });
    canvas.draw(drawing, frame, themeOf(look.theme), this.stage !== undefined);
    return plates;
  }

  /** What of the plane shows. While something is dragged it stays as it is. */
  get frame(): Readonly<PlanRect> {
    return this.extent?.frame ?? blankFrame;
  }

  private artworkOf(plan: FloorPlan, key: string) {
    const stamp = stampOf(plan, key);
    const artwork = stamp ? artworkOf(stamp) : this.stampsOfLibrary();
    if (!(artwork instanceof Promise)) return artwork;
    this.wait(artwork);
    return 'loading';
  }

  /** A plan from elsewhere may lack the entry of a stamp: the library has it, or nobody. */
  private stampsOfLibrary(): 'missing' | Promise<unknown> {
    if (this.hasLibrary) return 'missing';
    return loadLibrary().then(() => {
      this.hasLibrary = true;
      // Things are as large as their stamps say.
      this.known = undefined;
      this.render('esize');
    });
  }

  // Working inside

  override startInteract(): void {
    this.redraw();
  }

  override leaveLayer(): void {
    this.chip.hide();
    super.leaveLayer();
  }

  override stopInteract(): void {
    this.chip.hide();
    this.closeStage();
    this.tools = undefined;
    this.redraw();
  }

  /** Begins to draw rooms, from the button on an empty sheet. A user who is not inside yet gets there by that. */
  drawRooms(): void {
    this.presence.enter();
    this.tools?.begin();
  }

  protected async openStage(): Promise<void> {
    const { openFloorPlan } = await holdKeysFor(import('./open-floor-plan.ts'));
    if (this.stage || !this.presence.isInUse || !this.document) return;
    const { stage, tools } = openFloorPlan(this);
    this.tools = tools;
    this.takeStage(stage);
    tools.begin();
  }

  // What goes into it

  /** What the user asked for in vain is told, whichever way it was asked. */
  protected override hearAnswer(name: keyof typeof floorPlanChanges, answer: unknown, fields: readonly unknown[], before: FloorPlan): void {
    if (isRefused(answer)) tellPlanRefusal(before, name, fields);
    else if (name === 'additem') touchRecent((fields[0] as { stamp: Stamp }).stamp.key);
  }

  getPaletteConfig(): PaletteConfig {
    return { provider: 'floorplan', title: this.getFrameTitle(), savedPack: this.lastStampPack };
  }

  rememberPalettePack(pack: string): void {
    rememberQuietly(this, 'lastStampPack', pack);
  }

  loadLibrary(): Promise<StampCatalogue> {
    return loadLibrary();
  }

  /** Puts a stamp at a point of the board, or where the user sees the plan. */
  async addStampFromPalette(key: string, x?: number, y?: number, asset?: Stamp): Promise<void> {
    if (!key || this.isReadonly) return;
    this.presence.enter();
    // The plan may move while the library is loaded.
    const pointedAt = x === undefined || y === undefined ? undefined : this.toDrawing({ x, y });
    const stamp = asset ?? stampOf(this.document ?? {}, key) ?? (await loadLibrary()).assets.find((each) => each.key === key);
    if (!stamp || !this.onPage) return;
    this.stage?.writing.end();
    const at = pointedAt ?? this.middleInSight ?? this.middle;
    const id = this.change('additem', { stamp, x: at.x / U, y: at.y / U });
    if (id) this.select([id]);
  }

  private get middle(): Point {
    const { x, y } = middleOfRect(this.frame);
    return { x: x * U, y: y * U };
  }

  /** The family of its letters, as a file names it. */
  get lettering(): string {
    return `${quotedFamily(fontFamilyOf(this))}, sans-serif`;
  }

  // Whole plans

  applyTemplate(id: string): Promise<void> {
    return putTemplate(this, id);
  }

  /** Takes a plan that came from elsewhere, as text or read. */
  applyImport(result: unknown): void {
    putImport(this, result);
  }

  async openImport(): Promise<void> {
    if (this.isReadonly) return;
    const { QZ_FloorPlanImportController } = await import('./files/ImportDialog.ts');
    await new QZ_FloorPlanImportController(this).open();
  }

  get exports(): Record<string, () => unknown> {
    return { 'Export…': () => this.openExport() };
  }

  /** People who may only look can do this too, as far as the owner lets anything be exported. */
  async openExport(): Promise<void> {
    const exporter = await this.editor.use('exportController');
    if (!exporter?.mayExport()) return;
    const { QZ_FloorPlanExportController } = await import('./files/ExportDialog.ts');
    const wanted = await new QZ_FloorPlanExportController(this, mayRender(this)).open();
    if (wanted === 'render') renderNow(this);
    if (wanted === 'image') exporter.exportPictureOf(this);
  }

  // A finished picture of it

  lastRenderOpts: RenderOptions | undefined;

  get renderCopy() {
    return renderCopyOf(this.document);
  }

  get renderViews() {
    return viewsOf(this.document);
  }

  /** The plan without the title above it. */
  getClipRect(): Box {
    const { x, y, width, height } = this;
    return { x, y: y + TITLEBAR, width, height: height - TITLEBAR };
  }

  async drawSnapshot(showLabels: boolean): Promise<Blob> {
    const { drawSnapshot } = await import('./rendering.ts');
    return drawSnapshot(this.document, this.units, this.lettering, showLabels);
  }

  async startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage> {
    const { style, model, prompt, roomId = 'plan', showLabels = false } = request;
    this.lastRenderOpts = { style, model, prompt, roomId, showLabels };
    const told = { floorPlanDoc: planContent(this), planType: this.planType };
    return this.onRenderReply(await askForRendering(request, 'genfloorplanrender', told, signal));
  }

  onRenderReply(answer: Partial<AIAnswer>): RenderMessage {
    const hasNoCredits = answer.data?.generatedtext === '';
    const failed = hasNoCredits ? 'You have used up your AI credits for this period.' : this.renderCopy.failed;
    return renderMessage(answer, 'generatedfloorplanrender', failed);
  }

  // What the AI makes of it

  openAIMenu(): void {
    openPlanMenu(this, !this.document || isBlank(this.document));
  }

  get moreForAI() {
    return this.document?.rooms.length && mayRender(this) ? [renderItem(this)] : [];
  }

  readonly generating = { noun: 'floor plan', hint: 'For whom is it, and which rooms does it have?' };

  override get generatedContent(): unknown {
    return planContent(this);
  }

  override getSaidContent(): unknown {
    return wordsOfPlan(this);
  }

  override getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'floor plan', this.getAIData());
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return planConversionPrompt(this, prompt, toCompName);
  }

  getAIData(): string {
    return JSON.stringify(planContent(this) ?? '');
  }

  override sendGenText({ data }: Answered): void {
    // While the user works inside, the buttons are among the tools of the drawing.
    if (!this.presence.isInUse) closeToolbarOf(this);
    takePlanAnswer(this, data?.generatedfloorplan);
  }
}
