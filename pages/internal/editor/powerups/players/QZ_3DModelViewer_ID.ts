import { html, nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { withProperties } from '../../components/base/kind.ts';
import { font } from '../../components/base/properties.ts';
import { FilePlayer, type PlayedFile, problemLine } from './FilePlayer.ts';
import type { ModelSettings, ModelView } from './ModelView.ts';
import { viewTypeOf } from './views.ts';

export { QZ_3DModelViewer_IDQuickSettings, QZ_3DModelViewer_IDSettings } from './model-panels.ts';

const model = {
  viewType: 'autorotate',
  wireframe: false,
  interactionPrompt: true,
  fileID: '',
  modeltype: 'upload',
  text: '',
  ...font(),
  esize: { width: 400, height: 400 },
};

/** A model is drawn as soon as it is near the view. Whoever is inside turns it and comes closer, while the board stands still. */
export class QZ_3DModelViewer_ID extends withProperties(FilePlayer, model) {
  override readonly kindTitle = '3D model';
  readonly generating = { noun: '3D model', onlyCreates: true };
  readonly supportedModels = ['threeDmodeltype'] as const;
  override readonly kindIcon = 'cube';
  override readonly file: PlayedFile = {
    kind: 'model',
    noun: '3D model',
    source: 'modeltype',
    ending: /\.glb(\?.*)?$/i,
    question: "The URL doesn't appear to be a GLB file. Only GLB format is supported. Continue anyway?",
    generated: { field: 'generated3dmodelid', ending: '.glb' },
  };
  view: ModelView | undefined;
  private isOpening = false;
  /** What stands for the model in pictures of the page: its own picture, or why there is none. */
  private picture: unknown = nothing;
  /** What that shows: another model, place or size needs another picture. */
  private pictured = '';
  private seenFrom: string | undefined;

  private get settings(): ModelSettings {
    const { address, wireframe, interactionPrompt } = this;
    return { address, viewType: viewTypeOf(this.viewType), wireframe, interactionPrompt: interactionPrompt && !this.isPicture };
  }

  private get toPicture(): string {
    return JSON.stringify([this.settings, this.seenFrom, this.width, this.height]);
  }

  protected override screen(): unknown {
    const { view, picture } = this;
    if (view) view.show(this.settings);
    else if (!this.isPicture || this.pictured !== this.toPicture) this.open();
    if (this.isPicture) return picture;
    return html`<div class="player-model" data-own-pinch @wheel=${(event: Event) => event.preventDefault()}>
      ${view?.element ?? nothing}${view?.isLoading === false ? nothing : busyLine('Loading')}
      ${problemLine(view?.problem)}
      ${view && !view.problem ? this.tools(view) : nothing}
    </div>`;
  }

  private tools(view: ModelView): unknown {
    const isLarge = document.fullscreenElement === this.ground;
    return html`<div class="player-tools">
      ${view.animations.length > 0 ? toolButton(view.isPlaying ? 'Pause Animation' : 'Play Animation', view.isPlaying ? 'player-pause' : 'player-play', () => view.toggleAnimation()) : nothing}
      ${toolButton(isLarge ? 'Exit Fullscreen' : 'Fullscreen', isLarge ? 'arrows-minimize' : 'arrows-maximize', () => this.toggleFullscreen())}
    </div>`;
  }

  private async toggleFullscreen(): Promise<void> {
    if (document.fullscreenElement) await document.exitFullscreen();
    else await this.ground.requestFullscreen().catch(console.warn);
  }

  /** The board neither scrolls nor zooms, and hears of no zoom. */
  override pressKey(event: KeyboardEvent): void {
    if (/^(Arrow|Page|Home|End)/.test(event.key)) event.preventDefault();
    if (!(event.ctrlKey || event.metaKey) || !/^[-+=0]$/.test(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  override leaveLayer(): void {
    super.leaveLayer();
    this.view = undefined;
  }

  private open(): void {
    if (this.isOpening) return;
    this.isOpening = true;
    if (this.isPicture) this.pictured = this.toPicture;
    this.ground.onfullscreenchange = () => this.redraw();
    const opening = import('./ModelView.ts').then(async ({ ModelView }) => {
      const view = new ModelView(() => this.follow());
      view.show(this.settings);
      if (this.isPicture) this.picture = await this.drawnBy(view);
      else this.view = view;
    });
    const end = () => {
      this.isOpening = false;
    };
    opening.then(end, end);
    this.wait(opening);
  }

  /** Only what lies in the window is drawn, and the component may stand far down in the picture. */
  private async drawnBy(view: ModelView): Promise<unknown> {
    const { element } = view;
    const [width, height] = [this.width, this.height].map((side) => `${Math.min(2 * side, 2048)}px`);
    Object.assign(element.style, { position: 'fixed', inset: '0 auto auto 0', zIndex: '-1', width, height });
    document.body.append(element);
    try {
      const picture = await view.picture(this.seenFrom);
      return picture ? html`<img class="player-model" src=${picture} alt="" />` : problemLine(view.problem);
    } finally {
      element.remove();
    }
  }

  /** The place from which the user looks at the model, once they have turned it. */
  override getPlace(): unknown {
    return this.view?.place;
  }

  override goToPlace(place: unknown): void {
    this.seenFrom = String(place);
  }

  /** The animation has begun or ended, and the toolbar has a button for it. */
  private follow(): void {
    this.redraw();
    if (this.editor?.selectedItems.includes(this)) this.editor.updateQuickSettings();
  }
}
