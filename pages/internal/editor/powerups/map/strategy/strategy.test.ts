/*
 * Drives a strategy map in a real browser by pointer, by keys and by direct calls, and checks the
 * shapes its document holds afterwards. The tests replace `fetch` first and then open a map that
 * stores two shapes. Those that use the pointer on the canvas wait until the map is live, because
 * the canvas is looked up inside the live part. The document is read anew for each check, so that
 * it shows the state after the latest edit, and undo steps are counted where a gesture must leave
 * just one.
 */
import '#styles/index.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Point } from '#common/utils/geometry.ts';
import type { LngLat } from '#contract/maps.ts';
import type { MapShape } from '#contract/powerups/strategy-shapes.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { LiveMap } from '../LiveMap.ts';
import { areaLayer, hitLayer } from './layers.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

/**
 * The tests count from these two shapes: a document of length 2 means that nothing was added. No
 * edit here writes `mood`, so finding it after a drag shows that the rest of the shape was carried
 * along.
 */
const shapes = [
  { id: 'port', type: 'circle', coordinates: [4.48, 51.92], radiusKm: 60, color: '#e5484d', label: 'Port' },
  { id: 'depot', type: 'marker', coordinates: [10, 53.55], label: 'Depot', mood: 'calm' },
];

/** The world of these tests has no tiles. It finds the towns that are given here, each after a while. */
function standInForService(towns: Readonly<Record<string, { at?: readonly number[]; after?: number }>> = {}): void {
  // Taken before the spy is set, since a call to the global one from within the spy would end in
  // the spy again, without end.
  const { fetch } = globalThis;
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    // The base is needed because `URL` throws on a relative address that has none.
    const url = new URL(String(input), location.href);
    if (!url.pathname.includes('/call/api/')) return fetch(input, options);
    if (/tiles$/.test(url.pathname)) return Response.json({ maxzoom: 0, attribution: '', needsToken: false });
    if (!url.pathname.includes('places')) return new Response(null, { status: 204 });
    // The query must match a key exactly. A town with `at` is found, a name that is not listed
    // gets an empty object, and a listed town without `at` gets a failed response, so "not found"
    // and "search failed" can be told apart.
    const town = towns[url.searchParams.get('q') ?? ''];
    await new Promise((resolve) => setTimeout(resolve, town?.after ?? 0));
    return town && !town.at ? Response.error() : Response.json(town ? { coordinates: town.at, name: 'Town', type: 'city' } : {});
  });
  // Registered with the running test, so the real `fetch` comes back even if an expectation fails
  // halfway.
  onTestFinished(() => spy.mockRestore());
}

async function openMap(role?: 'Reviewer') {
  const data = JSON.stringify({ title: 'North', shapes });
  // The size matters to the tests: the pixel places they press, such as [560, 260], must lie
  // within 720 by 420.
  const opened = await openPowerUp<QZ_StrategyMap_ID>(storedPowerUp('QZ_StrategyMap_ID', 'strategyData', data, { w: 720, h: 420 }), role);
  const { powerUp: map, inside } = opened;
  const enter = async () => {
    // Entering only starts the live map, which comes later; `drag` would find no canvas before
    // `isLive` turns true.
    map.presence.enter();
    await expect.poll(() => map.isLive).toBe(true);
  };
  /** The pointer goes from place to place with the button down. */
  const drag = (...places: readonly (readonly [number, number])[]) => {
    // Measured at each drag, so places count from the corner of the map wherever it stands on the
    // page at that time.
    const { x, y } = map.ground.getBoundingClientRect();
    const canvas = map.ground.querySelector('.map-live canvas') as Element;
    const fire = (type: string, [left, top]: readonly [number, number]) =>
      canvas.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true, clientX: x + left, clientY: y + top }));
    // The first place gets the press, the others a move each, and the release comes at the last
    // one. With a single place, press and release both happen there.
    const [first, ...others] = places as [readonly [number, number]];
    fire('pointerdown', first);
    for (const place of others) fire('pointermove', place);
    fire('pointerup', others.at(-1) ?? first);
  };
  const take = async (tool: string) => {
    // The tools show while the pointer is over the map.
    await inside.hover({ position: { x: 60, y: 200 } });
    await inside.getByRole('toolbar').getByRole('button', { name: tool, exact: true }).click();
  };
  const click = (x: number, y: number, clickCount = 1) => inside.click({ position: { x, y }, clickCount });
  // `last` is a function, not a value, so that it gives the newest shape at the time of the call.
  return { ...opened, map, enter, drag, take, click, last: () => map.document?.shapes.at(-1) };
}

