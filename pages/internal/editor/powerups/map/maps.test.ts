import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AskedRegion, FoundPlace } from '#contract/maps.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_Maps_ID } from './markers/QZ_Maps_ID.ts';
import type { QZ_MapRegions_ID } from './regions/QZ_MapRegions_ID.ts';

const markers = [
  { id: 'lisbon', coordinates: [-9.1333, 38.7167], title: 'Lisbon', emoji: '⭐', description: 'Start 100% here', geoType: 'city' },
  { id: 'porto', coordinates: [-8.611, 41.1496], title: 'Porto' },
];
const faro: FoundPlace = { coordinates: [-7.93, 37.02], name: 'Faro', type: 'city', countrycode: 'PT', around: 'Portugal' };

/** The world of these tests has one town and no tiles. What it calls a region is a square. */
function standInForService(): void {
  // A closed ring from 0 to 10 degrees east and 40 to 50 north, given to every region that is
  // found, whatever its name.
  const square = [
    [0, 40],
    [10, 40],
    [10, 50],
    [0, 50],
    [0, 40],
  ];
  // Atlantis is the one name that is never found. It comes back under `unmatched`, while the
  // others become features that carry the asked name as `_name`.
  const lookUp = ({ regions }: { regions: AskedRegion[] }) => {
    const names = regions.map(({ name = '' }) => name);
    const found = names.filter((name) => name !== 'Atlantis');
    const featureOf = (_name: string) => ({ type: 'Feature', properties: { _name }, geometry: { type: 'Polygon', coordinates: [square] } });
    return { type: 'FeatureCollection', features: found.map(featureOf), unmatched: names.filter((name) => !found.includes(name)) };
  };
  const answer = (url: string, body: string): unknown => {
    // The pattern ends at the query or the end of the address, so a request for a single tile
    // below this path does not get the description of the tiles.
    if (/call\/api\/tiles(\?|$)/.test(url)) return { maxzoom: 0, attribution: 'Natural Earth', needsToken: false };
    // Any address with "faro" in it finds the town, so "Faro, Portugal" does as well; an empty
    // object stands for a place that is not found.
    if (url.includes('call/api/places')) return /faro/i.test(url) ? faro : {};
    return url.includes('call/api/regions') ? lookUp(JSON.parse(body)) : undefined;
  };
  // Kept before the spy is set, as the spy passes other requests on to it and would otherwise call
  // itself without end.
  const { fetch } = globalThis;
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const url = String(input);
    if (!url.includes('/call/api/')) return fetch(input, options);
    const found = answer(url, String(options?.body));
    return found === undefined ? new Response(null, { status: 204 }) : Response.json(found);
  });
  onTestFinished(() => spy.mockRestore());
}

const stored = (type: string, property: string, data: object, eid = 'k') =>
  storedPowerUp(type, property, JSON.stringify(data), { eid, w: 720, h: 420 });
const openMarkers = (role?: 'Reviewer') => openPowerUp<QZ_Maps_ID>(stored('QZ_Maps_ID', 'mapsData', { title: 'Trip', markers }), role);
const openRegions = () =>
  openPowerUp<QZ_MapRegions_ID>(stored('QZ_MapRegions_ID', 'regionsData', { regions: [{ name: 'Spain', value: 4 }] }));

test('a map without a service keeps its list, and says that it is unavailable', async () => {
  const { inside } = await openMarkers();
  await expect.element(inside.getByText('Map is unavailable right now.')).toBeVisible();
  await expect.element(inside.getByText('Start 100% here')).toBeVisible();
});

