import { decimalOf } from '#contract/numbers.ts';
import { type CellPlace, getCellId, parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { type CellValue, isFormula } from '#contract/powerups/spreadsheet/formats.ts';
import type { LinePlaces } from '#contract/powerups/spreadsheet/lines.ts';
import type { Worksheet } from '#contract/powerups/spreadsheet.ts';
import { Dependents, isWithin, keyOf, type Range } from './Dependents.ts';
import { addMoments, momentText } from './dates.ts';
import { errorIn, type FormulaArgument, filters, functions, isCondition } from './functions.ts';
import { callLibrary, mayTakeErrors } from './library.ts';
import { Moved } from './Moved.ts';
import { type FormulaTree, rangesIn, readFormula } from './read-formula.ts';
import { spreadOver } from './spread.ts';
import { CellError, compareWhole, countIn, isError, serialIn, sheetValueText, type Value } from './values.ts';

/** The same formulas are read again with every key. */
const trees = new Map<string, FormulaTree | CellError>();

/** Ranges whose cells are kept at hand. */
const mostHeld = 50;

/** Cells of a range that are asked again each for itself. */
const mostRenewed = 20;

/** Formulas that may wait for each other before the stack would end. */
const mostWaiting = 500;

/** Formulas that change with lines. With more it is as quick to work out everything anew. */
const mostCarried = 500;

/** What is being written in a cell, and not yet in the sheet. */
export interface Typed {
  readonly id: string;
  readonly value: CellValue;
}

/** The values of a sheet as it is now. Each cell is worked out once, when it is first asked for, until one changes that it depends on. */
export class Calculation {
  private readonly known = new Map<string, Value>();
  private readonly held = new Map<string, Held>();
  /** The formulas that wait for the one that is being worked out. */
  private readonly underWay: string[] = [];
  /** All that is filled, by rows and columns: a range costs what it holds, not its rectangle. */
  private filled: Grid | undefined;
  private readonly dependents = new Dependents();
  private typed: Typed | undefined;
  /** How much may still be worked out for those who can wait. */
  private left = Number.POSITIVE_INFINITY;

  constructor(
    private readonly data: Worksheet['data'],
    private readonly formats?: Pick<Worksheet, 'cellFormats' | 'cellFormatOptions'>,
  ) {}

  /** The same cells where lines lie elsewhere. Only what names other ranges there is worked out anew, and what depends on that. */
  carried(sheet: Worksheet, places: LinePlaces): Calculation {
    const moved = new Moved(places);
    const next = new Calculation(sheet.data, sheet);
    this.type(undefined);
    const changed = next.dependents.takeOver(this.dependents, moved);
    if (changed.size > mostCarried) return new Calculation(sheet.data, sheet);
    for (const [id, value] of this.known) {
      const now = moved.cell(id);
      // A circle says which cells are in it.
      if (now && !(isError(value) && value.code === '#CIRCLE!')) next.known.set(now, value);
    }
    if (this.filled && places.cols.every((place, col) => place === col)) next.filled = withRowsAt(this.filled, places.rows);
    for (const id of changed) next.follow(id);
    return next;
  }

  type(typed: Typed | undefined): void {
    const { typed: before } = this;
    if (before?.id === typed?.id && before?.value === typed?.value) return;
    this.typed = typed;
    for (const id of new Set([before?.id, typed?.id])) if (id) this.follow(id);
  }

  /** The cell holds something else now. */
  follow(id: string): void {
    this.fill(id);
    const changed = this.dependents.of(id);
    if (!changed) for (const all of [this.known, this.held, this.dependents]) all.clear();
    for (const each of changed ?? []) {
      this.known.delete(each);
      const place = parseCellId(each);
      for (const held of this.held.values()) if (place && isWithin(held.range, place)) held.outdated.add(each);
    }
  }

  private fill(id: string): void {
    const place = this.filled && parseCellId(id);
    if (!this.filled || !place) return;
    const { [place.row]: row = [] } = this.filled;
    const before = row[place.col];
    const content = this.contentOf(id);
    const now = content === '' ? undefined : isFormula(content);
    this.filled[place.row] = row;
    row[place.col] = now;
    if (before === now) return;
    for (const [key, { range }] of this.held) if (isWithin(range, place)) this.held.delete(key);
  }

  private contentOf(id: string): CellValue {
    return (this.typed?.id === id ? this.typed.value : this.data[id]) ?? '';
  }

  /** Those who can wait have so many formulas worked out from now on, and fewer of those that look at long ranges. */
  begin(most: number): void {
    this.left = most;
  }

  /** Whether the result of a cell is there, or has just been worked out within what is left for now. Ask again later. */
  isReady(id: string): boolean {
    if (this.known.has(id) || !isFormula(this.contentOf(id))) return true;
    return this.left > 0 && this.prepare(id, () => this.left > 0);
  }

  knownResultOf(id: string): Value | undefined {
    return this.known.get(id);
  }

  /** An empty cell is the empty text. */
  resultOf(id: string): Value {
    const content = this.contentOf(id);
    // Only the format of the cell tells which number of 5/3/2024 is the month.
    if (!isFormula(content)) return this.formats?.cellFormats[id] === 'date' ? this.dateIn(id, content) : content;
    if (this.underWay.length === 0 && !this.known.has(id)) this.prepare(id);
    return this.known.get(id) ?? this.workOut(id, content);
  }

  private dateIn(id: string, content: CellValue): Value {
    const isDayFirst = this.formats?.cellFormatOptions[id]?.format?.startsWith('DD') ?? false;
    const serial = serialIn(content, isDayFirst);
    return serial ? momentText(serial) : content;
  }

  /**
   * Works out first what the formula refers to, from the far end on: a long column would exhaust the stack otherwise. False where that has to
   * stop before the end.
   */
  private prepare(id: string, mayGoOn = () => true): boolean {
    const first = this.unknownIn(id);
    if (first.length === 0) return true;
    const seen = new Set([id, ...first]);
    const waiting = first.map((id) => ({ id, isReady: false }));
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      if (!mayGoOn()) return false;
      if (this.known.has(next.id)) continue;
      if (next.isReady) {
        this.workOut(next.id, this.contentOf(next.id) as string);
        continue;
      }
      waiting.push({ id: next.id, isReady: true });
      for (const other of this.unknownIn(next.id)) {
        if (seen.has(other)) continue;
        seen.add(other);
        waiting.push({ id: other, isReady: false });
      }
    }
    return true;
  }

  /** The formulas that one refers to and that are not worked out yet. */
  private unknownIn(id: string): string[] {
    const tree = treeOf(this.contentOf(id) as string);
    const unknown: string[] = [];
    for (const range of isError(tree) ? [] : rangesIn(tree))
      for (const { id } of this.heldIn(range).formulas) if (!this.known.has(id)) unknown.push(id);
    return unknown;
  }

  private workOut(id: string, formula: string): Value {
    const { known, underWay } = this;
    // All else was worked out before, so whatever goes on for long is a large circle.
    if (underWay.includes(id) || underWay.length > mostWaiting) {
      const circle = [...underWay.slice(Math.max(0, underWay.indexOf(id))), id];
      const named = circle.length > 20 ? [...circle.slice(0, 20), '…'] : circle;
      return new CellError('#CIRCLE!', `These cells refer to each other: ${named.join(', ')}`);
    }
    this.left--;
    underWay.push(id);
    const tree = treeOf(formula);
    if (!isError(tree)) this.dependents.note(id, formula, rangesIn(tree));
    const value = isError(tree) ? tree : this.shown(tree);
    underWay.pop();
    known.set(id, value);
    return value;
  }

  /** An empty cell that a formula names alone is 0. */
  private shown(tree: FormulaTree): Value {
    return this.isEmptyCell(tree) ? 0 : this.single(tree);
  }

  private isEmptyCell(tree: FormulaTree | undefined): boolean {
    return tree?.type === 'range' && this.contentOf(getCellId(tree.from.row, tree.from.col)) === '';
  }

  private single(tree: FormulaTree): Value {
    if (tree.type === 'value') return tree.value;
    if (tree.type === 'error') return new CellError(tree.code, 'A cell that this refers to is gone.');
    if (tree.type === 'range') return this.resultOf(getCellId(tree.from.row, tree.from.col));
    return tree.type === 'call' ? this.call(tree.name, tree.values) : this.operate(tree.operator, tree.values);
  }

  private operate(operator: string, values: readonly FormulaTree[]): Value {
    const given = values.map((value) => this.single(value));
    const error = given.find(isError);
    if (error) return error;
    const [left = 0, right] = given;
    if (operator === '&') return sheetValueText(left) + sheetValueText(right ?? '');
    if (/^[=<>]/.test(operator)) {
      // An empty cell equals 0 as well as the empty text.
      const besides = (value: Value, index: number, other: Value) =>
        this.isEmptyCell(values[index]) && countIn(other) !== undefined ? 0 : value;
      return compareWhole(besides(left, 0, right ?? ''), operator, besides(right ?? '', 1, left));
    }
    const moment = right === undefined ? undefined : addMoments(left, operator, right);
    if (moment !== undefined) return moment;
    const [one, other] = [countIn(left) ?? 0, right === undefined ? undefined : (countIn(right) ?? 0)];
    const result = other === undefined ? (operator === '-' ? -one : one) : arithmetic[operator]?.(one, other);
    if (result === undefined || Number.isNaN(result)) return new CellError('#DIV/0!', 'This has no result.');
    return /^[+-]$/.test(operator) ? decimalOf(result, Math.max(Math.abs(one), Math.abs(other ?? 0))) : decimalOf(result);
  }

  private call(name: string, values: readonly FormulaTree[]): Value {
    if (name === 'IF') {
      const [condition, whenTrue, whenFalse] = values;
      const chosen = condition ? this.single(condition) : false;
      if (isError(chosen)) return chosen;
      const branch = isCondition(chosen) ? whenTrue : whenFalse;
      return branch ? this.shown(branch) : isCondition(chosen);
    }
    if (name === 'ROW' || name === 'COLUMN') {
      const [range] = values;
      const place = range?.type === 'range' ? range.from : parseCellId(this.underWay.at(-1) ?? '');
      return (name === 'ROW' ? (place?.row ?? 0) : (place?.col ?? 0)) + 1;
    }
    if (!Object.hasOwn(functions, name)) return this.callLibrary(name, values);
    const given = values.map((value) => this.argument(value));
    return errorIn(given) ?? functions[name as keyof typeof functions](...given);
  }

  /** Files bring functions that nobody is offered here. */
  private callLibrary(name: string, values: readonly FormulaTree[]): Value {
    const given = values.map((value) => this.argumentOver(value));
    const error = mayTakeErrors(name) ? undefined : errorIn(given);
    return error ?? filters[name]?.(...given) ?? callLibrary(name, given) ?? new CellError('#NAME?', `There is no function ${name}.`);
  }

  private argumentOver(tree: FormulaTree): FormulaArgument {
    const range = tree.type === 'operation' ? spreadOver(tree, this.grid.length) : undefined;
    return range ? { values: range.cells.map((cell) => this.single(cell.tree)), range } : this.argument(tree);
  }

  private argument(tree: FormulaTree): FormulaArgument {
    if (tree.type !== 'range') return { values: [this.single(tree)] };
    const held = this.heldIn(tree);
    const { cells, outdated } = held;
    this.left -= cells.length / 100;
    if (held.argument && outdated.size === 0) return held.argument;
    const changed = held.argument && outdated.size < mostRenewed ? cells.filter(({ id }) => outdated.has(id)) : cells;
    const values = changed === cells ? cells.map(({ id }) => this.resultOf(id)) : [...(held.argument?.values ?? [])];
    if (changed !== cells) for (const cell of changed) values[cells.indexOf(cell)] = this.resultOf(cell.id);
    const argument = { values, range: { ...tree, cells } };
    // What waits for itself has no lasting value.
    if (changed.every(({ id, isFormula }) => !isFormula || this.known.has(id))) {
      held.argument = argument;
      outdated.clear();
    }
    return argument;
  }

  /** The filled cells of a range, row by row. Many formulas look in the same one. */
  private heldIn(range: Range): Held {
    const key = keyOf(range);
    const known = this.held.get(key);
    if (known) return known;
    const cells = this.findCells(range);
    const found: Held = { range, cells, formulas: cells.filter((cell) => cell.isFormula), outdated: new Set() };
    // A column of running totals names a range in each row, and none again.
    if (this.held.size > mostHeld) this.held.clear();
    this.held.set(key, found);
    return found;
  }

  private findCells({ from, to }: Range): readonly Filled[] {
    const { grid } = this;
    const cells: Filled[] = [];
    for (let row = from.row; row <= to.row && row < grid.length; row++) {
      const filled = grid[row] ?? [];
      for (let col = from.col; col <= to.col && col < filled.length; col++) {
        const isOfFormula = filled[col];
        if (isOfFormula !== undefined) cells.push({ row, col, id: getCellId(row, col), isFormula: isOfFormula });
      }
    }
    return cells;
  }

  private get grid(): Grid {
    if (!this.filled) {
      this.filled = gridOf(this.data);
      if (this.typed) this.fill(this.typed.id);
    }
    return this.filled;
  }
}