test('each tool draws its shape in one step, and is then put away', async () => {
  standInForService();
  const { editor, map, enter, drag, take, click, last } = await openMap();
  await enter();
  await take('Line style');
  // The menu lies beside the map.
  await page.getByText('Dotted').click();
  await take('Circle');
  // The short step of 10 pixels comes before the long one, so the gesture starts as a small
  // movement, as one by hand does.
  drag([300, 200], [310, 200], [360, 200]);
  expect(last()).toMatchObject({ type: 'circle', color: '#e5484d', dash: 'dotted', width: 3, radiusKm: expect.any(Number) });
  await take('Arrow');
  drag([100, 300], [120, 300], [200, 300]);
  expect(last()).toMatchObject({ type: 'arrow', coordinates: [expect.any(Array), expect.any(Array)] });
  await take('Freehand');
  // The stroke ends 4 pixels right of and 4 below its start, which closes it into a zone. The next
  // one ends 100 pixels away from its start and stays an open line.
  drag([400, 100], [450, 80], [500, 120], [450, 180], [402, 104]);
  expect(last()?.type).toBe('freehand-zone');
  await take('Freehand');
  drag([400, 300], [450, 280], [500, 320]);
  expect([last()?.type, map.pencil.tool]).toEqual(['freehand', 'pan']);
  await take('Zone');
  for (const [x, y] of [
    [500, 200],
    [560, 200],
    [560, 260],
  ] as const)
    await click(x, y);
  // Three clicks set the corners and Enter closes the zone without adding a fourth.
  await userEvent.keyboard('{Enter}');
  expect([last()?.type, last()?.coordinates.length]).toEqual(['zone', 3]);
  // Two stored shapes and five drawn ones make 7. Undo holds 5 steps, one for each drawing, so
  // choosing the line style added none.
  expect([map.document?.shapes.length, editor.page?.undo.length]).toEqual([7, 5]);
});

test('a zone of two places is dropped, and Escape takes back what is being drawn, wherever the focus is', async () => {
  standInForService();
  const { map, inside, enter, take, click } = await openMap();
  await enter();
  await take('Zone');
  await click(500, 200);
  await click(560, 200);
  // Moves the focus out of the drawing into a text field, where Escape must still reach the draft.
  await inside.getByLabelText('Search a place').click();
  await userEvent.keyboard('{Escape}');
  // Escape drops the draft but leaves the tool in hand, so the next two clicks start a new zone
  // without taking it again.
  expect([map.pencil.isDrafting, map.pencil.tool]).toEqual([false, 'zone']);
  await click(500, 200);
  await click(560, 200);
  await userEvent.keyboard('{Enter}');
  // Enter ends the draft in any case: the tool is put away although two places make no zone and
  // the count stays at 2.
  expect([map.document?.shapes.length, map.pencil.tool]).toEqual([2, 'pan']);
});

test('a new text and a new marker take the keys that follow the click, or two', async () => {
  standInForService();
  const { map, enter, take, click, last } = await openMap();
  await enter();
  map.startText([7, 52]);
  // Before the next frame.
  await Promise.resolve();
  expect(document.activeElement).toHaveProperty('placeholder', 'Text');
  await userEvent.keyboard('{Escape}');
  await take('Marker');
  // The second click of the pair must neither add another marker nor take the focus from the
  // label, or "Base" would be lost.
  await click(500, 200, 2);
  await userEvent.keyboard('Base{Enter}');
  expect(last()).toMatchObject({ type: 'marker', label: 'Base' });
});

test('what a co-editor changes in a shape stays while somebody drags it', async () => {
  standInForService();
  const { editor, map, enter, inside } = await openMap();
  await enter();
  const face = inside.getByRole('button', { name: 'Depot' }).element();
  const { x, y } = face.getBoundingClientRect();
  const fire = (type: string, by: number) =>
    face.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: x + 15 + by, clientY: y + 15 }));
  fire('pointerdown', 0);
  fire('pointermove', 10);
  fire('pointermove', 50);
  // The co-editor's change arrives between the last move and the release. The replaced text closes
  // the label and adds a colour next to it, so one edit changes a field and brings a new one.
  map.strategyData = map.strategyData.replace('"Depot"', '"Store","color":"#16a34a"');
  fire('pointerup', 50);
  const depot = map.findShape('depot') as MapShape;
  expect(depot).toMatchObject({ label: 'Store', color: '#16a34a', mood: 'calm' });
  // The marker started at longitude 10, so the drag counts as well as the other edit. Both would
  // not hold if the release wrote back the shape as it was at the press.
  expect((depot.coordinates as LngLat)[0]).toBeGreaterThan(10.5);
  expect(editor.page?.undo).toHaveLength(1);
});

