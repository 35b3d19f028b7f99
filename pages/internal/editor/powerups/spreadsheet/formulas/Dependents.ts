import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import type { Moved } from './Moved.ts';
import type { FormulaTree } from './read-formula.ts';

export type Range = Extract<FormulaTree, { type: 'range' }>;

export const keyOf = ({ from, to }: Range): string => `${from.row} ${from.col} ${to.row} ${to.col}`;

export const isWithin = ({ from, to }: Range, { row, col }: CellPlace): boolean =>
  row >= from.row && row <= to.row && col >= from.col && col <= to.col;

/** Beyond so many steps it is as quick to work out everything anew. */
const mostSteps = 200_000;

/** Formulas that come to something else each time. */
const isFleeting = /\b(?:TODAY|NOW|RAND\w*)\b/i;

/** Formulas that tell places. */
const tellsPlaces = /\b(?:ROW|COLUMN|OFFSET|INDIRECT|ADDRESS|CELL)\b/i;

/** What depends on which cells. */
export class Dependents {
  private readonly ofCells = new Map<string, Set<string>>();
  private readonly ofRanges = new Map<string, { readonly range: Range; readonly ids: Set<string> }>();
  private readonly fleeting = new Set<string>();
  private readonly ofPlaces = new Set<string>();

  /** Remembers what the formula of a cell names. */
  note(id: string, formula: string, ranges: readonly Range[]): void {
    if (isFleeting.test(formula)) this.fleeting.add(id);
    if (tellsPlaces.test(formula)) this.ofPlaces.add(id);
    for (const range of ranges) {
      const { from, to } = range;
      if (from.row === to.row && from.col === to.col) {
        const cell = getCellId(from.row, from.col);
        this.ofCells.set(cell, (this.ofCells.get(cell) ?? new Set()).add(id));
      } else {
        const { ids } = this.ofRanges.get(keyOf(range)) ?? { ids: new Set() };
        this.ofRanges.set(keyOf(range), { range, ids: ids.add(id) });
      }
    }
  }

  /** A cell that has changed, and all that comes to something else with it; nothing where these are too many to be found. */
  of(id: string): ReadonlySet<string> | undefined {
    const found = new Set([id, ...this.fleeting]);
    let steps = 0;
    // A set also goes through what joins it meanwhile.
    for (const each of found) {
      const place = parseCellId(each);
      const ranges = place ? [...this.ofRanges.values()].filter(({ range }) => isWithin(range, place)) : [];
      for (const ids of [this.ofCells.get(each) ?? [], ...ranges.map(({ ids }) => ids)]) for (const reader of ids) found.add(reader);
      steps += this.ofRanges.size + 1;
      if (steps > mostSteps) return undefined;
    }
    return found;
  }

  /** Takes over what another one knows of the same cells, which lie elsewhere now. Answers those that come to something else there. */
  takeOver({ ofCells, ofRanges, fleeting, ofPlaces }: Dependents, moved: Moved): ReadonlySet<string> {
    const placed = (ids: Iterable<string>) => new Set([...ids].flatMap((id) => moved.cell(id) ?? []));
    const changed = placed(ofPlaces);
    const change = (ids: Iterable<string>) => {
      for (const id of ids) changed.add(id);
    };
    for (const [cell, ids] of ofCells) {
      const [now, readers] = [moved.cell(cell), placed(ids)];
      if (now) this.ofCells.set(now, readers);
      else change(readers);
    }
    for (const { range, ids } of ofRanges.values()) {
      const [now, readers] = [moved.range(range), placed(ids)];
      if (now) this.ofRanges.set(keyOf(now), { range: now, ids: readers });
      else change(readers);
    }
    for (const id of placed(fleeting)) this.fleeting.add(id);
    for (const id of placed(ofPlaces)) this.ofPlaces.add(id);
    return changed;
  }

  clear(): void {
    for (const all of [this.ofCells, this.ofRanges, this.fleeting, this.ofPlaces]) all.clear();
  }
}
