/*
 * Builds the controls for the look of tables, for both the side panel and the quick toolbar. Each
 * of the two makes its own pair of parts, one for the selected cells and one for header and
 * alternate rows. The parts get their properties from `ofCells`, which reads one key from the
 * chosen cells and writes it back through `edit` or `preview` of the part. Switches for header and
 * lines call methods of the table instead.
 */
import { GeneratingToolbar } from '../base/GeneratingToolbar.ts';
import { colorRow, html, iconBox, PropertiesPanel, type Property, pixelRow, slider, switchBox, toolButton } from '../base/kind.ts';
import { type AnyPart, SettingsPart } from '../base/SettingsPart.ts';
import type { Cell } from './cells.ts';
import type { CellChoice, QZ_AdvancedDataGrid as Table } from './QZ_AdvancedDataGrid.ts';

abstract class TablePart extends SettingsPart<{ gridLayout: string }> {
  override readonly needs = 'gridLayout';

  protected get tables(): readonly Table[] {
    return this.components as readonly Table[];
  }

  /** Connects a control with a key of the selected cells of every table, or of other cells. */
  protected ofCells<Key extends keyof Cell>(
    key: Key,
    choose = (table: Table) => table.selected,
    tables = this.tables,
  ): Property<Cell[Key]> {
    // Tables that disagree give undefined: "red", "red" and "blue" have no common value. A single
    // table has nothing to be compared with, and its own value stands.
    const [value, ...others] = tables.map((table) => table.commonValue(key, choose(table)));
    // The answered function runs for a component and looks it up in `tables`, so a component that
    // is not among them stays as it is. The cells are chosen only then, by the selection of that
    // very table.
    const assign = (value: Cell[Key]) => (component: object) =>
      tables.find((table) => table === component)?.updateSettings(key, value, choose(component as Table));
    return {
      value: others.every((other) => other === value) ? value : undefined,
      write: (value) => this.edit(assign(value)),
      preview: (value) => this.preview(assign(value)),
    };
  }
}

/** Fill and icon of what is selected in the table. */
class QZ_AdvancedDataGridCellSettings extends TablePart {
  override readonly icon = 'paint';

  override get title() {
    // The first table names the part, even if the others have another kind of selection.
    return { table: 'All cells', row: 'Row', column: 'Column', cell: 'Cell' }[this.tables[0]?.selection.type ?? 'table'];
  }

  override controls() {
    const icon = this.ofCells('icon');
    const unlink = () =>
      this.edit((table) => {
        for (const key of ['link', 'linkType'] as const) (table as Table).updateSettings(key, '');
      });
    // The icon size is hidden only if all chosen cells have no icon; with mixed icons the value is
    // undefined, and the size stays. The link button needs the opposite: one link that is common
    // to all.
    return [
      colorRow('Fill', this.ofCells('fillColor')),
      slider('Opacity', this.ofCells('fillAlpha')),
      iconBox('Icon', icon),
      icon.value !== '' && pixelRow('Icon size', this.ofCells('iconSize'), 200),
      this.ofCells('link').value && html`<button class="qz-btn is-wide" @click=${unlink}>Remove link</button>`,
    ];
  }
}

/** The fills of the header and of the alternate rows, of the first table. */
class QZ_AdvancedDataGridRowSettings extends TablePart {
  override readonly title = 'Row colours';
  override readonly icon = 'table-row';

  override controls() {
    // Passed as `tables`, this keeps both reading and writing to the first table, although `edit`
    // may reach more.
    const first = this.tables.slice(0, 1);
    const fill = (name: string, choose: (table: Table) => CellChoice) => [
      colorRow(name, this.ofCells('fillColor', choose, first)),
      slider(`${name} opacity`, this.ofCells('fillAlpha', choose, first)),
    ];
    // A choice of cells, whereas `ofCells` wants a function that makes one from a table; hence the
    // wrapping below.
    const header: CellChoice = ({ row }) => row === 0;
    return [
      first[0]?.showHeader && fill('Header', () => header),
      fill('Odd rows', (table) => table.alternateRows(0)),
      fill('Even rows', (table) => table.alternateRows(1)),
    ];
  }
}

export class TableSettings extends PropertiesPanel<Table> {
  /**
   * `sections` takes these apart by position: the cells come first, then the rows.
   */
  private readonly own: AnyPart[] = [new QZ_AdvancedDataGridCellSettings(this), new QZ_AdvancedDataGridRowSettings(this)];

  override controls() {
    const lines = (label: string, name: Parameters<Table['setLines']>[0], options = {}) =>
      switchBox(label, { value: this.property(name).value, write: (isOn) => this.edit((table) => table.setLines(name, isOn)) }, options);
    // `other` exists as soon as two tables are selected. Editing cells is offered for a single
    // table, and not while the grid editor is already at work on it.
    const [table, other] = this.components;
    return [
      switchBox('Header', { value: this.property('showHeader').value, write: (isOn) => this.edit((table) => table.setHeader(isOn)) }),
      lines('Outline', 'outerBorder'),
      lines('Row lines', 'horizontalGridLines', { width: 'wide' }),
      lines('Column lines', 'verticalGridLines', { width: 'wide' }),
      !other &&
        qz_main.gridEditor?.table !== table &&
        html`<button class="qz-btn is-wide" @click=${() => this.editor.editText()}>Edit cells</button>`,
    ];
  }

  override sections() {
    const [cells, rows] = this.own;
    // Row colours concern the whole table, so they are left out while a row, column or cell of the
    // first table is selected.
    return [cells?.section(), this.components[0]?.selection.type === 'table' ? rows?.section() : ''];
  }
}

export class TableQuickSettings extends GeneratingToolbar<Table> {
  private readonly own: AnyPart[] = [new QZ_AdvancedDataGridCellSettings(this), new QZ_AdvancedDataGridRowSettings(this)];

  override controls() {
    const [table, other] = this.components;
    // Unlike the panel, this asks both parts for a button whatever is selected in the table.
    return [
      this.own.map((part) => part.button()),
      !other && qz_main.gridEditor?.table !== table && toolButton('Edit cells', 'table', () => this.editor.editText()),
    ];
  }

  /** The table is no longer selected. */
  override close(): void {
    super.close();
    qz_main.gridEditor?.remove();
  }
}
