import { join } from 'node:path';
import { runnerImport } from 'vite';

const contract = join(import.meta.dirname, '../../contract/maps.ts');
const { plainName } = (await runnerImport(contract, { configFile: false })).module;

/** What most people mean by a name comes first: a country before its capital, and a large town before the state around it. */
const weights = { country: 1e9, region: 3e5, state: 2e5 };

/** The mark before a name that a town also has, but of which most people think of another town today: Zaragoza, not Tijuana. */
const foreign = '~';

/** One line for each place: its plain names between "|", its name, type, country, surroundings, longitude and latitude. */
export function listPlaces({ objects }, towns) {
  const countries = new Map(objects.country.geometries.map(({ properties: { i, n } }) => [i, n]));
  const ofAreas = Object.entries(objects).flatMap(([type, { geometries }]) =>
    geometries.flatMap(({ properties: { n: name, o: names, c, at } }) => {
      const around = type === 'country' ? '' : (countries.get(c) ?? '');
      return at?.[0] ? [{ weight: weights[type], names: plainNames([name, ...names]), row: [name, type, c, around, ...at] }] : [];
    }),
  );
  const largest = new Map();
  for (const { name, inhabitants, isPart } of towns)
    if (!isPart) largest.set(plainName(name), Math.max(largest.get(plainName(name)) ?? 0, inhabitants));
  const ofTowns = towns.map(({ name, names: all, country, state, inhabitants, at, isPart }) => {
    const isOthers = (other) => plainName(other) !== plainName(name) && (largest.get(plainName(other)) ?? 0) >= inhabitants / 4;
    // A part of a town is found where nothing else is called so.
    const names = [name, ...all].map((other) => (isPart || isOthers(other) ? `${foreign}${plainName(other)}` : plainName(other)));
    const around = [state !== name && state, countries.get(country)].filter(Boolean).join(', ');
    return {
      weight: inhabitants,
      names,
      row: [name, 'city', country, around, ...at.map((degrees) => degrees.toFixed(4))],
    };
  });
  return [...ofAreas, ...ofTowns]
    .sort((one, other) => other.weight - one.weight)
    .map(({ names, row }) => [`|${[...new Set(names)].filter((name) => name.length > 1).join('|')}|`, ...row].join('\t'))
    .join('\n');
}

export const plainNames = (names) => [...new Set(names.map(plainName))].filter((name) => name.length > 1);
