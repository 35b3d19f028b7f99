import { html, nothing, svg } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import type { PlanTemplate, StampCatalogue } from '#contract/powerups/floor-plan/library.ts';
import { bounds, roomType } from '#contract/powerups/floor-plan.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';
import { loadLibrary } from './stamp-library.ts';

let library: StampCatalogue | undefined;

/** Stands in a plan that is still empty: a furnished one to begin with, a sheet to draw on, or the AI. */
export function planChooser(plan: QZ_FloorPlan_ID): unknown {
  if (!library)
    void loadLibrary().then((loaded) => {
      if (loaded.assets.length === 0) return;
      library = loaded;
      plan.redraw();
    });
  const card = (template: PlanTemplate) => html`<button class="powerup-start" @click=${() => plan.applyTemplate(template.id)}>
    ${pictureOf(template)}<span>${template.label}</span>
  </button>`;
  // The press would otherwise begin to draw, if the user is inside.
  const keep = (event: Event) => event.stopPropagation();
  return html`<div class="plan-chooser" @pointerdown=${keep}>
    <div class="plan-templates" role="group" aria-label="Templates">${library?.templates?.map(card) ?? nothing}</div>
    <div class="qz-line">
      <button class="qz-btn" @click=${() => plan.drawRooms()}>${icon('square-plus')}Draw rooms</button>
      ${offersAI() ? html`<button class="qz-btn" @click=${() => plan.openAIMenu()}>${icon('sparkles')}Start with AI</button>` : nothing}
      <button class="qz-btn" @click=${() => plan.openImport()}>${icon('upload')}Import</button>
    </div>
  </div>`;
}

/** Only its rooms: furniture would be too small to see. */
function pictureOf({ rooms }: PlanTemplate): unknown {
  const { x = 0, y = 0, w = 1, h = 1 } = bounds({ rooms, items: [], labels: [] } as never) ?? {};
  const margin = 0.5;
  return html`<svg viewBox="${x - margin} ${y - margin} ${w + 2 * margin} ${h + 2 * margin}" aria-hidden="true">
    ${rooms.map((room) => svg`<rect x=${room.x} y=${room.y} width=${room.w} height=${room.h} fill=${roomType(room.type).color}></rect>`)}
  </svg>`;
}

/** An empty plan asks at once what it is for. */
export function openPlanMenu(plan: QZ_FloorPlan_ID, isBlank: boolean): void {
  const toolbar = askingToolbar(plan.editor, [plan]);
  if (isBlank) toolbar?.ask?.({ type: 'createai' });
  else toolbar?.openAIMenu?.();
}
