/*
 * Checks the map document and the geometry of its shapes together. Measures are compared with
 * fixed texts and, for random rings, with what turf computes on the globe. The tests of changes
 * read a map through readStrategyMap first, then let strategyMapChanges alter that same object in
 * place and look at its shapes afterwards. Other cases cover the thinning of strokes, the rounding
 * on storing and the form that shapes take while they are merged.
 */
import { area, circle, length, lineString, polygon } from '@turf/turf';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { LngLat } from '../maps.ts';
import {
  readStrategyMap,
  type StrategyMap,
  storedStrategyMap,
  strategyMapChanges,
  withLoosePlaces,
  withWholePlaces,
} from './strategy-map.ts';
import {
  circlePolygon,
  distanceKm,
  endBearing,
  MAX_FREEHAND_POINTS,
  MAX_SHAPES,
  type MapShape,
  pathLengthKm,
  polygonAreaKm2,
  shapeAnchor,
  shapeMeasure,
  simplifyLine,
} from './strategy-shapes.ts';

const path = (type: MapShape['type'], coordinates: MapShape['coordinates'], more: object = {}): MapShape => ({
  id: 'a',
  type,
  coordinates,
  ...more,
});
/**
 * One degree each way from the equator, and open: the first corner is not repeated.
 */
const square: LngLat[] = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

test('a map that cannot be read is an empty one, and what is unknown in a shape stays', () => {
  const empty = { title: 'Strategy Map', shapes: [], settings: { showFullscreen: true } };
  for (const value of [null, 'no map', {}, { title: '' }]) expect(readStrategyMap(value)).toEqual(empty);
  const map = readStrategyMap({ shapes: [{ ...path('zone', square), mood: 'calm' }], settings: { showFullscreen: false } });
  expect(storedStrategyMap(map)).toMatchObject({ shapes: [{ mood: 'calm' }], settings: { showFullscreen: false } });
  // Compares the order of the keys too, and that storing adds none.
  expect(Object.keys(storedStrategyMap(map))).toEqual(['title', 'shapes', 'settings']);
});

// Values below 10 keep one decimal and all others are whole, so 2.25 reads 2.3 and 9.96 reads 10.
// Separators come only from 1000 on, judged before rounding: 999.6 reads 1000 without one. Two
// corners enclose nothing and give 0, while a path of one point gives no text.
test.each([
  ['10 km radius · 314 km²', path('circle', [4, 52])],
  ['2.3 km radius · 16 km²', path('circle', [4, 52], { radiusKm: 2.25 })],
  ['10 km radius · 312 km²', path('circle', [4, 52], { radiusKm: 9.96 })],
  ['0 km radius · 0 km²', path('circle', [4, 52], { radiusKm: 0.04 })],
  ['1000 km radius · 3,139,080 km²', path('circle', [4, 52], { radiusKm: 999.6 })],
  ['12,364 km²', path('zone', square)],
  ['12,364 km²', path('freehand-zone', [...square, [0, 0]])],
  ['0 km²', path('zone', square.slice(2))],
  ['', path('arrow', square.slice(3))],
  [
    '157 km',
    path('freehand', [
      [0, 0],
      [1, 1],
    ]),
  ],
  ['', path('marker', [0, 0])],
])('a shape measures "%s"', (text, shape) => {
  expect(shapeMeasure(shape)).toBe(text);
});

test('up to 100 km wide, and not too near to the poles, shapes measure what they are on the globe', () => {
  // Stays away from the poles because the measures under test treat a ring as flat, with a single
  // cosine for its mean latitude.
  const place = fc.tuple(fc.double({ min: -180, max: 180, noNaN: true }), fc.double({ min: -69, max: 69, noNaN: true }));
  const way = fc.array(fc.tuple(fc.double({ min: 0.2, max: 1, noNaN: true }), fc.double({ min: 0, max: 1, noNaN: true })), {
    minLength: 3,
    maxLength: 12,
  });
  fc.assert(
    fc.property(place, way, ([longitude, latitude], steps) => {
      // All around the place, so that the ring does not cross itself.
      const ring = steps.map(([far], index): LngLat => {
        const angle = (index / steps.length) * 2 * Math.PI;
        // Degrees of latitude for at most 50 km, at roughly 111.2 km each.
        const size = (far * 50) / 111.2;
        // A degree of longitude shrinks with the cosine of the latitude, so the step is widened by
        // it: at 60 degrees it doubles.
        return [longitude + (Math.cos(angle) * size) / Math.cos((latitude * Math.PI) / 180), latitude + Math.sin(angle) * size];
      });
      // turf wants a polygon whose last position repeats the first.
      const closed = [...ring, ring[0] as LngLat].map((at) => [...at]);
      // turf answers areas in square metres, hence the division, but lengths in kilometres.
      const [onGlobe, along] = [area(polygon([closed])) / 1e6, length(lineString(closed))];
      expect(Math.abs(polygonAreaKm2(ring) / onGlobe - 1)).toBeLessThan(0.01);
      expect(Math.abs(pathLengthKm(closed as unknown as LngLat[]) / along - 1)).toBeLessThan(0.01);
      const around = area(circle([longitude, latitude], 50)) / 1e6;
      expect(Math.abs(polygonAreaKm2(circlePolygon([longitude, latitude], 50)) / around - 1)).toBeLessThan(0.01);
    }),
  );
});