/** Whether each cell that is filled holds a formula. */
type Grid = (boolean | undefined)[][];
type Filled = CellPlace & { readonly id: string; readonly isFormula: boolean };
interface Held {
  readonly range: Range;
  readonly cells: readonly Filled[];
  readonly formulas: readonly Filled[];
  /** What they come to, once they are all worked out. */
  argument?: FormulaArgument | undefined;
  /** The cells that have come to something else since. */
  readonly outdated: Set<string>;
}

function gridOf(data: Worksheet['data']): Grid {
  const grid: Grid = [];
  for (const id of Object.keys(data)) {
    const { [id]: value = '' } = data;
    const place = value === '' ? undefined : parseCellId(id);
    if (!place) continue;
    const { [place.row]: row = [] } = grid;
    grid[place.row] = row;
    row[place.col] = isFormula(value);
  }
  return grid;
}

function withRowsAt(grid: Grid, places: LinePlaces['rows']): Grid {
  const next: Grid = [];
  for (const [row, place] of places.entries()) {
    const { [row]: cells } = grid;
    if (cells && place !== undefined) next[place] = cells;
  }
  return next;
}

const arithmetic: Readonly<Record<string, (one: number, other: number) => number>> = {
  '+': (one, other) => one + other,
  '-': (one, other) => one - other,
  '*': (one, other) => one * other,
  '/': (one, other) => one / other,
  '%': (one, other) => one % other,
  '^': (one, other) => one ** other,
  '**': (one, other) => one ** other,
};

function treeOf(formula: string): FormulaTree | CellError {
  const known = trees.get(formula);
  if (known) return known;
  let tree: FormulaTree | CellError;
  try {
    tree = readFormula(formula);
  } catch (error) {
    tree = new CellError('#ERROR!', (error as Error).message);
  }
  if (trees.size > 20_000) trees.clear();
  trees.set(formula, tree);
  return tree;
}
