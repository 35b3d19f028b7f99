import './design.css';
import { changes, cleanDoc, type DesignDocument, designForm, pageOf } from '../../../../../../contract/powerups/design.ts';
import { withProperties } from '../../base/kind.ts';
import { PowerUp } from '../base/PowerUp.ts';
import { DesignCanvas } from './DesignCanvas.ts';

const design = { designData: '', text: '', esize: { width: 540, height: 540 } };

/** Posters, posts and slides. */
export class QZ_Design_ID extends withProperties(PowerUp<DesignDocument, typeof changes>, design) {
  override readonly kindTitle = 'Design';
  readonly kindIcon = 'palette';
  readonly mergedTexts = ['designData'] as const;
  readonly changes = changes;
  protected override readonly form = designForm;
  private readonly canvas = new DesignCanvas();
  private shown: AbortController | undefined;

  protected read(value: unknown): DesignDocument {
    return cleanDoc(value);
  }

  protected content(document: DesignDocument): unknown {
    this.canvas.draw(pageOf(document), (until) => this.wait(until));
    return this.canvas.svg;
  }

  override getLayerLabel(): string {
    return this.text || this.kindTitle;
  }

  override enter(layer: HTMLElement): void {
    this.shown = new AbortController();
    // Letters that were late are wider or narrower than those that stood in for them.
    const follow = ({ fontfaces }: FontFaceSetLoadEvent) => this.canvas.isWrittenIn(fontfaces) && this.redraw();
    document.fonts.addEventListener('loadingdone', follow, { signal: this.shown.signal });
    super.enter(layer);
  }

  override leaveLayer(): void {
    this.shown?.abort();
    super.leaveLayer();
  }
}
