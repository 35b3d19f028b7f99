import { clamp } from '../clamp.ts';
import type { LngLat } from '../maps.ts';
import { isRecord } from '../plain-data.ts';
import type { DocumentChanges } from './document.ts';
import { takeOut } from './lists.ts';
import { giveIds, recordsOf } from './planning.ts';
import { MAX_SHAPES, type MapShape, mapVertices, type NewShape, roundedShape, verticesOf } from './strategy-shapes.ts';

/** A plan that is drawn on the world. */
export interface StrategyMap {
  title: string;
  /** The shapes in the order in which they were added. */
  shapes: MapShape[];
  settings: { showFullscreen: boolean };
}

export const untitled = 'Strategy Map';

/** What is no map counts as an empty one, and what this version does not know stays in it. */
export function readStrategyMap(value: unknown): StrategyMap {
  const { title, shapes, settings, ...rest } = isRecord(value) ? value : {};
  const records = recordsOf(shapes);
  giveIds(records, 'shape');
  const known = isRecord(settings) ? settings : {};
  return {
    title: String(title || untitled),
    shapes: records as unknown as MapShape[],
    settings: { ...known, showFullscreen: known.showFullscreen !== false },
    ...rest,
  };
}

/** The stored form of a map, with rounded positions: whoever works on it has the full precision. */
export const storedStrategyMap = (map: StrategyMap): StrategyMap => ({ ...map, shapes: map.shapes.map(roundedShape) });

/** Turns the positions of each shape into one text for merging, so that people who move a shape at once do not mix them. */
export const withWholePlaces = (map: unknown): unknown => eachShape(map, (places) => JSON.stringify(places));
export const withLoosePlaces = (map: unknown): unknown => eachShape(map, (places) => JSON.parse(String(places)));

function eachShape(map: unknown, change: (coordinates: unknown) => unknown): unknown {
  if (!isRecord(map) || !Array.isArray(map.shapes) || !map.shapes.every(isRecord)) return map;
  const shapes = map.shapes.map((shape) => ('coordinates' in shape ? { ...shape, coordinates: change(shape.coordinates) } : { ...shape }));
  giveIds(shapes, 'shape');
  return { ...map, shapes };
}

const editable = ['color', 'label', 'emoji', 'icon', 'iconType', 'radiusKm', 'dash', 'width'] as const;
export type ShapeLook = Partial<Pick<MapShape, (typeof editable)[number]>>;

/** All that can be done to the map. A shape that is gone by then is left alone. */
export const strategyMapChanges = {
  /** Answers the id of the new shape; nothing when the map is full. */
  addshape({ shapes }: StrategyMap, { shape }: { shape: NewShape }): string {
    if (shapes.length >= MAX_SHAPES) return '';
    const id = crypto.randomUUID();
    shapes.push({ ...shape, id, coordinates: onOneWorld(shape.coordinates) });
    return id;
  },
  /** Only how it looks, and only in the fields that are named. */
  editshape({ shapes }: StrategyMap, { id, shape }: { id: string; shape: ShapeLook }): void {
    const found = shapes.find((each) => each.id === id);
    for (const name of editable) if (found && name in shape) Object.assign(found, { [name]: shape[name] });
  },
  /** Moves a shape by so many degrees east and north. No part of it leaves the map. */
  moveshape({ shapes }: StrategyMap, { id, by: [east, north] }: { id: string; by: LngLat }): void {
    const found = shapes.find((each) => each.id === id);
    if (!found) return;
    const latitudes = verticesOf(found).map(([, latitude]) => latitude);
    const up = clamp(north, Math.min(0, -farthest - Math.min(...latitudes)), Math.max(0, farthest - Math.max(...latitudes)));
    delete found.places;
    found.coordinates = onOneWorld(mapVertices(found.coordinates, ([x, y]) => [x + east, y + up]));
  },
  deleteshape: ({ shapes }: StrategyMap, { id }: { id: string }): void => void takeOut(shapes, id),
  settitle(map: StrategyMap, { title }: { title: string }): void {
    map.title = title.trim() || untitled;
  },
  /** Puts a generated map in its place. */
  genstrategymap(map: StrategyMap, { title, shapes }: { title?: string; shapes: readonly (NewShape & { id?: string })[] }): void {
    map.title = title || untitled;
    map.shapes = shapes.slice(0, MAX_SHAPES).map((shape) => ({ ...shape, id: shape.id || crypto.randomUUID() }));
  },
} satisfies DocumentChanges<StrategyMap>;

/** A flat map ends there. */
const farthest = 85;

/** A flat map shows the world several times. A shape begins on the first one, and may reach over its edge. */
function onOneWorld(coordinates: MapShape['coordinates']): MapShape['coordinates'] {
  const [first] = verticesOf({ coordinates });
  const turns = first ? Math.floor((first[0] + 180) / 360) : 0;
  return turns === 0 ? coordinates : mapVertices(coordinates, ([longitude, latitude]) => [longitude - turns * 360, latitude]);
}
