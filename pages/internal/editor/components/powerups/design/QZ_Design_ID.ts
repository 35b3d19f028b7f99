/*
 * Shows a design as an SVG page, and hands the document to an editing stage while the user works
 * inside. Each rendering passes through `content`, which picks the stage if one is open and the
 * canvas if not. `startInteract` opens the stage once its code has loaded, and `stopInteract` ends
 * it.
 */
import './design.css';
import { html } from 'lit';
import {
  changes,
  cleanDoc,
  type DesignDocument,
  type DesignPage,
  designForm,
  hasIds,
  pageOf,
  saveForm,
} from '../../../../../../contract/powerups/design.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { withProperties } from '../../base/kind.ts';
import { PowerUp } from '../base/PowerUp.ts';
import { DesignCanvas } from './DesignCanvas.ts';
import { fitTextHeights } from './drawing/text/layout.ts';

const design = { designData: '', text: '', esize: { width: 540, height: 540 } };

/** Posters, posts and slides. */
export class QZ_Design_ID extends withProperties(PowerUp<DesignDocument, typeof changes>, design) {
  override readonly kindTitle = 'Design';
  readonly kindIcon = 'palette';
  readonly mergedTexts = ['designData'] as const;
  readonly changes = changes;
  protected override readonly form = designForm;
  readonly canvas = new DesignCanvas();
  private shown: AbortController | undefined;
  /** While the user works inside. */
  stage: Stage<DesignDocument> | undefined;

  protected read(value: unknown): DesignDocument {
    return cleanDoc(value);
  }

  /**
   * The drawing is done before the template is made: the canvas keeps one `svg` element, and the
   * template only puts it in place.
   */
  protected content(document: DesignDocument): unknown {
    if (this.stage) this.stage.show(document);
    else this.drawPage(pageOf(document));
    return html`${this.canvas.svg}${this.stage?.tools}`;
  }

  drawPage(page: DesignPage | undefined, skip?: ReadonlySet<string>): void {
    this.canvas.draw(page, (until) => this.wait(until), skip);
  }

  /** Whoever reads the stored places finds texts as high as they are drawn. */
  protected override bringUpToDate(_name: keyof typeof changes, document: DesignDocument): void {
    // Without a page there is an empty list, and so nothing to fit.
    fitTextHeights(pageOf(document) ?? { els: [] });
  }

  override startInteract(): void {
    if (!this.isReadonly) void this.openStage();
  }

  /**
   * The field has to be cleared, or `content` would go on feeding the ended stage and `openStage`
   * would never open another.
   */
  override stopInteract(): void {
    this.stage?.end();
    this.stage = undefined;
  }

  private async openStage(): Promise<void> {
    const { openDesign } = await import('./open-design.ts');
    // During the import the user may have left, or a second call may have opened the stage. After
    // leaving, no `stopInteract` would come to end it.
    if (this.stage || !this.presence.isInUse) return;
    this.stage = openDesign(this);
    this.redraw();
  }

  override withIds(value: unknown): unknown {
    return value === undefined || hasIds(value) ? value : saveForm(cleanDoc(value));
  }

  override getLayerLabel(): string {
    return this.text || this.kindTitle;
  }

  override enter(layer: HTMLElement): void {
    this.shown = new AbortController();
    // Letters that were late are wider or narrower than those that stood in for them.
    const follow = ({ fontfaces }: FontFaceSetLoadEvent) => this.canvas.isWrittenIn(fontfaces) && this.redraw();
    // `document.fonts` outlives the component, so `leaveLayer` has to abort this listener.
    document.fonts.addEventListener('loadingdone', follow, { signal: this.shown.signal });
    super.enter(layer);
  }

  override leaveLayer(): void {
    this.shown?.abort();
    super.leaveLayer();
  }
}
