import type { Answered } from '#contract/ai/answers.ts';
import { parsedJSON } from '#contract/plain-data.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { readMergedJSON } from '../../model/sharing/merge.ts';
import { closeToolbarOf, convertPrompt } from '../base/GeneratingToolbar.ts';
import { fill, font, frame, inkOnPaper, shadow, tones, withProperties } from '../base/kind.ts';
import { Chart } from './Chart.ts';
import { cellNumber, csvForm, readTable, type TextForm } from './chart-text.ts';
import { type Heading, titleAndLegend } from './plots/heading.ts';
import { type ChartMark, type Plot, type Series, uncluttered } from './plots/marks.ts';

export interface LegendColor {
  readonly legend: string;
  readonly backgroundColor: string;
}

const cycle = ['#3E7BD6', '#F0A03C', '#3FA884', '#DE6470', '#8B6FD1', '#4DB5CF', '#A9B43F', '#8A938F'];

const { fontType, isGoogleFontUsed, fontWeight } = font();

/** A chart with a title and a colour for each legend. A kind says how it is plotted, and has sample data. */
export abstract class DataChart extends withProperties(Chart, fill(), shadow(), {
  text: '',
  gridColor: tones.track,
  showGrid: true,
  showLabels: false,
  showLegend: true,
  isGoogleFontUsed,
  fontType,
  fontSize: 12,
  fontColor: tones.ink,
  fontWeight,
  title: '',
  /** The JSON text of `chartColorsArray`. */
  chartColors: '[]',
  esize: { width: 420, height: 280 },
}) {
  override readonly form: TextForm = csvForm;
  override readonly mergedTexts = ['chartColors'] as const;
  readonly STORE_EXPORT_DATA_PROP = 'text';
  readonly legendColorCollections: readonly string[] = cycle;
  /** What the AI calls the kind: "Area". */
  abstract readonly aiName: string | undefined;
  protected abstract readonly plot: Plot;
  protected readonly heading: Heading = titleAndLegend;
  /** Colours beyond its legends stay in the list. */
  protected readonly keepsColors: boolean = false;
  /** Rows of one name are one legend, in the colour of the first. */
  protected readonly joinsLegends: boolean = false;

  get legendCollection(): string[] {
    return this.tableData.slice(1).map(([legend = '']) => legend);
  }

  /** The stored colours, fitted to the legends: they stay with positions, not with names. */
  get chartColorsArray(): LegendColor[] {
    const { storedColors, legendColorCollections: cycle } = this;
    const fitted = this.legendCollection.map((legend, index) => {
      const stored = storedColors[index];
      const backgroundColor =
        typeof stored?.backgroundColor === 'string' ? stored.backgroundColor : (cycle[index % cycle.length] as string);
      return { ...stored, legend, backgroundColor };
    });
    return this.keepsColors ? [...fitted, ...storedColors.slice(fitted.length)] : fitted;
  }

  /** The entries that have a colour of their own, with their positions. */
  get legendColors(): [number, LegendColor][] {
    const colors = this.chartColorsArray;
    return [...colors.entries()].filter(([index, { legend }]) => this.leaderOf(colors, legend, index) === index);
  }

  /** Stores the fitted colours when they have become more or fewer. */
  populateChartColors(): void {
    const fitted = this.chartColorsArray;
    if (fitted.length !== this.storedColors.length) this.chartColors = JSON.stringify(fitted);
  }

  override prepare(): void {
    this.populateChartColors();
  }

  override setData(text: string): void {
    super.setData(text);
    this.populateChartColors();
  }

  override inkColor(): string | undefined {
    return inkOnPaper(this);
  }

  override marks(): ChartMark[] {
    const { title, fontSize, gridColor, showGrid, showLabels, showLegend } = this;
    const [[, ...categories] = [], ...rows] = this.tableData;
    const colors = this.chartColorsArray;
    const series = rows.map(
      ([legend = '', ...cells], index): Series => ({
        legend,
        color: colors[this.leaderOf(colors, legend, index)]?.backgroundColor ?? '',
        values: cells.map(cellNumber),
      }),
    );
    const legends = showLegend ? this.legendColors.flatMap(([index]) => series[index] ?? []) : [];
    const { marks, box } = this.heading(this, title, legends, fontSize);
    const hasData = series.some(({ values }) => values.some((value) => value !== undefined));
    if (!hasData) return [...marks, { text: 'No data', x: box.x + box.width / 2, y: box.y + box.height / 2 }];
    return marks.concat(uncluttered(this.plot({ box, categories, series, fontSize, gridColor, showGrid, showLabels }), fontSize));
  }

  protected override draw(): unknown {
    return frame(this, super.draw());
  }

  get generating() {
    return this.aiName === undefined
      ? undefined
      : { noun: 'Chart', words: ` Generate ${this.aiName} Chart for:`, fields: { charts: true } };
  }

  /** The headers that some forms add are for the data editor alone. */
  override getSaidContent(): unknown {
    return { title: this.title, data: readTable(csvForm, this.text) };
  }

  get generatedContent() {
    return { title: this.title, data: this.text, colors: this.chartColorsArray.map(({ backgroundColor }) => backgroundColor) };
  }

  getModifyPrompt(prompt: string): string {
    return `Modify this ${this.LABEL} with the title '${this.title}' as follows: '${prompt}'. Keep the form of its data: '${this.text}'`;
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, `${this.aiName ?? 'Line'} chart`, this.text);
  }

  /** Takes the answer of the AI. Undoing it leaves its colours. False for one that has no data. */
  sendGenText({ data: answer }: Answered): boolean {
    const { title, data, chartColors }: Readonly<Record<string, unknown>> = Object(parsedJSON(String(answer?.generatedcharts)));
    if (typeof data !== 'string') return false;
    closeToolbarOf(this);
    QZ_ChangeManager.edit([this], () => {
      this.title = String(title ?? '');
      this.text = data;
    });
    const before = this.chartColors;
    if (Array.isArray(chartColors) && chartColors.length > 0) {
      // What is new between others would have the colour of one that has moved.
      const free = this.legendColorCollections.filter((color) => !chartColors.includes(color));
      this.e2xml.setProperty('chartColors', JSON.stringify(chartColors.map((color) => color ?? free.shift() ?? null)));
    }
    this.e2xml.setProperty('chartColors', JSON.stringify(this.chartColorsArray));
    this.e2xml.share('chartColors', before);
    // If the user has selected something else meanwhile, that stays selected.
    const editor = qz_main.editorController;
    if (editor?.selectedItems.includes(this)) editor.clearSelection();
    return true;
  }

  /** Stores the colours by their positions: two people may each change another colour at once. */
  override withIds(colors: unknown): unknown {
    return Array.isArray(colors) ? { ...colorsIn(colors) } : undefined;
  }

  override withoutIds(colors: unknown): unknown {
    return Object.values(Object(colors));
  }

  private get storedColors(): LegendColor[] {
    return colorsIn(readMergedJSON(this.chartColors));
  }

  private leaderOf(colors: readonly LegendColor[], legend: string, index: number): number {
    return this.joinsLegends ? colors.findIndex((other) => other.legend === legend) : index;
  }
}

/** Agents write plain colours. */
const colorsIn = (stored: unknown): LegendColor[] =>
  Array.isArray(stored) ? stored.map((entry) => (typeof entry === 'string' ? { backgroundColor: entry } : Object(entry))) : [];
