import { afterAll, expect, test } from 'vitest';
import { cataloguePath, type StampCatalogue, stampFolder } from '../../../contract/powerups/floor-plan/library.ts';
import { startTestService } from '../../startTestService.ts';

const service = await startTestService();
afterAll(() => service.close());
const get = (path: string) => fetch(new URL(`files/app/lattico/${stampFolder}/${path}`, service.url));

test('anybody gets the catalogue of stamps, and the artwork of each', async () => {
  const { categories, assets }: StampCatalogue = await (await get(cataloguePath)).json();
  expect(new Set(assets.map(({ key }) => key)).size).toBe(assets.length);
  for (const { cat, file } of assets) {
    expect(categories.map(({ id }) => id)).toContain(cat);
    expect(await (await get(file)).text()).toMatch(/^<svg[^>]*viewBox[\s\S]*<(path|rect|ellipse)/);
  }
  expect((await get('stamps/nothing.svg')).status).toBe(404);
});
