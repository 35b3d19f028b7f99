import { feature } from 'topojson-client';
import {
  type AskedRegion,
  type FoundRegions,
  plainName,
  type RegionFeature,
  type RegionLevel,
  type RegionOutline,
  regionLevels,
} from '#contract/maps.ts';
import { once } from '../../base/packages.ts';
import { type AreaGeometry, type Areas, readAreas, type WorldArea } from './world-files.ts';

/** With more regions than that, the map is seen from so far that outlines need fewer points. */
const manyRegions = 40;
const coarseStep = 0.05;

export const openRegions = once(async () => new Regions(await readAreas()));

type Names = Map<string, AreaGeometry[]>;

/** The outlines of countries, regions and states, by their names in many languages and their codes. */
export class Regions {
  private readonly names: Record<RegionLevel, Names>;
  private readonly coarse: Areas;
  private readonly regionOf: ReadonlyMap<string, string | undefined>;

  constructor(private readonly areas: Areas) {
    this.regionOf = new Map(areas.objects.state.geometries.map(({ properties: { c, n, r } }) => [`${c} ${n}`, r]));
    this.names = Object.fromEntries(regionLevels.map((level) => [level, namesOf(areas.objects[level].geometries)])) as typeof this.names;
    this.coarse = { ...areas, arcs: plainArcs(areas).map(thinned) };
    delete this.coarse.transform;
  }

  /** Whether a town of this state lies in an `area`: the state by its name or code, the region around it, or its country. */
  isWithin(countrycode: string, state: string, area: string): boolean {
    const isMeant = (level: RegionLevel, test: (area: WorldArea) => boolean) =>
      this.called(plainName(area), level).some(({ properties }) => properties.c === countrycode && test(properties));
    const region = this.regionOf.get(`${countrycode} ${state}`);
    return isMeant('country', () => true) || isMeant('state', ({ n }) => n === state) || isMeant('region', ({ n }) => n === region);
  }

  private called(name: string, level: RegionLevel): readonly AreaGeometry[] {
    return this.names[level].get(name) ?? [];
  }

  /** All that a region may mean at one level, the likeliest first. After a comma stands the country, "Montana, USA", or more of its name: "Egypt, Arab Rep.". */
  private meant({ name = '', iso = '' }: AskedRegion, level: RegionLevel): readonly AreaGeometry[] {
    const whole = [name, iso].map((text) => this.called(plainName(text), level)).find(({ length }) => length > 0);
    const [part = '', ...around] = name.split(/[,(]/).map(plainName);
    if (whole || around.length === 0) return whole ?? [];
    const countries = new Set(around.flatMap((area) => this.called(area, 'country').map(({ properties }) => properties.i)));
    return this.called(part, level).filter(({ properties }) => countries.size === 0 || countries.has(properties.c));
  }

  /**
   * What each name means among the others: "Georgia" between Florida and Texas is a state, and in a list of Indian states
   * "Punjab" is none of Pakistan.
   */
  find(asked: readonly AskedRegion[], level: string): (AreaGeometry | undefined)[] {
    const meant = regionLevels.map((each) => asked.map((region) => this.meant(region, each)));
    const counts = meant.map((rows) => rows.filter(({ length }) => length > 0).length);
    const fits = (index: number) => (regionLevels[index] === level ? 2 : 1) * (counts[index] ?? 0);
    const levels = [...regionLevels.keys()].sort((one, other) => fits(other) - fits(one));
    const found = asked.map((_, row) => levels.map((index) => meant[index]?.[row] ?? []).find(({ length }) => length > 0) ?? []);

    const votes = new Map<string, number>();
    for (const areas of found)
      for (const country of new Set(areas.map(({ properties }) => properties.c))) votes.set(country, (votes.get(country) ?? 0) + 1);
    const votesOf = ({ properties }: AreaGeometry) => votes.get(properties.c) ?? 0;
    return found.map((areas) => [...areas].sort((one, other) => votesOf(other) - votesOf(one))[0]);
  }

  lookUp(level: string, asked: readonly AskedRegion[]): FoundRegions {
    const geometries = this.find(asked, level);
    const found = asked.map(({ name, iso }, index) => ({ asked: name || iso || '', geometry: geometries[index] }));
    const areas = found.length > manyRegions ? this.coarse : this.areas;
    // A table may name one country in each row.
    const outlines = new Map<AreaGeometry, RegionOutline>();
    const outlineOf = (geometry: AreaGeometry): RegionOutline => {
      const known = outlines.get(geometry);
      if (known) return known;
      const { type, coordinates } = (feature(areas, geometry) as { geometry: object }).geometry as RegionOutline;
      const outline = { type, coordinates: rounded(coordinates) } as RegionOutline;
      outlines.set(geometry, outline);
      return outline;
    };
    const features = found.flatMap(({ asked, geometry }): RegionFeature[] =>
      geometry ? [{ type: 'Feature', geometry: outlineOf(geometry), properties: { _name: asked } }] : [],
    );
    return { type: 'FeatureCollection', features, unmatched: found.flatMap(({ asked, geometry }) => (geometry ? [] : [asked])) };
  }
}

/**
 * The regions by their names. Where several share one, the region whose proper name it is comes first, then the one whose code it is, then
 * others; of equals the best known.
 */
function namesOf(all: readonly AreaGeometry[]): Names {
  const names: Names = new Map();
  const geometries = [...all].sort((one, other) => (one.properties.rank ?? 0) - (other.properties.rank ?? 0));
  const add = (geometry: AreaGeometry, name: string) => {
    const called = names.get(name) ?? [];
    if (name && !called.includes(geometry)) names.set(name, [...called, geometry]);
  };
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

/** Rounds to some metres: more digits would only make the answer longer. */
const rounded = (value: unknown): unknown =>
  typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : Array.isArray(value) ? value.map(rounded) : value;
