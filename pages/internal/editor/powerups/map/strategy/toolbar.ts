/*
 * Draws the bar of tools from the state of the map's pencil and writes choices back to it. Colour,
 * dash and width go through `choose`, which changes the pencil and redraws; tools go through
 * `takeTool`. The search field passes its text to the map, and shortcuts rest while it has the
 * focus, so typing there does not set them off.
 */
import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { colorButton, toggleButton } from '#common/widgets/controls.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { type lineStyles, SHAPE_COLORS } from '#contract/powerups/strategy-shapes.ts';
import { menuTool, opaqueColor } from '../../base/PowerUpToolbar.ts';
import { takeTool } from './by-keys.ts';
import type { PencilTool } from './Pencil.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

/**
 * The order here is that of the buttons, and so of the stops by Tab.
 */
const tools: readonly (readonly [tool: PencilTool, label: string, icon: IconName])[] = [
  ['pan', 'Move', 'hand-stop'],
  ['freehand', 'Freehand', 'scribble'],
  ['zone', 'Zone', 'shape'],
  ['circle', 'Circle', 'circle'],
  ['arrow', 'Arrow', 'arrow-up-right'],
  ['marker', 'Marker', 'map-pin'],
  ['text', 'Text', 'letter-t'],
];

/**
 * `satisfies` makes the type check fail when a line style has no label.
 */
export const dashes = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted' } satisfies Record<(typeof lineStyles)[number], string>;
/**
 * Object keys are strings, so the width is turned into text for the choice and back into a number
 * for the pencil: 3 becomes "3" and then 3 again.
 */
const widths = { 2: 'Thin', 3: 'Medium', 5: 'Thick', 8: 'Very thick' };

/** What one draws with, and the search for a place. It stays while something is being drawn. */
export function strategyToolbar(map: QZ_StrategyMap_ID): TemplateResult {
  const { pencil } = map;
  // Takes any part of the three fields, so those not given stay as they are.
  const choose = (fields: Partial<Pick<typeof pencil, 'drawColor' | 'drawDash' | 'drawWidth'>>) => {
    Object.assign(pencil, fields);
    map.redraw();
  };
  const color = opaqueColor({ value: pencil.drawColor, write: (drawColor) => choose({ drawColor }) });
  const dash = choiceItems({ value: pencil.drawDash, write: (drawDash) => choose({ drawDash }) }, dashes);
  const width = choiceItems({ value: String(pencil.drawWidth), write: (text) => choose({ drawWidth: Number(text) }) }, widths);
  // Other keys pass untouched. The field is read at once, because `currentTarget` is empty after
  // the event has been handled.
  const search = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    void map.geocodeFly((event.currentTarget as HTMLInputElement).value);
  };
  // Pressing the active tool again switches it off, which falls back to `pan`.
  return html`<div class="strategy-tools is-control" role="toolbar" aria-label="Drawing" ?data-busy=${pencil.tool !== 'pan' || pencil.isDrafting}>
    ${tools.map(([tool, label, name]) =>
      toggleButton(label, { value: pencil.tool === tool, write: (isOn) => takeTool(map, isOn ? tool : 'pan') }, name),
    )}
    <i class="qz-split"></i>
    ${colorButton('Colour', color, { palette: SHAPE_COLORS })} ${menuTool('Line style', 'line-dashed', dash)} ${menuTool('Line width', 'line-height', width)}
    <i class="qz-split"></i>
    <label class="qz-field"
      >${icon('search')}<input type="search" aria-label="Search a place" placeholder="Search a place" @keydown=${search} @focus=${restShortcuts} @blur=${wakeShortcuts}
    /></label>
  </div>`;
}
