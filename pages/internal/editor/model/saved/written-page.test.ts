import { expect, test, vi } from 'vitest';
import type { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { QZ_ChangeManager } from '../QZ_ChangeManager.ts';

test('a large page is written once for all the saves that fail, and again when somebody has changed it', async () => {
  const rectangle = (id: number) => `<component type="QZ_Rectangle2" eid="r${id}" cid="r${id}"><settings></settings></component>`;
  const many = Array.from({ length: 1200 }, (_, id) => rectangle(id)).join('');
  const { editor, pages, pageOf, refused } = await openTestEditor({
    a: `<component type="Page"><settings></settings><children>${many}</children></component>`,
  });
  const [first, last] = ['r0', 'r1199'].map((cid) => pageOf('a').getComponentByCID(cid) as QZ_Rectangle2);
  const write = vi.spyOn(first?.e2xml ?? {}, 'formXML' as never);
  refused.add('a');
  QZ_ChangeManager.edit([last], (it) => Object.assign(it ?? {}, { text: 'One' }));
  for (let attempt = 0; attempt < 3; attempt++) expect(await editor.saveProject()).toBe(false);
  expect(write).toHaveBeenCalledOnce();
  refused.clear();
  const saving = editor.saveProject();
  QZ_ChangeManager.edit([first, last], (it) => Object.assign(it ?? {}, { text: 'Two' }));
  expect(await saving).toBe(true);
  await editor.saveProject();
  expect(pages.a?.split('>Two<')).toHaveLength(3);
  expect(pages.a?.split('type="QZ_Rectangle2"')).toHaveLength(1201);
});
