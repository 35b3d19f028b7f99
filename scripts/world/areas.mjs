/*
 * Turns map features of states and provinces into one topology with three levels: countries, some
 * regions, and states. The states are cleaned, named and simplified first; countries and regions
 * are then merged from them, so all levels refer to the same arcs and their borders coincide. The
 * temporary properties that steer the merging are removed last. Names for searching go through
 * plainNames, so that they can be compared with each other.
 */
import countryNames from 'i18n-iso-countries';
import { feature, mergeArcs, quantize } from 'topojson-client';
import { topology } from 'topojson-server';
import { presimplify, simplify, sphericalTriangleArea } from 'topojson-simplify';
import { plainNames } from './places.mjs';

/** Countries whose states people know by the region around them: where their names stand, and what else they are called. */
const regions = { ES: 'region', FR: 'region', IT: 'region', BE: 'geonunit', GB: 'geonunit' };
/**
 * The keys are region names exactly as the outlines spell them, which is why some are English and
 * others not. A key that differs in one letter matches nothing, and the region silently has no
 * other names.
 */
const otherRegionNames = {
  // Italy
  "Valle d'Aosta": 'Aosta Valley|Val d’Aosta|Aostatal',
  Piemonte: 'Piedmont|Piemont',
  Lombardia: 'Lombardy|Lombardei|Lombardie',
  'Trentino-Alto Adige': 'Trentino-South Tyrol|Trentino-Alto Adige/Südtirol|Trentino-Südtirol|Trentino',
  Veneto: 'Venetien|Vénétie',
  'Friuli-Venezia Giulia': 'Friuli Venezia Giulia|Friaul-Julisch Venetien|Friuli',
  Liguria: 'Ligurien|Ligurie',
  'Emilia-Romagna': 'Emilia Romagna|Émilie-Romagne',
  Toscana: 'Tuscany|Toskana|Toscane',
  Umbria: 'Umbrien|Ombrie',
  Marche: 'The Marches|Marken|Marches',
  Lazio: 'Latium',
  Abruzzo: 'Abruzzi|Abruzzen|Abruzzes',
  Campania: 'Kampanien|Campanie',
  Apulia: 'Puglia|Apulien|Pouilles',
  Calabria: 'Kalabrien|Calabre',
  Sicily: 'Sicilia|Sizilien|Sicile',
  Sardegna: 'Sardinia|Sardinien|Sardaigne',
  // Spain
  Andalucía: 'Andalusia|Andalusien|Andalousie',
  Aragón: 'Aragon|Aragonien',
  Asturias: 'Principado de Asturias|Principality of Asturias|Asturien|Asturies',
  'Islas Baleares': 'Balearic Islands|Illes Balears|Baleares|Balearen|Baléares',
  'Canary Is.': 'Canary Islands|Canarias|Islas Canarias|Kanarische Inseln|Îles Canaries',
  Cantabria: 'Kantabrien|Cantabrie',
  'Castilla y León': 'Castile and León|Castile and Leon|Kastilien und León|Castille-et-León',
  'Castilla-La Mancha': 'Castile-La Mancha|Castilla La Mancha|Kastilien-La Mancha|Castille-La Manche',
  Cataluña: 'Catalonia|Catalunya|Katalonien|Catalogne',
  Extremadura: 'Estremadura|Estrémadure',
  Galicia: 'Galiza|Galicien|Galice',
  'La Rioja': 'Rioja',
  Madrid: 'Comunidad de Madrid|Community of Madrid',
  Murcia: 'Región de Murcia|Region of Murcia|Murcie',
  'Foral de Navarra': 'Navarra|Navarre|Comunidad Foral de Navarra|Chartered Community of Navarre',
  'País Vasco': 'Basque Country|Euskadi|Baskenland|Pays basque',
  Valenciana: 'Valencian Community|Comunitat Valenciana|Comunidad Valenciana|Valencia',
  // France
  'Auvergne-Rhône-Alpes': 'Auvergne Rhone Alpes',
  'Bourgogne-Franche-Comté': 'Burgundy-Franche-Comté|Burgund-Franche-Comté',
  Bretagne: 'Brittany|Bretaña',
  'Centre-Val de Loire': 'Centre|Centre-Val-de-Loire',
  Corse: 'Corsica|Korsika',
  Normandie: 'Normandy|Normandía',
  Occitanie: 'Occitania|Okzitanien',
  'Pays de la Loire': 'Pays-de-la-Loire',
  "Provence-Alpes-Côte-d'Azur": 'PACA|Provence',
  'Guyane française': 'French Guiana|Guyane|Guayana Francesa',
  // Belgium
  'Flemish Region': 'Flanders|Vlaanderen|Flandern|Flandre|Vlaams Gewest',
  'Walloon Region': 'Wallonia|Wallonie|Wallonien|Région wallonne',
  'Brussels Capital Region': 'Brussels|Bruxelles|Brussel|Brüssel|Brussels-Capital Region',
};
/** What tables of statistics call a country, and people in short. */
const otherCountryNames = {
  CD: 'DR Congo|DRC|Congo DR|Congo, Dem. Rep.|Congo, Democratic Republic of the|Congo, the Democratic Republic of the|Congo (Kinshasa)',
  CG: 'Congo|Congo, Rep.|Congo, Republic of the|Congo (Brazzaville)|Republic of Congo',
  GB: 'U.K.|Britain|United Kingdom of Great Britain and Northern Ireland',
  KG: 'Kyrgyz Republic',
  KN: 'St. Kitts and Nevis|St. Kitts',
  KP: "Korea, Dem. People's Rep.|Korea, Democratic People's Republic of|Korea, North|DPRK",
  KR: 'Korea|Korea, Rep.|Korea, Republic of|Korea, South',
  LA: 'Lao PDR',
  MD: 'Republic of Moldova',
  PR: 'Puerto Rico (US)',
  PS: 'West Bank and Gaza',
  SK: 'Slovak Republic',
  US: 'America',
  VC: 'St. Vincent and the Grenadines|St. Vincent',
};
/**
 * The key here is the state's iso_3166_2 code, not its name.
 */
