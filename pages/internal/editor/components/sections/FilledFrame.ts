import { boxAround } from '../../model/box-around.ts';
import { type CompactLayout, compressForAI } from '../../model/compact-form.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { Generated } from '../base/GeneratingToolbar.ts';
import { fill, font, html, inlineStyle, withProperties } from '../base/kind.ts';
import { Frame } from './Frame.ts';

const five = <Value>(value: Value) => [value, value, value, value, value] as const;

const own = {
  ...fill(),
  borderColors: five('#C9CFCC'),
  text: '',
};

// Users choose the fill, the colour of the edge and the title; the rest is not stored.
const lettering = font({ fontColor: '#54605A' });

/** A frame that the AI fills, and changes when it is asked to. What lies in it are ordinary components. */
export abstract class FilledFrame extends withProperties(Frame, own) implements Generated {
  override readonly headingHeight = 26;
  /** The background is there or not, and has no opacity. */
  override readonly hiddenControls: readonly string[] = ['fillAlpha'];
  override readonly contentMargin: number = 0;
  abstract readonly generating: NonNullable<Generated['generating']>;

  /** The title stands above the frame. */
  protected override draw(): unknown {
    const { fillColors, fillType, fillAlpha, borderColors } = this;
    // Around what it holds, which may reach to its edge.
    const edge = { outline: `1px solid ${borderColors[0]}`, borderRadius: '2px' };
    const body = inlineStyle(fill.css({ fillColors, fillType, fillAlpha }), edge);
    return html`<div class="section is-minimal" style="--heading: ${this.headingHeight}px">
      <div class="section-body" style=${body}></div>
      <div class="section-heading">${this.renderFrameLabel(this, '', font.css(lettering), 'is-dark-on-page')}</div>
    </div>`;
  }

  /** What it holds now, for a request to change it; nothing while it is empty. */
  abstract getModifyDesignData(): unknown;

  /** What lies in it speaks for itself. */
  override getSaidContent(): string {
    return this.getDisplayTitle();
  }

  /** The content with the ids of the page, as answers of the AI speak of it. */
  get generatedContent(): unknown {
    return this.layout;
  }

  protected get layout(): CompactLayout | undefined {
    const { contents, x, y, headingHeight } = this;
    if (contents.length === 0) return undefined;
    const within = [...contents, ...(this.onPage?.connections.between(contents) ?? [])];
    return compressForAI([...new Set(within)], { x, y: y + headingHeight });
  }

  /** Grows or shrinks to its content. Its corner stays. @public */
  fitFrameToChildren(): void {
    const { children } = this;
    if (children.length > 0)
      QZ_ChangeManager.edit([this], () => {
        this.esize = this.fittedSize(children);
      });
  }

  override fittedSize(children: readonly QZ_Component[]): { width: number; height: number } {
    const { x, y, width, height } = boxAround(children);
    const length = (end: number) => Math.max(1, Math.ceil(end) + this.contentMargin);
    return { width: length(x + width - this.x), height: length(y + height - this.y) };
  }

  abstract getModifyPrompt(prompt: string): { readonly prompt: string; readonly modifyData: object };

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return `Convert what this frame holds to ${toCompName}. ${prompt}`.trim();
  }
}
