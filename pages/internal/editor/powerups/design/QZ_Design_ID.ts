import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import type { Box } from '#common/utils/geometry.ts';
import type { Answered } from '#contract/ai/answers.ts';
import { presetOfSize } from '#contract/powerups/design/presets.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import { closeToolbarOf, modifyPrompt } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import {
  askForRendering,
  type Renderable,
  type RenderMessage,
  type RenderOptions,
  type RenderRequest,
  renderMessage,
} from '../../components/base/rendering.ts';
import { pictureItems } from '../base/ai-pictures.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import { takeDesignAnswer } from './answers.ts';
import { designAIData, designConversionPrompt, emptySlots, fillDesignPictures } from './asking.ts';
import { Design } from './Design.ts';
import type { MadeFile } from './files/of-design.ts';
import { pageTurner } from './page-turner.ts';
import { textsOn } from './texts-on.ts';

export { QZ_Design_IDQuickSettings, QZ_Design_IDSettings } from './panels.ts';

const design = { designData: '', esize: { width: 540, height: 540 + TITLEBAR } };

/** Posters, posts and slides. */
export class QZ_Design_ID extends withProperties(Design, design) implements Renderable {
  override readonly kindTitle = 'Design';
  override readonly kindIcon = 'palette';
  readonly mergedTexts = ['designData'] as const;

  /** Editors find the pages among the tools of the drawing, unless they play. */
  protected override get isForReaders(): boolean {
    return super.isForReaders || this.editor.PLAYMODE;
  }

  protected override titleTools(): unknown {
    const { document, isForReaders, isPicture } = this;
    const pages = isForReaders && !isPicture ? (document?.pages ?? []) : [];
    const turn = (index: number) => this.goPage(pages[index]?.id ?? '');
    return [pageTurner(document?.page ?? 0, pages.length, turn), viewerTools(this, !this.page, () => this.openExportDialog())];
  }

  override startTools(): unknown {
    return offersAI() ? html`<button class="qz-btn" @click=${() => this.askAI()}>${icon('sparkles')}Start with AI</button>` : nothing;
  }

  // What leaves it

  get exports(): Record<string, () => unknown> {
    return { 'Download…': () => this.openExportDialog(), 'Preview…': () => this.openPreviewDialog() };
  }

  override async openExportDialog(): Promise<void> {
    await (await import('./files/of-design.ts')).exportDesign(this);
  }

  async openPreviewDialog(): Promise<void> {
    await (await import('./files/of-design.ts')).previewDesign(this);
  }

  /** Puts a file that was made of it onto the board, beside it. */
  async placeExportFile(file?: MadeFile): Promise<void> {
    await (await import('./files/of-design.ts')).placeExportFile(this, file);
  }

  // What the AI makes of it

  get generating() {
    const { id, w, h } = this.page ?? { id: '', w: 1080, h: 1080 };
    return { noun: 'design', hint: 'What is it for, and what shall it say?', fields: { page: { id, w, h } } };
  }

  override get generatedContent(): unknown {
    return this.page && { title: this.getFrameTitle(), page: this.page };
  }

  override getSaidContent(): unknown {
    return [this.getFrameTitle(), ...(this.page ? textsOn(this.page) : [])].join('\n');
  }

  /** The size of its page, which is another one than it has on the board. */
  override getState(): string {
    const { w, h } = this.page ?? { w: 0, h: 0 };
    return w ? (presetOfSize(w, h)?.label ?? `${w} × ${h} pixels`) : '';
  }

  override getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'design', this.getAIData());
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return designConversionPrompt(this, prompt, toCompName);
  }

  /** What other programs read of the page that shows. */
  getAIData(): string {
    return designAIData(this);
  }

  get moreForAI() {
    if (!this.page) return [];
    const resize = () => askingToolbar(this.editor, [this])?.ask?.({ type: 'resizeai' });
    return [
      { label: 'Resize with AI', icon: 'aspect-ratio' as const, run: resize },
      ...pictureItems(this, () => emptySlots(this).length === 0),
    ];
  }

  /** Has pictures drawn for the places that have none. Answers whether there is something to draw. */
  fillImages(prompt?: string): boolean {
    return fillDesignPictures(this, prompt);
  }

  lastRenderOpts: RenderOptions | undefined;

  /** The page without the title above it. */
  getClipRect(): Box {
    const { x, y, width, height } = this;
    return { x, y: y + TITLEBAR, width, height: height - TITLEBAR };
  }

  async startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage> {
    const { style, model, prompt } = request;
    this.lastRenderOpts = { style, model, prompt };
    const told = { designData: JSON.stringify(this.document ?? ''), designTitle: this.getFrameTitle() };
    return renderMessage(await askForRendering(request, 'gendesignrender', told, signal), 'generateddesignrender');
  }

  override sendGenText({ data }: Answered): void {
    // While the user works inside, the buttons are among the tools of the drawing.
    if (!this.presence.isInUse) closeToolbarOf(this);
    takeDesignAnswer(this, data?.generateddesign);
  }

  /** Asks for what the AI shall make. */
  askAI(): void {
    askingToolbar(this.editor, [this])?.ask?.({ type: 'createai' });
  }
}