test('a circle is a ring that begins in the east and turns by the north', () => {
  const ring = circlePolygon([4, 52], 10);
  expect(ring).toHaveLength(65);
  // Of 64 steps, 16 are a quarter turn, which is due north. The 65th point closes the ring.
  expect(ring[16]?.[1]).toBeCloseTo(52 + 10 / 110.574);
  expect(distanceKm([4, 52], ring[0] as LngLat)).toBeCloseTo(10, 1);
});

test('an arrow points along its last part, and a label stands in the middle', () => {
  const bearings = [
    [[0, 0]],
    [
      [0, 1],
      [0, 0],
    ],
    [
      [1, 0],
      [0, 0],
    ],
    [
      [9, 9],
      [0, 0],
      [1, 0],
    ],
  ] as LngLat[][];
  // A single point has no direction and gives 0. West comes out as -90, not 270, and the last path
  // ignores its first part.
  expect(bearings.map(endBearing)).toEqual([0, 180, -90, 90]);
  // With an even number of points the label lies between the middle two, here (2, 2) and (4, 4);
  // with an odd number it lies on the middle one.
  expect(
    shapeAnchor(
      path('arrow', [
        [0, 0],
        [2, 2],
        [4, 4],
        [9, 9],
      ]),
    ),
  ).toEqual([3, 3]);
  expect(
    shapeAnchor(
      path('freehand', [
        [0, 0],
        [2, 2],
        [9, 9],
      ]),
    ),
  ).toEqual([2, 2]);
  expect(shapeAnchor(path('zone', square))).toEqual([0.5, 0.5]);
  expect(shapeAnchor(path('zone', []))).toBeNull();
});

test('a stroke keeps what shows its form, and not too much of it', () => {
  const straight = Array.from({ length: 50 }, (_, x) => ({ x, y: 0 }));
  expect(simplifyLine(straight, 1)).toEqual([0, 49]);
  // A point exactly as far off as the tolerance is dropped; only one further away, like the 2.1
  // below, is kept.
  expect(
    simplifyLine(
      [
        { x: 0, y: 0 },
        { x: 5, y: 2 },
        { x: 10, y: 0 },
      ],
      2,
    ),
  ).toEqual([0, 2]);
  expect(
    simplifyLine(
      [
        { x: 0, y: 0 },
        { x: 5, y: 2.1 },
        { x: 10, y: 0 },
      ],
      2,
    ),
  ).toEqual([0, 1, 2]);
  const zigzag = Array.from({ length: 1000 }, (_, x) => ({ x, y: (x % 2) * 50 }));
  const kept = simplifyLine(zigzag, 1);
  // Thinning picks evenly spaced points and can miss the end of the stroke, so the last index is
  // added on top of the maximum.
  expect([kept.length, kept.at(-1)]).toEqual([MAX_FREEHAND_POINTS + 1, 999]);
});

const mapOf = (...shapes: MapShape[]): StrategyMap => readStrategyMap({ shapes });

test('places are stored to about a metre, and a full map takes no more', () => {
  const map = mapOf(path('marker', [0.000025, -0.000025]));
  // Math.round takes halves upwards: 2.5 becomes 3, but -2.5 becomes -2. The map in hand keeps its
  // precision, as storing makes new shapes.
  expect(storedStrategyMap(map).shapes[0]?.coordinates).toEqual([0.00003, -0.00002]);
  expect(map.shapes[0]?.coordinates).toEqual([0.000025, -0.000025]);
  const full = mapOf(...Array.from({ length: MAX_SHAPES }, (_, id) => ({ ...path('marker', [0, 0]), id: `${id}` })));
  expect(strategyMapChanges.addshape(full, { shape: path('marker', [1, 1]) })).toBe('');
  expect(full.shapes).toHaveLength(MAX_SHAPES);
});

test('an edit takes only how a shape looks, and a moved shape stays on the map', () => {
  const map = mapOf(path('zone', square, { color: '#ff0000', emoji: '⭐' }));
  // A null that is named does overwrite, whereas the colour, which is not named, stays. Type and
  // coordinates are no editable fields and are ignored.
  strategyMapChanges.editshape(map, { id: 'a', shape: { emoji: null, type: 'arrow', coordinates: [] } as object });
  expect(map.shapes[0]).toMatchObject({ type: 'zone', coordinates: square, color: '#ff0000', emoji: null });
  // North is cut to 84, as the top edge at 1 may only reach 85. East gives 200, past 180, so the
  // whole shape turns back by 360 to -160.
  strategyMapChanges.moveshape(map, { id: 'a', by: [200, 120] });
  expect(map.shapes[0]?.coordinates).toEqual([
    [-160, 84],
    [-159, 84],
    [-159, 85],
    [-160, 85],
  ]);
});

test('while changes are merged the places of a shape are one value', () => {
  const map = { shapes: [{ type: 'marker', coordinates: [1, 2] }, { type: 'note' }] };
  // Ids are given by position on the way, and a shape without coordinates gets none.
  expect(withLoosePlaces(withWholePlaces(map))).toEqual({
    shapes: [
      { ...map.shapes[0], id: 'shape-1' },
      { ...map.shapes[1], id: 'shape-2' },
    ],
  });
  expect(withWholePlaces(map)).toMatchObject({ shapes: [{ coordinates: '[1,2]' }, {}] });
});
