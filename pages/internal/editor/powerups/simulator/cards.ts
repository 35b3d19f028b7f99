/*
 * Turns a step of a run into lit markup, with one function for each kind of view. The functions
 * read series values and formats through shared helpers and derive a difference, a share or a
 * length from them. They keep no state between drawings. `cardKinds` finds the function by the
 * type of the view, and its index type does not show that a lookup can miss.
 */
import { html, nothing, svg, type TemplateResult } from 'lit';
import { clamp } from '#contract/clamp.ts';
import type { SimulationView } from '#contract/powerups/simulator/model.ts';
import { boundValue, formatOf, formatValue, type ShownSimulation, seriesLabel, valueAt } from './values.ts';

// The cards that are no chart and no map. Each draws one step of a run.

type Card = (view: SimulationView, shown: ShownSimulation) => TemplateResult;

const metric: Card = (view, { spec, result, step, baseline }) => {
  const format = formatOf(spec, view.value, view);
  const value = valueAt(result, view.value, step);
  // With a pinned run the value is compared with that run at the same step, otherwise with step 0
  // of its own run. A value of 120 that began at 100 reads "▲ 20 vs start", give or take its
  // format.
  const [before, reference] = baseline ? [valueAt(baseline, view.value, step), 'vs pinned'] : [valueAt(result, view.value, 0), 'vs start'];
  const difference = value - before;
  // The tolerance swallows rounding noise: 0.1 + 0.2 differs from 0.3 by about 5.6e-17 and must
  // not show as a rise.
  const isSame = Math.abs(difference) < 1e-9;
  const change = isSame ? '— ' : `${difference > 0 ? '▲' : '▼'} ${formatValue(Math.abs(difference), format)} `;
  return html`<b class="sim-value">${formatValue(value, format)}</b>
    <small class=${isSame ? '' : difference > 0 ? 'sim-up' : 'sim-down'}>${change}${reference}</small>`;
};

/**
 * A half circle of radius 48 around (60, 66), from left to right. The track and the fill share it,
 * so they cover each other exactly.
 */
const halfDial = 'M12 66A48 48 0 0 1 108 66';

/** A gauge. Without a range of its own it reaches as far as the whole run does. */
const gauge: Card = (view, { spec, result, step }) => {
  const format = formatOf(spec, view.value, view);
  const value = valueAt(result, view.value, step);
  // The whole series counts, not just the part up to the step, so these ends stay put while the
  // run plays. An id must be an own key, or "constructor" would find something inherited. One NaN
  // would spoil both ends.
  const all = (Object.hasOwn(result.series, view.value ?? '') ? (result.series[view.value as string] ?? []) : []).filter(Number.isFinite);
  // A range that is found takes in 0: values from 20 to 80 give 0 to 80, and values from -5 to 30
  // stay as they are.
  const min = view.min === undefined ? Math.min(0, ...all) : boundValue(result, view.min, step);
  const most = view.max === undefined ? Math.max(0, ...all) : boundValue(result, view.max, step);
  // Equal or reversed ends would make the division below meaningless, so the range is then 1 wide.
  const max = most > min ? most : min + 1;
  // The path has the length 1, so the fraction is the length of the dash: 30 in a range from 0 to
  // 120 fills 0.25 of the arc. The gap of 2 is longer than the path, which rules out a second
  // dash. A NaN becomes 0.
  const fraction = clamp((value - min) / (max - min), 0, 1) || 0;
  return html`<div class="sim-gauge">
    ${svg`<svg viewBox="0 0 120 74" aria-hidden="true"><path class="sim-gauge-track" d=${halfDial} /><path class="sim-gauge-fill" d=${halfDial} pathLength="1" stroke-dasharray="${fraction} 2" ?hidden=${fraction === 0} /></svg>`}
    <b class="sim-value">${formatValue(value, format)}</b>
    <small><span>${formatValue(min, format)}</span><span>${formatValue(max, format)}</span></small>
  </div>`;
};

const mostRows = 200;

