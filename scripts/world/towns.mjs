import { featuresOf } from './areas.mjs';

/** The number of inhabitants from which on a town is found in all languages. */
const knownAbroad = 15_000;

/** What towns are called since the list was made, by their numbers in it. */
const renamed = { 964420: 'Gqeberha', 1259652: 'Pimpri-Chinchwad', 1270642: 'Gurugram' };

/** The largest first. */
export function readTowns(text, areas) {
  const stateAt = finder(featuresOf(areas, 'state'));
  const towns = text
    .split('\n')
    .map((line) => line.split('\t'))
    .filter(([, name, , , , , , kind]) => name && !/^PPL(H|Q|W|CH)$/.test(kind))
    .map(([id, name, plain, others, latitude, longitude, , kind, country, , region, district, , , inhabitants]) => {
      const isKnown = Number(inhabitants) >= knownAbroad;
      // Short ones are those of airports, and small letters spell out how a name sounds in another script.
      const isCalled = (other) => (other.length > 3 || /[^a-z]/i.test(other)) && !/^[a-z]/.test(other);
      const names = [plain, renamed[id] ?? plain, ...(isKnown ? others.split(',') : [])].filter(isCalled);
      const at = [Number(longitude), Number(latitude)];
      const codes = [`${country} ${region}`, `${country} ${region} ${district}`];
      const state = stateAt(at, country);
      return {
        name,
        names,
        country,
        codes,
        state,
        inhabitants: Number(inhabitants),
        at,
        isCapital: kind === 'PPLC',
        isPart: kind === 'PPLX',
      };
    });
  const stateOf = statesByCode(towns);
  return towns
    .map(({ codes, ...town }) => ({ ...town, state: stateOf(codes) ?? town.state }))
    .sort((one, other) => other.inhabitants - one.inhabitants);
}

/**
 * Our outlines are plain, so a town at a coast lies in the sea, and one at a border may lie beyond it. Where nearly all towns with
 * one code lie in one state, all of them do.
 */
function statesByCode(towns) {
  const counts = new Map();
  for (const { codes, state } of towns) {
    if (!state) continue;
    for (const code of codes) {
      const states = counts.get(code) ?? new Map();
      counts.set(code, states.set(state, (states.get(state) ?? 0) + 1));
    }
  }
  const usual = new Map();
  for (const [code, states] of counts) {
    const [[state, most]] = [...states].sort(([, one], [, other]) => other - one);
    const all = [...states.values()].reduce((sum, count) => sum + count, 0);
    if (most > all * 0.7) usual.set(code, state);
  }
  return (codes) => codes.map((code) => usual.get(code)).find(Boolean);
}

function finder(states) {
  const boxed = states.map(({ geometry, properties }) => {
    const parts = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
    return { properties, rings: parts.flatMap((rings) => rings.map((ring) => ({ ring, box: boxOf(ring) }))) };
  });
  return ([x, y], country) => {
    const isIn = ({ rings }) =>
      rings.filter(({ ring, box: [west, south, east, north] }) => x >= west && x <= east && y >= south && y <= north && crosses(ring, x, y))
        .length %
        2 ===
      1;
    return boxed.find((state) => state.properties.c === country && isIn(state))?.properties.n ?? '';
  };
}

const boxOf = (ring) => {
  const [xs, ys] = [ring.map(([x]) => x), ring.map(([, y]) => y)];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
};

function crosses(ring, x, y) {
  let isInside = false;
  for (let [index, last] = [0, ring.length - 1]; index < ring.length; last = index++) {
    const [[fromX, fromY], [toX, toY]] = [ring[index], ring[last]];
    if (fromY > y !== toY > y && x < ((toX - fromX) * (y - fromY)) / (toY - fromY) + fromX) isInside = !isInside;
  }
  return isInside;
}
