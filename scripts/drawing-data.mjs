import { readFileSync } from 'node:fs';
import { feature } from 'topojson-client';

const read = (/** @type {string} */ file) => JSON.parse(readFileSync(new URL(`../node_modules/${file}`, import.meta.url), 'utf8'));

/** @typedef {[longitude: number, latitude: number]} Place */

const contents = { 'virtual:world-outlines': listCountries, 'virtual:icon-set': listIcons };

/** Makes what designs draw from, the outlines of countries and the icons, out of their packages. */
export const drawingData = () => ({
  name: 'drawing-data',
  resolveId: { filter: { id: /^virtual:/ }, handler: (/** @type {string} */ id) => (id in contents ? `\0${id}` : undefined) },
  load: {
    filter: { id: /^\0virtual:/ },
    handler(/** @type {string} */ id) {
      const list = contents[/** @type {keyof typeof contents} */ (id.slice(1))];
      // A large text is parsed faster than a module of as many objects.
      return list && `export default JSON.parse(${JSON.stringify(JSON.stringify(list()))})`;
    },
  },
});

/** Places that no list of countries has, by the atlas's name for them. */
const others = /** @type {Record<string, string>} */ ({ Kosovo: 'XK', 'N. Cyprus': 'CY', Somaliland: 'SO' });

function listCountries() {
  const atlas = thinned(read('world-atlas/countries-50m.json'));
  const { countries: names } = read('i18n-iso-countries/langs/en.json');
  const codes = new Map(read('i18n-iso-countries/codes.json').map((/** @type {string[]} */ [a2, , number]) => [number, a2]));
  /** @type {Map<string, Place[][]>} */
  const rings = new Map();
  for (const { id, properties, geometry } of /** @type {any} */ (feature(atlas, atlas.objects.countries)).features) {
    const code = codes.get(id) ?? others[properties.name];
    if (code) rings.set(code, [...(rings.get(code) ?? []), ...ringsOf(geometry)]);
  }
  const countries = Array.from(rings, ([a2, all]) => ({ a2, name: [names[a2] ?? a2].flat()[0], p: coarse(all) }));
  return { countries: countries.sort((one, other) => (one.a2 < other.a2 ? -1 : 1)) };
}

/**
 * Leaves out places that lie close together. A border is thinned once, for both countries beside it, and the less the smaller one of
 * them is: a small country fills a map as a large one does.
 * @param {any} atlas
 */
function thinned(atlas) {
  const gaps = atlas.arcs.map(() => 0.15);
  for (const country of atlas.objects.countries.geometries) {
    const rings = ringsOf(/** @type {any} */ (feature(atlas, country)).geometry);
    const arcs = country.type === 'Polygon' ? country.arcs : country.arcs.flat();
    for (const [ring, places] of rings.entries())
      for (const arc of arcs[ring]) {
        const index = arc < 0 ? ~arc : arc;
        gaps[index] = Math.min(gaps[index], extentOf(places) / 60);
      }
  }
  const { scale, translate } = atlas.transform;
  const arcs = atlas.arcs.map((/** @type {Place[]} */ steps, /** @type {number} */ index) => {
    /** @type {Place[]} */
    const kept = [];
    let [x, y] = [0, 0];
    for (const [at, [dx, dy]] of steps.entries()) {
      [x, y] = [x + dx, y + dy];
      const [longitude = 0, latitude = 0] = [x, y].map((length, axis) =>
        Number((length * scale[axis] + translate[axis]).toFixed(gaps[index] < 0.005 ? 3 : 2)),
      );
      const [before, beside] = kept.at(-1) ?? [1000, 1000];
      if (at === steps.length - 1 || Math.hypot(longitude - before, latitude - beside) >= gaps[index]) kept.push([longitude, latitude]);
    }
    return kept;
  });
  return { ...atlas, arcs, transform: undefined };
}

const ringsOf = (/** @type {{ type: string, coordinates: any[] }} */ { type, coordinates }) =>
  /** @type {Place[][]} */ (type === 'Polygon' ? coordinates : coordinates.flat()).map(unwound);

/** The outlines without the islands that a map does not show. @param {Place[][]} rings */
function coarse(rings) {
  const extents = rings.map(extentOf);
  const least = Math.min(0.4, Math.max(...extents) / 10);
  return rings.flatMap((ring, index) => ((extents[index] ?? 0) > least ? [ring] : []));
}

const extentOf = (/** @type {Place[]} */ ring) => Math.max(...[0, 1].map((axis) => spread(ring.map((place) => place[axis] ?? 0))));
const spread = (/** @type {number[]} */ values) => Math.max(...values) - Math.min(...values);

/** A ring over the date line goes on beyond 180 degrees, and one around the pole is closed there. @param {Place[]} ring @returns {Place[]} */
function unwound(ring) {
  let turn = 0;
  const places = ring.map(([longitude, latitude], index) => {
    const step = longitude - (ring[index - 1]?.[0] ?? longitude);
    if (Math.abs(step) > 180) turn -= Math.sign(step) * 360;
    return /** @type {Place} */ ([longitude + turn, latitude]);
  });
  const [[start] = [0], [end] = [0]] = [places[0], places.at(-1)];
  if (Math.abs(end - start) > 180) places.push([end, -90], [start, -90]);
  return places;
}

function listIcons() {
  const drawings = read('@tabler/icons/tabler-nodes-outline.json');
  /** @type {[string, { category: string, tags: (string | number)[] }][]} */
  const known = Object.entries(read('@tabler/icons/icons.json'));
  return Object.fromEntries(
    known.flatMap(([name, { category, tags }]) => {
      /** @type {{ d: string, fill?: string, stroke?: string }[]} */
      const parts = (drawings[name] ?? []).map((/** @type {[string, object]} */ [, part]) => part);
      const join = (/** @type {typeof parts} */ chosen) => chosen.map(({ d }) => d).join('');
      const [d, f] = [join(parts.filter(({ stroke }) => stroke !== 'none')), join(parts.filter(({ fill }) => fill && fill !== 'none'))];
      return d || f ? [[name, { t: tags.join(' '), c: category, d, ...(f && { f }) }]] : [];
    }),
  );
}
