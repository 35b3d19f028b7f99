import { gzipSync } from 'node:zlib';
import { GeoJSONVT } from '@maplibre/geojson-vt';
import { fromGeojsonVt } from '@maplibre/vt-pbf';
import { zxyToTileId } from 'pmtiles';
import { feature, mesh } from 'topojson-client';
import { featuresOf } from './areas.mjs';

/** Nearer views enlarge the tiles of this level. */
const deepest = 6;

/** The tiles of the world in one file, in the schema that the styles of the maps know. */
export function packTiles(areas, waters, towns) {
  const layers = Object.entries(layersOf(areas, waters, towns)).map(([name, features]) => {
    const tiles = new GeoJSONVT(
      { type: 'FeatureCollection', features },
      { maxZoom: deepest, indexMaxZoom: 0, tolerance: 3, extent: 4096, buffer: 64 },
    );
    return [name, tiles];
  });
  const tiles = [];
  for (let z = 0; z <= deepest; z++)
    for (let x = 0; x < 2 ** z; x++)
      for (let y = 0; y < 2 ** z; y++) {
        const present = layers.flatMap(([name, index]) => {
          const tile = index.getTile(z, x, y);
          const features = tile?.features.filter(({ tags }) => !(tags.min_zoom > z + 1 && z < deepest)) ?? [];
          return features.length > 0 ? [[name, { ...tile, features }]] : [];
        });
        if (present.length > 0)
          tiles.push({
            id: zxyToTileId(z, x, y),
            data: gzipSync(fromGeojsonVt(Object.fromEntries(present), { version: 2 }), { level: 9 }),
          });
      }
  return pack(tiles.sort((one, other) => one.id - other.id));
}

function layersOf(areas, waters, towns) {
  const { country, state } = areas.objects;
  const line = (geometry, kind, kind_detail, min_zoom = 0) => ({ type: 'Feature', geometry, properties: { kind, kind_detail, min_zoom } });
  const point = (coordinates, name, properties) => ({
    type: 'Feature',
    geometry: { type: 'Point', coordinates },
    properties: { name, 'name:en': name, ...properties },
  });
  const water = (name, kind) =>
    feature(waters, waters.objects[name]).features.map(({ geometry }) => ({ type: 'Feature', geometry, properties: { kind } }));
  const isWithin = (one, other) => one !== other && one.properties.c === other.properties.c;
  const countries = featuresOf(areas, 'country');
  return {
    earth: countries.map(({ geometry }) => ({ type: 'Feature', geometry, properties: { kind: 'earth' } })),
    water: [...water('lakes', 'lake'), ...water('rivers', 'river')],
    boundaries: [
      line(
        mesh(areas, country, (one, other) => one !== other),
        'country',
        2,
      ),
      line(mesh(areas, state, isWithin), 'region', 4, 5),
    ],
    places: [
      ...countries.map((each) =>
        point(each.properties.at, each.properties.n, {
          kind: 'country',
          population_rank: sizeOf(each) > 60 ? 15 : 10,
          // From a larger size on its name is seen from so far.
          min_zoom: 5 - [2, 12, 60, 400].filter((least) => sizeOf(each) > least).length,
          sort_key: -sizeOf(each),
        }),
      ),
      ...featuresOf(areas, 'state').flatMap(({ properties: { n, i, at, rank } }) =>
        rank < 10 && at[0] ? [point(at, n, { kind: 'region', ...refOf(i), min_zoom: 4, sort_key: rank })] : [],
      ),
      ...towns.flatMap((town) => (town.inhabitants >= 15_000 ? [point(town.at, town.name, ofTown(town))] : [])),
    ],
  };
}

/** The size of a shape's largest piece, in square degrees at the equator. */
function sizeOf({ geometry: { type, coordinates } }) {
  const sizes = (type === 'Polygon' ? [coordinates] : coordinates).map(([ring]) => {
    const [xs, ys] = [ring.map(([x]) => x), ring.map(([, y]) => y)];
    const [low, high] = [Math.min(...ys), Math.max(...ys)];
    return (Math.max(...xs) - Math.min(...xs)) * (high - low) * Math.cos(((low + high) * Math.PI) / 360);
  });
  return Math.max(...sizes);
}

/** Numbers would tell nobody anything. */
const refOf = (code) => (/-[A-Z]+$/.test(code) ? { ref: code.slice(3), 'ref:en': code.slice(3) } : {});

const ofTown = ({ inhabitants: population, isCapital }) => ({
  kind: 'locality',
  kind_detail: 'city',
  population,
  population_rank: Math.min(15, Math.max(1, Math.round(Math.log2(population / 1000)))),
  min_zoom: 7 - [1e5, 3e5, 1e6, 3e6].filter((least) => population > least).length,
  sort_key: -population,
  ...(isCapital && { capital: 'yes' }),
});

/** Packs tiles as version 3 of the format describes it: a header, a root of leaves, and the tiles. */
function pack(tiles) {
  let offset = 0;
  const entries = tiles.map(({ id, data }) => {
    const entry = { id, run: 1, length: data.length, offset };
    offset += data.length;
    return entry;
  });
  const leaves = [];
  const root = [];
  for (let at = 0; at < entries.length; at += 4096) {
    const leaf = directory(entries.slice(at, at + 4096));
    root.push({ id: entries[at].id, run: 0, length: leaf.length, offset: leaves.reduce((sum, { length }) => sum + length, 0) });
    leaves.push(leaf);
  }
  const parts = [
    directory(root),
    gzipSync('{"attribution":"Natural Earth, GeoNames"}'),
    Buffer.concat(leaves),
    Buffer.concat(tiles.map(({ data }) => data)),
  ];
  const header = Buffer.alloc(127);
  header.write('PMTiles');
  header[7] = 3;
  let start = header.length;
  for (const [index, { length }] of parts.entries()) {
    header.writeBigUInt64LE(BigInt(start), 8 + index * 16);
    header.writeBigUInt64LE(BigInt(length), 16 + index * 16);
    start += length;
  }
  for (const place of [72, 80, 88]) header.writeBigUInt64LE(BigInt(tiles.length), place);
  header.set([1, 2, 2, 1, 0, deepest], 96);
  for (const [index, degrees] of [-180, -85, 180, 85].entries()) header.writeInt32LE(degrees * 1e7, 102 + index * 4);
  return Buffer.concat([header, ...parts]);
}

function directory(entries) {
  const bytes = [];
  const write = (number) => {
    let rest = number;
    for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) | 128);
    bytes.push(rest);
  };
  write(entries.length);
  for (const [index, { id }] of entries.entries()) write(id - (entries[index - 1]?.id ?? 0));
  for (const { run } of entries) write(run);
  for (const { length } of entries) write(length);
  for (const [index, { offset }] of entries.entries()) {
    const before = entries[index - 1];
    write(before && offset === before.offset + before.length ? 0 : offset + 1);
  }
  return gzipSync(Buffer.from(bytes));
}
