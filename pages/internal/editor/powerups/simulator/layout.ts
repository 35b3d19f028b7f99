import { clamp } from '#contract/clamp.ts';
import { defaultSize, viewSpan } from '#contract/powerups/simulator/cards.ts';
import type { SimulationModel, SimulationView } from '#contract/powerups/simulator/model.ts';

/** The number of columns in the grid of cards. */
export const columnsOf = ({ layout }: Pick<SimulationModel, 'layout'>): number =>
  clamp(Number.parseInt(String(layout.columns), 10) || 4, 2, 6);

/** The side of the cards on which the controls stand. */
export const controlsAt = ({ layout }: Pick<SimulationModel, 'layout'>): 'left' | 'bottom' | 'right' =>
  layout.controls === 'left' || layout.controls === 'bottom' ? layout.controls : 'right';

/** The rows of the grid in CSS. Rows of small cards are as high as these need; all others share the rest. */
export function cardRows(views: readonly SimulationView[], columns: number): string {
  const rows: string[] = [];
  let left = 0;
  for (const view of views) {
    const span = viewSpan(view, columns);
    if (span > left) {
      rows.push('auto');
      left = columns;
    }
    left -= span;
    if (defaultSize(view.type) !== 'small') rows[rows.length - 1] = 'minmax(min-content, 1fr)';
  }
  return rows.join(' ');
}
