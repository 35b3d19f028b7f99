/*
 * Draws the views of a simulation as Chart.js charts, each held by a card. The constructor
 * configures a chart from the view and the model with empty data. After that `show` puts in the
 * numbers of a run, or of many runs, and redraws without animation. The configuring method and the
 * showing method for a type of view therefore have to agree on the datasets and their order. The
 * card also sizes its chart itself, from its element and a sharpness, because the library's own
 * resizing is turned off.
 */
import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  type ChartConfiguration,
  type ChartDataset,
  type ChartOptions,
  type ChartType,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  PointElement,
  RadarController,
  RadialLinearScale,
  ScatterController,
  type ScriptableContext,
  Tooltip,
} from 'chart.js';
import { clamp } from '#contract/clamp.ts';
import type { SimulationModel, SimulationView } from '#contract/powerups/simulator/model.ts';
import type { Sweep } from '#contract/powerups/simulator/runs.ts';
import type { SimulatorCard } from './SimulatorCards.ts';
import { formatOf, formatValue, type ListedSeries, normalizeSeries, type ShownSimulation, seriesLabel, valueAt } from './values.ts';

// The one file that knows the library. It loads with the first simulator that has a chart.

Chart.register(
  BarController,
  LineController,
  PieController,
  RadarController,
  ScatterController,
  BarElement,
  LineElement,
  ArcElement,
  PointElement,
  CategoryScale,
  LinearScale,
  RadialLinearScale,
  Filler,
  Legend,
  Tooltip,
);

/**
 * Entries need the form #rrggbb, because `hexAlpha` appends two digits. Their order matters too:
 * series take colours by index, and some charts pick one by its place.
 */
export const PALETTE = ['#1a7f64', '#3b82c4', '#d9822b', '#b4437f', '#7a5cc0', '#4c7a9c', '#8a9a1c', '#c2553d'] as const;
const BASELINE_COLOR = '#8a9490';

export type ChartTheme = 'light' | 'dark';

const themes = {
  light: { legend: '#4a5450', tick: '#5a635f', grid: '#19211e1c' },
  dark: { legend: '#bfc6c3', tick: '#a7aeab', grid: '#e6ebe91c' },
} as const;

/**
 * Colours repeat after the eighth: index 8 looks like index 0.
 */
const colorAt = (index: number) => PALETTE[index % PALETTE.length] as string;

/**
 * 0.25 becomes 64, or "40", and 0.05 becomes 13, or "0d". Without the padding a small alpha would
 * add one digit and make the colour invalid.
 */
export const hexAlpha = (color: string, alpha: number): string =>
  color +
  Math.round(alpha * 255)
    .toString(16)
    .padStart(2, '0');

/** What a chart fills itself with besides the run: what many runs gave. */
export interface Many {
  /**
   * A 'sensitivity' view reads the sweep, a 'distribution' view the values.
   */
  readonly sweep?: Sweep;
  readonly values?: readonly number[];
}

/**
 * Points are loosely typed, since they are plain numbers in some charts and pairs of x and y in a
 * scatter.
 */
type Data = ChartDataset<ChartType, unknown[]>;

/** A chart on its card. It is made once for a model, and then brought up to date. */
export class ChartCard implements SimulatorCard {
  readonly element: HTMLElement = Object.assign(document.createElement('div'), { className: 'sim-chart' });
  readonly canvas: HTMLCanvasElement = document.createElement('canvas');
  private readonly chart: Chart;
  /**
   * An observer also reports once after it starts on an element with a size, so the chart gets its
   * first size without a call from outside.
   */
  private readonly watched = new ResizeObserver(() => this.fit());
  /**
   * Set before the body of the constructor runs, where `configure` already reads it for the
   * options.
   */
  private sharpness = 1;
  /**
   * This and `wasMany` hold what was drawn last, so that `show` can tell whether anything is new.
   */
  private wasShown: ShownSimulation | undefined;
  private wasMany: Many | undefined;