const otherStateNames = { 'MX-DIF': 'Ciudad de México|Mexico City|CDMX' };

/** Bases and the like, which are no countries. */
const isNoCountry = ({ admin }) => /Base|Sovereign|Siachen|Baykonur|Cyprus No Mans/i.test(admin) || /^(ESB|WSB|USG|KAS|KAB)$/.test(admin);

/** The places that we have beside the outlines follow the United Nations here. */
const countryOf = ({ name_en: name, adm0_a3: country }) =>
  /^(Crimea|Sevastopol|Autonomous Republic of Crimea|Republic of Crimea)$/.test(name)
    ? { adm0_a3: 'UKR', iso_a2: 'UA', admin: 'Ukraine' }
    : // Uninhabited islands, which would take the code of the country that they belong to.
      country === 'ATC'
      ? { adm0_a3: 'AUS', admin: 'Australia' }
      : {};

/** What people call a country, in all languages that we know, beside its official names. */
function namesOfCountry(code) {
  // The code must be a region code: Intl.DisplayNames throws a RangeError for an empty one, so the
  // caller checks first. The long and short styles can differ, as "United States" and "US" do in
  // English.
  const languages = countryNames.getSupportedLanguages();
  const official = languages.flatMap((language) => countryNames.getName(code, language, { select: 'all' }) ?? []);
  const usual = languages.flatMap((language) =>
    ['long', 'short'].map((style) => new Intl.DisplayNames([language], { type: 'region', style }).of(code) ?? ''),
  );
  return [...official, ...usual, ...(otherCountryNames[code] ?? '').split('|')];
}

