import { htmlEncode } from '#common/utils/escaping.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import type { Answered } from '#contract/ai/answers.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { closeToolbarOf, convertPrompt } from '../base/GeneratingToolbar.ts';
import { holdLetters } from '../base/hold-letters.ts';
import { font, inkOnPaper, QZ_Component, shadow, tones, withProperties } from '../base/kind.ts';
import type { ActingItems } from '../base/played.ts';
import { beginsRight, type LineStyle } from '../base/properties.ts';
import { blankCell, type Cell, type Cells, headerLook, readCells, writeCells } from './cells.ts';
import { drawTable, gridCellText } from './draw-table.ts';
import { growRows, type TableAxis } from './lines.ts';

export { TableQuickSettings as QZ_AdvancedDataGridQuickSettings, TableSettings as QZ_AdvancedDataGridSettings } from './table-panels.ts';

/** A cell, a row or a column, each by the id of a cell in it, so that it stays the same one when others move it; or all. */
export type GridSelection = { readonly type: 'table'; readonly id?: never } | { readonly type: 'cell' | TableAxis; readonly id: string };

export type GridPlace = Readonly<Record<TableAxis, number>>;
export type CellChoice = (place: GridPlace) => boolean;

const sample = [
  ['Name', 'Role', 'Status'],
  ['Ada Moreno', 'Designer', 'Active'],
  ['Noor Haddad', 'Engineer', 'Invited'],
  ['Jonas Weber', 'Writer', 'Active'],
];

const cellsOf = (texts: readonly (readonly string[])[], lookOf: (place: GridPlace) => Partial<Cell>): Cells =>
  texts.map((row, down) =>
    row.map((text, across) => ({ ...blankCell, ...lookOf({ row: down, column: across }), id: `cell-${down}-${across}`, text })),
  );

/** A changed table, with the index that each row and column had before; null for a new one. */
interface ChangedTable {
  readonly rows: readonly (readonly string[])[];
  readonly from: Readonly<Record<'rows' | 'columns', readonly (number | null)[]>>;
}

/** The index that each row or column comes from; a new one has that of the one before it. */
function withNeighbours(places: readonly (number | null)[]): number[] {
  let last = places.find((place) => place !== null) ?? 0;
  return places.map((place) => {
    last = place ?? last;
    return last;
  });
}

/** The keys of the selected cells that are fields of the table too, so that the controls that all kinds share edit them. */
const sharedKeys = ['fontSize', 'fontColor', 'fontWeight', 'fontStyle', 'textDecoration', 'textAlign', 'textPadding'] as const;

/** The properties that may make a cell need a higher row. */
const roomyKeys: readonly (keyof Cell)[] = ['fontSize', 'iconSize', 'textPadding'];

