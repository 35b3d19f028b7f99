import { attributesOf, parseMarkup, writeAttributes } from '../../model/saved/markup.ts';

abstract class PageGrid {
  showInViewer = false;
  position: 'over' | 'behind' = 'behind';

  /** The style `background` that draws the grid, in page units; `pixel` is one pixel of the screen. */
  abstract pattern(pixel: number): string;
}

/** Lines or dots at equal distances. */
export class QZ_MeshGrid extends PageGrid {
  readonly type = 'mesh';
  meshType: 'line' | 'dotted' = 'line';
  size = 20;
  lineColor = '#dddddd';

  pattern(pixel: number): string {
    const { lineColor } = this;
    // From far away a fine mesh would be one colour.
    const size = this.size * Math.ceil((4 * pixel) / this.size);
    const tile = `${size}px ${size}px`;
    if (this.meshType === 'dotted') {
      return `radial-gradient(${lineColor} ${1.25 * pixel}px, transparent ${1.75 * pixel}px) ${size / 2}px ${size / 2}px / ${tile}`;
    }
    return ['right', 'bottom'].map((side) => `linear-gradient(to ${side}, ${lineColor} ${pixel}px, transparent 0) 0 0 / ${tile}`).join();
  }
}

/** Columns with gutters between them, and half a gutter before the first. */
export class QZ_960Grid extends PageGrid {
  readonly type = '960';
  columnSize = 60;
  gutterSize = 20;
  columnColor = '#ff6666';

  pattern(): string {
    const { columnSize, gutterSize, columnColor } = this;
    const column = `linear-gradient(to right, ${columnColor}26 ${columnSize}px, transparent 0)`;
    return `${column} ${gutterSize / 2}px 0 / ${columnSize + gutterSize}px 100%`;
  }
}

export type Grid = QZ_MeshGrid | QZ_960Grid;

/** A grid of these values, which may be texts. What is missing or makes no sense keeps its default. */
export function readPageGrid(given: Readonly<Record<string, unknown>>): Grid | null {
  const read = (name: string) => String(given[name] ?? given[name.toLowerCase()] ?? '');
  const length = (name: string, least = 1) =>
    read(name) !== '' && Number(read(name)) >= least ? Math.min(Number(read(name)), 30_000) : null;
  const color = (name: string) => /^#[\da-f]{6}/i.exec(read(name))?.[0];
  const grid = read('type') === 'mesh' ? new QZ_MeshGrid() : read('type') === '960' ? new QZ_960Grid() : null;
  if (!grid) return null;
  grid.showInViewer = read('showInViewer') === 'true';
  grid.position = read('position') === 'over' ? 'over' : 'behind';
  if (grid.type === 'mesh') {
    grid.meshType = read('meshType') === 'dotted' ? 'dotted' : 'line';
    grid.size = length('size') ?? grid.size;
    grid.lineColor = color('lineColor') ?? grid.lineColor;
  } else {
    grid.columnSize = length('columnSize') ?? grid.columnSize;
    grid.gutterSize = length('gutterSize', 0) ?? grid.gutterSize;
    grid.columnColor = color('columnColor') ?? grid.columnColor;
  }
  return grid;
}

/** The section of the project XML; empty without a grid. */
export const writeGrid = (grid: Grid | null): string => (grid ? `<grid${writeAttributes(grid)}></grid>` : '');

export function readGrid(xml: string): Grid | null {
  const element = parseMarkup(xml).firstElementChild;
  return element && readPageGrid(attributesOf(element));
}
