/*
 * Checks what becomes of keys, selection, focus and menus between asking for a duplicate and its
 * coming. The tests share `duplicate`, which holds back the reading of the copy until `arrive` is
 * called. What they do before that call happens while the copy is awaited; what they look at
 * afterwards shows what the keys were for and whether the copy took the selection.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { confirm } from '#common/widgets/questions.ts';
import { QZ_Rectangle2 } from '../../components/shapes/QZ_Rectangle2.ts';
import { canvasAtHand, nextFrame } from '../../testing/canvas-at-hand.ts';

/** A page with "a" selected and "b", and a copy of "a" on its way until `arrive` is called. */
async function duplicate() {
  const { editor, page } = await canvasAtHand();
  for (const [index, id] of ['a', 'b'].entries())
    page.addComponent(Object.assign(new QZ_Rectangle2(), { eid: id, cid: id, x: 100, y: 100 + index * 200 }));
  editor.selectItems(page.childComponents.data.slice(0, 1));
  // Taken before the spy replaces it, and later called with the manager as `this`, from which it
  // reads the editor. Only the first reading is held back.
  const { readCopy } = editor.editManager;
  let arrive = (_isThere = true) => {};
  const arriving = new Promise<boolean>((resolve) => {
    arrive = (isThere = true) => resolve(isThere);
  });
  vi.spyOn(editor.editManager, 'readCopy').mockImplementationOnce(async (text) =>
    (await arriving) ? readCopy.call(editor.editManager, text) : null,
  );
  await userEvent.keyboard('{Control>}d{/Control}');
  const places = () => page.childComponents.data.map(({ eid, x }) => `${/^\w$/.test(eid) ? eid : 'copy'} ${x}`);
  return { editor, page, arrive, places };
}

// The copy comes 10 to the right of "a", at 110, and one step of the arrow key makes that 111,
// however often the key repeats. Duplicating, moving and deleting are one undo step each.
test.each([
  { _: 'take effect on it, in their order', keys: '{ArrowRight}{Delete}', expected: ['a 100', 'b 100'], steps: 3 },
  { _: 'count once when they are held down', keys: '{ArrowRight>5/}', expected: ['a 100', 'b 100', 'copy 111'], steps: 2 },
  { _: 'do nothing where it does not come', keys: '{ArrowRight}{Delete}', isThere: false, expected: ['a 100', 'b 100'], steps: 0 },
])('keys that are pressed for a copy $_', async ({ keys, isThere, expected, steps }) => {
  const { page, arrive, places } = await duplicate();
  await userEvent.keyboard(keys);
  expect(places()).toEqual(['a 100', 'b 100']);
  arrive(isThere);
  await expect.poll(() => [...places(), page.undo.length]).toEqual([...expected, steps]);
});

test('who selects something else while a copy is on its way means that, and keeps it selected', async () => {
  const { editor, page, arrive, places } = await duplicate();
  // The click counts as a press. Without one, `watchUser` would not put the changed selection down
  // to the user, and the arrow key would wait for the copy.
  await userEvent.click(editor.canvas.holder, { position: { x: 5, y: 5 } });
  editor.selectItems(page.childComponents.data.slice(1));
  await userEvent.keyboard('{ArrowRight}');
  expect(places()).toEqual(['a 100', 'b 101']);
  arrive();
  await expect.poll(places).toEqual(['a 100', 'b 101', 'copy 110']);
  expect(editor.selectedItems).toEqual([page.getComponentByID('b')]);
});

test('a menu that opens while a copy is on its way stays about what it was opened for', async () => {
  const { editor, page, arrive, places } = await duplicate();
  const menu = Object.assign(document.createElement('div'), { popover: 'manual', innerHTML: '<button>Delete</button>' });
  document.body.append(menu);
  menu.showPopover();
  // `watchUser` looks for a focused element inside a `popover`, so the copy is added without being
  // selected.
  menu.querySelector('button')?.focus();
  arrive();
  await expect.poll(places).toHaveLength(3);
  menu.remove();
  expect(editor.selectedItems).toEqual([page.getComponentByID('a')]);
});

test('what was pressed for a copy on its way does not press the button to which the Tab key leads meanwhile', async () => {
  const { arrive, places } = await duplicate();
  const press = vi.fn();
  const button = Object.assign(document.createElement('button'), { onclick: press });
  document.body.append(button);
  await userEvent.keyboard('{Enter}{Tab}');
  button.focus();
  arrive();
  await expect.poll(places).toHaveLength(3);
  // A press that is let through late would come only after the copy, so some frames pass first.
  for (let frame = 0; frame < 4; frame++) await nextFrame();
  button.remove();
  expect(press).not.toHaveBeenCalled();
});

test('while a copy is on its way, a space moves the view, and what was pressed for it answers no question', async () => {
  const { arrive, places } = await duplicate();
  await userEvent.keyboard('{ >}');
  expect(document.querySelector('.editor-hand')).not.toBeNull();
  await userEvent.keyboard('{/ }{Enter}');
  const isAgreed = confirm('Allow?');
  arrive();
  await expect.poll(places).toHaveLength(3);
  for (let frame = 0; frame < 4; frame++) await nextFrame();
  // Enter would have agreed; the open dialog shows that it did not get there.
  expect(document.querySelector('dialog:modal')).not.toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(await isAgreed).toBe(false);
});