  constructor(
    private readonly view: SimulationView,
    spec: SimulationModel,
    private readonly look: { readonly theme: ChartTheme; readonly scale: number; readonly family: string },
  ) {
    // The model is not kept. Series names and axis formats that are worked out here stay for the
    // life of the card.
    this.chart = new Chart(this.canvas, this.configure(spec) as ChartConfiguration);
    this.canvas.setAttribute('role', 'img');
    this.canvas.ariaLabel = view.title || 'Chart';
    this.element.append(this.canvas);
    this.watched.observe(this.element);
  }

  /** Pixels of the screen for one of the component. */
  sharpen(sharpness: number): void {
    if (sharpness === this.sharpness) return;
    this.sharpness = sharpness;
    // The size has not changed, so `fit` would return early unless it is told that the sharpness
    // has.
    this.fit(true);
  }

  /** Gives the chart the size of its place, whatever the zoom of the board. */
  fit(isSharper = false): void {
    // These sizes ignore CSS transforms, unlike those of `getBoundingClientRect`.
    const { offsetWidth: width, offsetHeight: height } = this.element;
    // An element that is hidden or not in the document measures 0, and the chart then keeps its
    // last size.
    if (width === 0 || height === 0 || (!isSharper && width === this.chart.width && height === this.chart.height)) return;
    // The ratio has to be set before `resize`, which reads it for the bitmap: 300 by 200 at a
    // sharpness of 2 makes a canvas of 600 by 400 pixels.
    this.chart.options.devicePixelRatio = this.sharpness;
    this.chart.resize(width, height);
  }

  toCanvas(): HTMLCanvasElement {
    return this.canvas;
  }

  destroy(): void {
    // Goes first, so that no later change of size reaches a chart that is destroyed.
    this.watched.disconnect();
    this.chart.destroy();
  }

  show(shown: ShownSimulation, many?: Many): void {
    const { wasShown, chart, view } = this;
    // Compares identities, not contents. `Trial` hands out the same result until a value changes,
    // so a mere redraw costs nothing here. A result altered in place would go unnoticed.
    const isSame = many === this.wasMany && wasShown?.result === shown.result && wasShown.step === shown.step;
    if (isSame && wasShown.baseline === shown.baseline) return;
    this.wasShown = shown;
    this.wasMany = many;
    if (view.type === 'sensitivity' || view.type === 'distribution') {
      // The runs are not done yet. When they are, `many` is another object and gets past the
      // comparison above.
      if (many === undefined) return;
      if (view.type === 'sensitivity') this.showSweep(shown, many);
      else this.showValues(shown, many);
    } else if (view.type === 'scatter') this.showPath(shown);
    else if (isTimeline(view)) this.showTimeline(shown);
    else this.showSnapshot(shown);
    // The methods above only change data and options. This call makes the chart take them in, and
    // 'none' skips the transitions.
    chart.update('none');
  }

  /**
   * Has to branch as `show` does. Types without a branch of their own end in `snapshot`, which
   * draws bars unless it is a pie or a radar.
   */
  private configure(spec: SimulationModel): object {
    const { view } = this;
    if (view.type === 'scatter') return this.scatter(spec);
    if (view.type === 'sensitivity') return this.sensitivity(spec);
    if (view.type === 'distribution') return this.distribution();
    return isTimeline(view) ? this.timeline(spec) : this.snapshot(spec);
  }

  /**
   * Lengths follow the scale of the look: 8 pixels at a scale of 1.5 become 12.
   */
  private size(pixels: number): number {
    return pixels * this.look.scale;
  }

  private font(pixels: number): object {
    return { size: this.size(pixels), family: this.look.family };
  }

