import { noChange } from 'lit';
import { Directive, directive, type ElementPart } from 'lit/directive.js';
import type { LngLat } from '../../../../../../contract/maps.ts';
import type { Point } from '../../../../common/utils/geometry.ts';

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

/** After the map has moved. */
export function placeAnchors(within: Element, camera: Camera): void {
  for (const element of within.querySelectorAll<HTMLElement>('.map-anchor')) place(element, camera);
}

function place(element: HTMLElement, camera: Camera): void {
  const at = anchors.get(element);
  const point = at && camera.placeOf(at);
  element.style.visibility = point ? '' : 'hidden';
  if (point) element.style.translate = `${point.x}px ${point.y}px`;
}
