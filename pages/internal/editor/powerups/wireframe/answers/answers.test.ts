/*
 * Checks what becomes of a screen that a model describes or changes. Generated answers go through
 * description, flow and arrangement as real ones would, and faults then looks for widgets that
 * cover each other or leave the screen sideways. Smaller tests with fixed input cover the list of
 * offered widgets, the place below a bar, and the way from written words to properties and back.
 */
import { array, assert, constantFrom, integer, oneof, property, record, string } from 'fast-check';
import { expect, test } from 'vitest';
import { offeredWidgets, type ScreenStep, wireframe } from '#contract/ai/wireframe.ts';
import { readWireframe, type WireframeNode } from '#contract/powerups/wireframe.ts';
import { wireframeChanges } from '../document/changes.ts';
import { screenOf, type WireframeScreen } from '../document/screen.ts';
import { commonWidgets } from '../drawing/catalogue.ts';
import { DEVICES, deviceOr } from '../drawing/devices.ts';
import { arrangedScreen } from '../layout/arrange.ts';
import { flowScreen } from '../layout/flow.ts';
import { describedScreen } from './described-screen.ts';
import { propsFor, widgetWordsOf } from './words.ts';

const look = { theme: 'outline', mode: 'light', accent: '', font: '' } as const;
const bars = ['appbar', 'navbar', 'tabbar', 'sidebar'];
const withoutWords = ['box', 'ellipse'];
const sizeOf = (device: string) => screenOf({ device, size: deviceOr(device) });

// Both sides are sets, so a widget that is missing fails as much as one too many. The bars and the
// wordless shapes are added to the offered ones for the comparison, and datefield is expected
// whether or not a device has it among its common widgets.
test('a model is offered the usual widgets of all devices', () => {
  const usual = new Set([...DEVICES.keys()].flatMap((device) => commonWidgets(sizeOf(device))));
  expect(new Set([...offeredWidgets, ...bars, ...withoutWords])).toEqual(new Set([...usual, 'datefield']));
});

/**
 * Random strings seldom hit the separators, so some words with a colon or a bar are mixed in,
 * along with an empty and a long one.
 */
const words = oneof(
  string({ maxLength: 40 }),
  constantFrom('', 'Pay', 'Monday: 12', 'Ada | London', 'A sentence that is longer than its line would be'),
);
const said = { text: words, items: array(words, { maxLength: 8 }), icon: constantFrom('', 'home', 'no such icon') };
const widget = record({ widget: constantFrom(...offeredWidgets), ...said });
const answers = record({
  title: constantFrom('Book', 'A title that is as long as a title may be, and then some more words of it'),
  device: constantFrom('phone', 'tablet', 'desktop'),
  menu: array(record({ text: constantFrom('Home', 'Everything else there is'), icon: constantFrom('home', '') }), { maxLength: 5 }),
  sections: array(record({ rows: array(array(widget, { minLength: 1, maxLength: 4 }), { minLength: 1, maxLength: 10 }) }), {
    minLength: 1,
    maxLength: 5,
  }),
});

/** What covers something that does not hold it, or lies past a side of the screen. */
function faults({ nodes, device, size }: WireframeScreen): unknown[] {
  // Only the width is taken, so a screen may grow downwards without a fault.
  const { w } = screenOf({ device, size });
  // Only neighbours under the same parent are compared, and an overlap of up to one pixel is let
  // through. Beside a widget from 0 to 100, another at 99 is no fault, but one at 98 is, if they
  // also meet in height.
  const isOver = (one: WireframeNode, other: WireframeNode) =>
    one.parent === other.parent &&
    one.x + one.w > other.x + 1 &&
    other.x + other.w > one.x + 1 &&
    one.y + one.h > other.y + 1 &&
    other.y + other.h > one.y + 1;
  return nodes.flatMap((node, index) => [
    ...(node.x < 0 || node.x + node.w > w ? [['past the side', node]] : []),
    ...nodes.slice(index + 1).flatMap((other) => (isOver(node, other) ? [[node, other]] : [])),
  ]);
}

