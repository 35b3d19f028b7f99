/*
 * Builds the controls for the grid and for snapping, which the settings dialog and the properties
 * panel of the page share. They show the state of the `GridController` and write to it at once:
 * grid changes pass through `readPageGrid` to `saveGrid`, snapping goes to `setSnapping`. A redraw
 * follows each change, because the type chosen decides which other controls appear.
 */
import { html, nothing } from 'lit';
import { IsMacPlatform } from '#common/utils/platform.ts';
import { checkBox, choice, colorBox, dropDown, numberBox, type Property, panelSection } from '#common/widgets/controls.ts';
import { isOpen } from '../../components/base/sections.ts';
import { openSettings, settingsGroup } from '../../window/settings-dialog.ts';
import type { GridController } from './GridController.ts';
import { type Grid, readPageGrid } from './grids.ts';

const gridTypes = { none: 'None', mesh: 'Mesh', columns: 'Columns' };
const meshTypes = { line: 'Lines', dotted: 'Dots' };
const snapTypes = { snapcomponents: 'To components', snapgrid: 'To the grid', snapoff: 'Off' };

/** Opens the dialog for the grid. Every change shows on the page at once, and is saved. */
export const openGridDialog = (grids: GridController): Promise<void> =>
  openSettings('Grid and snapping', (redraw) => [
    settingsGroup('Grid', gridRows(grids, redraw)),
    settingsGroup('Snapping', snapControls(grids, redraw)),
  ]);

/** The grid's sections in the properties panel of the page. */
export function gridSections(grids: GridController): unknown[] {
  const { editor } = grids;
  // The panel is drawn again along with the editor, whereas the dialog brings a redraw of its own.
  const redraw = () => editor.redraw();
  return [
    panelSection('Grid', isOpen(editor, 'PageGrid'), gridRows(grids, redraw)),
    panelSection('Snapping', isOpen(editor, 'PageSnapping'), snapControls(grids, redraw)),
  ];
}

/** What was set for one type is still there after a look at another. */
const lastValues = new WeakMap<GridController, object>();

function gridRows(grids: GridController, redraw: () => void): unknown[] {
  const { grid } = grids.editor;
  const change = (changes: object) => {
    // Later values win: the remembered ones, then the grid on the page, then the change. After a
    // mesh of size 20, a switch to columns still remembers the 20, and going back to mesh passes
    // it on again.
    const values = { ...lastValues.get(grids), ...grids.editor.grid, ...changes };
    lastValues.set(grids, values);
    grids.saveGrid(readPageGrid(values));
    redraw();
  };
  // The grid stores '960' where the control says 'columns', so the name is translated both ways.
  const type = {
    value: grid?.type === '960' ? 'columns' : (grid?.type ?? 'none'),
    write: (name: string) => change({ type: name === 'columns' ? '960' : name }),
  };
  return [choice<string>('Grid', type, gridTypes), grid ? gridControls(grid, change) : nothing];
}

export function snapControls(grids: GridController, redraw: () => void): unknown[] {
  // The defaults are read at each call, so a new step keeps the type and a new type keeps the
  // step.
  const snap = (type = grids.snapType, step = grids.snapPos) => {
    grids.setSnapping(type, step);
    redraw();
  };
  const step = { value: grids.snapPos, write: (value: number) => snap(undefined, value) };
  return [
    dropDown('Snapping', { value: grids.snapType, write: snap }, snapTypes, { width: 'wide' }),
    grids.snapToGrid ? numberBox('Step', step, { min: 1, max: 1000, decimals: 0, unit: 'px' }) : nothing,
    html`<p class="qz-quiet is-wide">${snapHint(grids)}</p>`,
  ];
}

/**
 * `field` binds a control to one property: `field('size', 20)` shows 20 and writes `{ size: given
 * }`, so the name must be a key of the grid.
 */
function gridControls(grid: Grid, change: (changes: object) => void): unknown[] {
  const field = <Value>(name: string, value: Value): Property<Value> => ({ value, write: (given) => change({ [name]: given }) });
  // The gutter replaces the minimum with 0, which lets columns touch; the other lengths start at
  // 1.
  const pixels = { min: 1, max: 1000, decimals: 0, unit: 'px' };
  const own =
    grid.type === 'mesh'
      ? [
          dropDown('Mesh type', field('meshType', grid.meshType), meshTypes),
          numberBox('Size', field('size', grid.size), pixels),
          colorBox('Line colour', field('lineColor', grid.lineColor), { width: 'wide' }),
        ]
      : [
          numberBox('Column', field('columnSize', grid.columnSize), pixels),
          numberBox('Gutter', field('gutterSize', grid.gutterSize), { ...pixels, min: 0 }),
          colorBox('Column colour', field('columnColor', grid.columnColor), { width: 'wide' }),
        ];
  // The grid keeps its position as a word, the box needs a yes or no.
  const over = { value: grid.position === 'over', write: (isOver: boolean) => change({ position: isOver ? 'over' : 'behind' }) };
  return [
    own,
    checkBox('Show in viewer', field('showInViewer', grid.showInViewer), { width: 'wide' }),
    checkBox('Over components', over, { width: 'wide' }),
  ];
}

/**
 * The key is mentioned only while something snaps.
 */
function snapHint({ snapToGrid, snapToComponents }: GridController): string {
  const hint = `Hold ${IsMacPlatform() ? 'Option' : 'Alt'} to place freely`;
  if (snapToGrid) return `Snaps to page grid. ${hint}`;
  return snapToComponents ? `Snaps to other comps. ${hint}` : 'Components will not snap when moved or resized';
}
