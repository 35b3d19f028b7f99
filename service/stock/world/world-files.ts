import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { feature } from 'topojson-client';
import type { RegionLevel } from '#contract/maps.ts';

/** What the files of `files/` say of a region: its name, others as `plainName` makes them, its code and that of its country. */
export interface WorldArea {
  readonly n: string;
  readonly o: readonly string[];
  readonly i?: string;
  readonly c: string;
  /** The region around a state, in countries whose regions have outlines too. */
  readonly r?: string;
  /** How far away a state is still named on maps: 0 for the best known. */
  readonly rank?: number;
  /** The position of the name on a map. */
  readonly at?: readonly [number, number];
}

type Outline = { readonly type: 'Polygon'; arcs: number[][] } | { readonly type: 'MultiPolygon'; arcs: number[][][] };
export type AreaGeometry = Outline & { properties: WorldArea };

export type Areas = Parameters<typeof feature>[0] & {
  readonly objects: Record<RegionLevel, { type: 'GeometryCollection'; geometries: AreaGeometry[] }>;
};

export async function readAreas(): Promise<Areas> {
  return JSON.parse(String(await unpack((await import('./files/areas.json.gz?url&inline')).default)));
}

export async function readPlaces(): Promise<Buffer> {
  return unpack((await import('./files/places.tsv.gz?url&inline')).default);
}

export async function readTiles(): Promise<Buffer> {
  return bytesOf((await import('./files/world.pmtiles?url&inline')).default);
}

const bytesOf = (dataURL: string) => Buffer.from(dataURL.slice(dataURL.indexOf(',') + 1), 'base64');
const unpack = (dataURL: string) => promisify(gunzip)(bytesOf(dataURL));
