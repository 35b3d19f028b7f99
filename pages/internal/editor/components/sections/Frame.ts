import type { ArrivingComponent } from '../../model/QZ_Page.ts';
import './sections.css';
import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { icon } from '#common/icons.ts';
import type { Box } from '#common/utils/geometry.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { html, inlineStyle, label, QZ_Component, withProperties } from '../base/kind.ts';
import { writtenText } from '../base/layers.ts';
import { PageFrames } from './PageFrames.ts';

export type StackType = 'none' | 'vertical' | 'horizontal';

/** A kind that holds what lies on it: that moves along, is cut off at its edge, and can be stacked. */
export abstract class Frame
  extends withProperties(QZ_Component, { stackType: 'none' as StackType, stackDistance: 16 })
  implements ArrivingComponent
{
  override readonly SECTION = true;
  /** The margin around what is stacked. */
  readonly bufferSpace: number = 20;
  abstract readonly headingHeight: number;
  /** The distance between the frame's edge and what the AI puts into it. */
  readonly contentMargin: number = 30;
  /** The size of the content, for a frame that is as large as that. */
  fittedSize?(children: readonly QZ_Component[]): { width: number; height: number };

  /** What lies directly in it, bottom first. */
  get children(): QZ_Component[] {
    return this.onPage?.frames?.childrenByFrame().get(this) ?? [];
  }

  /** All that lies in it, also in the frames there. */
  get contents(): QZ_Component[] {
    return this.children.flatMap((child) => (child.SECTION ? [child, ...(child as Frame).contents] : [child]));
  }

  /** The box in which the children show. */
  getClipRect(): Box {
    const { x, y, width, height, headingHeight } = this;
    return { x, y: y + headingHeight, width, height: height - headingHeight };
  }

  override getDisplayTitle(): string {
    return writtenText(this);
  }

  override getFrameLabelOffset(): number {
    return this.headingHeight;
  }

  cameTo(page: QZ_Page): void {
    page.frames ??= new PageFrames(page);
  }

  /** The name, by which the frame is selected, dragged and renamed. */
  protected renderFrameLabel(titled: { readonly text: string }, picture: string, style: StyleInfo, more = ''): TemplateResult {
    return html`<div id="${this.eid}_frmlbl" class="frame-chip ${more}" style=${inlineStyle(style)} @pointerenter=${showTips}>
      ${picture ? html`<img id="${this.eid}_icon" alt="" draggable="false" src=${picture} />` : ''}
      ${label(titled, { flex: 'initial' })}
      <span id="${this.eid}_frmlbl_more" class="frame-grip" title="Drag to move, click for settings" @click=${openSettings} @dblclick=${keep}
        >${icon('grid-dots')}</span
      >
    </div>`;
  }
}

const keep = (event: Event) => event.stopPropagation();

function showTips({ currentTarget }: Event): void {
  (currentTarget as HTMLElement).title = qz_main.editorController?.isHandlingPointer ? 'Click to select, drag to move' : '';
}

/** The press has selected the frame already. */
function openSettings(event: Event): void {
  keep(event);
  const editor = qz_main.editorController;
  if (editor && !editor.showQuickSettings) editor.toggleQuickSettings();
}
