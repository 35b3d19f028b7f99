/*
 * Tests the map paths over HTTP against one running service that the tests share, and the tokens,
 * places and regions also directly. A small local server plays the outside servers and notes what
 * it is asked, so the tests can show when nothing was sent. Its settings hold for a single test
 * and are undone afterwards, since the others rely on the built-in world.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { booleanPointInPolygon, pointToPolygonDistance } from '@turf/turf';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { FoundPlace, FoundRegions } from '#contract/maps.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';
import { openPlaces } from '../../stock/world/Places.ts';
import { openRegions } from '../../stock/world/Regions.ts';
import { readPlaces } from '../../stock/world/world-files.ts';
import { MapTokens } from './MapTokens.ts';

const service = await startTestService();
afterAll(() => service.close());
const get = (path: string) => fetch(`${service.url}call/api/${path}`);

// Each row holds the query, then the expected name, country code and type. The rows cover other
// languages and scripts, lower case, and an area after the comma, given as a name or as a code
// like TX.
test.each([
  ['Lisbon', 'Lisbon', 'PT', 'city'],
  ['münchen', 'Munich', 'DE', 'city'],
  ['東京', 'Tokyo', 'JP', 'city'],
  ['USA', 'United States of America', 'US', 'country'],
  ['Bayern', 'Bavaria', 'DE', 'state'],
  ['Venice, Italy', 'Venice', 'IT', 'city'],
  ['California', 'California', 'US', 'state'],
  ['Paris, TX', 'Paris', 'US', 'city'],
  ['London, Canada', 'London', 'CA', 'city'],
])('the best known place called %s', async (query, name, countrycode, type) => {
  const found = (await (await get(`places?q=${encodeURIComponent(query)}`)).json()) as FoundPlace;
  expect(found).toMatchObject({ name, countrycode, type });
});

test('regions come under the names that were asked for, also from another level', async () => {
  // Bayern is a state, so asking at the country level shows that the search falls back to other
  // levels. Atlantis exists at none and must come back as unmatched.
  const regions = ['USA', 'Bayern', 'catalonia', 'Atlantis'].map((name) => ({ name }));
  // As maps send it, whose names may hold what divides the fields of a form.
  const body = JSON.stringify({ level: 'country', regions: [...regions, { iso: 'FR' }, { name: 'Trinidad & Tobago' }] });
  const response = await fetch(`${service.url}call/api/regions`, { method: 'POST', body, headers: { 'Content-Type': 'text/plain' } });
  const { features, unmatched } = (await response.json()) as FoundRegions;
  // The order of the request is kept, and each feature carries the text it was asked by. The
  // region given only by its code is therefore labelled FR.
  expect(features.map(({ properties }) => properties._name)).toEqual(['USA', 'Bayern', 'catalonia', 'FR', 'Trinidad & Tobago']);
  expect(unmatched).toEqual(['Atlantis']);
});

test('a token holds for an hour, and nobody can write one', () => {
  const tokens = new MapTokens();
  // Issued at time 0, the token ends at second 3600. At 3,599,000 ms it is second 3599 and the
  // token holds; at 3,600,000 ms the end is no longer greater than now, so it has run out.
  const token = tokens.issue('board', 0);
  expect(token.split('.')).toEqual(['map', '3600', 'board', expect.any(String)]);
  expect([tokens.holds(token, 3_599_000), tokens.holds(token, 3_600_000)]).toEqual([true, false]);
  // The first "3600" is the end time, so this asks for a longer life while the signature still
  // belongs to the old end.
  expect(tokens.holds(token.replace('3600', '9600'), 0)).toBe(false);
});

test('the world has tiles where there is land', async () => {
  // Row 9 lies outside zoom 3, whose rows end at 7, so the second request is refused for its
  // range.
  const [tile, none] = await Promise.all([get('tiles/3/4/2'), get('tiles/3/4/9')]);
  expect((await tile.arrayBuffer()).byteLength).toBeGreaterThan(10_000);
  expect(none.status).toBe(404);
});

test('outside servers are asked for the holders of a token only', async () => {
  const asked: string[] = [];
  const features = [
    {
      geometry: { coordinates: [13.4, 52.5] },
      properties: { street: 'Long Lane', housenumber: '4', type: 'house', city: 'Berlin', country: 'Germany', countrycode: 'DE' },
    },
  ];
  // Each requested path is noted. Paths under /api get the place as JSON, the rest get the text of
  // a tile.
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    response.end(request.url?.startsWith('/api') ? JSON.stringify({ features }) : 'a tile');
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which address() can tell only once the server is
  // listening.
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The service is already running at this point, so these settings work only because they are
  // read later than its start.
  vi.stubEnv('QZ_MAP_TILES', `${address}/{z}/{x}/{y}.mvt`);
  vi.stubEnv('QZ_MAP_PLACES', address);
  // Registered before the first expectation, so the settings and the server are cleaned up even
  // when one fails.
  onTestFinished(() => {
    vi.unstubAllEnvs();
    server.close();
  });
  // An empty token and a made-up one are both refused, and the empty list shows that the refusal
  // came before any outside request.
  expect([(await get('tiles/12/2200/1343?token=')).status, (await get('places?q=Long&token=x')).status, asked]).toEqual([401, 401, []]);
  // A local file has no board whose token it could show.
  expect(await (await get('tiles')).json()).toMatchObject({ maxzoom: 6, needsToken: false });
  // With the same settings but no token, the built-in world answers and the outside server still
  // hears nothing.
  expect([(await get('tiles/3/4/2')).status, await (await get('places?q=Lisbon')).json(), asked]).toMatchObject([
    200,
    { name: 'Lisbon' },
    [],
  ]);

  // A token is issued for a board, so a user and a project have to exist first.
  const ada = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'wireframe', data: '' });
  const response = await fetch(`${service.url}call/api/maptoken?board=board`, { headers: proofOf(ada) });
  const { token } = (await response.json()) as { token: string };
  expect(await (await get(`tiles/12/2200/1343?token=${token}`)).text()).toBe('a tile');
  const found = await (await get(`places?q=Long%20Lane&token=${token}`)).json();
  expect(found).toMatchObject({ name: 'Long Lane 4', type: 'house', around: 'Berlin, Germany', coordinates: [13.4, 52.5] });
  // Just the two requests with a valid token arrived. Zoom, column and row filled the address
  // pattern in that order; column 2200 is within range, as zoom 12 has 4096.
  expect(asked).toEqual(['/12/2200/1343.mvt', '/api?q=Long+Lane&limit=6']);
});

// The last test, as it holds this process up for so long that the service may close its connections.
test('towns lie in the countries that they are said to lie in', async () => {
  const [places, regions] = [await openPlaces(''), await openRegions('')];
  const lines = String(await readPlaces()).split('\n');
  // The fixed seed picks the same lines on every run, so a failure can be repeated. The first step
  // gives 7 * 48271 = 337897, and the products stay far below 2 ** 53, so they are exact.
  let seed = 7;
  const next = () => {
    seed = (seed * 48271) % 2147483647;
    return lines[seed % lines.length]?.split('\t')[1] ?? '';
  };
  // The search returns the best known place of a name, which need not be the line that was drawn.
  // An empty name finds nothing, and the filter drops it along with countries and states.
  const towns = Array.from({ length: 1000 }, () => places.search(next())[0]).filter((place) => place?.type === 'city') as FoundPlace[];
  const outlines = new Map<string, FoundRegions['features'][number] | undefined>();
  const strays = towns.filter(({ coordinates, countrycode }) => {
    // has() is asked rather than get(), because a country without an outline is remembered as
    // undefined and should not be looked up again. Asking for one region at a time also keeps
    // lookUp on the full outlines, as the coarse ones serve only more than 40.
    if (!outlines.has(countrycode)) outlines.set(countrycode, regions.lookUp('country', [{ iso: countrycode }]).features[0]);
    const country = outlines.get(countrycode) as never;
    if (!country) return true;
    // Turf measures in kilometres by default, so a town up to 20 km outside its country's outline
    // still passes. A town whose country has no outline at all counts as a stray above.
    return !booleanPointInPolygon([...coordinates], country) && pointToPolygonDistance([...coordinates], country) > 20;
  });
  // Without this count, a sample that had shrunk to nothing would pass the check on strays. That
  // check drops the first two strays, whichever they are, and allows no third.
  expect(towns.length).toBeGreaterThan(900);
  // Some atolls are too small for our outlines.
  expect(strays.map(({ name }) => name).slice(2)).toEqual([]);
}, 240_000);