/** The outlines of countries, of some regions and of states, which share their borders. Each has a name `n`, plain others `o` and a code `i`. */
export function readAreas({ features }, { objects: { countries: middles } }) {
  const states = features.filter(({ properties }) => !isNoCountry(properties));
  const named = states.map(({ geometry, properties }) => {
    // The corrections come last so that they win. Crimea thus gets the code UA and is merged into
    // Ukraine below.
    const p = { ...properties, ...countryOf(properties) };
    // Takes the name fields of every language, but not name_len, which is a length. One field may
    // hold several names, separated by "|".
    const other = Object.entries(p).flatMap(([key, value]) =>
      /^(name(?!_len)|gn_name|woe_name|abbrev|postal)/.test(key) && value ? String(value).split('|') : [],
    );
    const name = p.name_en || p.name || p.admin;
    // Anything but two capital letters, such as -99, counts as no code.
    const country = /^[A-Z]{2}$/.test(p.iso_a2) ? p.iso_a2 : '';
    // For a country outside the list this looks up no real field and stays undefined, so its
    // states join no region.
    const region = p[regions[country]];
    // The end of the state's code is another name when it is letters: "US-CA" gives "CA", while
    // "FR-75" gives none. The properties a, admin and region only serve the grouping below.
    return {
      type: 'Feature',
      geometry,
      properties: {
        n: name,
        o: plainNames([...other, /-([A-Z]+)$/.exec(p.iso_3166_2)?.[1] ?? '', ...(otherStateNames[p.iso_3166_2] ?? '').split('|')]),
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
  // Simplifying the topology rather than each outline moves a shared border once, so neighbours
  // keep no gaps or overlaps. The areas are in steradians: 5e-9 is about 0.2 km² on the ground,
  // and points that matter less are dropped. Rounding to the grid comes after, so the areas are
  // measured on exact coordinates.
  const world = quantize(
    simplify(presimplify(topology({ state: { type: 'FeatureCollection', features: named } }), sphericalTriangleArea), 5e-9),
    1e6,
  );
  const all = world.objects.state.geometries;
  // Drops the borders between the listed states and keeps the outer ones. The result only refers
  // to arcs of world, so it is useless without them.
  const join = (list, properties) => ({ ...mergeArcs(world, list), properties });
  // Label positions by three-letter country code; a country without one takes the position of its
  // first state.
  const labels = new Map(middles.geometries.map(({ id, properties }) => [id, properties?.ct]));

  // The first state of each group speaks for the whole country. Without a two-letter code, the
  // three-letter one is the only other name.
  const country = [...groupBy(all, ({ properties }) => properties.a)].map(([a3, list]) => {
    const { c: code, admin } = list[0].properties;
    return join(list, {
      n: admin,
      o: plainNames([a3, ...(code ? namesOfCountry(code) : [])]),
      i: code,
      c: code,
      at: labels.get(a3) ?? list[0].properties.at,
    });
  });
  // The country is part of the key, so regions of the same name in two countries stay apart.
  const ofRegions = all.filter(({ properties }) => properties.region);
  const region = [...groupBy(ofRegions, ({ properties: { c, region } }) => `${c} ${region}`)].map(([, list]) => {
    const { region: name, c } = list[0].properties;
    // Some that lie far from their country have a code of their own.
    const i = countryNames.getAlpha2Code(name, 'en') ?? countryNames.getAlpha2Code(name, 'fr');
    return join(list, { n: name, o: plainNames((otherRegionNames[name] ?? '').split('|')), i, c, at: list[0].properties.at });
  });
  // Both the main and the other names of regions are kept, each behind its country's code.
  const regionNames = new Set(region.flatMap(({ properties: { n, o, c } }) => [...plainNames([n]), ...o].map((name) => `${c} ${name}`)));
  for (const each of all) {
    // A state loses another name that its region, or any region of its country, has: an Italian
    // province also listed as "Toscana" is no longer found by that. Its own main name stays even
    // if a region shares it, as with Madrid.
    const { properties } = each;
    // Some parts are also called after the whole.
    properties.o = properties.o.filter((name) => name === plainNames([properties.n])[0] || !regionNames.has(`${properties.c} ${name}`));
    // The region's name stays as r for states that have one. This cleaning has to follow the
    // merging above, which reads the deleted properties.
    if (properties.region) properties.r = properties.region;
    for (const key of ['a', 'admin', 'region']) delete properties[key];
    delete each.id;
  }
  // The spread keeps the arcs and the transform that all three levels need.
  return { ...world, objects: { country: collection(country), region: collection(region), state: collection(all) } };
}

/**
 * Gives GeoJSON features with real coordinates; level is "country", "region" or "state".
 */
export const featuresOf = (areas, level) => feature(areas, areas.objects[level]).features;

/**
 * As a collection, a level becomes a FeatureCollection in feature(), whose features are read
 * above.
 */
const collection = (geometries) => ({ type: 'GeometryCollection', geometries });

/**
 * Groups and their items keep the order of the list, so list[0] above is the state that came first
 * in the source.
 */
function groupBy(list, keyOf) {
  const groups = new Map();
  for (const item of list) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item]);
  return groups;
}
