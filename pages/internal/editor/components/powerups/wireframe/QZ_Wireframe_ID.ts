/*
 * Ties a wireframe document to its frame on the canvas: reading, laying out, drawing, sizing and
 * opening it for work inside. The component's own properties give the setting and the look; with
 * them a document becomes a screen, which goes to the canvas, unless a stage is open and is handed
 * the document instead. The component's height includes the title bar while the layout functions
 * count without it, so TITLEBAR is added or taken off wherever the two meet. A document that still
 * needs a layout shows the device chooser, and choosing stores an empty screen before the stage
 * opens.
 */
import './wireframe.css';
import { html, nothing } from 'lit';
import { encodedJSON } from '../../../../../../contract/powerups/document.ts';
import { type LookSpec, type Mode, readWireframe, type Wireframe } from '../../../../../../contract/powerups/wireframe.ts';
import { defaultFont } from '../../../../common/fonts/local-fonts.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import type { EditorController } from '../../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { fill, withProperties } from '../../base/kind.ts';
import { PowerUp, type Size } from '../base/PowerUp.ts';
import { TITLEBAR, TitleBar } from '../base/TitleBar.ts';
import { chooser } from './chooser.ts';
import { changes } from './document/changes.ts';
import type { Screen } from './document/screen.ts';
import { deviceOr, sizeMode } from './drawing/devices.ts';
import { look } from './drawing/looks/themes.ts';
import { storedForm } from './drawing/stored.ts';
import { loadFont } from './drawing/words/fonts.ts';
import { onMetrics } from './drawing/words/measure.ts';
import { arrange, arranged } from './layout/arrange.ts';
import { chooserSize, frameSize, grownBy, needsLayout, type Setting } from './layout/frame-size.ts';
import { ScreenCanvas } from './ScreenCanvas.ts';

export { QZ_Wireframe_IDQuickSettings, QZ_Wireframe_IDSettings } from './panels.ts';

/**
 * Starting values of the component's properties. The first size is that of the chooser plus the
 * title bar, as a new frame has nothing else to show.
 */
const wireframe = {
  wireframeData: '',
  wireTheme: 'outline',
  wireMode: 'light' as Mode,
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
  fontType: defaultFont,
  ...fill(),
  borderColors: [''] as readonly string[],
  esize: { width: chooserSize.w, height: chooserSize.h + TITLEBAR },
};

/** One screen of an application, in its device. */
export class QZ_Wireframe_ID extends withProperties(PowerUp<Wireframe, typeof changes>, wireframe) {
  override readonly kindTitle = 'Wireframe';
  readonly kindIcon = 'layout';
  /** The theme says what its colours and letters are. */
  override readonly hiddenControls = ['fillColors', 'fillType', 'fillAlpha', 'borderColors', 'fontType'];
  readonly mergedTexts = ['wireframeData'] as const;
  readonly changes = changes;
  /**
   * Reading is that of encodedJSON, but writing goes through storedForm first, so the saved text
   * is not simply the document as it is held in memory.
   */
  protected override readonly form = { ...encodedJSON, write: (document: unknown) => encodedJSON.write(storedForm(document as Wireframe)) };
  readonly TITLEBAR = TITLEBAR;
  readonly titleBar = new TitleBar(this);
  readonly canvas = new ScreenCanvas();
  /** While the user works inside. */
  stage: Stage<Screen> | undefined;
  /**
   * Set by enter and aborted by leaveLayer; its signal ends the listening for font metrics.
   */
  private shown: AbortController | undefined;

  /**
   * Accessors on the prototype work each value out anew at every read, so they follow the device,
   * the size mode and the document. In scroll mode HRESIZE is true whatever else holds, while
   * VRESIZE still depends on isSizedByHand alone.
   */
  static {
    const getters = {
      HRESIZE: (wireframe: QZ_Wireframe_ID) => !wireframe.isSizedByHand || wireframe.getSizeMode() === 'scroll',
      VRESIZE: (wireframe: QZ_Wireframe_ID) => !wireframe.isSizedByHand,
    };
    for (const [name, read] of Object.entries(getters)) {
      Object.defineProperty(QZ_Wireframe_ID.prototype, name, {
        get(this: QZ_Wireframe_ID) {
          return read(this);
        },
      });
    }
  }

  protected read(value: unknown): Wireframe {
    return readWireframe(value);
  }

  protected content(document: Wireframe): unknown {
    return html`${this.titleBar.draw()}<div class="powerup-drawing">${needsLayout(document) ? chooser(this) : this.drawing(document)}</div>`;
  }

  private drawing(document: Wireframe): unknown {
    // An open stage gets the document as it stands; without one it has to be arranged first,
    // because drawScreen takes a finished screen.
    if (this.stage) this.stage.show(document as Screen);
    else this.drawScreen(this.arranged(document));
    return html`${this.canvas.svg}${this.stage?.tools ?? nothing}`;
  }

