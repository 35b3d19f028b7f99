import type { LngLat, RegionFeature, RegionOutline } from '#contract/maps.ts';

export type MapBounds = readonly [west: number, south: number, east: number, north: number];

/** What a map shows, whatever its size. */
export interface MapFrame {
  readonly bounds: MapBounds;
  /** In pixels. */
  readonly padding: number;
  readonly maxZoom: number;
}

/** The frame that shows all of the world but the poles. */
export const world: MapFrame = { bounds: [-180, -58, 180, 76], padding: 12, maxZoom: 22 };

export function boundsOfPoints(points: Iterable<LngLat>): MapBounds | undefined {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of points) {
    [west, south] = [Math.min(west, x), Math.min(south, y)];
    [east, north] = [Math.max(east, x), Math.max(north, y)];
  }
  return west <= east ? [west, south, east, north] : undefined;
}

/** A map of one marker shows its surroundings, and one of none the world. */
export function frameOfMarkers(markers: readonly { readonly coordinates: LngLat }[], mapType: string): MapFrame {
  const bounds = boundsOfPoints(markers.map(({ coordinates }) => coordinates));
  if (!bounds) return { bounds: [-180, -85, 180, 85], padding: 48, maxZoom: 2.2 };
  const [west, south, east, north] = bounds;
  const around = markers.length === 1 ? 0.15 : 0;
  // Nearer views of the globe look wrong.
  return { bounds: [west - around, south - around, east + around, north + around], padding: 56, maxZoom: mapType === 'globe' ? 4.5 : 18 };
}

/** The frame around several regions, without the small pieces of a country that lie far from it. */
export function frameOfRegions(features: readonly RegionFeature[], level: string): MapFrame {
  const bounds = boundsOfPoints(features.flatMap(({ geometry }) => largestRing(geometry)));
  if (!bounds) return world;
  const [west, south, east, north] = bounds;
  if (east - west > 270 || north - south > 140) return world;
  return { bounds, padding: 48, maxZoom: { state: 6, country: 5 }[level] ?? 4 };
}

/** The frame around all that belongs to a region. */
export function frameOfRegion(features: readonly RegionFeature[], level: string): MapFrame | undefined {
  const bounds = boundsOfPoints(features.flatMap(({ geometry }) => polygonsOf(geometry).flat(2)));
  return bounds && { bounds, padding: 60, maxZoom: level === 'state' ? 7 : 6 };
}

const polygonsOf = ({ type, coordinates }: RegionOutline) => (type === 'Polygon' ? [coordinates] : coordinates);

export function largestRing(geometry: RegionOutline): readonly LngLat[] {
  const rings = polygonsOf(geometry).map(([outer = []]) => outer);
  return rings.reduce((largest, ring) => (ring.length > largest.length ? ring : largest), []);
}

const zooms: Readonly<Record<string, number>> = {
  country: 5,
  state: 6,
  region: 6,
  county: 8,
  city: 11,
  district: 13,
  locality: 13,
  street: 15,
  house: 15,
};

/** How near one looks at a place of this kind. */
export const qzZoomForType = (geoType = ''): number => (Object.hasOwn(zooms, geoType) ? (zooms[geoType] as number) : 11);
