/*
 * Checks how the controls of a page are found, named and described, and how a board is told in
 * words. The table tests put markup into the body through show and compare what scan or stateText
 * makes of it with exact strings. The last test opens a board with two notes and follows the names
 * that one Perception hands out for them. Sizes in the markup matter, since scan leaves out a
 * control without width or height.
 */
import { expect, test } from 'vitest';
import { openTestBoard, storedNote } from '#mindcove/testing/openTestBoard.ts';
import { controlLabel } from './naming.ts';
import { collapseNested, dedupe } from './nesting.ts';
import { Perception } from './Perception.ts';
import { scan } from './scan.ts';
import { hitState, regionOf, stateText } from './telling.ts';

/**
 * Replaces the whole body, so a case finds nothing of the one before it. Only the first element is
 * returned, even where the markup has siblings.
 */
const show = (markup: string) => {
  document.body.innerHTML = markup;
  return document.body.firstElementChild as HTMLElement;
};
/**
 * Twelve options are two more than a state text lists, so the first row below also proves that the
 * list ends after the tenth.
 */
const options = Array.from({ length: 12 }, (_, index) => `<option>${index}</option>`).join('');

// A row holds the markup and the controls expected from it in page order, as kind and text. An
// empty list means that nothing may be offered, as for the half transparent red square, while the
// opaque one is named by its colour.
test.each([
  ['<button aria-label="Close">×</button>', ['button Close · ×']],
  ['<button title="Save">Save the board</button>', ['button Save']],
  ['<input type="hidden" value="a" /><button style="pointer-events: none">Wait</button>', ['button Wait']],
  ['<div style="pointer-events: none; cursor: pointer">No</div>', []],
  ['<div style="cursor: pointer">Open <b style="cursor: pointer">it</b></div>', ['clickable Open it']],
  ['<i style="display: block; width: 20px; height: 20px; background: red; cursor: pointer"></i>', ['clickable colour #FF0000']],
  ['<i style="display: block; width: 20px; height: 20px; background: #f006; cursor: pointer"></i>', []],
  ['<button style="width: 20px; height: 20px"><i class="icon-trash"></i></button>', ['button trash']],
  ['<label>Name <input /></label><label for="a">Size</label><select id="a"><option>S</option></select>', ['input Name', 'select Size']],
  ['<a href="#/a" style="display: block"><button style="width: 100%">Go on</button></a>', ['button Go on']],
  ['<div role="button" style="width: 200px"><button>One</button> <button>Two</button></div>', ['button One', 'button Two']],
  [
    '<div style="display: flex; width: 200px; cursor: pointer"><button aria-label="Icon"></button><button style="flex: 1">Plans</button></div>',
    ['button Icon', 'button Plans'],
  ],
  [
    '<section data-qz-autopilot-ignore><button>Stop</button></section><button hidden>Later</button><div inert><button>Behind</button></div>',
    [],
  ],
])('%s offers %j', (markup, offered) => {
  show(markup);
  // Nested controls are all found first and then reduced: the link filled by its button leaves
  // only the button, and the wide box around two buttons gives way to both.
  expect(collapseNested(dedupe(scan())).map(({ kind, label: { text } }) => `${kind} ${text}`)).toEqual(offered);
});

// The expected text begins with a space because it is meant to follow a name directly, and a
// control with nothing to say gives an empty text.
test.each([
  [`<select>${options}</select>`, 'select', ' {value="0" options: 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9}'],
  ['<input type="password" value="secret" />', 'input', ' {filled}'],
  ['<input type="password" />', 'input', ' {empty}'],
  ['<input type="checkbox" disabled checked />', 'checkbox', ' {disabled, checked}'],
  ['<button aria-expanded="true" class="active">More</button>', 'button', ' {expanded=true, active}'],
  ['<button>Plain</button>', 'button', ''],
])('%s says of its state %s%s', (markup, kind, said) => {
  expect(stateText(show(markup), kind)).toBe(said);
});

test('a control belongs to what is named around it, and lies free below the chat of a run', () => {
  const outer = show(
    '<div id="qzSidePanel"><div id="panel12345"><button>Here</button></div></div><aside data-qz-autopilot-ignore></aside>',
  );
  const button = outer.querySelector('button') as HTMLElement;
  // The inner id holds four digits in a row and is passed over, so the name comes from the outer
  // id.
  expect(regionOf(button)).toBe('side panel');
  const cover = document.querySelector('aside') as HTMLElement;
  // The cover now fills the window and is the topmost element over the button, but its ignore mark
  // lets the button count as reachable.
  cover.style.cssText = 'position: fixed; inset: 0';
  expect(hitState(button, button.getBoundingClientRect())).toBe('ok');
  // Without the mark the very same element covers the button.
  delete cover.dataset.qzAutopilotIgnore;
  expect(hitState(button, button.getBoundingClientRect())).toBe('covered');
  expect(controlLabel(button).fromText).toBe(true);
});

test('a board tells what lies around a place and what is selected, and its names hold until the next run', async () => {
  const { editor } = await openTestBoard(storedNote('a', 5000, 5000) + storedNote('b', 5400, 5000));
  const perception = new Perception(editor);
  // 309 and 311 units from the middle of a note of 180 by 180, which counts up to 350.
  expect(perception.describeFocus({ x: 5090, y: 5438 })).toBe('board point (5090,5438) near: Note "a"');
  // Three units further down the note no longer counts as near.
  expect(perception.describeFocus({ x: 5090, y: 5441 })).toBe('board point (5090,5441), empty area');
  expect(perception.describeSelection()).toBe('');
  editor.selectItems([editor.getComponentByCId('b') as never]);
  expect(perception.describeSelection()).toBe('the selected objects: Note "b"');
  // Takes a new snapshot at each call, so the comparison below proves that a later snapshot gives
  // the same note the same ref.
  const refOf = (name: string) => perception.snapshot().find((thing) => thing.name === `Note "${name}"`)?.ref ?? '';
  const [first, second] = [refOf('a'), refOf('b')];
  expect([refOf('a'), perception.nameFor(first), perception.nameFor(second)]).toEqual([first, 'Note "a"', 'Note "b"']);
  expect(perception.boardToScreen(perception.screenToBoard({ x: 200, y: 300 }))).toEqual({ x: 200, y: 300 });
  // Forgets the refs, after which an old one is only called "it".
  perception.resetRefs();
  expect(perception.nameFor(first)).toBe('it');
});
