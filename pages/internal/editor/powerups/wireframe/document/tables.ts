import { parseDelimited } from '#common/utils/csv.ts';
import { parseAmount } from '#contract/numbers.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { defaults, drawnProps, WIDGETS } from '../drawing/registry.ts';
import { listOf, numsOf, rowsOf } from '../drawing/values.ts';
import type { WidgetGrid } from '../drawing/widget.ts';
import { GRID } from './pins.ts';
import { neededHeight } from './refit.ts';
import type { WireframeScreen } from './screen.ts';
import { changeWidgets } from './widget-changes.ts';

/** The cells of a widget that holds a table, in its own pixels. */
export const gridOf = ({ type, w, h, props }: WireframeNode): WidgetGrid | undefined =>
  WIDGETS.get(type)?.grid?.({ w, h, props: drawnProps(type, props) });

/** What a widget holds as a table. */
export interface Table {
  titles: string[];
  rows: string[][];
  /** The shares of the columns, where somebody has set one for each. */
  widths: number[] | undefined;
  readonly count: number;
  readonly grid: WidgetGrid;
}

export function tableOf(node: WireframeNode): Table | undefined {
  const grid = gridOf(node);
  if (!grid) return undefined;
  const props = { ...defaults(node.type), ...node.props };
  const count = grid.cols.length - 1;
  const widths = numsOf(node.props?.[grid.widths ?? '']);
  return {
    titles: grid.header ? [...listOf(props[grid.header])] : [],
    rows: rowsOf(props[grid.body]).map((row) => [...row]),
    widths: widths.length === count ? widths : undefined,
    count,
    grid,
  };
}

interface InTable {
  readonly id: string;
}

/** What is done to the rows and columns of widgets that hold a table. The titles are no row: where one is counted, theirs is -1. */
export const tableChanges = {
  /** A blank one, before the row at `at` or at the end. */
  insertrow(screen: WireframeScreen, { id, at }: InTable & { at?: number }): void {
    changeTable(screen, id, ({ rows, count }) => void rows.splice(at ?? rows.length, 0, blank(count)));
  },

  /** The only one stays. */
  deleterow(screen: WireframeScreen, { id, at }: InTable & { at: number }): void {
    changeTable(screen, id, ({ rows }) => rows.length > 1 && void rows.splice(at, 1));
  },

  insertcolumn(screen: WireframeScreen, { id, at }: InTable & { at?: number }): void {
    changeTable(screen, id, (table) => !table.grid.fixedCols && insertColumn(table, at ?? table.count));
  },

  /** The only one stays. */
  deletecolumn(screen: WireframeScreen, { id, at }: InTable & { at: number }): void {
    changeTable(screen, id, ({ titles, rows, widths, count, grid }) => {
      if (grid.fixedCols || count === 1) return;
      for (const list of [titles, ...rows, widths ?? []]) list.splice(at, 1);
    });
  },

  /** `order` has the present place of each column, in their new order. */
  ordercolumns(screen: WireframeScreen, { id, order }: InTable & { order: readonly number[] }): void {
    changeTable(screen, id, (table) => {
      const { titles, rows, widths, count, grid } = table;
      if (grid.fixedCols) return;
      const ordered = <Item>(list: readonly Item[], empty: Item) => order.map((at) => list[at] ?? empty);
      table.titles = ordered(titles, '');
      table.rows = rows.map((row) => ordered(row, ''));
      table.widths = widths && ordered(widths, 1 / count);
    });
  },

  /** Rows without a text in this column come last both ways. */
  sortrows(screen: WireframeScreen, { id, column, isDown = false }: InTable & { column: number; isDown?: boolean }): void {
    changeTable(screen, id, (table) => {
      const textOf = (row: readonly string[]) => row[column]?.trim() ?? '';
      const [blanks, others] = [true, false].map((isBlank) => table.rows.filter((row) => (textOf(row) === '') === isBlank)) as Halves;
      const compare = comparing(others.map(textOf));
      others.sort((one, other) => compare(textOf(one), textOf(other)) * (isDown ? -1 : 1));
      table.rows = [...others, ...blanks];
    });
  },

  /** Cells as spreadsheets write them, with tabs between them. Columns and rows that are missing are added. */
  pastecells(screen: WireframeScreen, { id, row, column, text }: InTable & { row: number; column: number; text: string }): void {
    const block = parseDelimited(text, '\t');
    while (block.at(-1)?.join('') === '' && block.at(-1)?.length === 1) block.pop();
    if (block.length === 0) return;
    changeTable(screen, id, (table) => {
      const { grid, rows } = table;
      const wanted = column + Math.max(...block.map(({ length }) => length));
      let { count } = table;
      for (; !grid.fixedCols && count < wanted; count++) insertColumn({ ...table, count }, count);
      for (const [index, cells] of block.entries()) {
        const at = row + index;
        while (rows.length <= at) rows.push(blank(count));
        const target = at < 0 ? table.titles : (rows[at] as string[]);
        if (at < 0 && !grid.header) continue;
        while (target.length < count) target.push('');
        for (const [offset, cell] of cells.entries()) if (column + offset < count) target[column + offset] = cell.trim();
      }
    });
  },
};

type Halves = [string[][], string[][]];

const blank = (count: number): string[] => Array.from({ length: count }, () => '');

function insertColumn({ titles, rows, widths, count, grid }: Table, at: number): void {
  if (grid.header) titles.splice(at, 0, `Column ${count + 1}`);
  for (const row of rows) {
    while (row.length < count) row.push('');
    row.splice(at, 0, '');
  }
  if (widths?.length === count) widths.splice(at, 0, 1 / (count + 1));
}

/** A table with more or fewer rows gets the height that these need. */
function changeTable(screen: WireframeScreen, id: string, work: (table: Table) => unknown): void {
  changeWidgets(screen, [id], (node) => {
    const table = tableOf(node);
    if (!table) return;
    const before = table.rows.length;
    work(table);
    const { titles, rows, widths, grid } = table;
    node.props = {
      ...node.props,
      [grid.body]: rows,
      ...(grid.header && { [grid.header]: titles }),
      ...(widths && grid.widths && { [grid.widths]: widths }),
    };
    const need = rows.length === before ? 0 : neededHeight(node, screen.look);
    if (need > 0) node.h = Math.max(GRID, need);
  });
}

const collator = new Intl.Collator('en', { numeric: true, sensitivity: 'base' });

/** The order of a column: by numbers if all are amounts, else as somebody would sort them, "A2" before "A10". */
function comparing(texts: readonly string[]): (one: string, other: string) => number {
  const amounts = new Map(texts.map((text) => [text, parseAmount(text)]));
  if ([...amounts.values()].includes(undefined)) return collator.compare;
  return (one, other) => Number(amounts.get(one)) - Number(amounts.get(other));
}
