/*
 * Finds the row and field that an element belongs to by the data attributes around it, and
 * compares two such places.
 */
import type { OfCell } from '#contract/powerups/boardtable.ts';

/** The cell that an element stands in. */
export function cellAt(element: EventTarget | null | undefined): OfCell | undefined {
  const cell = element instanceof Element ? element.closest<HTMLElement>('td[data-field]') : null;
  const row = cell?.closest<HTMLElement>('tr[data-row]');
  return cell && row ? { rowId: row.dataset.row ?? '', fieldId: cell.dataset.field ?? '' } : undefined;
}

/**
 * Two absent cells count as the same.
 */
export const isSameCell = (one: OfCell | undefined, other: OfCell | undefined): boolean =>
  one?.rowId === other?.rowId && one?.fieldId === other?.fieldId;
