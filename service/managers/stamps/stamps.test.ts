/*
 * Starts one service and fetches the catalogue, the artwork and the templates over HTTP without
 * signing in. The first test checks that keys are unique and that every file named is an SVG; the
 * second reads each template as a plan and checks its geometry against its own rooms and walls.
 */
import { afterAll, expect, test } from 'vitest';
import { cataloguePath, type StampCatalogue, stampFolder, thumbPath } from '#contract/powerups/floor-plan/library.ts';
import { isOpening, itemBox, type PlanRect, readGivenPlan, rectHolds, walls } from '#contract/powerups/floor-plan.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const get = (path: string) => fetch(new URL(`files/app/lattico/${stampFolder}/${path}`, service.url));

test('anybody gets the catalogue of stamps, and the artwork of each', async () => {
  const { categories, assets }: StampCatalogue = await (await get(cataloguePath)).json();
  expect(new Set(assets.map(({ key }) => key)).size).toBe(assets.length);
  for (const stamp of assets) {
    expect(categories.map(({ id }) => id)).toContain(stamp.cat);
    for (const file of [stamp.file, thumbPath(stamp)])
      expect(await (await get(file)).text()).toMatch(/^<svg[^>]*viewBox[\s\S]*<(path|rect|ellipse)/);
  }
  expect((await get('stamps/nothing.svg')).status).toBe(404);
});

test('every template is a whole plan: what stands in it stands in one room, and its doors in walls', async () => {
  const { templates = [] }: StampCatalogue = await (await get(cataloguePath)).json();
  expect(templates).toHaveLength(6);
  const ids: string[] = [];
  for (const { id } of templates) {
    const { plan, notes = [] } = readGivenPlan(await (await get(`templates/${id}.json`)).json()) ?? {};
    expect(notes).toEqual([]);
    for (const thing of [...(plan?.rooms ?? []), ...(plan?.items ?? [])]) ids.push(thing.id);
    // Two opposite corners, each moved a tenth of a unit inward, must lie in one and the same
    // room. A box that ends exactly on a wall passes, and one that spans two rooms doesn't.
    const isInside = ({ x, y, w, h }: PlanRect) =>
      plan?.rooms.some((room) => rectHolds(room, { x: x + 0.1, y: y + 0.1 }) && rectHolds(room, { x: x + w - 0.1, y: y + h - 0.1 }));
    // Positions are compared exactly. With an upright wall at 4 that runs from 0 to 6, a door with
    // r 90 at x 4 passes at y 5 and fails at y 6, as the end is excluded.
    const isInWall = ({ x, y, r }: { x: number; y: number; r: number }) =>
      plan &&
      walls(plan).some(({ axis, pos, from, to }) =>
        r === 90 ? axis === 'v' && pos === x && from <= y && y < to : axis === 'h' && pos === y && from <= x && x < to,
      );
    const astray = plan?.items.filter((item) => !(isOpening(item.asset) ? isInWall(item) : isInside(itemBox(plan, item))));
    // The id stands in both lists so that a failure names its template. A plan that can't be read
    // leaves `astray` undefined, which fails here too.
    expect([id, astray?.map(({ asset }) => asset)]).toEqual([id, []]);
  }
  // Two that were chosen at one moment don't mix.
  expect(new Set(ids).size).toBe(ids.length);
});
