/*
 * Lays HTML elements over the map at geographic places, each held there by the `anchored`
 * directive and the camera. Shapes that are areas or paths get an empty button as a keyboard stop,
 * while the others get a button that shows their text or picture. Both kinds share the same key
 * handling and bring themselves into view on focus. Changes go out through the map object or the
 * helpers for keys, and nothing is stored here.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { styleMap } from 'lit/directives/style-map.js';
import { shownAddress } from '#common/media/picture-address.ts';
import { announce } from '#common/widgets/announce.ts';
import type { LngLat } from '#contract/maps.ts';
import { plainFace } from '#contract/powerups/marker-map.ts';
import { isArea, isPath, type MapShape, shapeAnchor, verticesOf } from '#contract/powerups/strategy-shapes.ts';
import { arrowWays } from '#stage/Nudge.ts';
import { iconPath } from '../../base/pictures.ts';
import { anchored, type Camera } from '../anchored.ts';
import { bringIntoView, nudgeShape, openShapeByKey } from './by-keys.ts';
import { strategyShapeColor } from './layers.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';
import { TYPE_LABELS } from './shape-card.ts';

/** Markers and texts, which lie over the map, the field of a new text, and a stop of the Tab key for each shape that the map itself draws. */
export function drawFaces(map: QZ_StrategyMap_ID, shapes: readonly MapShape[], camera: Camera, textAt: LngLat | undefined): unknown {
  const isDrawn = (shape: MapShape) => isArea(shape) || isPath(shape);
  // A shape without places drops out here, and `drawFace` relies on that when it takes the first
  // vertex without a check. Stops also need `presence.isOpen`.
  const present = shapes.filter((shape) => verticesOf(shape).length > 0 && (!isDrawn(shape) || map.presence.isOpen));
  const write = (label: string) => textAt && map.addShape({ type: 'text', coordinates: textAt, label, color: map.pencil.drawColor });
  const field = textAt && map.writing.field('text', { label: 'Text', text: '', write });
  // Keyed by id, so a button keeps its element, and with it the focus, when the list changes
  // around it.
  return [
    repeat(
      present,
      ({ id }) => id,
      (shape) => (isDrawn(shape) ? drawStop(map, shape, camera) : drawFace(map, shape, camera)),
    ),
    field ? html`<div class="map-anchor strategy-field" ${anchored(camera, textAt)}>${field}</div>` : nothing,
    map.pencil.aim ? html`<i class="map-anchor strategy-aim" ${anchored(camera, map.pencil.aim)}></i>` : nothing,
  ];
}

function drawFace(map: QZ_StrategyMap_ID, shape: MapShape, camera: Camera): TemplateResult {
  const { id, label, type } = shape;
  const [at] = verticesOf(shape) as [LngLat];
  const { pencil } = map;
  const press = (event: PointerEvent) => {
    // Only the main button drags, and only while the map is live.
    if (event.button === 0 && map.isLive) pencil.drag(id, event, (pointer) => map.placeAt(pointer));
  };
  // A key has moved nothing. The second click of two leaves what the first has opened, and its field the focus.
  const click = ({ detail }: MouseEvent) => {
    // `detail` counts clicks: 0 from Enter or Space, 1 for a first press, 2 for the second, which
    // matches neither branch.
    if (detail === 0) openShapeByKey(map, id, at);
    else if (!pencil.isDragged && detail === 1) map.toggleShapePopup(id, at);
  };
  // Cancelling mousedown stops the browser from moving the focus to this button.
  const keepFocus = (event: MouseEvent) => event.detail > 1 && event.preventDefault();
  const isText = type === 'text';
  return html`<button
    class="map-anchor ${isText ? 'strategy-text' : 'map-pin strategy-pin has-own-colors'}"
    data-shape=${id}
    aria-label=${label || (isText ? 'Text' : 'Marker')}
    @focus=${() => bringIntoView(map, at)}
    @keydown=${(event: KeyboardEvent) => pressShape(map, shape, event)}
    style=${styleMap({ '--color': strategyShapeColor(shape) })}
    ${anchored(camera, at)}
    @pointerdown=${press}
    @mousedown=${keepFocus}
    @click=${click}
  >
    ${isText ? label : paintDomMarker(shape)}
  </button>`;
}

/** A pointer presses the shape itself. */
function drawStop(map: QZ_StrategyMap_ID, shape: MapShape, camera: Camera): TemplateResult {
  const { id, type, label } = shape;
  const at = shapeAnchor(shape) as LngLat;
  return html`<button
    class="map-anchor strategy-stop"
    data-shape=${id}
    aria-label=${[label, TYPE_LABELS[type]].filter(Boolean).join(', ')}
    ${anchored(camera, at)}
    @focus=${() => bringIntoView(map, at)}
    @keydown=${(event: KeyboardEvent) => pressShape(map, shape, event)}
    @click=${() => openShapeByKey(map, id, at)}
  ></button>`;
}

/** Arrows move the shape on which the focus is, with Shift further, and Delete takes it away. */
function pressShape(map: QZ_StrategyMap_ID, { id, label, type }: MapShape, event: KeyboardEvent): void {
  const way = arrowWays[event.key];
  const isDeleting = event.key === 'Delete' || event.key === 'Backspace';
  // Leaves other keys untouched, so Enter and Space still click the button and browser shortcuts
  // still work.
  if (map.isReadonly || event.ctrlKey || event.metaKey || event.altKey || !(way || isDeleting)) return;
  event.preventDefault();
  event.stopPropagation();
  // A way of [1, 0] moves the shape 5 pixels to the right, or 50 with Shift.
  if (way) nudgeShape(map, id, way, event.shiftKey ? 50 : 5);
  else map.deleteShape(id);
  // Label and type come from the shape as it was passed in, so they can still be read out after
  // the deletion.
  announce(`${way ? 'Moved' : 'Deleted'} ${label || TYPE_LABELS[type]}`);
}

/** The picture of a marker, or else its emoji. */
export function paintDomMarker({ icon, iconType, emoji, label }: MapShape): unknown {
  // An icon wins over an emoji, so whoever sets an emoji must clear the icon.
  const face = icon
    ? html`<img class=${iconType === 'image' ? 'is-photo' : 'is-icon'} src=${shownAddress(iconPath(icon))} alt="" draggable="false" />`
    : emoji || plainFace;
  return html`${face}${label ? html`<span class="strategy-label" dir="auto">${label}</span>` : nothing}`;
}
