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
  const atlas = read('world-atlas/countries-50m.json');
  const { countries: names } = read('i18n-iso-countries/langs/en.json');
  const codes = new Map(read('i18n-iso-countries/codes.json').map((/** @type {string[]} */ [a2, , number]) => [number, a2]));
  /** @type {Map<string, Place[][]>} */
  const rings = new Map();
  for (const { id, properties, geometry } of /** @type {any} */ (feature(atlas, atlas.objects.countries)).features) {
    const code = codes.get(id) ?? others[properties.name];
    if (code)
      rings.set(code, [...(rings.get(code) ?? []), ...(geometry.type === 'Polygon' ? geometry.coordinates : geometry.coordinates.flat())]);
  }
  const countries = Array.from(rings, ([a2, all]) => ({ a2, name: [names[a2] ?? a2].flat()[0], p: coarse(all) }));
  return { countries: countries.sort((one, other) => (one.a2 < other.a2 ? -1 : 1)) };
}

/** Rings with the detail that a design shows; the islands that it would not are left out. @param {Place[][]} rings */
function coarse(rings) {
  const drawn = rings.map((ring) => thinned(unwound(ring)));
  const extents = drawn.map((ring) => Math.max(...[0, 1].map((axis) => spread(ring.map((place) => place[axis] ?? 0)))));
  const largest = Math.max(...extents);
  return drawn.filter((ring, index) => ring.length > 3 && (extents[index] === largest || (extents[index] ?? 0) > 0.4));
}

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

/** To a tenth of a degree, without the places on a straight way. @param {Place[]} ring */
function thinned(ring) {
  /** @type {Place[]} */
  const kept = [];
  for (const place of ring) {
    const [x, y] = /** @type {Place} */ (place.map((degrees) => Math.round(degrees * 10) / 10));
    const [[bx, by] = [], [ax, ay] = []] = [kept.at(-1), kept.at(-2)];
    if (x === bx && y === by) continue;
    if (
      ax !== undefined &&
      ay !== undefined &&
      bx !== undefined &&
      by !== undefined &&
      Math.abs((bx - ax) * (y - ay) - (by - ay) * (x - ax)) < 1e-9
    )
      kept.pop();
    kept.push([x, y]);
  }
  return kept;
}

function listIcons() {
  const drawings = read('@tabler/icons/tabler-nodes-outline.json');
  /** @type {[string, { category: string, tags: (string | number)[] }][]} */
  const known = Object.entries(read('@tabler/icons/icons.json'));
  return Object.fromEntries(
    known.flatMap(([name, { category, tags }]) => {
      const d = drawings[name]?.map((/** @type {[string, { d: string }]} */ [, { d }]) => d).join('');
      return d ? [[name, { t: tags.join(' '), c: category, d }]] : [];
    }),
  );
}
