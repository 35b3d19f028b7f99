import { expect, test } from 'vitest';
import { openPlaces } from './Places.ts';
import { openRegions } from './Regions.ts';

const states =
  'Alabama AL, Alaska AK, Arizona AZ, Arkansas AR, California CA, Colorado CO, Connecticut CT, Delaware DE, District of Columbia DC, Florida FL, Georgia GA, Hawaii HI, Idaho ID, Illinois IL, Indiana IN, Iowa IA, Kansas KS, Kentucky KY, Louisiana LA, Maine ME, Maryland MD, Massachusetts MA, Michigan MI, Minnesota MN, Mississippi MS, Missouri MO, Montana MT, Nebraska NE, Nevada NV, New Hampshire NH, New Jersey NJ, New Mexico NM, New York NY, North Carolina NC, North Dakota ND, Ohio OH, Oklahoma OK, Oregon OR, Pennsylvania PA, Rhode Island RI, South Carolina SC, South Dakota SD, Tennessee TN, Texas TX, Utah UT, Vermont VT, Virginia VA, Washington WA, West Virginia WV, Wisconsin WI, Wyoming WY'.split(
    ', ',
  );
const regionsOf = {
  IN: 'Punjab, Kerala, Goa, Tamil Nadu, Karnataka, Maharashtra, Gujarat, Rajasthan, Bihar, West Bengal',
  IT: 'Piedmont, Lombardy, Veneto, Tuscany, Lazio, Sicily, Sardinia, Apulia, Campania, Calabria, Liguria, Umbria, Marche, Molise, Abruzzo, Basilicata, Emilia-Romagna, Aosta Valley, Friuli-Venezia Giulia, Trentino-Alto Adige',
  ES: 'Andalusia, Catalonia, Galicia, Aragon, Asturias, Cantabria, Basque Country, Navarre, La Rioja, Castile and León, Castilla-La Mancha, Community of Madrid, Extremadura, Region of Murcia, Valencian Community, Balearic Islands, Canary Islands',
  FR: "Île-de-France, Bretagne, Normandie, Hauts-de-France, Grand Est, Bourgogne-Franche-Comté, Centre-Val de Loire, Pays de la Loire, Nouvelle-Aquitaine, Occitanie, Auvergne-Rhône-Alpes, Provence-Alpes-Côte d'Azur, Corse",
  DE: 'Bayern, Baden-Württemberg, Berlin, Brandenburg, Bremen, Hamburg, Hessen, Mecklenburg-Vorpommern, Niedersachsen, Nordrhein-Westfalen, Rheinland-Pfalz, Saarland, Sachsen, Sachsen-Anhalt, Schleswig-Holstein, Thüringen',
  AU: 'New South Wales, Victoria, Queensland, Western Australia, South Australia, Tasmania, Northern Territory, Australian Capital Territory',
  CA: 'AB, BC, MB, NB, NL, NS, ON, PE, QC, SK, YT, NT, NU',
  BR: 'São Paulo, Rio de Janeiro, Bahia, Amazonas, Paraná, Ceará, Pará, Goiás, Minas Gerais',
};

const find = async (names: readonly string[], level: string) => {
  const regions = await openRegions('');
  return regions
    .find(
      names.map((name) => ({ name })),
      level,
    )
    .map((area) => area?.properties);
};

const lists: [country: string, names: string[], level: string][] = [
  ['US', states.map((state) => state.slice(0, -3)), 'state'],
  ['US', states.map((state) => state.slice(-2)), 'state'],
  ['US', ['Georgia', 'Florida', 'Texas', 'Maryland'], 'country'],
  ['US', ['Montana, USA'], 'state'],
  ['US', ['Maryland'], 'state'],
];
for (const [country, names] of Object.entries(regionsOf))
  for (const level of ['state', 'region']) lists.push([country, names.split(', '), level]);

test.each(lists)('the regions of a list lie in one country: %s %j, %s', async (country, names, level) => {
  const found = await find(names, level);
  expect(names.filter((_, index) => found[index]?.c !== country)).toEqual([]);
  expect(new Set(found.map((area) => `${area?.i} ${area?.n}`)).size).toBe(names.length);
});

test('countries are known by what people call them', async () => {
  const names = ['États-Unis', 'Corea del Sur', 'Großbritannien', 'Tchéquie', 'Türkiye', 'UK', 'Holland', 'Ivory Coast', 'Georgia'];
  const found = await find(names, 'country');
  expect(found.map((area) => area?.i)).toEqual(['US', 'KR', 'GB', 'CZ', 'TR', 'GB', 'NL', 'CI', 'GE']);
});

