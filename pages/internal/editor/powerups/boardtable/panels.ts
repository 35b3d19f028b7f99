/*
 * Builds the settings panel and the toolbar of a table. Each control reads its value from the
 * style in the table's document and writes it back with a setstyle change, so the panels hold no
 * state of their own. While somebody is in a selected cell, a bar with the formats of that cell
 * takes the place of the usual tools.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { commandButton } from '#common/widgets/command.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { type Borders, findRow, type TableStyle, type TableTheme } from '#contract/powerups/boardtable/document.ts';
import { choice, colorRow, dropDown, switchBox } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { documentColor, documentProperty, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { importCSV, tableTemplateNames } from './data.ts';
import { cellStyleCommands } from './keys.ts';
import { cellAlignMenu, cellColorMenu } from './menus.ts';
import type { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';
import { shownSide } from './sides.ts';
import type { TableMenuBuilder, TableMenuContext } from './TableMenu.ts';

type Panel = Settings<QZ_BoardTable_ID>;

const looks: Readonly<Record<TableTheme, string>> = { clean: 'Clean', soft: 'Soft', bold: 'Bold', ink: 'Ink', plain: 'Plain' };
const borders: Readonly<Record<Borders, string>> = { rows: 'Rows', grid: 'Grid', none: 'None' };

/**
 * Ties one entry of the style to a control. The casts remove undefined from the type alone: the
 * read still gives undefined while a table has no document or the entry is not set. A write sends
 * just the entry that changed.
 */
const styleOf = <Name extends keyof TableStyle>(panel: Panel, name: Name) =>
  documentProperty<QZ_BoardTable_ID, NonNullable<TableStyle[Name]>>(
    panel,
    ({ document }) => document?.style[name] as NonNullable<TableStyle[Name]>,
    (table, value) => table.change('setstyle', { [name]: value }),
  );

/**
 * The colour after ?? is given by the read when the style names no header; nothing is stored for
 * it.
 */
const headOf = (panel: Panel) =>
  documentColor(
    panel,
    ({ document }) => document?.style.header ?? '#f4f6f5',
    (table, header) => table.change('setstyle', { header }),
  );

export class QZ_BoardTable_IDSettings extends PowerUpPanel<QZ_BoardTable_ID> {
  override controls() {
    return [
      dropDown('Look', styleOf(this, 'theme'), looks),
      choice('Lines', styleOf(this, 'borders'), borders, { width: 'wide' }),
      colorRow('Header', headOf(this)),
      switchBox('Banded rows', styleOf(this, 'band'), { width: 'wide' }),
      switchBox('Dense rows', styleOf(this, 'dense'), { width: 'wide' }),
    ];
  }
}

export class QZ_BoardTable_IDQuickSettings extends PowerUpToolbar<QZ_BoardTable_ID> {
  /** The formats of a cell, while somebody is in one. */
  protected override get takeover(): unknown {
    const [table] = this.components;
    // What the base class shows goes first. A selected row or field does not bring up the format
    // bar, and formatBar may itself give undefined.
    return super.takeover ?? (table?.presence.isEntered && table.selected?.type === 'cell' ? formatBar(table) : undefined);
  }

  override controls() {
    const [table, other] = this.components;
    const style = styleOf(this, 'theme');
    // The keys of looks are both the stored values and the order of the menu. Object.entries types
    // them as plain strings, hence the cast in run.
    const items = Object.entries(looks).map(([look, label]) => ({
      label,
      checked: style.value === look,
      run: () => style.write(look as TableTheme),
    }));
    // Content is offered only when exactly one table is there, because an import or a template
    // goes into a single table.
    return [menuTool('Look', 'palette', items), table && !other ? menuTool('Content', 'table-options', contentItems(table)) : ''];
  }
}

/** What brings another content into the table. */
function contentItems(table: QZ_BoardTable_ID): MenuItem[] {
  // The key of a template becomes the name of an action, with tpl: before it.
  const templates = Object.keys(tableTemplateNames).map((name) => ({
    label: tableTemplateNames[name as keyof typeof tableTemplateNames],
    run: () => void table.runAction(`tpl:${name}`),
  }));
  return [
    { label: 'Import CSV', icon: 'file-import', run: () => void importCSV(table) },
    { label: 'Start from a template', icon: 'template', items: templates },
  ];
}

/** The format of the selected cell. The buttons leave the keys where they are, so that one who writes in the cell goes on. */
function formatBar(table: QZ_BoardTable_ID): unknown {
  const { selected, styleOfSelected: own } = table;
  const field = selected && table.fieldOf(selected);
  // The selection may name a field that is not found, and then there is no bar.
  if (!selected || !own || !field) return undefined;
  const row = table.document && findRow(table.document, selected.rowId);
  const context = { rowId: selected.rowId, fieldId: field.id };
  // Opens a menu at the button itself: currentTarget is the button even when the icon in it was
  // hit. The ids come from the time of drawing, and more is spread last to add, for instance,
  // which colour is meant.
  const open = (name: string, sign: unknown, build: TableMenuBuilder, more: TableMenuContext = {}) =>
    html`<button class="qz-tool editor-color-tool" aria-label=${name} aria-haspopup="dialog"
      @click=${({ currentTarget }: Event) => table.menu.open(build, currentTarget as HTMLElement, { ...context, ...more })}>${sign}</button>`;
  const line = (color: string | undefined) => (color ? html`<i style="--color: ${color}"></i>` : nothing);
  // The default action of mousedown would move the focus to the button. Stopping it does not stop
  // the click, so the menus still open.
  return html`<span class="boardtable-format" @pointerdown=${(event: Event) => event.preventDefault()} @mousedown=${(event: Event) => event.preventDefault()}>
    ${cellStyleCommands.map((command) => commandButton<QZ_BoardTable_ID>(command, table))}
    ${open('Text colour', html`${icon('letter-t')}${line(own.c)}`, cellColorMenu, { prop: 'c' })}
    ${open('Cell fill', html`${icon('paint')}${line(own.bg)}`, cellColorMenu, { prop: 'bg' })}
    ${open('Alignment', icon(`align-${shownSide(field, row, table.people)}`), cellAlignMenu)}
  </span>`;
}