test('a place is added by its name, with an emoji that the next one begins with', async () => {
  standInForService();
  const { editor, powerUp: map, inside } = await openMarkers();
  editor.showQuickSettings = true;
  editor.selectItems([map]);
  const add = page.getByRole('button', { name: 'Add marker' });
  const form = page.getByRole('dialog', { name: 'Add marker' });
  await add.click();
  // The first three are turned down for their length, blank text counting as none; "Nowhere"
  // passes those checks and fails only at the lookup.
  for (const [typed, problem] of [
    [' ', 'Please enter a location name.'],
    ['x', 'Location name must be at least 2 characters.'],
    ['x'.repeat(100), 'Location name must be less than 100 characters.'],
    ['Nowhere', 'Couldn\'t find "Nowhere"'],
  ] as const) {
    await form.getByLabelText('Place').fill(typed);
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('alertdialog')).toHaveTextContent(problem);
    // This Enter closes the alert, after which the form must still hold what was typed.
    await userEvent.keyboard('{Enter}');
    await expect.element(form.getByLabelText('Place')).toHaveValue(typed);
  }
  await form.getByRole('button', { name: '☕' }).click();
  await form.getByLabelText('Place').fill('faro');
  await userEvent.keyboard('{Enter}');
  await expect.element(inside.getByRole('listitem').last()).toHaveTextContent('Faro');
  // The title is the found name and not the typed "faro".
  expect(map.document?.markers.at(-1)).toMatchObject({ title: 'Faro', emoji: '☕', coordinates: faro.coordinates, geoType: 'city' });
  expect(map.lastMarkerEmoji).toBe('☕');
  // One undo takes back the marker and the remembered emoji together, so both belong to the same
  // step.
  await QZ_ChangeManager.execUndo();
  expect([map.document?.markers.length, map.lastMarkerEmoji]).toEqual([2, '']);

  await add.click();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'Faro\nNowhere\nFaro, Portugal\n');
  // Sent to the focused element and left to bubble, as a real paste would be. Of its three lines
  // two find the same place and both are kept, and the line break at the end adds no entry.
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await expect.poll(() => map.document?.markers.slice(2).map(({ title }) => title)).toEqual(['Faro', 'Faro, Portugal']);
  await expect.element(inside.getByRole('status')).toHaveTextContent('Couldn\'t find "Nowhere"');
});

test('a form changes only what was changed in it, and an emoji for all is one step', async () => {
  standInForService();
  const { editor, powerUp: map, inside } = await openMarkers();
  await inside.getByRole('button', { name: 'Lisbon' }).first().click();
  await inside.getByRole('button', { name: 'Edit' }).click();
  // Somebody else writes meanwhile.
  map.change('editmarker', { id: 'lisbon', marker: { description: 'By train' } });
  // Counted after the change from outside, so that the difference at the end is the work of the
  // form alone.
  const steps = editor.page?.undo.length ?? 0;
  const form = page.getByRole('dialog', { name: 'Edit marker' });
  await form.getByLabelText('Title').fill('Lisboa');
  await form.getByRole('button', { name: '⚓' }).click();
  await form.getByLabelText('Use this emoji for all markers').click();
  await form.getByRole('button', { name: 'Save' }).click();
  // "By train" survives although the form was opened before it was written, because saving writes
  // just the title and the emoji that were touched.
  expect(map.document?.markers.map(({ title, description, emoji }) => [title, description, emoji])).toEqual([
    ['Lisboa', 'By train', '⚓'],
    ['Porto', undefined, '⚓'],
  ]);
  expect(editor.page?.undo).toHaveLength(steps + 1);
});

test('a reviewer reads what is on the map, and changes nothing', async () => {
  standInForService();
  const { powerUp: map, inside } = await openMarkers('Reviewer');
  await inside.getByRole('button', { name: 'Lisbon' }).first().click();
  await expect.element(inside.getByRole('dialog', { name: 'Lisbon' })).toHaveTextContent('Start 100% here');
  // `elements()` looks once and does not wait, so the card must already be open, which the line
  // before makes sure of.
  expect(inside.getByRole('button', { name: 'Edit' }).elements()).toEqual([]);
  // Called past the buttons, to show that the change itself is refused and not merely hidden.
  map.change('clearmarkers');
  expect(map.document?.markers).toHaveLength(2);
});

test('pasted regions are looked up before they are added, and what is left out is told', async () => {
  standInForService();
  const { editor, powerUp: map, inside } = await openRegions();
  expect(await map.addRegions(' ,5', 'country')).toBe('No valid rows. Use one "region, value" per line.');
  expect(await map.addRegions('Atlantis', 'country')).toBe('Couldn\'t find "Atlantis"');
  // Four rows, four outcomes: France is added, the row without a name is counted as skipped,
  // Atlantis is reported, and SPAIN matches the stored Spain despite its capitals and turns its 4
  // into 6.
  expect(await map.addRegions('France, 12\n,5\nAtlantis, 3\nSPAIN, 6', 'country')).toBe('');
  await expect.element(inside.getByText('1 blank/invalid row(s) skipped; couldn\'t find "Atlantis"')).toBeVisible();
  expect(map.document?.regions.map(({ name, value }) => [name, value])).toEqual([
    ['Spain', 6],
    ['France', 12],
  ]);
  // Atlantis is not found, so the entry stays France and can be addressed by that name once more
  // in the next call.
  await map.editRegionEntry('france', 'Atlantis, 9');
  await map.editRegionEntry('france', 'Italy, 9');
  expect(map.document?.regions.at(-1)).toMatchObject({ name: 'Italy', value: 9 });
  // One step for the mixed paste and one for Italy; the attempts that failed left none.
  expect(editor.page?.undo).toHaveLength(2);
});