test('an area is moved by all that it covers, unless it covers all that shows', async () => {
  standInForService();
  const { map, enter, drag } = await openMap();
  await enter();
  const live = Reflect.get(map, 'live') as LiveMap;
  const middle = () => map.findShape('port')?.coordinates as LngLat;
  const from = middle();
  const { x, y, width, height } = map.ground.getBoundingClientRect();
  // The corner of the ground in the coordinates of the live map. Places from the corner are added
  // to it before asking what is drawn there.
  const at = () => live.pointAt({ clientX: x, clientY: y });
  // Looks through the ground in steps of 4 pixels for a spot that is in the circle's area but not
  // on its hit layer, so that the drag takes hold of the area alone. It tries again until the
  // shapes are drawn.
  const place = await vi.waitUntil(() => {
    for (let left = 20; left < width; left += 4)
      for (let top = 60; top < height; top += 4) {
        const point = { x: at().x + left, y: at().y + top };
        if (live.nameAt(point, [areaLayer]) === 'port' && !live.nameAt(point, [hitLayer])) return [left, top] as const;
      }
    return undefined;
  }, 30_000);
  drag(place, [place[0] + 10, place[1]], [place[0] + 60, place[1]]);
  expect(middle()[0]).toBeGreaterThan(from[0]);
  const moved = middle();
  map.editShape('port', { radiusKm: 9000 });
  // Waits until even the corner of the view lies in the circle, since the drag must not start
  // before the larger area is drawn.
  await vi.waitUntil(() => live.nameAt({ x: at().x + 2, y: at().y + 2 }, [areaLayer]) === 'port', 30_000);
  drag(place, [place[0] + 10, place[1]], [place[0] + 60, place[1]]);
  // The same gesture that moved the circle before now leaves it in place, as the area fills the
  // whole view.
  expect(middle()).toEqual(moved);
});

test('each shape is reached by keys, also what the map itself draws: it is moved, opened and deleted there', async () => {
  standInForService();
  const { map, enter, inside } = await openMap();
  await enter();
  const port = inside.getByRole('button', { name: 'Port, Circle' }).element() as HTMLElement;
  const middle = () => map.findShape('port')?.coordinates as LngLat;
  const [east, north] = middle();
  port.focus();
  await userEvent.keyboard('{ArrowRight}{Shift>}{ArrowUp}{/Shift}');
  expect([middle()[0] > east, middle()[1] > north]).toEqual([true, true]);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement?.closest('[role=dialog]')?.ariaLabel).toBe('Port');
  await userEvent.keyboard('{Escape}');
  // Closing the card must give the focus back to the shape, because the Tab that follows counts
  // from there.
  await expect.poll(() => document.activeElement).toBe(port);
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement?.ariaLabel).toBe('Depot');
  await userEvent.keyboard('{Delete}');
  expect(map.document?.shapes.map(({ id }) => id)).toEqual(['port']);
  port.focus();
  await userEvent.keyboard('{Tab}');
  // With Depot gone, the next stop after Port is the first tool. Three more Tabs pass Freehand and
  // Zone and reach Circle.
  expect(document.activeElement?.ariaLabel).toBe('Move');
  // By keys a tool puts its shape in the middle.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Enter}');
  await expect.poll(() => map.document?.shapes.map(({ type }) => type)).toEqual(['circle', 'circle']);
  await expect.poll(() => document.activeElement?.closest('[role=dialog]')?.ariaLabel).toBe('Circle');
  await userEvent.keyboard('{Escape}');
  (inside.getByRole('button', { name: 'Marker', exact: true }).element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}Base{Enter}');
  expect(map.document?.shapes.at(-1)).toMatchObject({ type: 'marker', label: 'Base' });
});

