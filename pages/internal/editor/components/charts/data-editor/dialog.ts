/*
 * Lets the user change a copy of a chart's table and title in a dialog, and writes the outcome
 * back to the chart as one change. The toolbar, the keys and the title field work on the state of
 * one ChartEditing, whose table the grid shows. Only closing with true leads to saving. The user's
 * edits are then merged with what the chart holds at that moment, with the content at opening as
 * the common base.
 */
import './data-editor.css';
import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { leaveWork, takeWork } from '#common/kept/typing.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { alert, confirm, mayGiveUp } from '#common/widgets/questions.ts';
import { isPresent } from '#editor/model/PropertyStore.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { mergeLists } from '#editor/model/sharing/merge-lists.ts';
import type { Chart } from '../Chart.ts';
import type { TableData } from '../chart-text.ts';
import { ChartGrid } from './ChartGrid.ts';
import { ChartTable, type ChartTableAxis } from './ChartTable.ts';

/** Lets the user edit the data and the title of a chart. Saving is one undo step, and none when nothing has changed. */
export async function editChartData(chart: Chart): Promise<void> {
  const editing = new ChartEditing(chart);
  // If the chart has no text, `opened` is that empty value and not the text of the table. Saving
  // then compares with it, so a table that does have text is written even without an edit.
  const opened = chart.text && editing.first.text;
  // Read before any left work goes into the table, because it is the base of the merge below.
  const { tableData } = editing.table;
  const { title } = editing.first;
  const place = `data of ${chart.cid}`;
  const left = await takeWork<string>(place);
  // `first` was fixed in the constructor, so work put back here counts as a change and closing the
  // dialog asks about it.
  if (left) editing.table.replace(left);
  const saves = await openDialog<boolean>({
    title: `Edit ${chart.LABEL} Data`,
    mayLeave: () => mayGiveUp(editing.isChanged),
    loss: () => (editing.isChanged ? 'The data of your chart is not saved.' : ''),
    // Only the text of the table is kept for later, not the title.
    aside: () => leaveWork(place, editing.table.text),
    save: (dialog) => dialog.close(true),
    about: chart.cid,
    width: 760,
    body: (dialog) => editing.body(dialog),
    footer: (dialog) =>
      html`<button id="qzChartDataCancel" class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button id="qzChartDataSave" class="qz-btn is-main is-large" @click=${() => dialog.close(true)}>Save</button>`,
  });
  // While the dialog was open the chart may have been removed or editing may have ended; the edits
  // are then dropped.
  if (!saves || !isPresent(chart) || !qz_main.editorController?.isEditing) return;
  const { table } = editing;
  table.settle();
  // Others may have changed the chart since the dialog opened.
  const data = mergeLists(tableData, table.tableData, new ChartTable(chart).tableData, mergeCells) as TableData;
  QZ_ChangeManager.edit([chart], () => {
    // The user's own text decides, not the merged data. If only others changed the chart, their
    // data stays as it is.
    if (table.text !== opened) chart.setData(chart.form.write(data));
    // An undefined title means that the chart offers none, so nothing is written. Otherwise the
    // changes of both sides are merged by words.
    if (editing.title !== undefined && editing.title !== title)
      chart.title = mergePlainWords(title ?? '', editing.title, chart.title ?? '');
  });
}

/**
 * Merges one row cell by cell, in the order base, mine, theirs.
 */
const mergeCells = (...rows: [unknown, unknown, unknown]) => {
  const [base, mine, theirs] = rows as [string[], string[], string[]];
  // A cell that the user left alone takes the other side's value, otherwise the user's wins. With
  // base '5' and theirs '7', mine '5' gives '7' and mine '6' gives '6'.
  return mergeLists(base, mine, theirs, (base, mine, theirs) => (mine === base ? theirs : mine));
};

class ChartEditing {
  readonly table: ChartTable;
  title: string | undefined;
  /** The content with which the dialog has opened. */
  readonly first: { readonly title: string | undefined; readonly text: string };
  private readonly grid: ChartGrid;
  private isCopied = false;

  constructor(chart: Chart) {
    this.table = new ChartTable(chart);
    this.grid = new ChartGrid(this.table);
    this.title = chart.title;
    this.first = { title: this.title, text: this.table.text };
  }

  /**
   * Compares content and does not count steps, so undoing everything back to the start makes this
   * false again.
   */
  get isChanged(): boolean {
    return this.title !== this.first.title || this.table.text !== this.first.text;
  }

