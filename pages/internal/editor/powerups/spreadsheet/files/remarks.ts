import { getColumnName, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { BroughtSheet } from './bring-sheet.ts';

interface NamedResults extends Pick<BroughtSheet, 'fixed'> {
  readonly name: string;
}

const list = new Intl.ListFormat('en');
/** How many places a sentence names. */
const mostPlaces = 8;

/** Says which results of a workbook follow no cells any more, and why; empty where all goes on as it was. */
export function remarksOn(sheets: readonly NamedResults[], hasHidden: boolean): string {
  const reasons = new Set(sheets.flatMap(({ fixed }) => [...fixed.values()]));
  const places = sheets.flatMap(({ name, fixed }) => {
    const named = blocksOf([...fixed.keys()]);
    return named.map((place, index) => (index === 0 && sheets.length > 1 ? `“${name}” ${place}` : place));
  });
  const shown = places.length > mostPlaces ? [...places.slice(0, mostPlaces), `${places.length - mostPlaces} more places`] : places;
  return [
    hasHidden && 'What is hidden in the file stays out of the board.',
    places.length > 0 &&
      `These keep their results from the file and no longer follow other cells, as they need ${list.format(reasons)}: ${list.format(shown)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Cells below each other are named together, as "C8:C10". */
function blocksOf(ids: readonly string[]): string[] {
  const places = ids.flatMap((id) => parseCellId(id) ?? []).sort((one, other) => one.col - other.col || one.row - other.row);
  const blocks: { col: number; from: number; to: number }[] = [];
  for (const { row, col } of places) {
    const last = blocks.at(-1);
    if (last?.col === col && last.to === row - 1) last.to = row;
    else blocks.push({ col, from: row, to: row });
  }
  return blocks.map(({ col, from, to }) => {
    const [column, first, last] = [getColumnName(col), from + 1, to + 1];
    return first === last ? `${column}${first}` : `${column}${first}:${column}${last}`;
  });
}
