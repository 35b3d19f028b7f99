/*
 * Turns a simulation that is on show into a CSV text or a report for PDF. Both take their columns
 * from `seriesIds` and their rows from the labels of the result, so they agree in order. The
 * report also needs the live component: its trial gives the values of the parameters, and its
 * cards give the pictures.
 */
import './report.css';
import { html, nothing, render } from 'lit';
import { escapeCSV } from '#common/utils/csv.ts';
import { type SimulationModel, seriesOf } from '#contract/powerups/simulator/model.ts';
import type { SimulationRun } from '#contract/powerups/simulator/runs.ts';
import { exportPDF } from '../writing/export-pdf.ts';
import { controlText } from './controls.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';
import { formatOf, formatValue, type ShownSimulation, seriesLabel, valueAt } from './values.ts';

/** The ids of the series that a run has given, in the order of the model. */
export const seriesIds = (spec: SimulationModel, { series }: SimulationRun): string[] =>
  seriesOf(spec)
    .map(({ id }) => id)
    .filter((id) => Object.hasOwn(series, id));

/** Writes a run as CSV. Numbers stand as they are, not as they are shown. */
export function csv({ spec, result, baseline }: Pick<ShownSimulation, 'spec' | 'result' | 'baseline'>): string {
  // The pinned run is read with these same ids, which keeps each pinned column in step with its
  // partner.
  const ids = seriesIds(spec, result);
  const labels = ids.map((id) => seriesLabel(spec, id));
  // Infinity and NaN become empty cells.
  const cell = (value: number) => (Number.isFinite(value) ? String(value) : '');
  const valuesAt = (run: SimulationRun, step: number) => ids.map((id) => cell(valueAt(run, id, step)));
  // With a unit of Year and series A and B, a pinned run makes the head Year, A, B, A (pinned), B
  // (pinned).
  const head = [spec.time.unit, ...labels, ...(baseline ? labels.map((label) => `${label} (pinned)`) : [])].map(escapeCSV);
  const rows = result.labels.map((label, step) => [
    escapeCSV(label),
    ...valuesAt(result, step),
    ...(baseline ? valuesAt(baseline, step) : []),
  ]);
  return [head, ...rows].map((cells) => cells.join()).join('\r\n');
}

/** In pixels. */
const CHART_MAX_W = 1400;

/** The picture of a canvas, on the ground that it has on the board. */
export function canvasImage(source: HTMLCanvasElement | undefined, background: string): string {
  // Drawing from a canvas without width or height would throw, so it gives an empty string, which
  // `report` leaves out.
  if (!source || source.width === 0 || source.height === 0) return '';
  // Only ever shrinks: 2800 by 1000 becomes 1400 by 500, while a smaller canvas keeps its size.
  // The floor of 1 below saves a very flat one from rounding to nothing.
  const scale = Math.min(1, CHART_MAX_W / source.width);
  const [width, height] = [source.width, source.height].map((side) => Math.max(1, Math.round(side * scale))) as [number, number];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  // The ground must be painted before the picture, or it would cover it; without it, clear parts
  // would stay transparent in the PNG.
  context.fillStyle = background;
  context.fillRect(0, 0, width, height);
  context.drawImage(source, 0, 0, width, height);
  return canvas.toDataURL('image/png');
}

/**
 * Series in one table, not counting the time column.
 */
const widestTable = 7;

/** A report: what was assumed, the charts and maps as they stand, and all results. */
export function report(simulator: QZ_DataSimulator_ID, { spec, result }: ShownSimulation): string {
  const { trial, cards, ground, sharpness } = simulator;
  // The first card speaks for all; without one the ground is white.
  const card = ground.querySelector('.sim-card');
  const background = card ? getComputedStyle(card).backgroundColor : '#ffffff';
  const pictures = spec.views.flatMap(({ title }, index) => {
    const drawn = cards.cardAt(index);
    // As fine as paper, whatever the zoom of the board.
    drawn?.sharpen(Math.max(2, sharpness));
    // Must stay between the two calls of `sharpen`: the first raises the resolution for the copy,
    // the second returns the card to that of the board.
    const image = canvasImage(drawn?.toCanvas(), background);
    drawn?.sharpen(sharpness);
    // An empty string or a bare "data:," is too short to be a picture, and its view is dropped.
    // The width is that on the board, so a finer image is not shown larger.
    return image.length > 32 ? [{ title, image, caption: drawn?.caption, width: drawn?.element.offsetWidth }] : [];
  });
  // A caption, even an empty one, is what tells a map from a chart here.
  const hasMaps = pictures.some(({ caption }) => caption !== undefined);
  const ids = seriesIds(spec, result);
  const assumptions = html`<h2>Assumptions</h2>
    <table class="simx"><thead><tr><th>Parameter</th><th class="num">Value</th></tr></thead><tbody>
      ${spec.parameters.map((parameter) => html`<tr><td>${parameter.label || parameter.id}</td><td class="num">${controlText(parameter, trial.valueFor(parameter.id))}</td></tr>`)}
    </tbody></table>`;
  const charts = html`<h2>${hasMaps ? 'Charts and maps' : 'Charts'}</h2>
    ${pictures.map(
      ({ title, image, caption, width }) =>
        html`${title ? html`<h3>${title}</h3>` : nothing}<img class="simx-chart" width=${width ?? nothing} src=${image} alt=${title ?? ''} />${caption ? html`<p class="simx-cap">${caption}</p>` : nothing}`,
    )}`;
  const table = (
    ids: readonly string[],
  ) => html`<table class="simx"><thead><tr><th>${spec.time.unit}</th>${ids.map((id) => html`<th class="num">${seriesLabel(spec, id)}</th>`)}</tr></thead><tbody>
      ${result.labels.map((label, step) => html`<tr><td>${label}</td>${ids.map((id) => html`<td class="num">${formatValue(valueAt(result, id, step), formatOf(spec, id))}</td>`)}</tr>`)}
    </tbody></table>`;
  // As many as a page takes beside each other.
  const parts = Array.from({ length: Math.ceil(ids.length / widestTable) }, (_, part) =>
    ids.slice(part * widestTable, (part + 1) * widestTable),
  );
  // Each part repeats the time column, so 10 series give a table of 7 and one of 3, both readable
  // alone.
  const results = html`<h2>Results</h2>${parts.map(table)}`;
  // Serves only to turn the templates into text and is never attached to the document. Lit renders
  // at once, so `innerHTML` is complete on return, with titles and labels escaped.
  const page = document.createElement('div');
  render(
    [
      html`<h1>${spec.title || 'Simulation'}</h1>${spec.description ? html`<p>${spec.description}</p>` : nothing}`,
      spec.parameters.length > 0 ? assumptions : nothing,
      pictures.length > 0 ? charts : nothing,
      ids.length > 0 ? results : nothing,
    ],
    page,
  );
  return page.innerHTML;
}

/**
 * The report is finished text before the export starts, so turning a control meanwhile does not
 * alter it.
 */
export const printReport = (simulator: QZ_DataSimulator_ID, shown: ShownSimulation, file: string): Promise<void> =>
  exportPDF(report(simulator, shown), file, true);
