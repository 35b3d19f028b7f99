/** The path that answers a token, with which a board makes the other requests of a map. */
export const mapTokenPath = 'call/api/maptoken';
export const regionsPath = 'call/api/regions';
export const placesPath = 'call/api/places';
export const tilesPath = 'call/api/tiles';

/** The most regions that one request may ask for. */
export const mostRegions = 1000;

/** The source of a map's tiles. */
export interface MapSource {
  /** The deepest level of tiles; nearer views enlarge them. */
  readonly maxzoom: number;
  readonly attribution: string;
  /** Requests show the token of a board. */
  readonly needsToken: boolean;
}

/** A longitude and a latitude, in degrees. */
export type LngLat = readonly [longitude: number, latitude: number];

/** Kinds of place, from the largest to the smallest. */
export type PlaceType = 'country' | 'state' | 'region' | 'county' | 'city' | 'district' | 'locality' | 'street' | 'house';

/** What the search for a place answers. */
export interface FoundPlace {
  readonly coordinates: LngLat;
  readonly name: string;
  readonly type: PlaceType;
  /** The code of the country, of two letters. */
  readonly countrycode: string;
  /** What tells it from others of its name, such as the state. */
  readonly around: string;
}

export const regionLevels = ['country', 'region', 'state'] as const;
export type RegionLevel = (typeof regionLevels)[number];

/** A region that is asked for, by its name or else by its code. */
export interface AskedRegion {
  readonly name?: string;
  readonly iso?: string;
}

export type Polygon = readonly (readonly LngLat[])[];
export type RegionOutline =
  { readonly type: 'Polygon'; readonly coordinates: Polygon } | { readonly type: 'MultiPolygon'; readonly coordinates: readonly Polygon[] };

export interface RegionFeature {
  readonly type: 'Feature';
  readonly geometry: RegionOutline;
  /** `_name` is the name that was asked for. */
  readonly properties: { readonly _name: string; readonly [key: string]: unknown };
}

/** The outlines of those that were found. */
export interface FoundRegions {
  readonly type: 'FeatureCollection';
  readonly features: readonly RegionFeature[];
  readonly unmatched: readonly string[];
}

/** How names are compared: without regard to case, accents, dots and "the". */
export const plainName = (name: string): string =>
  name
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .replace(/^the /, '')
    .trim();