  /** As it shows: with all that follows from the document and from what the component keeps beside it. */
  arranged(document: Wireframe): Screen {
    return arranged(document, this.setting, this.wireLook);
  }

  drawScreen(screen: Screen): void {
    this.canvas.draw(screen, { blocks: this.textStyle === 'blocks', edit: this.stage !== undefined });
  }

  protected override bringUpToDate(_name: string, document: Wireframe): void {
    // Called for its effect on the document itself, where arranged hands back a screen to draw.
    arrange(document, this.setting, this.wireLook);
  }

  /** A free frame grows with what is put beyond its edge. */
  protected override followChange(_name: string, { nodes }: Wireframe, before: Wireframe): void {
    // Other size modes leave the frame alone here. The hand size that grownBy starts from lacks
    // the title bar, so its height is added again before the size is taken.
    if (this.getSizeMode() !== 'free') return;
    const { w, h } = grownBy(this.setting.hand, before.nodes, nodes, this.device);
    this.takeSize({ width: w, height: h + TITLEBAR });
  }

  get setting(): Setting {
    // A component 844 + TITLEBAR high gives a hand height of 844.
    return { device: this.device, sizeMode: this.sizeMode, hand: { w: this.width, h: this.height - TITLEBAR } };
  }

  get wireLook(): LookSpec {
    return { theme: this.wireTheme, mode: this.wireMode, accent: this.wireAccent, font: this.getWireFont() };
  }

  /** Empty for the theme's own. */
  getWireFont(): string {
    return this.fontType === defaultFont ? '' : this.fontType;
  }

  getSizeMode() {
    return sizeMode(this.device, this.sizeMode);
  }

  private get isSizedByHand(): boolean {
    // A fluid device or the free mode leaves the size to the user, but not while the chooser is
    // showing. A component without a document counts as one that has its layout.
    return (deviceOr(this.device).fluid === true || this.getSizeMode() === 'free') && !(this.document && needsLayout(this.document));
  }

  override get isFitted(): boolean {
    return !this.presence.isFocused;
  }

  protected override measure(): Size {
    // Without a document there is nothing to measure, so the present size is kept.
    const { document, setting, width, height } = this;
    if (!document) return { width, height };
    const { w, h } = frameSize(document, setting);
    return { width: w, height: h + TITLEBAR };
  }

  /** It follows from the document alone. */
  override get neededSize(): Size | undefined {
    return this.isFitted ? this.measure() : undefined;
  }

  readonly generating = undefined;

  getModifyPrompt(prompt: string): string {
    return prompt;
  }

  getConvertPrompt(prompt: string): string {
    return prompt;
  }

  getFrameTitle(): string {
    return this.text || this.kindTitle;
  }

  override getLayerLabel(): string {
    return this.getFrameTitle();
  }

  editTitle(): void {
    this.titleBar.editTitle();
  }

  override openEditor(editor?: EditorController, event?: MouseEvent): void {
    // The title bar is asked first, and a click that it takes for itself does not open the editor.
    if (!this.titleBar.takes(event)) super.openEditor(editor, event);
  }

  /** An empty screen for a device. */
  startLayout(device: string): void {
    if (this.isReadonly) return;
    // Device, size mode and document change within one edit. Clearing the size mode lets the new
    // device's own apply. Starting to interact comes after it, since that looks at the stored
    // document and does nothing while a layout is still needed.
    QZ_ChangeManager.edit([this], () => {
      Object.assign(this, { device, sizeMode: '' });
      this.storeDocument({ nodes: [], device });
    });
    this.startInteract();
  }

  override startInteract(): void {
    if (!this.isReadonly && this.document && !needsLayout(this.document)) void this.openStage();
  }

  override stopInteract(): void {
    // The field is cleared as well as the stage ended, because openStage gives up when it finds
    // one there.
    this.stage?.end();
    this.stage = undefined;
  }

  private async openStage(): Promise<void> {
    const { openWireframe } = await import('./open-wireframe.ts');
    // Asked after the import, as things may change while it loads: another call may have opened a
    // stage, or the component may no longer be in use. Without this, two stages could open, or one
    // that nothing ends.
    if (this.stage || !this.presence.isInUse) return;
    this.stage = openWireframe(this);
    // Drawing again takes the way through the stage and puts its tools beside the picture.
    this.redraw();
  }

  override enter(layer: HTMLElement): void {
    // A new controller for each entering, since an aborted one stays aborted and would end the
    // listening at once.
    this.shown = new AbortController();
    // Words in a font that was late take other room.
    onMetrics(() => this.redraw(), this.shown.signal);
    super.enter(layer);
    this.wait(loadFont(look(this.wireLook).metricFont ?? ''));
  }

  override leaveLayer(): void {
    this.shown?.abort();
    super.leaveLayer();
  }
}
