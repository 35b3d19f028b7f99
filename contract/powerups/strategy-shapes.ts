import { clamp } from '../clamp.ts';
import { userLocale } from '../locale.ts';
import type { LngLat } from '../maps.ts';

export const lineStyles = ['solid', 'dashed', 'dotted'] as const;
export type ShapeLineStyle = (typeof lineStyles)[number];

export const pointTypes = ['marker', 'text'] as const;
export const areaTypes = ['circle', 'zone', 'freehand-zone'] as const;
export const pathTypes = ['arrow', 'freehand'] as const;
export type ShapeType = (typeof pointTypes)[number] | (typeof areaTypes)[number] | (typeof pathTypes)[number];

/** Something drawn on the world. Fields that this version does not know stay in it. */
export interface MapShape {
  id: string;
  type: ShapeType;
  /** One place for circles, markers and texts, and a list of them for all else. A zone does not repeat its first one. */
  coordinates: LngLat | readonly LngLat[];
  radiusKm?: number | null;
  color?: string | null;
  dash?: ShapeLineStyle | null;
  /** The width of the line, in pixels. */
  width?: number | null;
  /** A text says what it is. */
  label?: string | null;
  /** The face of a marker, until a picture takes its place. */
  emoji?: string | null;
  /** The address of that picture. */
  icon?: string | null;
  iconType?: 'icon' | 'image' | null;
  /** The names of the places by which the AI has put it there, until somebody moves it. */
  places?: readonly string[];
}

export type NewShape = Omit<MapShape, 'id'>;

export const MAX_SHAPES = 500;
export const MAX_FREEHAND_POINTS = 200;
export const shapeColors = {
  red: '#e5484d',
  orange: '#f2803d',
  yellow: '#eab308',
  green: '#16a34a',
  teal: '#0891b2',
  blue: '#2563eb',
  purple: '#7c5ce0',
  pink: '#db2777',
  grey: '#475569',
} as const;
export const SHAPE_COLORS: readonly string[] = Object.values(shapeColors);
export const firstColor = shapeColors.red;

const usualRadius = 10;
const earthRadius = 6371;
const inRadians = (degrees: number) => (degrees * Math.PI) / 180;

export const radiusInKm = ({ radiusKm }: Pick<MapShape, 'radiusKm'>): number => Number(radiusKm ?? usualRadius) || 0;

const isPair = (value: unknown): value is LngLat =>
  Array.isArray(value) && value.length >= 2 && Number.isFinite(value[0]) && Math.abs(value[1]) <= 90;

/** A single place, and no list of them. */
export const isPoint = ({ coordinates }: Pick<MapShape, 'coordinates'>): boolean =>
  Array.isArray(coordinates) && !Array.isArray(coordinates[0]);

/** All positions of a shape. One without any is on no map. */
export const verticesOf = ({ coordinates }: Pick<MapShape, 'coordinates'>): readonly LngLat[] =>
  isPair(coordinates) ? [coordinates] : Array.isArray(coordinates) ? coordinates.filter(isPair) : [];

/** The same shape with each of its places changed. */
export function mapVertices(coordinates: MapShape['coordinates'], change: (at: LngLat) => LngLat): MapShape['coordinates'] {
  if (isPair(coordinates)) return change(coordinates);
  return Array.isArray(coordinates) ? coordinates.map((at: unknown) => (isPair(at) ? change(at) : (at as LngLat))) : coordinates;
}

// Measures

/** The ring of a circle, which begins in the east and ends there. */
export function circlePolygon([longitude, latitude]: LngLat, radius: number): LngLat[] {
  const wide = radius / (111.32 * Math.cos(inRadians(latitude)) || 0.00001);
  const high = radius / 110.574;
  return Array.from({ length: 65 }, (_, index) => {
    const angle = (index / 64) * 2 * Math.PI;
    return [longitude + Math.cos(angle) * wide, latitude + Math.sin(angle) * high] as const;
  });
}

/** The distance along the earth. */
export function distanceKm([west, south]: LngLat, [east, north]: LngLat): number {
  const across = Math.cos(inRadians(south)) * Math.cos(inRadians(north)) * Math.sin(inRadians(east - west) / 2) ** 2;
  const share = Math.sin(inRadians(north - south) / 2) ** 2 + across;
  return earthRadius * 2 * Math.atan2(Math.sqrt(share), Math.sqrt(1 - share));
}

export const pathLengthKm = (path: readonly LngLat[]): number =>
  path.slice(1).reduce((length, at, index) => length + distanceKm(path[index] as LngLat, at), 0);

