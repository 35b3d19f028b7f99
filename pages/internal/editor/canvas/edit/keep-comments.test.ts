/*
 * Bounds the work of keepComments by counting reads instead of measuring time. Two pages of equal
 * size get ids that never match, the id and name fields of the present page become counting
 * getters, and one call must stay under a limit.
 */
import { expect, test } from 'vitest';
import '../../components/base/kinds.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { keepComments } from './keep-comments.ts';

const count = 300;

test('a large page is not looked through for each component of the other one, when all have new ids', async () => {
  const [present, source] = await Promise.all(['now', 'then'].map(read));
  let looks = 0;
  for (const component of present?.childComponents ?? [])
    for (const name of ['cid', 'NAME'] as const) {
      // Read before the getter replaces the field; a getter that read the component would call
      // itself.
      const value = component[name];
      const get = () => {
        looks++;
        return value;
      };
      Object.defineProperty(component, name, { get });
    }
  expect(keepComments(present as QZ_Page, source as QZ_Page)).toBe(0);
  // A scan per component could take 300 * 300 = 90000 reads; the limit is 3000.
  expect(looks).toBeLessThan(10 * count);
});

async function read(id: string): Promise<QZ_Page> {
  const page = new QZ_Page();
  const shape = (_: unknown, index: number) => `<component type="QZ_Rectangle2" eid="${id}${index}" cid="${id}${index}"></component>`;
  await loadPage(page, `<component type="Page"><children>${Array.from({ length: count }, shape).join('')}</children></component>`);
  return page;
}
