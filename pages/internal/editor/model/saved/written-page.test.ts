/*
 * Checks when the text of a page is written anew and when a kept one is used, by spying on
 * `formXML`. The pages have 1200 components, as `written-page.ts` keeps no text for one with 500
 * or fewer. The last test is about `isAsWritten` alone, for which small pages are enough.
 */
import { expect, test, vi } from 'vitest';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { QZ_ChangeManager } from '../QZ_ChangeManager.ts';
import { QZ_Page } from '../QZ_Page.ts';
import { loadPage } from './load-page.ts';
import { formOf, isAsWritten } from './written-page.ts';

const rectangle = (id: number) => `<component type="QZ_Rectangle2" eid="r${id}" cid="r${id}"><settings></settings></component>`;
const many = Array.from({ length: 1200 }, (_, id) => rectangle(id)).join('');

test('a large page is written once for all the saves that fail, and again when somebody has changed it', async () => {
  const { editor, pages, pageOf, refused } = await openTestEditor({
    a: `<component type="Page"><settings></settings><children>${many}</children></component>`,
  });
  const [first, last] = ['r0', 'r1199'].map((cid) => pageOf('a').getComponentByCID(cid) as QZ_Rectangle2);
  // The first component stands for the whole page: one call means that the page was written once,
  // however many saves have failed.
  const write = vi.spyOn(first?.e2xml ?? {}, 'formXML' as never);
  refused.add('a');
  QZ_ChangeManager.edit([last], (it) => Object.assign(it ?? {}, { text: 'One' }));
  for (let attempt = 0; attempt < 3; attempt++) expect(await editor.saveProject()).toBe(false);
  expect(write).toHaveBeenCalledOnce();
  refused.clear();
  const saving = editor.saveProject();
  // This edit falls into a save under way, whose text may be from before it. The save that follows
  // has to bring both changes.
  QZ_ChangeManager.edit([first, last], (it) => Object.assign(it ?? {}, { text: 'Two' }));
  expect(await saving).toBe(true);
  await editor.saveProject();
  // Splitting gives one piece more than there are matches: 3 for two texts, and 1201 for 1200
  // rectangles.
  expect(pages.a?.split('>Two<')).toHaveLength(3);
  expect(pages.a?.split('type="QZ_Rectangle2"')).toHaveLength(1201);
});

test('a large page that got other content has the text of that under its own id, until somebody changes it', async () => {
  const group = '<qzgroup id="g" name="Both"></qzgroup>';
  // Puts those whose `cid` begins with `r1` into the group: 1 + 10 + 100 + 200, which is 311 of
  // the 1200.
  const { editor, pageOf } = await openTestEditor({
    a: `<component type="Page"><settings></settings><children></children></component>`,
    b: `<component type="Page" w="900" h="70"><settings></settings><children>${many.replaceAll(' cid="r1', ' groupid="g" cid="r1')}</children>${group}</component>`,
  });
  const [page, other] = [pageOf('a'), pageOf('b')];
  await editor.loadPage(other);
  await editor.renewPage(page, null, other.formXML());
  const write = vi.spyOn(page, 'formXML');
  const text = formOf(page);
  // The text comes from what was kept when the page got its content; the next line writes it for
  // comparison.
  expect(write).not.toHaveBeenCalled();
  expect(text).toBe(page.formXML());
  expect(text).toMatch(/eid="a" w="900".*name="Both"/s);
  // The edit moves `changes` on, so the kept text no longer counts.
  QZ_ChangeManager.edit([page.getComponentByCID('r7') as QZ_Rectangle2], (it) => Object.assign(it ?? {}, { text: 'Two' }));
  expect(formOf(page)).toContain('>Two<');
});

// With the group, `</children>` no longer follows directly on `</component>`. In the cases with a
// shared or a missing id, the ids in the text do not match the number of components on the page.
test.each([
  ['as it is written now', rectangle(1) + rectangle(2), true],
  ['with a group among its components', `${rectangle(1)}<qzgroup id="g" name="Both"></qzgroup>`, false],
  ['with an id that two have', rectangle(1) + rectangle(1), false],
  ['with a component that has no id', rectangle(1) + rectangle(2).replace(' cid="r2"', ''), false],
  ['with one component in another', rectangle(1).replace('</component>', `${rectangle(2)}</component>`), false],
])('a stored text %s', async (_name, components, expected) => {
  const text = `<component type="Page"><settings></settings><children>${components}</children></component>`;
  const page = new QZ_Page();
  await loadPage(page, text);
  expect(isAsWritten(page, text)).toBe(expected);
});