  body(dialog: Dialog<boolean>): unknown {
    const { areOpen } = this.table.chart.columns;
    const button = (label: string, name: IconName, press: () => void) =>
      html`<button class="qz-btn" @click=${press}>${icon(name)}${label}</button>`;
    const setTitle = ({ currentTarget }: Event) => {
      this.title = (currentTarget as HTMLInputElement).value;
    };
    const title = html`<label class="qz-label">
      Title<span class="qz-field is-large"><input id="qzChartTitleInput" value=${this.title ?? ''} @input=${setTitle} /></span>
    </label>`;
    return html`<div id="qzChartDataModal" class="chart-data" @keydown=${(event: KeyboardEvent) => this.press(event)}>
      ${this.title === undefined ? nothing : title}
      <div class="qz-line" role="toolbar" aria-label="Rows and columns">
        ${button('Add row', 'plus', () => this.add('row'))} ${areOpen ? button('Add column', 'plus', () => this.add('column')) : nothing}
        ${toolButton('Delete row', 'row-remove', () => this.delete('row'))}
        ${areOpen ? toolButton('Delete column', 'column-remove', () => this.delete('column')) : nothing}
        <i class="qz-grow"></i>
        ${this.isCopied ? html`<span role="status">Copied!</span>` : nothing} ${toolButton('Copy data', 'copy', () => this.copyData(dialog))}
        ${toolButton('Paste data', 'clipboard', () => this.promptPasteData())} ${toolButton('Clear all', 'trash', () => this.clearAll())}
      </div>
      ${this.grid.element}
    </div>`;
  }

  private press(event: KeyboardEvent): void {
    // With Shift held the key arrives as 'Z', which would not match the list below.
    const key = event.key.toLowerCase();
    // The title field is left out, so that the browser's own undo goes on working there.
    if (!(event.ctrlKey || event.metaKey) || !['z', 'y'].includes(key) || (event.target as Element).id === 'qzChartTitleInput') return;
    event.preventDefault();
    // Z undoes; Shift+Z and Y, with or without Shift, redo.
    if (key === 'z' && !event.shiftKey) this.table.undo();
    else this.table.redo();
    this.grid.refresh();
  }

  private add(axis: ChartTableAxis): void {
    this.table.add(axis);
    // Counted after adding: if there are now 5 rows, the focus goes to index 4.
    const last = this.table.count(axis) - 1;
    if (axis === 'row') this.grid.focus(last, 0);
    else this.grid.focus(0, last);
  }

  private delete(axis: ChartTableAxis): void {
    // The table answers with a message when it refuses, and the grid is then left as it is.
    const refusal = this.table.delete(axis, this.grid.selected[axis]);
    if (refusal) void alert(refusal);
    else this.grid.refresh();
  }

  private async clearAll(): Promise<void> {
    if (!(await confirm('Are you sure you want to clear all data?', { action: 'Clear', danger: true }))) return;
    this.table.clear();
    // Row 0 is the heading row, so the focus goes to the first row of data.
    this.grid.focus(1, 0);
  }

  private async copyData(dialog: Dialog<boolean>): Promise<void> {
    // The flag alone shows nothing; the dialog has to draw its body again.
    const showCopied = (isCopied: boolean) => {
      this.isCopied = isCopied;
      dialog.redraw();
    };
    try {
      await copyToClipBoard4(this.table.text);
      showCopied(true);
      setTimeout(() => showCopied(false), 1500);
    } catch (error) {
      console.error('Copy failed:', error);
      await alert('Copy failed. Please try again.');
    }
  }

  private async promptPasteData(): Promise<void> {
    // Made once, outside `body`, so that a redraw keeps what was typed and the Paste button can
    // read it.
    const field = Object.assign(document.createElement('textarea'), {
      className: 'qz-field qz-scroll chart-paste',
      rows: 8,
      autofocus: true,
      ariaLabel: 'Data',
      spellcheck: false,
    });
    const text = await openDialog<string>({
      title: 'Paste your tab/comma separated data here:',
      isQuestion: true,
      width: 480,
      body: () => field,
      footer: (dialog) =>
        html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn is-main is-large" @click=${() => dialog.close(field.value)}>Paste</button>`,
    });
    // Cancel and an empty field both leave the table alone.
    if (!text) return;
    try {
      this.table.replace(text);
      this.grid.refresh();
    } catch {
      await alert('Error parsing pasted data. Please check the format.');
    }
  }
}