export function polygonAreaKm2(ring: readonly LngLat[]): number {
  if (ring.length < 3) return 0;
  const middle = inRadians(ring.reduce((sum, [, latitude]) => sum + latitude, 0) / ring.length);
  const flat = ring.map(([longitude, latitude]) => [inRadians(longitude) * Math.cos(middle), inRadians(latitude)] as const);
  const doubled = flat.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = flat[(index + 1) % flat.length] as LngLat;
    return sum + x * nextY - nextX * y;
  }, 0);
  return Math.abs(doubled / 2) * earthRadius ** 2;
}

/** What a shape measures, in words; empty for a marker or a text. */
export function shapeMeasure(shape: MapShape): string {
  const vertices = verticesOf(shape);
  const radius = radiusInKm(shape);
  if (shape.type === 'circle') return `${written(radius)} km radius · ${written(Math.PI * radius ** 2)} km²`;
  if (isArea(shape)) return `${written(polygonAreaKm2(vertices))} km²`;
  return isPath(shape) && vertices.length > 1 ? `${written(pathLengthKm(vertices))} km` : '';
}

function written(value: number): string {
  if (value >= 1000) return Math.round(value).toLocaleString(userLocale());
  return String(value >= 10 ? Math.round(value) : Math.round(value * 10) / 10);
}

export const isArea = ({ type }: Pick<MapShape, 'type'>): boolean => areaTypes.some((each) => each === type);
export const isPath = ({ type }: Pick<MapShape, 'type'>): boolean => pathTypes.some((each) => each === type);

/** The direction of a path's last part: 0 is north, 90 east. */
export function endBearing(path: readonly LngLat[]): number {
  const [from, to] = path.slice(-2);
  if (!from || !to) return 0;
  const across = (to[0] - from[0]) * Math.cos(inRadians((from[1] + to[1]) / 2));
  return (Math.atan2(across, to[1] - from[1]) * 180) / Math.PI;
}

/** The position of a shape's label: the middle of an area, or halfway along a path. */
export function shapeAnchor(shape: MapShape): LngLat | null {
  const vertices = verticesOf(shape);
  const { length } = vertices;
  if (length === 0) return null;
  const middle = isArea(shape) ? vertices : vertices.slice(Math.ceil(length / 2) - 1, Math.floor(length / 2) + 1);
  const mean = (axis: 0 | 1) => middle.reduce((sum, at) => sum + at[axis], 0) / middle.length;
  return [mean(0), mean(1)];
}

/** The outline of all that a shape reaches, as far as there is a world. */
export const shapeOutline = (shape: MapShape): readonly LngLat[] =>
  shape.type === 'circle'
    ? verticesOf(shape).flatMap((at) => circlePolygon(at, radiusInKm(shape)).map(([x, y]) => [x, clamp(y, -90, 90)] as const))
    : verticesOf(shape);

// Drawing by hand

interface Dot {
  readonly x: number;
  readonly y: number;
}

/** Which points of a stroke are enough to show it: none of the others lies further from the line than `tolerance`. */
export function simplifyLine(points: readonly Dot[], tolerance: number): number[] {
  if (points.length <= 2) return points.map((_, index) => index);
  const kept = new Set([0, points.length - 1]);
  const open: [number, number][] = [[0, points.length - 1]];
  for (let stretch = open.pop(); stretch; stretch = open.pop()) {
    const [start, end] = stretch;
    let [farthest, most] = [-1, tolerance];
    for (let index = start + 1; index < end; index++) {
      const far = distanceToLine(points[index] as Dot, points[start] as Dot, points[end] as Dot);
      if (far > most) [farthest, most] = [index, far];
    }
    if (farthest < 0) continue;
    kept.add(farthest);
    open.push([start, farthest], [farthest, end]);
  }
  const sorted = [...kept].sort((one, other) => one - other);
  if (sorted.length <= MAX_FREEHAND_POINTS) return sorted;
  const step = sorted.length / MAX_FREEHAND_POINTS;
  const some = Array.from({ length: MAX_FREEHAND_POINTS }, (_, index) => sorted[Math.floor(index * step)] as number);
  return [...some, points.length - 1];
}

function distanceToLine({ x, y }: Dot, from: Dot, to: Dot): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const along = ((x - from.x) * dx + (y - from.y) * dy) / (dx ** 2 + dy ** 2 || 1);
  const share = Math.max(0, Math.min(1, along));
  return Math.hypot(x - from.x - share * dx, y - from.y - share * dy);
}

// What is stored

/** Rounds to about a metre. */
const rounded = (degrees: number) => Math.round(degrees * 100_000) / 100_000;

export const roundedShape = <Stored extends Pick<MapShape, 'coordinates'>>(shape: Stored): Stored => ({
  ...shape,
  coordinates: mapVertices(shape.coordinates, ([longitude, latitude]) => [rounded(longitude), rounded(latitude)]),
});