test('countries are known as tables of statistics write them', async () => {
  const names = ['Egypt, Arab Rep.', 'Korea, Rep.', "Korea, Dem. People's Rep.", 'Congo, Dem. Rep.', 'Congo, Rep.', 'Gambia, The', 'U.K.'];
  const found = await find([...names, 'Bolivia (Plurinational State of)', 'Slovak Republic', 'Yemen, Rep.'], 'country');
  expect(found.map((area) => area?.i)).toEqual(['EG', 'KR', 'KP', 'CD', 'CG', 'GM', 'GB', 'BO', 'SK', 'YE']);
});

/** Cities as people write them in lists. */
const cities = {
  US: 'New York, NY; Los Angeles, CA; Chicago, IL; Houston, TX; Phoenix, AZ; Philadelphia, PA; San Antonio, TX; San Diego, CA; Dallas, TX; San Jose, CA; Austin, TX; Jacksonville, FL; Fort Worth, TX; Columbus, OH; Charlotte, NC; Indianapolis, IN; San Francisco, CA; Seattle, WA; Denver, CO; Washington, DC; Nashville, TN; Oklahoma City, OK; El Paso, TX; Boston, MA; Portland, OR; Las Vegas, NV; Detroit, MI; Memphis, TN; Louisville, KY; Baltimore, MD; Milwaukee, WI; Albuquerque, NM; Tucson, AZ; Fresno, CA; Sacramento, CA; Kansas City, MO; Mesa, AZ; Atlanta, GA; Omaha, NE; Miami, Florida; Boston MA; Salt Lake City UT; Honolulu, HI; St. Louis, MO; St. Paul, MN; New Orleans, Louisiana; Anchorage, Alaska; Portland, Maine',
  DE: 'Berlin; Hamburg; München, Bayern; Köln; Frankfurt am Main; Stuttgart; Düsseldorf; Leipzig, Sachsen; Dortmund; Essen; Bremen; Dresden, Germany; Hannover; Nürnberg; Rostock',
  FR: 'Paris, France; Marseille; Lyon; Toulouse; Nice, France; Nantes; Strasbourg; Montpellier; Bordeaux; Lille; Rennes, Bretagne; Brest, France; Le Havre',
  IT: 'Roma; Milan, Lombardy; Napoli; Torino; Palermo, Sicily; Genova; Bologna; Parma; Firenze; Florence, Tuscany; Bari; Venice, Italy; Trieste',
  ES: 'Madrid; Barcelona, Spain; Valencia, Spain; Sevilla; Zaragoza; Málaga; Palma de Mallorca; Bilbao; Alicante; Córdoba, Spain; Cádiz',
  GB: 'London; Birmingham, UK; Manchester, England; Glasgow, Scotland; Liverpool, UK; Leeds; Edinburgh; Cardiff, Wales; Belfast, Northern Ireland; Bristol, UK; Brighton, UK; Southampton, UK',
  AU: 'Sydney, NSW; Melbourne, VIC; Brisbane; Perth, WA; Adelaide, Australia; Gold Coast; Canberra; Hobart, Tasmania; Darwin, NT; Cairns; Wagga Wagga',
  CA: 'Toronto, ON; Montreal, QC; Vancouver, BC; Calgary, Alberta; Edmonton; Ottawa, Canada; Winnipeg; Halifax, NS; Victoria, BC; Québec',
  IN: 'Mumbai; Delhi; Bengaluru; Hyderabad, India; Chennai, Tamil Nadu; Kolkata; Pune; Jaipur, Rajasthan; Kochi, Kerala; Goa; Navi Mumbai; Gurugram',
  BR: 'São Paulo; Rio de Janeiro; Brasília; Salvador, Bahia; Fortaleza; Belo Horizonte; Manaus; Curitiba; Recife; Porto Alegre',
  JP: 'Tokyo; Osaka; Yokohama; Nagoya; Sapporo; Kobe; Kyoto; Fukuoka; Hiroshima; 大阪',
};

test.each(Object.entries(cities))('the cities of a list lie in their country: %s', async (country, list) => {
  const places = await openPlaces('');
  const strays = list.split('; ').flatMap((query) => {
    const [place] = places.search(query);
    return place?.countrycode === country ? [] : `${query}: ${place ? `${place.name}, ${place.around}` : 'nowhere'}`;
  });
  expect(strays).toEqual([]);
});

test('towns at coasts and borders lie in their own state', async () => {
  const places = await openPlaces('');
  const around = ['Miami', 'Key West', 'Sydney', 'Kansas City, MO', 'San Francisco'].map((name) => places.search(name)[0]?.around);
  expect(around).toEqual(
    ['Florida', 'Florida', 'New South Wales', 'Missouri', 'California'].map(
      (state, index) => `${state}, ${index === 2 ? 'Australia' : 'United States of America'}`,
    ),
  );
});
