/*
 * Puts two rectangles on a page, reports work on their components and watches the rings that
 * `setCompGenerating` and `syncGenGlows` draw, while `genPending` and the warning on leaving are
 * read beside them.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';

const rectangle = (id: string) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="40" y="40" w="80" h="50"><settings></settings></component>`;
const saved = `<component type="Page" w="800" h="600"><settings></settings><children>${rectangle('a')}${rectangle('b')}</children></component>`;

test('a ring follows its component while the work lasts; pressing it hides it, and leaving still warns', async () => {
  const { editor } = await openTestEditor({ one: saved });
  const rings = () => [...document.querySelectorAll<HTMLElement>('.qzGenGlow')];
  const a = editor.getComponentById('a');
  // The second `a` finds its ring already there, and `unknown` has no component: four calls give
  // two rings, though all three ids are pending.
  for (const eid of ['a', 'a', 'b', 'unknown']) editor.setCompGenerating(eid, true);
  await expect.poll(rings).toHaveLength(2);
  const [first, second] = rings();

  a?.moveBy(30, 10);
  await expect.poll(() => [first?.style.left, first?.style.top, first?.style.width]).toEqual(['70px', '50px', '80px']);
  first?.querySelector('[title="Hide glow"]')?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  expect([rings(), editor.genPending.has('a'), editor.leaveWarning()]).toEqual([[second], true, editor.leaveWarnings.generation]);

  editor.page?.removeComponent('b');
  await expect.poll(rings).toEqual([]);
  await expect.poll(() => editor.genGlowFrame).toBeNull();
  // Hidden or never drawn, a ring has no say here: the warning ends with the last pending id, and
  // `never` is removed without effect.
  for (const eid of ['a', 'b', 'unknown', 'never']) editor.setCompGenerating(eid, false);
  expect(editor.leaveWarning()).toBe('');
});