test('a search that finds nothing can be changed', async () => {
  const { inside } = await openMarkers();
  const field = inside.getByLabelText('Search markers');
  // "Start" occurs only in the description of Lisbon, which the search does not look at. The field
  // must stay although nothing is found, or the search could not be undone.
  await field.fill('start');
  await expect.element(inside.getByText('Nothing found')).toBeVisible();
  await field.fill(' ');
  await expect.poll(() => inside.getByRole('listitem').elements().length).toBe(2);
});

test('what is pressed on a turned map is what is seen there, and its card lies on the map', async () => {
  standInForService();
  const { powerUp: map, inside } = await openRegions();
  map.eangle = 180;
  map.presence.enter();
  // The live map comes some time after entering, and a press before that would not reach it.
  await expect.poll(() => map.isLive).toBe(true);
  // Half a turn takes x to 720 - x and leaves the middle height, 210 of 420, where it is. With a
  // room 500 wide, its middle at 250 would be seen at 470.
  await inside.click({ position: { x: 720 - map.room.width / 2, y: 210 } });
  const card = inside.getByRole('dialog', { name: 'Spain' });
  await expect.element(card).toBeVisible();
  // These rectangles are measured on the screen after the turn, so top and bottom are compared as
  // they are seen.
  const [{ top, bottom }, ground] = [card.element(), map.ground].map((element) => element.getBoundingClientRect()) as [DOMRect, DOMRect];
  expect([top >= ground.top, bottom <= ground.bottom]).toEqual([true, true]);
});

test('a map at rest is as sharp as the zoom of the board asks for', async () => {
  standInForService();
  const { editor, all } = await openRegions();
  const sharpness = () => {
    const [canvas] = all('.map-view > canvas') as HTMLCanvasElement[];
    // Pixels of the canvas for each pixel of the screen at zoom 1: 2000 across a layout width of
    // 500 on a screen of ratio 2 gives 2. Without a canvas it is undefined, and the poll tries
    // again.
    return canvas && canvas.width / canvas.offsetWidth / devicePixelRatio;
  };
  await expect.poll(sharpness).toBeCloseTo(1);
  editor.zoomTo(2);
  await expect.poll(sharpness).toBeCloseTo(2);
});

test('all colours that are tried for a region are one step', async () => {
  standInForService();
  const { editor, powerUp: map, inside } = await openRegions();
  await inside.getByRole('button', { name: 'Colour of Spain' }).click();
  for (const color of ['#dc2626', '#f59e0b'])
    await page.getByRole('dialog', { name: 'Colour of Spain' }).getByLabelText(color).first().click();
  // While the dialog is open the tried colours leave no step; closing it stores the last one as a
  // single step.
  expect(editor.page?.undo).toHaveLength(0);
  await userEvent.keyboard('{Escape}');
  expect([editor.page?.undo.length, map.document?.regions[0]?.color]).toEqual([1, '#f59e0b']);
});

test('a generated map takes the place of the old one when its regions are found', async () => {
  standInForService();
  const { powerUp: map } = await openRegions();
  const answer = (regions: object[]) => ({
    data: { generatedmapregions: JSON.stringify({ title: 'Sales', paletteColor: 'Reds', regions }) },
  });
  // Text that is no JSON must neither throw nor touch the document.
  map.sendGenText({ data: { generatedmapregions: 'no map' } });
  map.sendGenText(answer([{ name: 'Atlantis' }]));
  await expect.element(page.getByText('None of the generated regions could be found.')).toBeVisible();
  expect(map.document?.regions.map(({ name }) => name)).toEqual(['Spain']);
  map.sendGenText(answer([{ name: 'Atlantis' }, { name: 'Peru', value: 3 }]));
  // The lists must be equally long to match, so this also shows that Spain is gone and Atlantis
  // was dropped.
  await expect.poll(() => map.document).toMatchObject({ title: 'Sales', colorMode: 'gradient', regions: [{ name: 'Peru' }] });
  expect(map.tempTitle).toBe('Sales');
  const [peru] = map.document?.regions ?? [];
  // An answer marked as changed builds on the present map: Peru renamed to a place that is not
  // found stays Peru with its 3, and Chile is added.
  const changed = { isChanged: true, regions: [{ ...peru, name: 'Atlantis' }, { name: 'Chile' }] };
  map.sendGenText({ data: { generatedmapregions: JSON.stringify({ title: 'Sales', ...changed }) } });
  await expect.poll(() => map.document).toMatchObject({ regions: [{ name: 'Peru', value: 3 }, { name: 'Chile' }] });
});