test('an arrow, a zone and a freehand line are drawn with a cross that keys move', async () => {
  standInForService();
  const { map, enter, inside, drag, last } = await openMap();
  await enter();
  // Takes a tool by focus and Enter instead of a click, so that the drawing starts by keys.
  const take = async (tool: string) => {
    const tools = inside.getByRole('toolbar', { name: 'Drawing' });
    (tools.getByRole('button', { name: tool, exact: true }).element() as HTMLElement).focus();
    await userEvent.keyboard('{Enter}');
  };
  const drawn = () => last()?.coordinates as LngLat[];
  await take('Arrow');
  // The second space falls on the same spot and does not end the arrow. Its end is set by Enter,
  // after the cross has gone right and up.
  await userEvent.keyboard('  {ArrowRight}{Shift>}{ArrowUp}{/Shift}{Enter}');
  expect([last()?.type, drawn().length]).toEqual(['arrow', 2]);
  const [[west, south], [east, north]] = drawn() as [LngLat, LngLat];
  expect([east > west, north > south]).toEqual([true, true]);
  await expect.poll(() => document.activeElement?.closest('[role=dialog]')?.ariaLabel).toBe('Arrow');
  await userEvent.keyboard('{Escape}');
  await take('Zone');
  // Two spaces set two corners and Enter sets the third where the cross then is, unlike Enter
  // after clicks, which adds none.
  await userEvent.keyboard(' {ArrowRight} {ArrowDown}{Enter}');
  expect([last()?.type, drawn().length, map.pencil.aim]).toEqual(['zone', 3, undefined]);
  await expect.poll(() => document.activeElement?.closest('[role=dialog]')?.ariaLabel).toBe('Zone');
  await userEvent.keyboard('{Escape}');
  await take('Freehand');
  await userEvent.keyboard(' {ArrowRight} {ArrowDown} {ArrowRight}{Enter}');
  expect([last()?.type, drawn().length, map.pencil.tool]).toEqual(['freehand', 4, 'pan']);
  // A stroke by hand is one of its own.
  await take('Freehand');
  await userEvent.keyboard(' {ArrowRight} ');
  drag([400, 300], [450, 280], [500, 320]);
  // Three points, not five: the two set by keys are dropped when the stroke by hand begins.
  expect([last()?.type, drawn().length]).toEqual(['freehand', 3]);
});

test('of two searches the last one counts, whichever answers first', async () => {
  standInForService({ Rome: { at: [12.5, 41.9], after: 150 }, Oslo: { at: [10.75, 59.9] }, Three: { at: [1, 2, 3] }, Lost: {} });
  const { map, enter, inside } = await openMap();
  await enter();
  const flown = vi.spyOn(map as unknown as { flyTo(at: LngLat, zoom: number): Promise<void> }, 'flyTo');
  // Oslo answers while Rome still waits its 150 ms, so Rome's late answer must be ignored. The
  // blank search comes last and must not count as the newest, or Oslo would be dropped too.
  await Promise.all([map.geocodeFly('Rome'), map.geocodeFly(' Oslo '), map.geocodeFly('  ')]);
  expect(flown.mock.calls).toEqual([[[10.75, 59.9], 9, 900]]);
  // A place of three numbers is treated like one that was not found; only a failed request asks
  // the user to retry.
  for (const [query, problem] of [
    ['Nowhere', 'Couldn\'t find "Nowhere"'],
    ['Three', 'Couldn\'t find "Three"'],
    ['Lost', 'Location search failed. Please retry.'],
  ] as const) {
    await map.geocodeFly(query);
    await expect.element(inside.getByText(problem)).toBeVisible();
  }
  expect(flown).toHaveBeenCalledTimes(1);
});

test('a picture takes the place of an emoji, and an icon that of a picture', async () => {
  standInForService();
  const { map } = await openMap();
  const pick = async () => ({ id: 'store.png' });
  const pickIcon = (_anchor: HTMLElement, _kind: string, take: (path: string) => void) => take('/svg/default/home.svg');
  // Both pickers answer at once, one with a promise and one through a callback, so no dialog has
  // to be worked.
  Object.assign(qz_main, { imageController: { pick }, artworkController: { pick: pickIcon } });
  const shown = () => map.findShape('depot');
  await map.requestPick('depot', 'image', map.ground);
  expect(shown()).toMatchObject({ emoji: null, iconType: 'image', icon: expect.stringContaining('store.png') });
  expect(map.getFileAssets()).toEqual(['store.png']);
  // No pick is waiting any more, so a picture sent now must change nothing.
  map.sendImage('https://example.com/late.png');
  expect(shown()?.icon).toContain('store.png');
  await map.requestPick('depot', 'icon', map.ground);
  expect(shown()).toMatchObject({ emoji: null, iconType: 'icon', icon: '/svg/default/home.svg' });
  // Takes back the icon alone, after which the picture is in use and listed as a file again.
  await QZ_ChangeManager.execUndo();
  expect(map.getFileAssets()).toEqual(['store.png']);
});