test('whatever a model describes becomes a screen on which nothing covers its neighbour', () => {
  // The device is drawn apart from the one that the answer names, so screens also come to a watch
  // or a phone on its side, which no answer asks for.
  const check = property(answers, constantFrom('phone', 'tablet', 'desktop', 'watch', 'phone-landscape'), (answer, device) => {
    expect(wireframe.safeParse(answer).success).toBe(true);
    const { nodes } = flowScreen({ ...describedScreen(answer, sizeOf(device)), device }, look);
    // Reading must neither drop nor alter anything. The copy keeps the comparison honest should
    // the reading write into what it gets.
    expect(readWireframe(structuredClone({ nodes })).nodes).toEqual(nodes);
    expect(faults(arrangedScreen({ nodes, device }, { device, sizeMode: '', hand: { w: 0, h: 0 } }, look))).toEqual([]);
  });
  // The fixed seed gives the same 300 cases in each run, so a failure can be repeated.
  assert(check, { numRuns: 300, seed: 1 });
});

test('whatever a model changes, nothing covers its neighbour afterwards', () => {
  const step = record({
    do: constantFrom('write', 'add', 'move', 'remove', 'style'),
    at: integer({ min: 0, max: 40 }),
    after: integer({ min: -1, max: 40 }),
    color: constantFrom('#c62828'),
    widget: constantFrom(...offeredWidgets, 'no such widget'),
    ...said,
  });
  const check = property(answers, array(step, { maxLength: 8 }), (answer, given) => {
    const { device } = answer;
    const { nodes } = flowScreen({ ...describedScreen(answer, sizeOf(device)), device }, look);
    const setting = { device, sizeMode: '', hand: { w: 0, h: 0 } };
    const screen = arrangedScreen({ nodes, device }, setting, look);
    const ids = screen.nodes.map(({ id }) => id);
    // Random numbers become ids that exist: with 12 widgets, 40 stands for the one at index 4. An
    // after of -1 or past the end finds no id and stays undefined. Added widgets get an id from
    // their index, so no two share one.
    const steps = given.map(({ at, after, ...rest }, index) => ({
      ...rest,
      id: rest.do === 'add' ? `new ${index}` : ids[at % ids.length],
      after: ids[after],
    })) as ScreenStep[];
    // The screen is changed in place, which is why the lines below look at the same object again.
    const added = wireframeChanges.amend(screen, { steps });
    expect(added.every((id) => screen.nodes.some((node) => node.id === id))).toBe(true);
    expect(faults(arrangedScreen(screen, setting, look)), JSON.stringify(steps)).toEqual([]);
  });
  assert(check, { numRuns: 300, seed: 1 });
});

test('what comes to the top of a screen stands below its bar', () => {
  const screen = arrangedScreen({ nodes: [], device: 'phone' }, { device: 'phone', sizeMode: '', hand: { w: 0, h: 0 } }, look);
  const add = (id: string, widget: string, after?: string): ScreenStep => ({ do: 'add', id, widget, text: id, items: [], after });
  // The photo comes last and names nothing to stand after, yet it must end up between the bar and
  // the field.
  wireframeChanges.amend(screen, { steps: [add('bar', 'appbar'), add('field', 'input', 'bar'), add('photo', 'image')] });
  expect(screen.nodes.toSorted((one, other) => one.y - other.y).map(({ id }) => id)).toEqual(['bar', 'photo', 'field']);
});

// Words go into properties and come back unchanged, with the separator that suits the widget: a
// colon for the bars of a chart, a slash between cells.
test.each([
  ['input', 'Phone', ['0151 2345']],
  ['stat', 'Sales', ['820 €', '+12 %']],
  ['barchart', '', ['Mon: 6', 'Tue: 1900']],
  ['table', '', ['Name / Town', 'Ada / London']],
  ['list', '', ['Milk', 'Bread']],
  ['button', 'Pay now', []],
  ['keyvalue', '', ['Total / 9 €', 'Tax / 1 €']],
])('a %s says again what was written in it', (widget, text, items) => {
  expect(widgetWordsOf(widget, propsFor({ widget, text, items }))).toEqual({ text, items });
});