const table: Card = (view, { spec, result, step }) => {
  const columns = (view.columns ?? []).map((id) => ({ id, format: formatOf(spec, id, view) }));
  // The newest row comes first, and step 0 has a row too: step 3 gives 3, 2, 1, 0, while step 250
  // gives 250 down to 51.
  const rows = Array.from({ length: Math.min(step + 1, mostRows) }, (_, index) => step - index);
  return html`<div class="sim-table qz-scroll"><table>
    <thead><tr><th>${spec.time.unit}</th>${columns.map(({ id }) => html`<th>${seriesLabel(spec, id)}</th>`)}</tr></thead>
    <tbody>${rows.map(
      (time) =>
        html`<tr class=${time === step ? 'sim-row-now' : ''}><td>${time}</td>${columns.map(({ id, format }) => html`<td>${formatValue(valueAt(result, id, time), format)}</td>`)}</tr>`,
    )}</tbody>
  </table></div>`;
};

const funnel: Card = (view, { spec, result, step }) => {
  const stages = (view.stages ?? []).map((stage) => {
    const { value: id, label } = typeof stage === 'string' ? { value: stage, label: undefined } : stage;
    return { label: label || seriesLabel(spec, id), value: valueAt(result, id, step), format: formatOf(spec, id, view) };
  });
  // Bars are measured against the largest stage, percentages against the first. Stages of 50, 100
  // and 25 get bars of 50%, 100% and 25%, and the later two read 200% and 50%. The small floor
  // avoids a division by 0.
  const top = Math.max(1e-9, ...stages.map(({ value }) => value));
  const first = stages[0]?.value ?? 0;
  return html`<div class="sim-funnel">${stages.map(({ label, value, format }, index) => {
    const share = index > 0 && first !== 0 ? `${Number(((value / first) * 100).toFixed(1))}%` : undefined;
    return html`<div title=${label}>
      <span class="qz-clip">${label}</span><span class="sim-funnel-bar"><i style="width: ${Math.max(1.5, 100 * clamp(value / top, 0, 1))}%"></i></span>
      <b>${formatValue(value, format)}</b><small>${share ?? nothing}</small>
    </div>`;
  })}</div>`;
};

const sparkline: Card = (view, { spec, result, step }) => {
  const values = (Object.hasOwn(result.series, view.value ?? '') ? (result.series[view.value as string] ?? []) : []).slice(0, step + 1);
  const [low, high] = [Math.min(...values), Math.max(...values)];
  // A flat series has no span. Dividing by 1 instead puts its line at the bottom.
  const span = high - low || 1;
  // SVG counts downwards, so the lowest value lies at 24 and the highest at 2. The values 10, 20,
  // 15 become "0.00 24.00", "50.00 2.00" and "100.00 13.00".
  const points = values.map(
    (value, index) => `${((100 * index) / (values.length - 1)).toFixed(2)} ${(24 - (22 * (value - low)) / span).toFixed(2)}`,
  );
  // A single value has no width to spread over and gives NaN above, and an empty series has an
  // infinite span. Both leave the paths empty.
  const line = points.length < 2 || !Number.isFinite(span) ? '' : `M${points.join('L')}`;
  return html`<b class="sim-value">${formatValue(valueAt(result, view.value, step), formatOf(spec, view.value, view))}</b>
    ${svg`<svg class="sim-spark" viewBox="0 0 100 26" preserveAspectRatio="none" aria-hidden="true"><path class="is-area" d=${line && `${line}L100 26L0 26Z`} /><path d=${line} /></svg>`}`;
};

const progress: Card = (view, { spec, result, step }) => {
  const format = formatOf(spec, view.value, view);
  const value = valueAt(result, view.value, step);
  const wanted = boundValue(result, view.target, step);
  // The comparison is false for NaN as well, so the division below gets a positive target in that
  // case too.
  const target = wanted > 0 ? wanted : 1;
  // 45 of 60 gives 0.75. 90 of 60 stops at 1, which marks the bar as done, while the text still
  // tells the real value.
  const fraction = clamp(value / target, 0, 1) || 0;
  const targetText = formatValue(target, format);
  return html`<div class="sim-line"><b class="sim-value" style="min-width: ${targetText.length}ch">${formatValue(value, format)}</b><small>of ${targetText}</small></div>
    <div class="sim-progress ${fraction === 1 ? 'sim-progress-done' : ''}"><i style="width: ${fraction * 100}%"></i></div>
    <small>${Math.round(fraction * 100)}%</small>`;
};

export const cardKinds: Readonly<Record<string, Card>> = { metric, gauge, table, funnel, sparkline, progress };