test('a reviewer reads what shapes measure, and changes nothing', async () => {
  standInForService();
  const { map, inside, drag } = await openMap('Reviewer');
  // By keys also where no live map has come yet, or can.
  const port = inside.getByRole('button', { name: 'Port, Circle' });
  await expect.element(port).toBeVisible();
  (port.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(inside.getByRole('dialog', { name: 'Port' })).toBeVisible();
  expect(map.isLive).toBe(false);
  await userEvent.keyboard('{Escape}');
  // A reviewer does not go through `enter` here; the live map is opened directly, as the later
  // drag needs its canvas.
  await map.openLive();
  map.openShapePopup('port', [4.48, 51.92], true);
  const card = inside.getByRole('dialog', { name: 'Port' });
  // The area follows from the radius: π · 60² is about 11,309.7, shown rounded to 11,310.
  await expect.element(card).toHaveTextContent('60 km radius · 11,310 km²');
  expect(card.getByRole('button').elements()).toHaveLength(1);
  expect(inside.getByRole('toolbar').elements()).toEqual([]);
  await inside.getByText('North').dblClick();
  expect(inside.getByRole('textbox').elements()).toEqual([]);
  // The tool is set and the deletion called directly, past the missing toolbar, so the refusal
  // must lie in the map itself.
  map.pencil.setTool('circle');
  drag([300, 200], [310, 200], [360, 200]);
  map.deleteShape('port');
  expect(map.document?.shapes).toHaveLength(2);
});

test.each([
  { _: 'counts once it is', isAgain: false },
  { _: 'does not close what the next one has opened', isAgain: true },
])('a press on a map that is still being drawn $_', async ({ isAgain }) => {
  standInForService();
  const { map, inside, click } = await openMap('Reviewer');
  const live = (await map.openLive()) as LiveMap;
  const drawing = Reflect.get(live, 'map');
  // Makes the map claim that it is still drawing, so a press has to wait for `idle`.
  const isDrawn = vi.spyOn(drawing, 'loaded').mockReturnValue(false);
  const port = live.placeOf([4.48, 51.92]) as Point;
  // `placeOf` counts from the live container, pointer events from the window and `click` from the
  // ground, so both corners are needed to convert.
  const [{ x, y }, { x: left, y: top }] = [live.container, map.ground].map((each) => each.getBoundingClientRect()) as [DOMRect, DOMRect];
  const [clientX, clientY] = [x + port.x, y + port.y];
  live.takeUp(new PointerEvent('pointerdown', { clientX, clientY }), true);
  const press = vi.spyOn(map, 'pressMap');
  if (isAgain) await click(clientX - left, clientY - top);
  // Without a second press nothing has been handled yet. With one, that click is handled right
  // away.
  expect(press).toHaveBeenCalledTimes(isAgain ? 1 : 0);
  isDrawn.mockRestore();
  drawing.fire('idle');
  // The total is 1 in both cases: `idle` brings the waiting press, or drops it if a newer one has
  // taken its place.
  expect(press).toHaveBeenCalledTimes(1);
  await expect.element(inside.getByRole('dialog', { name: 'Port' })).toBeVisible();
});

test('an answer of the AI names places, which are looked up; what was there keeps its own', async () => {
  standInForService({ Rome: { at: [12.5, 41.9] }, Oslo: { at: [10.75, 59.9] } });
  const { map } = await openMap();
  const generated = [
    shapes[0],
    { type: 'arrow', label: 'North', places: ['Rome', 'Oslo'] },
    { type: 'zone', label: 'Area', places: ['Rome', 'Oslo'] },
    { type: 'marker', label: 'Gone', places: ['Atlantis'] },
  ];
  map.sendGenText({ data: { generatedstrategymap: JSON.stringify({ title: 'Plan', shapes: generated }) } });
  await expect.element(page.getByText('Couldn\'t find "Atlantis"')).toBeVisible();
  // The circle with coordinates keeps them, and the arrow gets one point for each town. Two towns
  // are too few for a zone, so it becomes a circle, and the marker whose place was not found is
  // left out.
  expect(map.document).toMatchObject({
    title: 'Plan',
    shapes: [
      shapes[0],
      {
        type: 'arrow',
        coordinates: [
          [12.5, 41.9],
          [10.75, 59.9],
        ],
      },
      { type: 'circle', label: 'Area' },
    ],
  });
});
