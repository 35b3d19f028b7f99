/*
 * Renders the legend of a region map as a lit template, or nothing for a map without regions. The
 * colour mode picks one of two bodies: a gradient bar with the ends of its values, or a list of
 * labelled swatches. No state is kept; both bodies are computed from the document at each call.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { defaultFill, shadesOf } from '#contract/powerups/region-colors.ts';
import type { LegendEntry, RegionMap } from '#contract/powerups/region-map.ts';
import type { QZ_MapRegions_ID } from './QZ_MapRegions_ID.ts';

const mostEntries = 10;

/** What the colours mean: the ramp with its least and greatest value, or an entry for each colour. */
export function drawLegend(map: QZ_MapRegions_ID, document: RegionMap): TemplateResult | typeof nothing {
  if (document.regions.length === 0) return nothing;
  return html`<div class="map-legend is-control">
    ${map.titleField('legend', document)} ${document.colorMode === 'gradient' ? ramp(document) : entries(document)}
  </div>`;
}

function ramp({ regions, paletteColor }: RegionMap): TemplateResult {
  const values = regions.flatMap(({ value }) => (typeof value === 'number' ? [value] : []));
  // Math.min() of no values is Infinity, so without a numeric value the ends stay empty and only
  // the bar shows. Values 3, 12 and 7 give 3 and 12.
  const ends = values.length > 0 ? [Math.min(...values), Math.max(...values)] : [];
  return html`<div class="map-ramp" style="background: linear-gradient(to right, ${shadesOf(paletteColor, 7).join()})"></div>
    ${ends.length > 0 ? html`<div class="map-ramp-ends">${ends.map((value) => html`<span>${value.toLocaleString('en')}</span>`)}</div>` : nothing}`;
}

function entries({ regions, legend }: RegionMap): TemplateResult {
  // For a repeated category, Map keeps the first position but the last colour.
  const ofCategories = new Map(regions.flatMap(({ category, color }) => (category ? [[category, color ?? defaultFill] as const] : [])));
  const categories = Array.from(ofCategories, ([label, color]): LegendEntry => ({ label, color }));
  const others = regions
    .filter(({ category }) => !category)
    .map(({ name, color }): LegendEntry => ({ label: name, color: color ?? defaultFill }));
  // A legend in the document replaces the derived entries altogether.
  const all = legend.length > 0 ? legend : [...categories, ...others];
  return html`<ul>
    ${all.slice(0, mostEntries).map(({ label, color }) => html`<li><i class="map-swatch" style="--color: ${color}"></i>${label}</li>`)}
    ${all.length > mostEntries ? html`<li>and ${all.length - mostEntries} more</li>` : nothing}
  </ul>`;
}