  /**
   * The common ground of the charts, with one format for the ticks of the y axis and for the
   * tooltip. Callers change the object they get, so it has to be made anew for each call. Pointing
   * anywhere above a place on the x axis finds the points of all datasets there.
   */
  private options(format: string): ChartOptions {
    const { legend, tick, grid } = themes[this.look.theme];
    const swatch = { boxWidth: this.size(8), boxHeight: this.size(8) };
    return {
      responsive: false,
      maintainAspectRatio: false,
      animation: false,
      devicePixelRatio: this.sharpness,
      interaction: { mode: 'index', intersect: false, axis: 'x' },
      plugins: {
        legend: {
          position: 'bottom',
          labels: {
            color: legend,
            font: this.font(10),
            ...swatch,
            usePointStyle: true,
            pointStyle: 'circle',
            padding: 8,
            // In the order of the model, not that in which they are drawn.
            sort: (one, other) => (one.datasetIndex ?? 0) - (other.datasetIndex ?? 0),
          },
        },
        tooltip: {
          titleFont: this.font(10),
          bodyFont: this.font(10),
          padding: 8,
          cornerRadius: 6,
          ...swatch,
          callbacks: { label: ({ dataset, parsed }) => ` ${dataset.label}: ${formatValue((parsed as { y: number }).y, format)}` },
        },
      },
      scales: {
        x: {
          grid: { display: false },
          border: { color: grid },
          ticks: { color: tick, font: this.font(9), maxTicksLimit: 10, maxRotation: 0 },
        },
        y: {
          grid: { color: grid },
          border: { display: false },
          ticks: { color: tick, font: this.font(9), maxTicksLimit: 6, callback: (value) => formatValue(Number(value), format) },
        },
      },
    };
  }

  private titled(text: string): object {
    return { display: true, text, color: themes[this.look.theme].tick, font: this.font(9) };
  }

  // Series over time

  private timeline(spec: SimulationModel): object {
    const { view } = this;
    const entries = normalizeSeries(view);
    // The axis can write its ticks in one format, and the first series decides which.
    const options = this.options(formatOf(spec, entries[0]?.id, view));
    // Both axes need it: on x the bars share one place, on y their values add up.
    if (view.stacked) for (const axis of Object.values(options.scales ?? {})) Object.assign(axis as object, { stacked: true });
    return {
      type: view.type === 'bar' ? 'bar' : 'line',
      data: { labels: [], datasets: entries.map((entry, index) => this.timelineData(entry, index, spec)) },
      options,
    };
  }

  private timelineData({ id, as }: ListedSeries, index: number, spec: SimulationModel): object {
    const color = colorAt(index);
    const label = seriesLabel(spec, id);
    const kind = as ?? this.view.type;
    // Datasets with a lower order lie on top, and lines keep the default of 0, so bars stay behind
    // them. Colours that depend on the step come later, in `showTimeline`.
    if (kind === 'bar') return { type: 'bar', label, data: [], borderWidth: 0, borderRadius: 3, order: 1 };
    return {
      type: 'line',
      label,
      data: [],
      pointBackgroundColor: color,
      pointBorderWidth: 0,
      fill: kind === 'area' ? 'origin' : false,
      borderWidth: 2,
      tension: 0.3,
      pointRadius: 0,
      pointHoverRadius: 6,
    };
  }

  /** What lies ahead of the shown step is there already, faintly: nothing jumps while time goes on. */
  private showTimeline({ result, step }: ShownSimulation): void {
    const { data } = this.chart;
    const { labels } = result;
    // Labels start at step 0: with 11 of them the run is whole at step 10.
    const isWhole = step >= labels.length - 1;
    data.labels = [...labels];
    // The same call as in `timeline`, so an index here finds the dataset made for that series.
    for (const [index, { id, as = this.view.type }] of normalizeSeries(this.view).entries()) {
      const color = colorAt(index);
      // A run that is whole needs one plain colour. Otherwise this is a function that Chart.js
      // calls when it resolves the colour, because the place of the step depends on the layout.
      const shade = (now: number, ahead: number) =>
        isWhole ? hexAlpha(color, now) : fading(hexAlpha(color, now), hexAlpha(color, ahead), step);
      const [solid, faint] = [hexAlpha(color, 0.85), hexAlpha(color, 0.25)];
      // Assigning keeps the type and the label of the dataset. Bars take a list of colours instead
      // of a gradient: at step 3, bars 0 to 3 are solid and the rest faint.
      Object.assign(data.datasets[index] as Data, {
        data: Object.hasOwn(result.series, id) ? result.series[id] : [],
        ...(as === 'bar' && { backgroundColor: isWhole ? solid : labels.map((_, at) => (at > step ? faint : solid)) }),
        ...(as !== 'bar' && { borderColor: shade(1, 0.3) }),
        ...(as === 'area' && { backgroundColor: shade(0.16, 0.05) }),
      });
    }
  }

