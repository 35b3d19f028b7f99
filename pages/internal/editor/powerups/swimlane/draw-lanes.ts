/*
 * Draws the lanes of a swimlane as a column and turns presses on them into calls on the component.
 * drawLanes works out colours and heights for the whole and hands each row to drawLane, which adds
 * the title, the tools and the edge to pull. Nothing is stored here: changes go through the
 * component, and a pull on an edge is previewed until it ends.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { colorOr } from '#common/utils/colours.ts';
import { toolButton } from '#common/widgets/fields/choices.ts';
import { heightsIn, type Lane, type Lanes, laneSettings, newLane } from '#contract/powerups/swimlane.ts';
import { nameField } from '../base/copied-items.ts';
import { dragItem } from '../base/dragging.ts';
import { followPull } from '../base/pulling.ts';
import type { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

/** Lanes that share the height of the component. */
export function drawLanes(swimlane: QZ_Swimlane_ID, { rows, settings }: Lanes): TemplateResult {
  // Each setting becomes a CSS variable of the same name, with the default colour to fall back on.
  const colors = Object.entries(laneSettings).map(([name, color]) => `--${name}: ${colorOr(Reflect.get(settings, name), color)}`);
  const heights = heightsIn(rows, swimlane.height);
  const first = html`<button class="qz-btn" @click=${() => swimlane.addRow()}>Add lane</button>`;
  return html`<div class="swimlane" style=${colors.join('; ')}>
    ${repeat(
      rows,
      ({ id }) => id,
      (row, index) =>
        drawLane(swimlane, row, { height: heights[index] ?? 1, isOnly: rows.length === 1, isLast: index === rows.length - 1 }),
    )}
    ${rows.length > 0 || swimlane.isReadonly ? nothing : first}
  </div>`;
}

/**
 * Readonly swimlanes get the lane without its tools and its edge.
 */
function drawLane(
  swimlane: QZ_Swimlane_ID,
  { id, title, color }: Lane,
  { height, isOnly, isLast }: { height: number; isOnly: boolean; isLast: boolean },
): TemplateResult {
  const shown = title || newLane.title;
  const name = nameField(id, 'Lane title', shown, {
    name: (rowId, title) => swimlane.change('setrowtitle', { rowId, title }),
    add: (below) => swimlane.change('addrow', { below }),
  });
  // Presses on tools and on the title field have their own effect and must not select the lane as
  // well.
  const select = ({ target }: Event) => (target as Element).closest('button, input') || swimlane.selectRow(id);
  // Focus that a pointer brings is left to the click; focus by key selects at once.
  const selectByKey = ({ target }: Event) => (target as Element).matches('h2:focus-visible') && swimlane.selectRow(id);
  const drag = (press: PointerEvent) => dragItem(swimlane, press, { change: 'moverow', items: '.lane', lists: '.swimlane' });
  // A sole lane cannot be deleted, and the last has no edge, as there is no lane below to trade
  // height with.
  const tools = html`<div class="qz-float lane-tools">
      ${toolButton('Add lane below', 'plus', () => swimlane.addRow(id))}
      ${isOnly ? nothing : toolButton('Delete lane', 'trash', () => swimlane.removeRow(id))}
    </div>
    ${isLast ? nothing : html`<i class="lane-edge" @pointerdown=${(press: PointerEvent) => pullEdge(swimlane, press, id)}></i>`}`;
  return html`<section class="lane" data-id=${id} aria-label=${shown} ?data-selected=${id === swimlane.selectedRowId} ?data-held=${id === swimlane.heldId}
    style="flex: ${height}; --color: ${colorOr(color, newLane.color)}" @click=${select} @focusin=${selectByKey}>
    <div class="lane-label" @pointerdown=${drag}>
      ${swimlane.writing.title(id, { ...name, whenEmpty: newLane.title }, shown, 2)}
    </div>
    ${swimlane.isReadonly ? nothing : tools}
  </section>`;
}

function pullEdge(swimlane: QZ_Swimlane_ID, press: PointerEvent, rowId: string): void {
  const { height, ground } = swimlane;
  let by = 0;
  followPull(swimlane, press, () => ({
    cursor: 'row-resize',
    // The way is measured on the screen: 50 pixels on lanes 300 high but drawn 600 high make 25.
    move: ({ y }) => {
      // In focus mode the lanes are drawn higher.
      by = (y * height) / ground.offsetHeight;
      swimlane.preview('resizerow', { rowId, by });
    },
    // Previews add up to one change at the end. A pull that is called off stores nothing.
    end: (isKept) => (isKept ? swimlane.change('resizerow', { rowId, by }) : swimlane.endPreview()),
  }));
}
