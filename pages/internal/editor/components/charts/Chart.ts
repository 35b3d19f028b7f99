import './charts.css';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_Component } from '../base/kind.ts';
import { readTable, type TableData, type TextForm } from './chart-text.ts';
import { type ChartMark, type ChartShape, drawMarks, drawShape } from './plots/marks.ts';

/** What the data editor lets the user do with the columns of a chart. */
export interface ChartColumns {
  /** Columns can be added and deleted. */
  readonly areOpen?: boolean;
  /** Each has its meaning, so they cannot be dragged. */
  readonly areFixed?: boolean;
  /** The cells of the column need not be numbers. */
  readonly areText?: boolean;
}

/** Any chart: its data is one `text`, and its drawing a list of paths and labels. */
export abstract class Chart extends QZ_Component {
  readonly CHART = true;
  declare readonly DISABLE_SORTING?: boolean;
  override readonly hiddenControls: readonly string[] = ['text'];
  declare text: string;
  declare title?: string;
  declare readonly form: TextForm;
  readonly columns: ChartColumns = {};

  get LABEL(): string {
    return this.kindTitle ?? 'Chart';
  }

  get tableData(): TableData {
    return readTable(this.form, this.text);
  }

  /** Replaces the data, inside an edit. */
  setData(text: string): void {
    this.text = text;
  }

  override getLayerLabel(): string {
    return this.title || this.LABEL;
  }

  override async openEditor(editor: EditorController): Promise<void> {
    const { editChartData } = await import('./data-editor/dialog.ts');
    await editChartData(this);
    editor.enableShortcuts();
  }

  /** All that the chart shows within its box. */
  marks(): ChartMark[] {
    return [];
  }

  /** A hand-drawn twin roughens the path. */
  protected drawShape(shape: ChartShape, _index: number): unknown {
    return drawShape(shape);
  }

  protected override draw(): unknown {
    return drawMarks(this.marks(), (shape, index) => this.drawShape(shape, index));
  }
}
