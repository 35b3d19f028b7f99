/*
 * Keeps a generated diagram as a frame with ordinary components in it, and turns these back into a
 * description when a change is asked for. The stored model only supplies the diagram's type; both
 * modify prompts and the generated content go through the same reading of the frame. The design
 * type, if it names a known kind, decides how that reading is done, and the stored type decides
 * otherwise. The palette side remembers the last pack, but only one that suits diagrams.
 */
import { plainWords } from '#common/utils/plain-words.ts';
import { artworkPacks } from '#contract/artwork.ts';
import { type DiagramKind, kindOfDiagram, readDiagram } from '#contract/diagram.ts';
import { withProperties } from '../base/kind.ts';
import { type PaletteConfig, rememberQuietly } from '../base/library-frame.ts';
import { FilledFrame } from './FilledFrame.ts';
import { isDiagramKind, readDiagramIn } from './read-diagram.ts';

export { QZ_DiagramFrameQuickSettings } from './diagram-panels.ts';

/** Packs for drawings of another kind. */
export const QZ_NON_DIAGRAM_SHAPE_PACKS: readonly string[] = ['bioicons', 'circuits', 'pandid'];

/**
 * Packs are excluded by name, so one that is added to the artwork counts as a diagram pack unless
 * it is listed above.
 */
export const diagramPacks = artworkPacks.shapes.filter(({ n }) => !QZ_NON_DIAGRAM_SHAPE_PACKS.includes(n));

const own = {
  esize: { width: 640, height: 420 },
  text: 'Diagram',
  /** JSON: the diagram as it was last generated. What lies in the frame now may differ. */
  diagramModel: '',
  designType: '',
  lastShapePack: '',
};

/** Holds a diagram that the AI draws and changes. */
export class QZ_DiagramFrame extends withProperties(FilledFrame, own) {
  override readonly kindTitle = 'Diagram';
  override readonly AILABEL = 'Flowchart';
  override readonly contentMargin = 30;
  override readonly generating = { noun: 'Diagram', hint: 'Describe a diagram', changeHint: 'What should change?' };

  setDiagramModel(model: unknown, designType?: string): void {
    // Text is kept as it comes, so JSON is not encoded twice. The fallback matters because
    // JSON.stringify(undefined) gives no string.
    this.diagramModel = typeof model === 'string' ? model : JSON.stringify(model ?? '');
    // Without a design type the earlier one stays, and goes on deciding the kind.
    if (designType) this.designType = designType;
  }

  isDiagramShapePack(pack: string): boolean {
    return diagramPacks.some(({ n }) => n === pack);
  }

  rememberPalettePack(pack: string): void {
    if (!this.isDiagramShapePack(pack)) return;
    rememberQuietly(this, 'lastShapePack', pack);
    globalThis.qz_main?.framePaletteController?.syncIfOpen(this);
  }

  getPaletteConfig(): PaletteConfig {
    return { provider: 'diagram', title: plainWords(this.text) || 'Diagram', savedPack: this.lastShapePack || 'general' };
  }

  override getModifyDesignData() {
    return readDiagramIn(this, this.diagramKind, this.diagramType);
  }

  override get generatedContent() {
    return this.getModifyDesignData();
  }

  override getModifyPrompt(prompt: string) {
    const existingDiagram = this.getModifyDesignData();
    // The modify flag and the diagram go together: if nothing could be read, the spread adds
    // neither, and the prompt asks for a new diagram.
    return { prompt, modifyData: { designType: this.designType, ...(existingDiagram && { modify: true, existingDiagram }) } };
  }

  getLocalModifyPrompt(instruction = 'improve this diagram'): string | null {
    const diagram = this.getModifyDesignData();
    return diagram
      ? `${instruction}\n\nHere is the current diagram to work from (apply the change above to it): ${JSON.stringify(diagram)}`
      : null;
  }

  private get diagramKind(): DiagramKind {
    return isDiagramKind(this.designType) ? this.designType : kindOfDiagram(this.diagramType);
  }

  /** The type of the diagram; for a cloud the provider. */
  private get diagramType(): string {
    try {
      return readDiagram(this.diagramModel).diagramType;
    } catch {
      // A model that cannot be read counts as a flowchart, so prompts can still be built from what
      // lies in the frame.
      return 'flowchart';
    }
  }
}
