import { LoadedOnce } from './LoadedOnce.ts';

export type WorldPoint = readonly [longitude: number, latitude: number];
/** The edges of an area of the world, in degrees. */
export type WorldBounds = readonly [west: number, south: number, east: number, north: number];

export interface Ring {
  readonly points: readonly WorldPoint[];
  readonly bounds: WorldBounds;
}

export interface Country {
  readonly id: string;
  readonly name: string;
  readonly rings: readonly Ring[];
  /** The bounds of all its land. */
  readonly bounds: WorldBounds;
  /** The bounds of the largest piece of its land, without far-off islands. */
  readonly mainland: WorldBounds;
}

interface Outlines {
  readonly countries: readonly { readonly a2: string; readonly name: string; readonly p: readonly (readonly WorldPoint[])[] }[];
}

const world = new LoadedOnce<readonly Country[]>(async () => read((await import('virtual:world-outlines')).default));

export const worldReady = (): boolean => world.value !== undefined;
/** Loads the map of the world. Rejects when it cannot be had. */
export const getWorld = (): Promise<void> => world.get();
export const loadWorld = (callback: () => void): void => world.load(callback);
export const countries = (): readonly Country[] => world.value ?? [];

const read = (outlines: Outlines): Country[] =>
  outlines.countries.map(({ a2, name, p }) => {
    const rings = p.map((points) => ({ points, bounds: boundsOf(points) }));
    const [largest] = rings.toSorted((one, other) => areaOf(other.bounds) - areaOf(one.bounds));
    return { id: a2, name, rings, bounds: union(rings.map(({ bounds }) => bounds)), mainland: largest?.bounds ?? nowhere };
  });

export const nowhere: WorldBounds = [180, 90, -180, -90];

export const union = (all: readonly WorldBounds[]): WorldBounds =>
  all.reduce(
    ([west, south, east, north], [w, s, e, n]) => [Math.min(west, w), Math.min(south, s), Math.max(east, e), Math.max(north, n)],
    nowhere,
  );

const boundsOf = (points: readonly WorldPoint[]) => union(points.map(([x, y]) => [x, y, x, y]));
const areaOf = ([west, south, east, north]: WorldBounds) => (east - west) * (north - south);

/** Whether a point lies within a ring, by the even-odd rule. */
export function inRing(x: number, y: number, ring: readonly WorldPoint[]): boolean {
  let isInside = false;
  let [fromX, fromY] = ring.at(-1) ?? [0, 0];
  for (const [toX, toY] of ring) {
    if (toY > y !== fromY > y && x < ((fromX - toX) * (y - toY)) / (fromY - toY) + toX) isInside = !isInside;
    [fromX, fromY] = [toX, toY];
  }
  return isInside;
}

const isWithin = (x: number, y: number, [west, south, east, north]: WorldBounds) => x >= west && x <= east && y >= south && y <= north;

/** The country at a point. The land of some goes on beyond the date line. */
export const countryAt = (longitude: number, latitude: number): Country | undefined =>
  countryOn(longitude, latitude) ?? (longitude < -90 ? countryOn(longitude + 360, latitude) : undefined);

const countryOn = (x: number, y: number) =>
  countries().find(
    ({ bounds, rings }) => isWithin(x, y, bounds) && rings.some((ring) => isWithin(x, y, ring.bounds) && inRing(x, y, ring.points)),
  );
