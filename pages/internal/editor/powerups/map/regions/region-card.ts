/*
 * Draws the card of a pressed region, anchored by the camera at the place of the press, as a view
 * of its fields or as a form with one line. Which one shows depends on isEdited in the opened
 * state. The card does not change that state itself: its buttons hand a new one to the map, which
 * has to draw again. A read-only map gets the view even when isEdited is set.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { LngLat } from '#contract/maps.ts';
import { type Region, regionEntry } from '#contract/powerups/region-map.ts';
import { anchored, type Camera } from '../anchored.ts';
import type { QZ_MapRegions_ID } from './QZ_MapRegions_ID.ts';

interface Opened {
  readonly name: string;
  readonly at: LngLat;
  readonly isEdited?: boolean;
}

/** What is known of a region, where it was pressed. */
export const regionCard = (map: QZ_MapRegions_ID, region: Region, opened: Opened, camera: Camera): TemplateResult =>
  html`<div class="map-anchor map-card-place" ${anchored(camera, opened.at)}>
    <div class="map-card is-control is-close" role="dialog" aria-label=${region.name}>
      ${opened.isEdited && !map.isReadonly ? form(map, region, opened) : view(map, region, opened)}
    </div>
  </div>`;

function view(map: QZ_MapRegions_ID, region: Region, opened: Opened): TemplateResult {
  const { name, category, value, description } = region;
  const edit = () => map.openCard({ ...opened, isEdited: true });
  // A value of 0 still gets its line, since only undefined and empty text are left out.
  return html`<h3>${name}</h3>
    ${toolButton('Close', 'x', () => map.closeCard())}
    ${[category, value, description].map((text) => (text === undefined || text === '' ? nothing : html`<p>${text}</p>`))}
    ${
      map.isReadonly
        ? nothing
        : html`<footer><button class="qz-btn" @click=${edit}>${icon('pencil')}Edit</button>${toolButton('Delete', 'trash', () => map.deleteRegion(name))}</footer>`
    }`;
}

/**
 * Lit calls this before a new form is in the document, hence the microtask, and with undefined
 * when the field goes. Being one lasting function, it does not run again at each redraw.
 */
const takeFocus = (field?: Element) => queueMicrotask(() => field instanceof HTMLInputElement && field.focus({ preventScroll: true }));

function form(map: QZ_MapRegions_ID, region: Region, opened: Opened): TemplateResult {
  const cancel = () => map.openCard({ ...opened, isEdited: false });
  const save = (event: Event) => {
    event.preventDefault();
    const text = (event.currentTarget as HTMLFormElement).querySelector('input')?.value ?? '';
    void map.editRegionEntry(region.name, text).then(cancelUnlessRenamed);
  };
  // If the id has gone after the edit, the old name in opened may lead nowhere, so the view is not
  // reopened.
  const cancelUnlessRenamed = () => {
    if (map.document?.regions.some(({ id }) => id === region.id)) cancel();
  };
  return html`<form @submit=${save}>
    <h3>Edit region</h3>
    <label class="qz-field"><input aria-label="Place name, value" placeholder="Place name, value" value=${regionEntry(region)} ${ref(takeFocus)} /></label>
    <p>Type a place name (checked on the map). Add a comma and a number to set its value.</p>
    <footer><button type="button" class="qz-btn is-plain" @click=${cancel}>Cancel</button><button class="qz-btn is-main">Save</button></footer>
  </form>`;
}
