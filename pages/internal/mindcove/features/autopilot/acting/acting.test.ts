/*
 * Drives the autopilot's input code against a real document and checks what the page makes of it:
 * positions, selection, undo entries and the events that were heard. The tests up to copy and
 * paste open a test board with two notes through a shared helper and go through the actuator,
 * mostly by `perform`. The later ones replace the body with a few bare elements and call `drag`,
 * `typeInto` and `handOverFile` directly. Refs come from a snapshot of the perception, so a test
 * takes them once the board is open and before it acts.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { openTestBoard, storedNote } from '#mindcove/testing/openTestBoard.ts';
import { Perception } from '../perception/Perception.ts';
import { SecondCursor } from '../SecondCursor.ts';
import { Actuator } from './Actuator.ts';
import { drag } from './dragging.ts';
import { typeInto } from './typing.ts';
import { handOverFile } from './uploading.ts';

const notes = storedNote('a', 5000, 5000) + storedNote('b', 5300, 5000);
/**
 * The signal of a controller that nobody aborts, for actions that are to run to their end.
 */
const until = new AbortController().signal;

async function openActuator(files = new Map<string, File>()) {
  const opened = await openTestBoard(notes);
  const perception = new Perception(opened.editor);
  const actuator = new Actuator(opened.editor, perception, new SecondCursor(() => {}), files);
  // Takes a new snapshot on each call; a name that is not found gives an empty ref instead of an
  // error.
  const refOf = (name: string) => perception.snapshot().find((thing) => thing.name.includes(name))?.ref ?? '';
  // Rounded, so that places compare exactly. A component that is gone reads as [0, 0], which fails
  // the comparison rather than throwing.
  const place = (cid: string) => {
    const { x = 0, y = 0 } = opened.editor.getComponentByCId(cid) ?? {};
    return [Math.round(x), Math.round(y)];
  };
  return { ...opened, perception, actuator, refOf, place };
}

test('a drag moves a note as a hand does', async () => {
  const { actuator, refOf, place, page } = await openActuator();
  // The drop point is that of the pointer, not of the note's corner: held 90 to the right of and
  // 90 below its corner, the note ends near (5000, 5300).
  const action = { next: '', do: 'drag', from: refOf('Note "a"'), to: { x: 5090, y: 5390 } } as const;
  const moving = actuator.perform(action, until);
  await vi.waitFor(() => expect(document.querySelector('.editor-shield')).not.toBeNull(), 30_000);
  await moving;
  const [x = 0, y = 0] = place('a');
  // What it snaps to is a matter of the canvas.
  expect([Math.abs(x - 5000) < 12, Math.abs(y - 5300) < 12, page.undo.length]).toEqual([true, true, 1]);
});

test('a run that is stopped in the middle of a drag leaves the note where it was', async () => {
  const { actuator, refOf, place, page } = await openActuator();
  const stop = new AbortController();
  const moving = actuator.perform({ next: '', do: 'drag', from: refOf('Note "a"'), to: { x: 5090, y: 5390 } }, stop.signal);
  // The shield over the editor shows that the drag is under way. Aborting before it is there would
  // not test a stop in the middle.
  await vi.waitFor(() => expect(document.querySelector('.editor-shield')).not.toBeNull(), 30_000);
  stop.abort();
  await expect(moving).rejects.toThrow();
  // The place alone would not do: an undo entry or a shield left behind would also mean that the
  // drag was not taken back fully.
  expect([place('a'), page.undo.length, document.querySelector('.editor-shield')]).toEqual([[5000, 5000], 0, null]);
});

test('who presses a place of the board works no control that lies over it', async () => {
  const { actuator, editor, refOf } = await openActuator();
  // Selects the note first, so that the selection tells later whether a press has reached the
  // board.
  await actuator.perform({ next: '', do: 'click', ref: refOf('Note "a"') }, until);
  const place = { x: 5150, y: 5500 };
  const press = () => actuator.perform({ next: '', do: 'click_board', ...place }, until);
  // This may scroll the board, so it has to come before the button gets its fixed place in the
  // window. The button of 40 by 20 pixels is then centred on the point.
  const { x, y } = actuator.boardPoint(place);
  const button = Object.assign(document.createElement('button'), { textContent: 'Delete' });
  button.style.cssText = `position: fixed; z-index: 9999; left: ${x - 20}px; top: ${y - 10}px; width: 40px; height: 20px`;
  document.body.append(button);
  const pressed = vi.fn();
  button.addEventListener('click', pressed);
  await expect(press()).rejects.toThrow('"Delete" lies there');
  // The action throws before anything is pressed: the button has heard no click and the note is
  // still selected.
  expect([pressed.mock.calls.length, editor.selectedItems.length]).toEqual([0, 1]);
  button.remove();
  await press();
  expect(editor.selectedItems).toEqual([]);
  // Nor does who presses an object work a control in its middle.
  const note = document.getElementById(editor.getComponentByCId('a')?.eid ?? '');
  // Covers the note from 40% to 60% both ways. Its middle is thus refused, and the next place
  // tried, at 30% of the width, is free.
  button.style.cssText = 'position: absolute; z-index: 9; inset: 40%; pointer-events: auto';
  note?.append(button);
  await actuator.perform({ next: '', do: 'click', ref: refOf('Note "a"') }, until);
  expect([pressed.mock.calls.length, editor.selectedItems.length]).toEqual([0, 1]);
});

