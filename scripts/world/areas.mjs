import countryNames from 'i18n-iso-countries';
import { feature, mergeArcs, quantize } from 'topojson-client';
import { topology } from 'topojson-server';
import { presimplify, simplify, sphericalTriangleArea } from 'topojson-simplify';
import { plainNames } from './places.mjs';

/** Countries whose states people know by the region around them: where their names stand, and what else they are called. */
const regions = { ES: 'region', FR: 'region', IT: 'region', BE: 'geonunit', GB: 'geonunit' };
const otherRegionNames = {
  ...{ Lombardia: 'Lombardy', Piemonte: 'Piedmont', Toscana: 'Tuscany', Sicily: 'Sicilia', Sardegna: 'Sardinia', Apulia: 'Puglia' },
  ...{
    Lazio: 'Latium',
    Liguria: 'Ligurien',
    Cataluña: 'Catalonia|Catalunya',
    Andalucía: 'Andalusia',
    'País Vasco': 'Basque Country|Euskadi',
  },
  ...{
    'Foral de Navarra': 'Navarra|Navarre',
    Valenciana: 'Valencian Community|Comunitat Valenciana',
    'Islas Baleares': 'Balearic Islands',
  },
  ...{ 'Canary Is.': 'Canary Islands|Canarias', Bretagne: 'Brittany', Normandie: 'Normandy', Corse: 'Corsica', Occitanie: 'Occitania' },
  ...{ 'Flemish Region': 'Flanders|Vlaanderen', 'Walloon Region': 'Wallonia|Wallonie', 'Brussels Capital Region': 'Brussels|Bruxelles' },
};
/** Bases and the like, which are no countries. */
const isNoCountry = ({ admin }) => /Base|Sovereign|Siachen|Baykonur|Cyprus No Mans/i.test(admin) || /^(ESB|WSB|USG|KAS|KAB)$/.test(admin);

/** The places that we have beside the outlines follow the United Nations here. */
const countryOf = ({ name_en: name }) =>
  /^(Crimea|Sevastopol|Autonomous Republic of Crimea|Republic of Crimea)$/.test(name)
    ? { adm0_a3: 'UKR', iso_a2: 'UA', admin: 'Ukraine' }
    : {};

/** The outlines of countries, of some regions and of states, which share their borders. Each has a name `n`, plain others `o` and a code `i`. */
export function readAreas({ features }, { objects: { countries: middles } }) {
  const states = features.filter(({ properties }) => !isNoCountry(properties));
  const named = states.map(({ geometry, properties }) => {
    const p = { ...properties, ...countryOf(properties) };
    const other = Object.entries(p).flatMap(([key, value]) =>
      /^(name(?!_len)|gn_name|woe_name|abbrev|postal)/.test(key) && value ? String(value).split('|') : [],
    );
    const name = p.name_en || p.name || p.admin;
    const country = /^[A-Z]{2}$/.test(p.iso_a2) ? p.iso_a2 : '';
    const region = p[regions[country]];
    return {
      type: 'Feature',
      geometry,
      properties: {
        n: name,
        o: plainNames(other),
        i: p.iso_3166_2,
        c: country,
        a: p.adm0_a3,
        admin: p.admin,
        region,
        at: [p.longitude, p.latitude],
        rank: p.labelrank,
      },
    };
  });
  const world = quantize(
    simplify(presimplify(topology({ state: { type: 'FeatureCollection', features: named } }), sphericalTriangleArea), 5e-9),
    1e6,
  );
  const all = world.objects.state.geometries;
  const join = (list, properties) => ({ ...mergeArcs(world, list), properties });
  const labels = new Map(middles.geometries.map(({ id, properties }) => [id, properties?.ct]));

  const country = [...groupBy(all, ({ properties }) => properties.a)].map(([a3, list]) => {
    const { c: code, admin } = list[0].properties;
    const translated = code
      ? countryNames.getSupportedLanguages().flatMap((language) => countryNames.getName(code, language, { select: 'all' }) ?? [])
      : [];
    return join(list, {
      n: admin,
      o: plainNames([a3, ...translated]),
      i: code,
      c: code,
      at: labels.get(a3) ?? list[0].properties.at,
    });
  });
  const ofRegions = all.filter(({ properties }) => properties.region);
  const region = [...groupBy(ofRegions, ({ properties: { c, region } }) => `${c} ${region}`)].map(([, list]) => {
    const { region: name, c } = list[0].properties;
    // Some that lie far from their country have a code of their own.
    const i = countryNames.getAlpha2Code(name, 'en') ?? countryNames.getAlpha2Code(name, 'fr');
    return join(list, { n: name, o: plainNames((otherRegionNames[name] ?? '').split('|')), i, c, at: list[0].properties.at });
  });
  for (const { properties } of all) for (const key of ['a', 'admin', 'region']) delete properties[key];
  for (const each of all) delete each.id;
  return { ...world, objects: { country: collection(country), region: collection(region), state: collection(all) } };
}

export const featuresOf = (areas, level) => feature(areas, areas.objects[level]).features;

const collection = (geometries) => ({ type: 'GeometryCollection', geometries });

function groupBy(list, keyOf) {
  const groups = new Map();
  for (const item of list) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item]);
  return groups;
}