  // Several series at one step

  private snapshot(spec: SimulationModel): object {
    const { view } = this;
    const entries = normalizeSeries(view);
    const format = formatOf(spec, entries[0]?.id, view);
    const options = this.options(format);
    // Here the series are the categories, and a run is one dataset with a value for each of them.
    const labels = entries.map(({ id }) => seriesLabel(spec, id));
    const colors = entries.map((_, index) => colorAt(index));
    const { tick, grid } = themes[this.look.theme];
    const label = view.title || 'Now';
    if (view.type === 'pie') {
      const callbacks = {
        label: ({ label, parsed }: { label: string; parsed: unknown }) => ` ${label}: ${formatValue(Number(parsed), format)}`,
      };
      // A pie has no axes, so the scales are left out. Its parsed value is a plain number, which
      // is why it needs a tooltip of its own.
      const { scales: _, ...rest } = options;
      return {
        type: 'pie',
        data: { labels, datasets: [{ label, data: [], backgroundColor: colors, borderWidth: 1, borderColor: 'transparent' }] },
        options: {
          ...rest,
          interaction: { mode: 'nearest', intersect: true },
          plugins: { ...rest.plugins, tooltip: { ...rest.plugins?.tooltip, callbacks } },
        },
      };
    }
    if (view.type === 'radar') {
      const [color] = PALETTE;
      const callbacks = {
        label: (item: { dataset: { label?: string }; parsed: { r: number } }) =>
          ` ${item.dataset.label}: ${formatValue(item.parsed.r, format)}`,
      };
      // The radial scale replaces x and y, so the colours, fonts and format that `options` gives
      // those have to be repeated for it.
      const r = {
        beginAtZero: true,
        grid: { color: grid },
        angleLines: { color: grid },
        pointLabels: { color: tick, font: this.font(9) },
        ticks: {
          color: tick,
          font: this.font(9),
          maxTicksLimit: 5,
          backdropColor: 'transparent',
          callback: (value: number) => formatValue(value, format),
        },
      };
      const points = { pointRadius: 2, pointBackgroundColor: color, pointBorderWidth: 0 };
      const data = { label: 'Now', data: [], borderColor: color, backgroundColor: hexAlpha(color, 0.16), borderWidth: 2, ...points };
      return {
        type: 'radar',
        data: { labels, datasets: [data] },
        options: {
          ...options,
          scales: { r },
          interaction: { mode: 'index', intersect: false },
          plugins: { ...options.plugins, tooltip: { ...options.plugins?.tooltip, callbacks } },
        },
      };
    }
    const data = { label: 'Now', data: [], backgroundColor: colors.map((color) => hexAlpha(color, 0.85)), borderWidth: 0, borderRadius: 3 };
    return { type: 'bar', data: { labels, datasets: [data] }, options };
  }

  private showSnapshot({ result, step, baseline }: ShownSimulation): void {
    const { datasets } = this.chart.data;
    const entries = normalizeSeries(this.view);
    // Values come in the order of the entries, which is also that of the labels set in `snapshot`.
    const at = (run: typeof result) => entries.map(({ id }) => valueAt(run, id, step));
    (datasets[0] as Data).data = at(result);
    // A pie has no second dataset, so a pinned run does not show in it.
    if (this.view.type === 'pie') return;
    // Dataset 0 is the present run and dataset 1 the pinned one. The second is added once, gets
    // fresh data while the pin lasts, and is cut off when the pin goes.
    if (!baseline) datasets.length = 1;
    else if (datasets.length === 1) {
      const points = { pointRadius: 0, pointBackgroundColor: BASELINE_COLOR, pointBorderWidth: 0 };
      const outline = { borderColor: BASELINE_COLOR, borderWidth: 1.5, borderDash: [5, 4], fill: false, ...points };
      const bars = { backgroundColor: hexAlpha(BASELINE_COLOR, 0.45), borderWidth: 0, borderRadius: 3 };
      datasets.push({ label: 'Pinned', data: [], ...(this.view.type === 'radar' ? outline : bars) } as never);
    }
    if (baseline) (datasets[1] as Data).data = at(baseline);
    // The legend tells the present run from the pinned one.
    const { legend } = this.chart.options.plugins ?? {};
    if (legend) legend.display = this.view.type === 'radar' || baseline !== undefined;
  }

