/*
 * Presses that the editor cannot act on yet are kept, and given again in their order once it can.
 * Each test here first holds something back, be it the page, the start of the editor or the keys,
 * then presses, lets go and looks at what came of it. Where age would decide, the clock stands
 * still, so that a slow machine does not change the result.
 */
import '#styles/index.css';
import '../../window/editor.css';
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { holdKeysFor } from '#common/utils/keys.ts';
import { confirm } from '#common/widgets/questions.ts';
import { holdPages, openTestEditor } from '../../testing/openTestEditor.ts';

const empty = '<component type="Page" w="0" h="0"><settings></settings><children></children></component>';

// The presses are stamped 0, so `later` is their age. 500 lies within the pause of 1000, and they
// are kept; 1500 is beyond it, and they are dropped. 60000 is beyond it too, but in a window that
// has shown no page, a tool's key with only places and words after it does not grow old.
test.each([
  { _: 'soon has what was pressed before, in this order', later: 500, components: ['QZ_Text Plan', 'QZ_Rectangle2 '] },
  { _: 'late has nothing of that', later: 1500, components: ['QZ_Rectangle2 '] },
  { _: 'late into a new window has all of it', later: 60_000, isFirst: true, components: ['QZ_Text Plan', 'QZ_Rectangle2 '] },
])('a page that comes $_', async ({ later, isFirst = false, components }) => {
  const { editor, store, pageOf } = await openTestEditor({ a: empty, b: empty });
  editor.start();
  if (isFirst) editor.hasShownPage = false;
  const clock = stopClock();
  const answer = holdPages(store);

  const coming = editor.viewPage(pageOf('b'));
  await userEvent.keyboard('t');
  await userEvent.click(editor.canvas.holder, { position: { x: 200, y: 150 } });
  await userEvent.keyboard('Plan');
  // The page must still be on its way here: age is looked at only while it loads, once in a frame.
  clock.mockReturnValue(later);
  // Two frames, in which the window sees what time it is.
  for (let frame = 0; frame < 2; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
  answer();
  await coming;
  // Whatever comes of it comes before what is pressed now.
  const press = (x: number) => userEvent.click(editor.canvas.holder, { position: { x, y: 300 } });
  // Where the early words have arrived, their text may still be open, and without this press the r
  // could become a letter in it.
  await press(500);
  await userEvent.keyboard('r');
  await press(600);
  await expect.poll(() => pageOf('b').childComponents.data.map((each) => `${each.NAME} ${Reflect.get(each, 'text')}`)).toEqual(components);
});

test('commands for what lies on a page wait for that, also one after the other', async () => {
  const shape = (id: string) => `<component type="QZ_Rectangle2" cid="${id}" eid="${id}" x="0" y="0" w="50" h="50"></component>`;
  // In the replacement, `$&` stands for the matched `<children>`, so both shapes land right behind
  // that tag.
  const { editor, store, pageOf } = await openTestEditor({ a: empty, b: empty.replace('<children>', `$&${shape('one')}${shape('two')}`) });
  editor.start();
  stopClock();
  const answer = holdPages(store);
  const coming = editor.viewPage(pageOf('b'));
  await userEvent.keyboard('{Control>}adz{/Control}{Control>}a{/Control}{Delete}');
  answer();
  await coming;
  // One step is left to undo, the deletion of both shapes, which is why a single Ctrl+z brings
  // both back.
  await expect.poll(() => [pageOf('b').childComponents.size(), pageOf('b').undo.length]).toEqual([0, 1]);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(pageOf('b').childComponents.data.map(({ cid }) => cid)).toEqual(['one', 'two']);
});

test('what was pressed before the editor follows keys waits for that, though the page has come', async () => {
  const { editor, store, pageOf } = await openTestEditor({ a: empty, b: empty });
  stopClock();
  const answer = holdPages(store);
  const coming = editor.viewPage(pageOf('b'));
  await userEvent.keyboard('t');
  await userEvent.click(editor.canvas.holder, { position: { x: 200, y: 150 } });
  await userEvent.keyboard('Plan');
  answer();
  await coming;
  // Drawing a large page takes longer than this.
  for (let frame = 0; frame < 4; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
  // Until this call `hasStarted` keeps the presses waiting, although the page is there.
  editor.start();
  await expect.poll(() => pageOf('b').childComponents.data.map((each) => Reflect.get(each, 'text'))).toEqual(['Plan']);
});

test('a press on the canvas comes after the keys before it, which wait for something that is being opened', async () => {
  const { editor, pageOf } = await openTestEditor({ a: empty });
  editor.start();
  const open = holdKeys();
  await userEvent.keyboard('r');
  await userEvent.click(editor.canvas.holder, { position: { x: 200, y: 150 } });
  await userEvent.keyboard('t');
  await userEvent.click(editor.canvas.holder, { position: { x: 600, y: 150 } });
  await userEvent.keyboard('Plan');
  // The first click must not overtake the r before it: while keys are held, nothing may be placed.
  expect(pageOf('a').childComponents.data).toEqual([]);
  open();
  const placed = () => pageOf('a').childComponents.data.map((each) => `${each.NAME} ${Reflect.get(each, 'text')}`);
  await expect.poll(placed).toEqual(['QZ_Rectangle2 ', 'QZ_Text Plan']);
});

test('a press that comes after keys takes effect once, also where the browser answers it by itself', async () => {
  const { editor } = await openTestEditor({ a: empty });
  editor.start();
  const box = Object.assign(document.createElement('input'), { type: 'checkbox' });
  editor.canvas.holder.append(box);
  const changes: boolean[] = [];
  box.addEventListener('change', () => changes.push(box.checked));
  const open = holdKeys();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(box, { force: true });
  expect(changes).toEqual([]);
  open();
  // If the browser's own click counted as well as the repeated one, the box would change twice and
  // give true, then false.
  await expect.poll(() => changes).toEqual([true]);
});

test('what was pressed before a question came does not answer it', async () => {
  const { editor, store, pageOf } = await openTestEditor({ a: empty, b: empty });
  editor.start();
  const answer = holdPages(store);
  const coming = editor.viewPage(pageOf('b'));
  await userEvent.keyboard('{Enter}');
  const isAgreed = confirm('Allow?');
  answer();
  await coming;
  for (let frame = 0; frame < 4; frame++) await new Promise((resolve) => requestAnimationFrame(resolve));
  // The Enter has had its frames to be given again by now. Had it reached the question, the dialog
  // would be closed.
  expect(document.querySelector('dialog:modal')).not.toBeNull();
  await userEvent.keyboard('{Escape}');
  expect(await isAgreed).toBe(false);
});

/** On a busy machine the presses themselves take longer than somebody would wait. */
function stopClock() {
  // Events and `performance.now` both read 0, so a value set on the returned mock is at once the
  // age of all presses.
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  return vi.spyOn(performance, 'now').mockReturnValue(0);
}

/** Keys wait from now on, until the returned function is called. */
function holdKeys(): () => void {
  let open = () => {};
  const opening = new Promise<void>((resolve) => {
    open = resolve;
  });
  // The promise has run its callback by now, so `open` already is the real `resolve`.
  void holdKeysFor(opening, true);
  return () => open();
}
