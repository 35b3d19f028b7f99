import type { Point } from '#common/utils/geometry.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import { type CompactLayout, compressIds, createIdMappings } from '#editor/model/compact-form.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { withProperties } from '../../base/kind.ts';
import {
  askForRendering,
  type Renderable,
  type RenderMessage,
  type RenderOptions,
  type RenderRequest,
  renderMessage,
} from '../../base/rendering.ts';
import { FilledFrame } from '../FilledFrame.ts';
import { freeSpotBeside } from './free-spot.ts';
import { postSizes, screenSizes } from './sizes.ts';

export { QZ_DesignFrame_IDQuickSettings, QZ_DesignFrame_IDSettings } from './design-toolbar.ts';

/** The longest text for an agent on this machine, in characters; the rest is cut. */
const longestDesign = 30_000;

/** Holds a design that the AI lays out of ordinary components. It hugs them. */
export class QZ_DesignFrame_ID
  extends withProperties(FilledFrame, { esize: { width: 640, height: 506 }, text: 'Design' })
  implements Renderable
{
  override readonly kindTitle: string = 'Design frame';
  protected readonly words: Readonly<Record<'noun' | 'hint' | 'changeHint', string>> = {
    noun: 'design',
    hint: 'Describe a design, such as a poster',
    changeHint: 'What should change?',
  };

  /** A screen size does not rename it. */
  readonly keepsTitle: boolean = false;
  /** What the AI puts into it may have pictures. */
  readonly hasPictures: boolean = true;
  lastRenderOpts: RenderOptions | undefined;

  get generating() {
    const { width, height } = this.contentSize;
    return { ...this.words, fields: { modifyData: { width, height, modify: false } } };
  }

  override getState(): string {
    const { designWidth, designHeight } = this;
    return [...screenSizes, ...postSizes].find(({ width, height }) => width === designWidth && height === designHeight)?.label ?? '';
  }

  /** The width of the room below the title. */
  get designWidth(): number {
    return this.contentSize.width;
  }

  get designHeight(): number {
    return this.contentSize.height;
  }

  protected get contentSize() {
    const { width, height } = this.getClipRect();
    return { width: Math.round(width), height: Math.round(height) };
  }

  /** Gives the room below the title a size, as one undo step; `label` becomes the title. */
  setDesignSize(width: number, height: number, label?: string): void {
    QZ_ChangeManager.edit([this], () => {
      this.esize = { width, height: height + this.headingHeight };
      if (label !== undefined) this.text = label;
    });
  }

  /** Others line up with the content, not with the title. */
  override getGuidelineObject() {
    return this.getClipRect();
  }

  /** Places are seen from the corner of its content. Only what connectors lead to has an id, a short one. */
  override getModifyDesignData(): CompactLayout | undefined {
    const { layout } = this;
    if (!layout) return undefined;
    const { c = [] } = compressIds(layout, createIdMappings(layout));
    const joined = new Set(c.flatMap(({ from, to }) => [from?.id, to?.id]));
    return { c: c.map(({ id, ...component }) => (joined.has(id) ? { id, ...component } : component)) };
  }

  override getModifyPrompt(prompt: string) {
    const existingDesign = this.getModifyDesignData();
    const changes = existingDesign ? { modify: true, isCompressed: true, existingDesign } : { modify: false };
    return { prompt, modifyData: { ...this.contentSize, ...changes } };
  }

  /** Has an agent on this machine change the design; null when there is none. */
  getLocalModifyPrompt(instruction = '', existingDesign: unknown = this.getModifyDesignData()): string | null {
    if (!existingDesign) return null;
    const { width, height } = this.contentSize;
    const design = typeof existingDesign === 'string' ? existingDesign : JSON.stringify(existingDesign);
    return [
      'Modify the EXISTING design described below, then return the complete modified design.',
      `Requested change: ${instruction || 'improve this design'}.`,
      'Apply ONLY the requested change and keep everything else exactly as it is: the same layout, structure, wording, colours, fonts and imagery.',
      'What you return REPLACES the whole design, so it must contain EVERY part of the current one, not just the parts that changed - anything you leave out is deleted.',
      'Every picture already in it stays: copy each image reference across exactly as it appears below, and never swap one for a new image or a placeholder.',
      ...(width && height ? [`Compose it at ${width} by ${height} so the frame keeps its size.`] : []),
      'The JSON below is in the SAME component shape the render tool takes, so carry each component across as it stands and edit only what the request asks for.',
      `Current design (compressed component JSON):\n${design.slice(0, longestDesign)}`,
    ].join(' ');
  }

  /** Has a finished picture made of the design. Its texts go along, which the picture has to keep. */
  async startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage> {
    const { style, model, prompt } = request;
    this.lastRenderOpts = { style, model, prompt };
    const told = { designData: JSON.stringify(this.getModifyDesignData() ?? ''), designTitle: plainWords(this.text) };
    return this.onRenderReply(await askForRendering(request, 'gendesignrender', told, signal));
  }

  onRenderReply(answer: Partial<AIAnswer>): RenderMessage {
    return renderMessage(answer, 'generateddesignrender');
  }

  /** A free place on the right for something of this size; without one, for a frame as large as this. */
  freeSpotBeside({ width, height } = this.esize): Point {
    return freeSpotBeside(this, { width, height }, this.onPage?.childComponents.data.filter((other) => other !== this) ?? []);
  }
}