/** A table whose every cell has its own text, icon and style. */
export class QZ_AdvancedDataGrid
  extends withProperties(QZ_Component, { highlightOnEvent: false }, shadow(), {
    isGoogleFontUsed: false,
    fontType: font().fontType,
    showHeader: true,
    horizontalGridLines: true,
    verticalGridLines: true,
    outerBorder: true,
    borderColor: tones.track,
    borderWidth: 1,
    borderType: 'solid' as LineStyle,
    borderRadius: 6,
    /** The JSON text of `layoutJSON`. */
    gridLayout: writeCells(cellsOf(sample, ({ row }) => (row === 0 ? headerLook : {}))),
    esize: { width: 360, height: 144 },
  })
  implements ActingItems
{
  override readonly hasThemes = true;
  override readonly kindTitle = 'Table';
  override readonly mergedTexts = ['gridLayout', 'interactJson'];
  override readonly mergedSets = ['allactions'];
  readonly generating = { noun: 'Table' };
  /** What styles go to. The editor on the canvas sets it. */
  selection: GridSelection = { type: 'table' };
  private read: { readonly text: string; readonly cells: Cells } | undefined;

  static {
    for (const key of sharedKeys) {
      Object.defineProperty(QZ_AdvancedDataGrid.prototype, key, {
        get(this: QZ_AdvancedDataGrid) {
          return this.commonValue(key);
        },
        set(this: QZ_AdvancedDataGrid, value: never) {
          this.updateSettings(key, value);
        },
      });
    }
  }

  /** Whether the left was chosen for the selected cells. */
  get keepsLeft(): boolean {
    return this.commonValue('keepsLeft') === true;
  }

  set keepsLeft(isChosen: boolean) {
    this.updateSettings('keepsLeft', isChosen || undefined);
  }

  /** Whether a selected cell stands at the right because its text begins there. */
  get beginsRight(): boolean {
    return this.cells.some((cells, row) => cells.some((cell, column) => this.selected({ row, column }) && beginsRight(cell)));
  }

  /** The last row is no header. */
  override inkColor(): string | undefined {
    return inkOnPaper(this.cells.at(-1)?.[0] ?? {});
  }

  get cells(): Cells {
    const text = this.gridLayout;
    if (this.read?.text !== text) this.read = { text, cells: readCells(text) };
    return this.read.cells;
  }

  set cells(cells: Cells) {
    this.gridLayout = writeCells(cells);
  }

  get layoutJSON(): { readonly gridLayout: Cells } {
    return { gridLayout: this.cells };
  }

  placeOf(id: string | undefined): GridPlace | undefined {
    const row = this.cells.findIndex((cells) => cells.some((cell) => cell.id === id));
    return row < 0 ? undefined : { row, column: this.cells[row]?.findIndex((cell) => cell.id === id) ?? 0 };
  }

  /** None, when what was selected is gone. */
  get selected(): CellChoice {
    const { type, id } = this.selection;
    if (type === 'table') return () => true;
    const at = this.placeOf(id);
    return ({ row, column }) => (type === 'column' || row === at?.row) && (type === 'row' || column === at?.column);
  }

  /** The first, third … row of the body, or with 1 the second, fourth … */
  alternateRows(set: 0 | 1): CellChoice {
    return ({ row }) => (row - Number(this.showHeader)) % 2 === set;
  }

  /** Nothing where the cells differ. */
  commonValue<Key extends keyof Cell>(key: Key, isChosen = this.selected): Cell[Key] | undefined {
    const values = new Set<Cell[Key]>();
    for (const [row, cells] of this.cells.entries()) {
      for (const [column, cell] of cells.entries()) if (isChosen({ row, column })) values.add(cell[key]);
    }
    return values.size === 1 ? [...values][0] : undefined;
  }

  /** Sets a key of the selected cells, or of others; inside an edit. */
  updateSettings<Key extends keyof Cell>(key: Key, value: Cell[Key], isChosen = this.selected): void {
    const before = this.cells;
    const after = before.map((cells, row) => {
      const changes = (cell: Cell, column: number) => isChosen({ row, column }) && cell[key] !== value;
      return cells.some(changes) ? cells.map((cell, column) => (changes(cell, column) ? { ...cell, [key]: value } : cell)) : cells;
    });
    if (after.every((cells, row) => cells === before[row])) return;
    this.cells = after;
    if (roomyKeys.includes(key)) growRows(this, (row) => after[row] !== before[row]);
  }

  /** The first row takes the look of a header, or that of the rows below it. */
  setHeader(isShown: boolean): void {
    const [first, second, third] = this.cells;
    this.showHeader = isShown;
    const bodyLook = (column: number) => {
      const { fontWeight, fontColor, fillColor, fillAlpha } = (third ?? second)?.[column] ?? blankCell;
      return { fontWeight, fontColor, fillColor, fillAlpha };
    };
    const styled = first?.map((cell, column) => ({ ...cell, ...(isShown ? headerLook : bodyLook(column)) }));
    if (styled) this.cells = this.cells.with(0, styled);
  }

  /** A line that is switched on is never invisible. */
  setLines(name: 'horizontalGridLines' | 'verticalGridLines' | 'outerBorder', isShown: boolean): void {
    this[name] = isShown;
    if (isShown && this.borderType === 'none') this.borderType = 'solid';
  }

  /** Compares only the texts, as each cell has an id of its own. */
  isBlankState(): boolean {
    return JSON.stringify(this.cells.map((row) => row.map(({ text }) => text))) === JSON.stringify(sample);
  }

  override prepare(): void {
    this.renewOwnIds();
  }

  override renewOwnIds(): void {
    if (this.cells.length > 0) this.cells = this.cells.map((row) => row.map((cell) => ({ ...cell, id: guidGenerator() })));
  }

  override async openEditor(editor: EditorController): Promise<void> {
    const pointed = this.element.querySelector('.qzDataGridCell:hover')?.id;
    (await editor.use('gridEditor'))?.open(this, pointed);
  }

  /** Begins to write in the first cell, or in the one under the pointer. */
  override beginWriting(event: KeyboardEvent): void {
    const opening = this.openEditor(qz_main.editorController as EditorController).then(() => qz_main.gridEditor?.write());
    void holdLetters(event, opening);
  }

  override hasSelectedCell(): boolean {
    return this.selection.type === 'cell';
  }

  override get selectedTarget(): { item: string; name: string } | undefined {
    const { type, id } = this.selection;
    const at = this.placeOf(id);
    if (at && type === 'column') return { item: `column_${at.column}`, name: `Column ${at.column + 1}` };
    return at && type === 'cell' ? { item: `cell_${at.row}_${at.column}`, name: `Row ${at.row + 1}, column ${at.column + 1}` } : undefined;
  }

  override toldPart(): Told | undefined {
    const { type, id = '' } = this.selection;
    const at = this.placeOf(id);
    if (!at || type === 'table') return undefined;
    const { row, column } = at;
    const texts = this.generatedContent;
    if (type === 'row')
      return { id: `row ${id}`, words: [`Row ${row + 1}`, ...(texts[row] ?? [])].filter(Boolean).join(', '), kind: 'selection' };
    if (type === 'column')
      return { id: `column ${id}`, words: [`Column ${column + 1}`, texts[0]?.[column]].filter(Boolean).join(', '), kind: 'selection' };
    return { id, words: `${texts[row]?.[column] || 'empty'}, ${this.placeWords(at)}`, kind: 'cell' };
  }

  /** Where a cell lies, for those who hear it: "Role, row 2, column 2". */
  placeWords({ row, column }: GridPlace): string {
    const heading = this.showHeader && row > 0 && this.generatedContent[0]?.[column];
    return [heading, `row ${row + 1}, column ${column + 1}`].filter(Boolean).join(', ');
  }

  itemsAround(item: string): string[] {
    return [item.replace(/^cell_\d+/, 'column')];
  }

  linkOfItem(item: string): string | undefined {
    const [, row, column] = item.split('_');
    return this.cells[Number(row)]?.[Number(column)]?.link;
  }

  get generatedContent() {
    return this.cells.map((row) => row.map(gridCellText));
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'table', JSON.stringify(this.layoutJSON));
  }

  getModifyPrompt(prompt: string): string {
    return `Modify this table as follows: '${prompt}'. Its rows are: '${JSON.stringify(this.generatedContent)}'`;
  }

  /** Takes the answer of the AI, a JSON list of rows of texts. Header and body keep their look, and in a table that was changed every cell. */
  sendGenText({ data }: Answered): boolean {
    try {
      const answer: unknown[][] | ChangedTable = JSON.parse(String(data?.generatedtable));
      if (!Array.isArray(answer)) this.takeChanged(answer);
      else if (answer.some(({ length }) => length > 0)) QZ_ChangeManager.edit([this], () => this.takeTexts(answer));
      else return false;
    } catch (error) {
      console.error('table sendGenText failed', error);
      return false;
    }
    closeToolbarOf(this);
    return true;
  }

  /** Other words in as many rows and columns as they need; inside an edit. Header and body keep their look. */
  takeTexts(rows: readonly (readonly unknown[])[]): void {
    const width = Math.max(...rows.map(({ length }) => length));
    const texts = rows.map((row) => Array.from({ length: width }, (_, column) => htmlEncode(String(row[column] ?? ''))));
    const lookOf = ({ row }: GridPlace) => ({
      ...(this.cells[row && 2 - (row % 2)] ?? this.cells.at(-1))?.[0],
      icon: '',
      link: '',
      linkType: '',
    });
    const cells = cellsOf(texts, lookOf);
    this.cells = cells;
    this.esize = { width: width * (cells[0]?.[0]?.width ?? 0), height: cells.reduce((sum, [first]) => sum + (first?.height ?? 0), 0) };
    this.interactJson = '';
    this.renewOwnIds();
  }

  /** What is new looks like its neighbour, and makes the table larger by its size. */
  private takeChanged({ rows, from }: ChangedTable): void {
    const before = this.cells;
    const [downs, acrosses] = [from.rows, from.columns].map((list) => withNeighbours(list)) as [number[], number[]];
    const cells = rows.map((texts, row) =>
      texts.map((text, column): Cell => {
        const isKnown = from.rows[row] !== null && from.columns[column] !== null;
        const cell = before[downs[row] ?? 0]?.[acrosses[column] ?? 0] ?? blankCell;
        if (isKnown) return gridCellText(cell) === text ? cell : { ...cell, text: htmlEncode(text) };
        return { ...cell, id: guidGenerator(), text: htmlEncode(text), icon: '', link: '', linkType: '' };
      }),
    );
    if (!cells[0]?.length) throw new TypeError('The answer has no cells');
    const widthOf = (all: Cells) => (all[0] ?? []).reduce((sum, { width }) => sum + width, 0);
    const heightOf = (all: Cells) => all.reduce((sum, [first]) => sum + (first?.height ?? 0), 0);
    const { width, height } = this.esize;
    QZ_ChangeManager.edit([this], () => {
      this.cells = cells;
      this.esize = { width: width + widthOf(cells) - widthOf(before), height: height + heightOf(cells) - heightOf(before) };
    });
  }

  protected override draw() {
    return drawTable(this);
  }
}
