import { feature } from 'topojson-client';
import {
  type AskedRegion,
  type FoundRegions,
  type Outline,
  plainName,
  type RegionFeature,
  type RegionLevel,
  regionLevels,
} from '#contract/maps.ts';
import { once } from '../../base/packages.ts';
import { type AreaGeometry, type Areas, readAreas } from './world-files.ts';

/** So many regions are seen from so far that their outlines need fewer points. */
const manyRegions = 40;
const coarseStep = 0.05;

export const openRegions = once(async () => new Regions(await readAreas()));

/** The outlines of countries, regions and states, by their names in many languages and their codes. */
export class Regions {
  private readonly names: Record<RegionLevel, Map<string, AreaGeometry>>;
  private readonly coarse: Areas;

  constructor(private readonly areas: Areas) {
    this.names = Object.fromEntries(regionLevels.map((level) => [level, namesOf(areas.objects[level].geometries)])) as typeof this.names;
    this.coarse = { ...areas, arcs: plainArcs(areas).map(thinned) };
    delete this.coarse.transform;
  }

  /** A name that the level does not have is looked up at the others. */
  find({ name, iso }: AskedRegion, level: string): AreaGeometry | undefined {
    const levels = [...regionLevels].sort((one, other) => Number(other === level) - Number(one === level));
    const asked = [name, iso].map((text) => plainName(text ?? '')).filter(Boolean);
    for (const text of asked) for (const each of levels) if (this.names[each].has(text)) return this.names[each].get(text);
    return undefined;
  }

  lookUp(level: string, asked: readonly AskedRegion[]): FoundRegions {
    const found = asked.map((region) => ({ asked: region.name || region.iso || '', geometry: this.find(region, level) }));
    const areas = found.length > manyRegions ? this.coarse : this.areas;
    const features = found.flatMap(({ asked, geometry }): RegionFeature[] => {
      if (!geometry) return [];
      const { type, coordinates } = (feature(areas, geometry) as { geometry: object }).geometry as Outline;
      return [{ type: 'Feature', geometry: { type, coordinates: rounded(coordinates) } as Outline, properties: { _name: asked } }];
    });
    return { type: 'FeatureCollection', features, unmatched: found.flatMap(({ asked, geometry }) => (geometry ? [] : [asked])) };
  }
}

/** The proper names come before the codes, and these before what else a region is called. */
function namesOf(geometries: readonly AreaGeometry[]): Map<string, AreaGeometry> {
  const names = new Map<string, AreaGeometry>();
  const add = (geometry: AreaGeometry, name: string) => name && !names.has(name) && names.set(name, geometry);
  for (const geometry of geometries) add(geometry, plainName(geometry.properties.n));
  for (const geometry of geometries) add(geometry, plainName(geometry.properties.i ?? ''));
  for (const geometry of geometries) for (const name of geometry.properties.o) add(geometry, name);
  return names;
}

type Arcs = Areas['arcs'];

/** In degrees, without the transform that makes them short. */
function plainArcs({ arcs, transform }: Areas): Arcs {
  if (!transform) return arcs;
  const { scale, translate } = transform;
  return arcs.map((arc) => {
    let [x, y] = [0, 0];
    return arc.map(([byX = 0, byY = 0]) => {
      x += byX;
      y += byY;
      return [x * scale[0] + translate[0], y * scale[1] + translate[1]];
    });
  });
}

/** Neighbours share an arc, so their borders still meet. */
function thinned(arc: Arcs[number]): Arcs[number] {
  let last = arc[0] ?? [];
  const middle = arc.slice(1, -1).filter((point) => {
    const isFar = Math.hypot((point[0] ?? 0) - (last[0] ?? 0), (point[1] ?? 0) - (last[1] ?? 0)) > coarseStep;
    if (isFar) last = point;
    return isFar;
  });
  const ends = [arc[0] ?? [], arc.at(-1) ?? []];
  const isRing = ends[0]?.join() === ends[1]?.join();
  // A small island keeps its shape.
  return isRing && middle.length < 3 ? arc : [ends[0] ?? [], ...middle, ends[1] ?? []];
}

/** To some metres: more digits would only make the answer longer. */
const rounded = (value: unknown): unknown =>
  typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : Array.isArray(value) ? value.map(rounded) : value;