  // One series against another

  private scatter(spec: SimulationModel): object {
    const { view } = this;
    const [xFormat, yFormat] = [formatOf(spec, view.x, view), formatOf(spec, view.y, view)];
    const options = this.options(yFormat);
    const { x, y } = options.scales as Record<'x' | 'y', { ticks: object }>;
    Object.assign(x, { type: 'linear', title: this.titled(seriesLabel(spec, view.x)) });
    // `options` formats the ticks of y alone, and x has a format of its own here.
    Object.assign(x.ticks, { callback: (value: unknown) => formatValue(Number(value), xFormat) });
    Object.assign(y, { title: this.titled(seriesLabel(spec, view.y)) });
    const label = ({ parsed }: { parsed: { x: number; y: number } }) =>
      ` ${formatValue(parsed.x, xFormat)} / ${formatValue(parsed.y, yFormat)}`;
    return {
      type: 'scatter',
      data: { datasets: [pathData('Now', PALETTE[0], 3, 0.35, 1.5)] },
      options: {
        ...options,
        interaction: { mode: 'nearest', intersect: false },
        plugins: { legend: { display: false }, tooltip: { ...options.plugins?.tooltip, callbacks: { label } } },
      },
    };
  }

  private showPath({ result, step, baseline }: ShownSimulation): void {
    const { datasets } = this.chart.data;
    const { x = '', y = '' } = this.view;
    const path = ({ series }: typeof result) => {
      const [across = [], up = []] = [x, y].map((id) => (Object.hasOwn(series, id) ? series[id] : []));
      // Pairs the series by step and stops at the shown one. With x at 1, 2, 3 and y at 5, 6 the
      // path is (1, 5), (2, 6): a point without a partner is dropped.
      return across.slice(0, step + 1).flatMap((value, index) => (index < up.length ? [{ x: value, y: up[index] }] : []));
    };
    (datasets[0] as Data).data = path(result);
    // The spread comes before `data`, or the empty list from `pathData` would replace the path.
    if (!baseline) datasets.length = 1;
    else datasets[1] = { ...pathData('Pinned', BASELINE_COLOR, 2, 0.4, 1, [4, 3]), data: path(baseline) } as never;
  }

  // Many runs

  private sensitivity(spec: SimulationModel): object {
    const { view } = this;
    const options = this.options(formatOf(spec, view.metric, view));
    const parameter = spec.parameters.find(({ id }) => id === view.parameter);
    Object.assign(options.scales?.x as object, { title: this.titled(parameter?.label || (view.parameter ?? '')) });
    const [, color] = PALETTE;
    const data = {
      label: seriesLabel(spec, view.metric),
      data: [],
      borderColor: color,
      backgroundColor: hexAlpha(color, 0.14),
      fill: 'origin',
    };
    return {
      type: 'line',
      data: { labels: [], datasets: [{ ...data, borderWidth: 2, pointRadius: 2, tension: 0.3 }] },
      options: { ...options, plugins: { ...options.plugins, legend: { display: false } } },
    };
  }

  private showSweep({ spec }: ShownSimulation, { sweep }: Many): void {
    // After a sweep that failed, the last curve stays.
    if (!sweep || sweep.error) return;
    const { data } = this.chart;
    const format = spec.parameters.find(({ id }) => id === this.view.parameter)?.format || 'number';
    // The labels are categories, so the points stand at equal distances, whatever the gaps between
    // the parameter's values.
    data.labels = sweep.paramValues.map((value) => formatValue(value, format));
    (data.datasets[0] as Data).data = [...sweep.metricValues];
  }

