import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { shownAddress } from '#common/media/picture-address.ts';
import type { LngLat } from '#contract/maps.ts';
import { plainFace } from '#contract/powerups/marker-map.ts';
import { isArea, isPath, type MapShape, verticesOf } from '#contract/powerups/strategy-shapes.ts';
import { iconPath } from '../../base/pictures.ts';
import { anchored, type Camera } from '../anchored.ts';
import { strategyShapeColor } from './layers.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

/** Markers and texts, which lie over the map, and the field of a new text. */
export function drawFaces(map: QZ_StrategyMap_ID, shapes: readonly MapShape[], camera: Camera, textAt: LngLat | undefined): unknown {
  const written = shapes.filter((shape) => !isArea(shape) && !isPath(shape) && verticesOf(shape).length > 0);
  const write = (label: string) => textAt && map.addShape({ type: 'text', coordinates: textAt, label, color: map.pencil.drawColor });
  const field = textAt && map.writing.field('text', { label: 'Text', text: '', write });
  return [
    repeat(
      written,
      ({ id }) => id,
      (shape) => drawFace(map, shape, camera),
    ),
    field ? html`<div class="map-anchor strategy-field" ${anchored(camera, textAt)}>${field}</div>` : nothing,
  ];
}

function drawFace(map: QZ_StrategyMap_ID, shape: MapShape, camera: Camera): TemplateResult {
  const { id, label, type } = shape;
  const [at] = verticesOf(shape) as [LngLat];
  const { pencil } = map;
  const press = (event: PointerEvent) => {
    if (event.button === 0 && map.isLive) pencil.drag(id, event, (pointer) => map.placeAt(pointer));
  };
  // A key has moved nothing. The second click of two leaves what the first has opened, and its field the focus.
  const click = ({ detail }: MouseEvent) => (detail > 0 && pencil.isDragged) || detail > 1 || map.toggleShapePopup(id, at);
  const keepFocus = (event: MouseEvent) => event.detail > 1 && event.preventDefault();
  const isText = type === 'text';
  return html`<button
    class="map-anchor ${isText ? 'strategy-text' : 'map-pin strategy-pin has-own-colors'}"
    aria-label=${label || (isText ? 'Text' : 'Marker')}
    style=${styleMap({ '--color': strategyShapeColor(shape) })}
    ${anchored(camera, at)}
    @pointerdown=${press}
    @mousedown=${keepFocus}
    @click=${click}
  >
    ${isText ? label : paintDomMarker(shape)}
  </button>`;
}

/** The picture of a marker, or else its emoji. */
export function paintDomMarker({ icon, iconType, emoji, label }: MapShape): unknown {
  const face = icon
    ? html`<img class=${iconType === 'image' ? 'is-photo' : 'is-icon'} src=${shownAddress(iconPath(icon))} alt="" draggable="false" />`
    : emoji || plainFace;
  return html`${face}${label ? html`<span class="strategy-label" dir="auto">${label}</span>` : nothing}`;
}
