/*
 * Checks the frames with small outlines whose bounds can be read off their corners. Markers and
 * regions are both reduced to one bounding box, but differ in padding, nearest zoom and what they
 * show when there is nothing to frame.
 */
import { expect, test } from 'vitest';
import type { LngLat, RegionFeature } from '#contract/maps.ts';
import { frameOfMarkers, frameOfRegions, qzZoomForType, world } from './frames.ts';

const at = (...points: LngLat[]) => points.map((coordinates) => ({ coordinates }));

test('markers are framed, one with its surroundings and none as the world', () => {
  expect(frameOfMarkers([], 'flat')).toEqual({ bounds: [-180, -85, 180, 85], padding: 48, maxZoom: 2.2 });
  expect(frameOfMarkers(at([10, 20]), 'globe')).toEqual({ bounds: [9.85, 19.85, 10.15, 20.15], padding: 56, maxZoom: 4.5 });
  // On both sides of the date line the view takes in nearly the whole world.
  expect(frameOfMarkers(at([179, 1], [-179, 2]), 'flat')).toEqual({ bounds: [-179, 1, 179, 2], padding: 56, maxZoom: 18 });
  expect(['house', 'country', 'other', undefined].map((type) => qzZoomForType(type))).toEqual([15, 5, 11, 11]);
});

test('a country is framed by its main land, and many of them as the world', () => {
  // The ring is left open, as only its corners and their number matter here.
  const box = (x: number, y: number, size: number, extra: LngLat[] = []): LngLat[][] => [
    [[x, y], [x + size, y], [x + size, y + size], ...extra],
  ];
  const region = (...coordinates: LngLat[][][]): RegionFeature => ({
    type: 'Feature',
    properties: { _name: 'x' },
    geometry: { type: 'MultiPolygon', coordinates },
  });
  // The ring with the most points counts as the main land: 4 against 3, so the piece at -60 is
  // left out. The extra point lies inside the box and moves no edge.
  const france = region(box(-60, 3, 2), box(-4, 42, 10, [[0, 47]]));
  expect(frameOfRegions([france], 'country')).toEqual({ bounds: [-4, 42, 6, 52], padding: 48, maxZoom: 5 });
  // Together they reach from -170 to 170, and 340 degrees is over the limit of 270.
  expect(frameOfRegions([region(box(-170, 0, 20)), region(box(150, 0, 20))], 'country')).toEqual(world);
  expect(frameOfRegions([], 'state')).toEqual(world);
});