test('copy and paste hand over what was copied, and a key that a page keeps does nothing else', async () => {
  const { actuator, refOf, page } = await openActuator();
  await actuator.perform({ next: '', do: 'click', ref: refOf('Note "a"') }, until);
  actuator.pressKey('Ctrl+C');
  actuator.pressKey('Ctrl+V');
  // The two notes of the board and the pasted one.
  await vi.waitFor(() => expect(page.childComponents.size()).toBe(3), 30_000);
  const heard: string[] = [];
  const field = Object.assign(document.createElement('input'), { value: 'a' });
  document.body.append(field);
  for (const type of ['keydown', 'keypress', 'copy', 'keyup']) field.addEventListener(type, () => heard.push(type));
  field.addEventListener('keydown', (event) => event.preventDefault());
  actuator.pressKey('Ctrl+C', field);
  // Since the page keeps the keydown, no copy event follows, while the keyup comes in any case. A
  // keypress would be missing even otherwise, as Ctrl is held.
  expect(heard).toEqual(['keydown', 'keyup']);
});

test('who captures the pointer gets all moves of a drag; what can be dropped elsewhere gets no pointer', async () => {
  document.body.innerHTML =
    '<div id="knob" style="width: 20px; height: 20px">a</div><div draggable="true" style="width: 20px; height: 20px">b</div>';
  const [knob, card] = [...document.body.children] as [HTMLElement, HTMLElement];
  const heard: string[] = [];
  knob.addEventListener('pointerdown', ({ pointerId }) => knob.setPointerCapture(pointerId));
  // Counts a move only while the knob holds the capture. The way leads far beyond its 20 pixels,
  // so the moves have to be sent to the capturing element and not to what lies below the pointer.
  knob.addEventListener('pointermove', ({ pointerId }) => knob.hasPointerCapture(pointerId) && heard.push('moved'));
  knob.addEventListener('pointerup', () => heard.push('up'));
  for (const type of ['dragstart', 'drop', 'pointerdown'])
    document.addEventListener(type, ({ target }) => target === card && heard.push(type));
  document.addEventListener('drop', () => heard.push('dropped'));
  const cursor = new SecondCursor(() => {});
  const middle = (element: Element) => {
    const { x, y } = element.getBoundingClientRect();
    return { x: x + 10, y: y + 10 };
  };
  await drag(cursor, middle(knob), { x: 400, y: 300 });
  expect([heard.filter((each) => each === 'moved').length, heard.at(-1)]).toEqual([14, 'up']);
  // Emptied in place, because the listeners keep pushing into this same array.
  heard.length = 0;
  await drag(cursor, middle(card), { x: 400, y: 300 });
  // The card hears its dragstart but no pointerdown, and the drop lands on something other than
  // the card.
  expect(heard).toEqual(['dragstart', 'dropped']);
});

test('short texts are typed key by key, longer ones come at once', async () => {
  document.body.innerHTML = '<input value="old" /><div contenteditable>old text</div>';
  const [field, text] = [...document.body.children] as [HTMLInputElement, HTMLElement];
  const heard = { keydown: 0, input: 0, keyup: 0, change: 0 };
  for (const type of Object.keys(heard) as (keyof typeof heard)[]) field.addEventListener(type, () => heard[type]++);
  await typeInto(field, 'a'.repeat(60), false);
  // 60 characters are still typed singly, one keydown, input and keyup for each. Without
  // replacing, they join the three of "old", which makes 63.
  expect([field.value.length, { ...heard }]).toEqual([63, { keydown: 60, input: 60, keyup: 60, change: 1 }]);
  await typeInto(field, 'b'.repeat(61), true);
  // The counts go on from before: 61 characters add no keydown, only two inputs, one keyup and one
  // change, and the old text is replaced.
  expect([field.value, heard]).toEqual(['b'.repeat(61), { keydown: 60, input: 62, keyup: 61, change: 2 }]);
  await typeInto(text, 'new', true);
  expect(text.textContent).toBe('new');
});

test('a file goes to the field that the step has opened, and never to one that the user opens', async () => {
  document.body.innerHTML = '<button>Add</button>';
  const button = document.body.firstElementChild as HTMLElement;
  const input = Object.assign(document.createElement('input'), { type: 'file' });
  const file = new File(['a'], 'a.png');
  // The field opens 50 ms after the press and is never put into the document, so the handover has
  // to wait for it and cannot find it by a search of the page.
  button.onclick = () => setTimeout(() => input.click(), 50);
  const names: (string | undefined)[] = [];
  input.onchange = () => names.push(input.files?.[0]?.name);
  expect(await handOverFile(button, file, async () => button.dispatchEvent(new MouseEvent('click', { bubbles: true })))).toBe(true);
  expect(names).toEqual(['a.png']);
  // `click` is inherited from HTMLElement. One of its own on this prototype would be left over
  // from the handover and would also concern file fields that the user opens.
  expect(Object.hasOwn(HTMLInputElement.prototype, 'click')).toBe(false);
  button.onclick = null;
  // With nothing asking for a file the answer is false, which the actuator turns into an error for
  // the step.
  expect(await handOverFile(button, file, async () => {})).toBe(false);
});