  private distribution(): object {
    const options = this.options('number');
    const { x, y } = options.scales as Record<'x' | 'y', { ticks: Record<string, unknown> }>;
    // Without a callback Chart.js writes the ticks its own way: y counts runs, and the labels of x
    // are formatted in `showValues`.
    for (const { ticks } of [x, y]) delete ticks.callback;
    const data = {
      data: [],
      backgroundColor: hexAlpha(PALETTE[5], 0.8),
      borderWidth: 0,
      borderRadius: 3,
      barPercentage: 1,
      categoryPercentage: 0.92,
    };
    const label = ({ parsed }: { parsed: { y: number } }) => ` ${parsed.y} of the runs`;
    return {
      type: 'bar',
      data: { labels: [], datasets: [data] },
      options: { ...options, plugins: { legend: { display: false }, tooltip: { ...options.plugins?.tooltip, callbacks: { label } } } },
    };
  }

  private showValues({ spec }: ShownSimulation, { values = [] }: Many): void {
    // Keeps the bars from before. `histogram` would find no lowest or highest value in an empty
    // list.
    if (values.length === 0) return;
    const { data } = this.chart;
    const bars = histogram(values, this.view.bins);
    const format = formatOf(spec, this.view.metric, this.view);
    data.labels = bars.map(({ middle }) => formatValue(middle, format));
    (data.datasets[0] as Data).data = bars.map(({ count }) => count);
  }
}

/** One colour up to a step, and another from there on. */
const fading =
  (now: string, ahead: string, step: number) =>
  ({ chart }: ScriptableContext<'line'>): CanvasGradient | string => {
    const { ctx, chartArea, scales } = chart;
    // Colours can be asked for before the first layout, when there is no area to measure. A plain
    // colour does until then.
    if (!chartArea || !scales.x || chartArea.width <= 0) return now;
    // The step as a share of the width: in an area that starts at 40 and is 200 wide, a step at
    // pixel 90 lies at 0.25. `addColorStop` throws outside 0 to 1, hence the clamp.
    const at = clamp((scales.x.getPixelForValue(step) - chartArea.left) / chartArea.width, 0, 1);
    const gradient = ctx.createLinearGradient(chartArea.left, 0, chartArea.right, 0);
    // Two stops at the same place make a hard edge instead of a gradual change.
    for (const [place, color] of [
      [0, now],
      [at, now],
      [at, ahead],
      [1, ahead],
    ] as const)
      gradient.addColorStop(place, color);
    return gradient;
  };

/**
 * Both `configure` and `show` ask this, so a type added here has to suit `timeline` and
 * `showTimeline` alike.
 */
const isTimeline = ({ type }: SimulationView) => type === 'line' || type === 'area' || type === 'bar';

/**
 * A scatter draws loose points by default, and `showLine` joins them in the order of the steps.
 * Without dashes the line is solid.
 */
const pathData = (
  label: string,
  color: string,
  pointRadius: number,
  alpha: number,
  borderWidth: number,
  borderDash: number[] = [],
): object => ({
  label,
  data: [],
  showLine: true,
  pointRadius,
  pointBackgroundColor: color,
  pointBorderWidth: 0,
  backgroundColor: color,
  borderColor: hexAlpha(color, alpha),
  borderWidth,
  borderDash,
});

/** How many values fall between what. Values that are all the same are one bar. */
export function histogram(values: readonly number[], wanted: unknown): { middle: number; count: number }[] {
  // What cannot be read as a number, and 0, give 12 bars. A wish for 2 is raised to 4, and one for
  // 100 lowered to 30.
  const bins = clamp(Number.parseInt(String(wanted), 10) || 12, 4, 30);
  const [low, high] = [Math.min(...values), Math.max(...values)];
  // Written as a negation so that NaN ends up here too. A width of 0 would make the division below
  // fail.
  if (!(high - low >= 1e-12)) return [{ middle: low, count: values.length }];
  const width = (high - low) / bins;
  const bars = Array.from({ length: bins }, (_, index) => ({ middle: low + (index + 0.5) * width, count: 0 }));
  // A bar includes its lower edge. From 0 to 10 in 5 bars the width is 2, so a value of 2 falls
  // into bar 1. The highest value, 10, would get index 5, and the minimum puts it into the last
  // bar.
  for (const value of values) (bars[Math.min(bins - 1, Math.floor((value - low) / width))] as (typeof bars)[0]).count++;
  return bars;
}
