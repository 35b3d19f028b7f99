import { noChange } from 'lit';
import { Directive, directive, type ElementPart } from 'lit/directive.js';
import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { LngLat } from '#contract/maps.ts';

/** Whatever shows a part of the world: a live map, or the picture of one. */
export interface Camera {
  /** Nothing for a place that is not seen. */
  placeOf(at: LngLat): Point | undefined;
}

const anchors = new WeakMap<Element, LngLat>();

/** Keeps an element over its place on the map: `<div class="map-anchor" ${anchored(camera, coordinates)}>`. */
export const anchored = directive(
  class extends Directive {
    render(_camera: Camera, _at: LngLat): unknown {
      return noChange;
    }

    override update(part: ElementPart, [camera, at]: [Camera, LngLat]): unknown {
      anchors.set(part.element, at);
      place(part.element as HTMLElement, camera);
      return noChange;
    }
  },
);

/** Puts all anchored elements in their places after the map has moved. */
export function placeAnchors(within: Element, camera: Camera): void {
  for (const element of within.querySelectorAll<HTMLElement>('.map-anchor')) place(element, camera);
}

function place(element: HTMLElement, camera: Camera): void {
  const at = anchors.get(element);
  const point = at && camera.placeOf(at);
  element.style.visibility = point ? '' : 'hidden';
  if (!point) return;
  element.style.translate = `${point.x}px ${point.y}px`;
  const card = element.querySelector<HTMLElement>('.map-card');
  if (card?.isConnected) placeCard(card, point);
}

/** The distance between a card and the edge of the map. */
const margin = 8;

/** Places a card above its place or else below it, and all of it on the map, as long as the place is. */
function placeCard(card: HTMLElement, { x, y }: Point): void {
  const { offsetWidth: width, offsetHeight: height } = card;
  const { clientWidth, clientHeight } = card.closest('.map-overlay') as Element;
  // The card of a region or shape stands where that was pressed, and that of a marker keeps off its emoji.
  const gap = card.classList.contains('is-close') ? 6 : 20;
  const isSeen = x >= 0 && y >= 0 && x <= clientWidth && y <= clientHeight;
  const within = (start: number, size: number, room: number) =>
    isSeen ? clamp(start, margin, Math.max(margin, room - size - margin)) : start;
  const above = y - height - gap;
  const left = within(x - width / 2, width, clientWidth);
  const top = within(isSeen && above < margin ? y + gap : above, height, clientHeight);
  card.style.translate = `${left - x}px ${top - y}px`;
}
