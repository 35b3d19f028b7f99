/*
 * Runs the simulator in a real browser, and its helpers for ranges, layout, numbers and files
 * without one being opened. Most component tests open the small model below, turn a control by
 * event, key or method, and compare what the cards show with what is stored. Two values must be
 * told apart throughout: the one a user has turned to, read with valueFor, and the one in the
 * stored document, read with parameterOf. Drawing may come a little later than a change, so such
 * checks poll, or call redrawNow first.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { fillCardRows, viewSpan } from '#contract/powerups/simulator/cards.ts';
import { normalize, type Parameter, simulationViewTypes } from '#contract/powerups/simulator/model.ts';
import { compileSpec, run } from '#contract/powerups/simulator/runs.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import { histogram } from './charts.ts';
import { range, steppedValue } from './controls.ts';
import { buildDataContext } from './data-context.ts';
import { csv } from './exports.ts';
import { columnsOf, controlsAt } from './layout.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';
import { formatValue } from './values.ts';

/**
 * Sales start at the price, 10, and grow by 10 * 5 = 50 a step, so steps 0 to 4 hold 10, 60, 110,
 * 160 and 210. Many expected numbers below rest on this. The field 'extra' is unknown to the model
 * and must survive edits, the stage 'zero' names no series, and a progress target of 0 must not
 * break its card.
 */
const shop = {
  title: 'Shop',
  parameters: [
    { id: 'price', label: 'Price', value: 10, min: 0, max: 20, step: 1, extra: 'kept' },
    { id: 'guests', label: 'Guests', value: 5, control: 'stepper', min: 0, max: 6, step: 0.1 },
    { id: 'fee', label: 'Fee', value: 3, control: 'number', min: 0 },
  ],
  state: [{ id: 'sales', label: 'Sales', init: 'price' }],
  rules: [{ target: 'sales', expr: 'sales + price * guests' }],
  derived: [{ id: 'lost', label: 'Lost', expr: '0 - sales' }],
  time: { steps: 4, unit: 'day' },
  views: [
    { type: 'metric', title: 'Now', value: 'sales' },
    { type: 'funnel', stages: ['sales', { value: 'price', label: 'Each' }, 'zero'] },
    { type: 'table', columns: ['sales'] },
    { type: 'progress', value: 'sales', target: 0 },
    { type: 'line', series: ['sales'] },
  ],
};

/**
 * Opens a component that holds the given model, or none for null, as seen by somebody of that
 * role.
 */
const open = (spec: object | null = shop, role: 'Owner' | 'Reviewer' = 'Owner') => {
  const data = spec ? encodeDocument({ spec, settings: {} }) : '';
  return openPowerUp<QZ_DataSimulator_ID>(storedPowerUp('QZ_DataSimulator_ID', 'simulatorData', data, { w: 900, h: 700 }), role);
};

/**
 * Looks in the stored document, so a value that is only being tried out does not show here.
 */
const parameterOf = ({ document }: QZ_DataSimulator_ID, id: string) =>
  ((document?.spec?.parameters ?? []) as Parameter[]).find((parameter) => parameter.id === id);

test('a slider runs the model while it moves, and its release stores the value and nothing else', async () => {
  const { powerUp, inside } = await open();
  const slider = inside.getByRole('slider', { name: 'Price' }).element() as HTMLInputElement;
  const value = inside.getByText('Now').element().parentElement?.querySelector('.sim-value') as HTMLElement;
  expect(value.textContent).toBe('210');
  const stored = powerUp.data;
  slider.value = '20';
  slider.dispatchEvent(new InputEvent('input', { bubbles: true }));
  // With a price of 20 the last step is 20 + 4 * 20 * 5 = 420. The input event must change the
  // cards but not the stored data.
  await expect.poll(() => value.textContent).toBe('420');
  expect(powerUp.data).toBe(stored);
  // Somebody else turns another knob meanwhile.
  const theirs = structuredClone(shop);
  Object.assign(theirs.parameters[1] as object, { value: 6 });
  // Pinned before the other edit arrives, so the pinned run keeps 5 guests beside the price of 20
  // that is not stored yet.
  powerUp.togglePin();
  powerUp.simulatorData = encodeDocument({ spec: theirs, settings: {} });
  powerUp.redrawNow();
  // The price still held by the slider meets the 6 guests just stored: 20 + 4 * 20 * 6 = 500.
  expect(value.textContent).toBe('500');
  expect(powerUp.trial.pinned?.values).toMatchObject({ price: 20, guests: 5 });
  slider.dispatchEvent(new Event('change', { bubbles: true }));
  await expect.poll(() => parameterOf(powerUp, 'price')?.value).toBe(20);
  // The whole model is compared, so a release that wrote back an old copy would fail by losing the
  // 6 guests, and one that dropped unknown fields by losing 'extra'.
  expect(powerUp.document?.spec).toEqual({
    ...theirs,
    parameters: [{ ...theirs.parameters[0], value: 20 }, ...theirs.parameters.slice(1)],
  });
  // Undo takes back the release alone. The other person's guests and the pinned run stay.
  QZ_ChangeManager.execUndo();
  expect(parameterOf(powerUp, 'price')?.value).toBe(10);
  expect(parameterOf(powerUp, 'guests')?.value).toBe(6);
  expect(powerUp.trial.pinned).toBeDefined();
});

test('a slider without a range of its own can come back from 0', async () => {
  const { powerUp, inside } = await open({
    ...shop,
    parameters: [{ id: 'price', label: 'Price', value: 10 }, ...shop.parameters.slice(1)],
  });
  const slider = inside.getByRole('slider', { name: 'Price' }).element() as HTMLInputElement;
  powerUp.onLiveChange('price', 0);
  powerUp.onCommit('price', 0);
  powerUp.redrawNow();
  // A value of 10 gives a range up to 20. Worked out anew from the stored 0 it would end at 1, and
  // the slider could not return to 10.
  expect([parameterOf(powerUp, 'price')?.value, slider.value, slider.max]).toEqual([0, '0', '20']);
});

test('charts are as sharp as the zoom of the board asks for', async () => {
  const { editor, powerUp, all } = await open();
  const sharpness = () => {
    const [canvas] = all('canvas') as HTMLCanvasElement[];
    // Pixels of the canvas for each pixel of the layout, with the screen's own density divided
    // out, so that the result is the same on every display.
    return canvas && Math.round(canvas.width / canvas.offsetWidth / devicePixelRatio);
  };
  await expect.poll(() => powerUp.embedLoaded && sharpness()).toBe(1);
  powerUp.redrawNow();
  editor.zoomTo(2);
  await expect.poll(sharpness).toBe(2);
});

test('Escape in a control leaves the component, and other keys stay with it', async () => {
  const { powerUp, inside } = await open();
  for (const control of [inside.getByRole('slider', { name: 'Time' }), inside.getByRole('spinbutton', { name: 'Fee' })]) {
    // Entered anew for each control, because the Escape at the end of the round before has left
    // the component.
    powerUp.presence.enter();
    (control.element() as HTMLElement).focus();
    await userEvent.keyboard('{ArrowLeft}{Delete}');
    expect(powerUp.presence.isEntered).toBe(true);
    await userEvent.keyboard('{Escape}');
    expect(powerUp.presence.isEntered).toBe(false);
  }
});

// The fee starts at 3 and has a minimum of 0. So -3 is raised to 0, an emptied box counts as 0,
// and text that is no plain number leaves the 3 in place.
test.each([
  ['7', 7],
  ['-3', 0],
  ['300/2', 3],
  ['50%', 3],
  ['{Delete}', 0],
])('%s typed over a number makes it %d', async (typed, value) => {
  const { powerUp, inside } = await open();
  const box = inside.getByRole('spinbutton', { name: 'Fee' });
  await userEvent.click(box);
  await userEvent.keyboard(`${typed}{Enter}`);
  await expect.element(box).toHaveValue(value);
  expect(powerUp.valueFor('fee')).toBe(value);
});

test('cards show the step that the user turns to', async () => {
  const { powerUp, inside, all } = await open();
  const textOf = (selector: string) => all(selector).map(({ textContent }) => textContent?.replaceAll(/\s+/g, ' ').trim());
  // Each stage is a share of the one before: 10 of 210 is 4.8%, and the missing series counts as
  // 0. The first stage has nothing to be compared with.
  expect(textOf('.sim-funnel small')).toEqual(['', '4.8%', '0%']);
  expect(textOf('tbody td:first-child')).toEqual(['4', '3', '2', '1', '0']);
  expect(textOf('.sim-progress + small')).toEqual(['100%']);
  powerUp.goToStep(1);
  // The text of the row runs together: step 1, then sales of 60.
  await expect.poll(() => textOf('.sim-row-now')).toEqual(['160']);
  await inside.getByRole('button', { name: 'Pin this scenario' }).click();
  await expect.element(inside.getByText('— vs pinned')).toBeInTheDocument();
  // The pinned run is the very one on show, so there is no difference to mark as up or down.
  expect(all('.sim-up, .sim-down')).toEqual([]);
});

test('a Reviewer turns knobs without storing anything, until an editor turns the same one', async () => {
  const { powerUp } = await open(shop, 'Reviewer');
  const stored = powerUp.data;
  powerUp.onLiveChange('price', 3);
  powerUp.onCommit('price', 3);
  // The Reviewer sees the 3, while the stored data stays the same to the letter.
  expect([powerUp.data, powerUp.valueFor('price')]).toEqual([stored, 3]);
  const other = { ...shop, parameters: [{ ...shop.parameters[0], value: 12 }, ...shop.parameters.slice(1)] };
  powerUp.simulatorData = encodeDocument({ spec: other, settings: {} });
  powerUp.redrawNow();
  // The stored price went from 10 to 12, which ends the Reviewer's own trial of that parameter.
  expect(powerUp.valueFor('price')).toBe(12);
});

test('an empty one offers models to its editors, and nothing to others', async () => {
  const { powerUp, inside } = await open(null);
  await inside.getByRole('button', { name: 'SaaS growth with churn' }).click();
  await expect.poll(() => powerUp.text).toBe('SaaS growth with churn');
  expect(powerUp.getFrameTitle()).toBe('SaaS growth with churn');
  // One undo must take back all that the choice of a model has stored, the title included.
  QZ_ChangeManager.execUndo();
  expect([powerUp.text, powerUp.simulatorData]).toEqual(['', '']);
  const { all } = await open(null, 'Reviewer');
  expect(all('button')).toEqual([]);
});

test('a formula that cannot be read shows instead of the cards', async () => {
  const { inside, all } = await open({ ...shop, derived: [{ id: 'x', expr: 'price = 1' }] });
  await expect.element(inside.getByRole('alert')).toHaveTextContent("Unexpected character '=' in expression");
  expect(all('.sim-card')).toEqual([]);
});

test('another title is that of the model and its files, in one step', async () => {
  const { powerUp } = await open();
  // Title and model change inside one edit, so the single undo below restores both. In the file
  // name the run of spaces and "&" becomes one underscore.
  QZ_ChangeManager.edit([powerUp], () => {
    powerUp.text = 'Growth & Churn 2';
  });
  expect(powerUp.document?.spec?.title).toBe('Growth & Churn 2');
  expect(powerUp.exportFilename('csv')).toBe('growth_churn_2.csv');
  QZ_ChangeManager.execUndo();
  expect([powerUp.text, powerUp.document?.spec?.title]).toEqual(['', 'Shop']);
});

// Without limits a positive value gets a range from 0 to its double, and 0 gets one up to 1. In
// the last case 9 is cut to the maximum of 5, and the useless step of 0 becomes a hundredth of the
// range: (5 - 2) / 100 = 0.03.
test.each<[object, object]>([
  [{ value: 50 }, { min: 0, max: 100, step: 1 }],
  [{ value: -5 }, { min: -5, max: -4 }],
  [{ value: 0 }, { min: 0, max: 1 }],
  [
    { value: 9, min: 2, max: 5, step: 0 },
    { min: 2, max: 5, step: 0.03, value: 5 },
  ],
])('%o slides %o', (parameter, expected) => {
  expect(range({ id: 'x', ...parameter } as Parameter)).toMatchObject(expected);
});

test('two presses of a stepper within one frame are two steps', async () => {
  const { powerUp, inside } = await open();
  const more = inside.getByRole('button', { name: 'More: Guests' }).element() as HTMLElement;
  // Both clicks run in the same task, with no drawing between them. The second must start from
  // 5.1, not from the 5 still on the screen.
  more.click();
  more.click();
  expect(powerUp.valueFor('guests')).toBe(5.2);
});

test('a stepper stays on its grid', () => {
  const guests = range(shop.parameters[1] as Parameter);
  let value = 0;
  // Adding 0.1 again and again would gather rounding errors, so the result has to be exactly 5.9.
  for (let presses = 0; presses < 59; presses++) value = steppedValue(guests, value, 1);
  expect(value).toBe(5.9);
  // At either end of the range a further press changes nothing.
  expect([steppedValue(guests, 6, 1), steppedValue(guests, 0, -1)]).toEqual([6, 0]);
});

test('a table for other programs has bare numbers, and the pinned ones beside them', () => {
  const { spec } = normalize(shop);
  const result = run(spec, compileSpec(spec));
  const lines = csv({ spec, result, baseline: result }).split('\r\n');
  expect(lines[0]).toBe('day,Price,Guests,Fee,Sales,Lost,Price (pinned),Guests (pinned),Fee (pinned),Sales (pinned),Lost (pinned)');
  // Four steps make five rows, as the start counts as step 0, and no empty line follows the last.
  expect(lines.slice(1)).toHaveLength(5);
  expect(lines[2]).toBe('1,10,5,3,60,-60,10,5,3,60,-60');
});

test('cards take their columns', () => {
  // The number of columns is held between 2 and 6, a number in a string is taken, and 4 stands in
  // for none. An unknown place for the controls becomes 'right'.
  const columns = [1, 9, '3', undefined].map((columns) => columnsOf({ layout: { columns } }));
  expect([columns, controlsAt({ layout: { controls: 'top' } })]).toEqual([[2, 6, 3, 4], 'right']);
  const spans = [{ type: 'line', span: 10 }, { type: 'table', span: 0 }, { type: 'gauge' }, { type: 'metric', size: 'large' }];
  expect(spans.map((view) => viewSpan(view, 4))).toEqual([4, 2, 1, 4]);
  const cards = ['metric', 'metric', 'metric', 'line', 'pie', 'metric', 'table', 'metric'].map((type) => ({ type }));
  // Cards grow until each row fills its 4 columns, in their given order: 2 + 1 + 1, then 4, 3 + 1
  // and 3 + 1.
  expect(fillCardRows(cards, 4).map((view) => viewSpan(view, 4))).toEqual([2, 1, 1, 4, 3, 1, 3, 1]);
});

test('values fall into bins', () => {
  // Four bins over 0 to 10 are 2.5 wide, so the first middle is 1.25. The highest value belongs to
  // the last bin instead of opening a fifth.
  expect(histogram([0, 10], 4)).toEqual([1.25, 3.75, 6.25, 8.75].map((middle, index) => ({ middle, count: index % 3 === 0 ? 1 : 0 })));
  // Equal values have no width to divide, and come as one bin.
  expect(histogram(Array(50).fill(7), 4)).toEqual([{ middle: 7, count: 50 }]);
  // The number of bins is held between 4 and 30.
  expect([histogram([0, 1], 2).length, histogram([0, 1], 100).length]).toEqual([4, 30]);
});

// Decimals shrink as numbers grow, a rounded zero loses its minus, and the minus stands before the
// sign of a currency. A unit that is no currency follows the number.
test.each<[number, string | undefined, string]>([
  [1234.5, undefined, '1,235'],
  [-0.001, undefined, '0'],
  [2_500_000, '$', '$2.5M'],
  [-4.5, '€', '-€4.50'],
  [0.045, 'percent', '4.5%'],
  [12, 'km', '12 km'],
  [Number.NaN, '$', '–'],
])('%d as %s reads %s', (value, format, text) => {
  expect(formatValue(value, format)).toBe(text);
});

test('a table of sales is told to the AI, and a text is none', () => {
  expect(buildDataContext('month;sales\nMay;10\nJune;30', 'shop.csv')).toContain('sales: from 10 to 30, on average 20, last 30');
  // The comma is the decimal sign in this column, so 2.500 must read as 2500 and not as 2.5, which
  // would otherwise be the lowest value.
  expect(buildDataContext('month;sales\nMay;1.234,50\nJune;35,5\nJuly;2.500', 'shop.csv')).toContain('sales: from 35.5 to 2500,');
  // Without a single row of data there is nothing to tell, and the result is empty.
  expect(['', 'month,sales\n', '\n\n'].map((text) => buildDataContext(text, 'a.csv'))).toEqual(['', '', '']);
});

test('a table that is pasted into the prompt is attached, where its cells would run into each other', async () => {
  const { editor, powerUp } = await open(shop);
  editor.showQuickSettings = true;
  editor.selectItems([powerUp]);
  // Opens the prompt, without which the toolbar leaves a pasted table alone.
  askingToolbar(editor, [powerUp])?.ask?.({ type: 'modifyai' });
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    // The event has to bubble to reach the listener on the toolbar's element, and to be cancelable
    // for defaultPrevented to tell whether the table was taken.
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector('.editor-prompt > input')?.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect([paste('Double the price, please'), paste('month\tsales\nMay\t1,200.50\nJune\t900')]).toEqual([false, true]);
  await expect.element(page.getByRole('button', { name: 'Data attached: pasted table' })).toBeVisible();
});

test('cards whose fields are nonsense leave the others alone', async () => {
  const nonsense = [null, 7, 'sales', ['sales', null, 7], { a: 1 }, [{ value: {}, label: {} }]];
  const fields = ['value', 'target', 'columns', 'stages', 'series', 'regions', 'points', 'format', 'x', 'metric', 'title', 'span', 'min'];
  // Each piece of nonsense is put into all the fields at once, which makes one card of it for each
  // type.
  const given = nonsense.map((each) => Object.fromEntries(fields.map((name) => [name, each])));
  for (const type of [...simulationViewTypes, 'other']) {
    const views = [...given.map((each) => ({ ...each, type })), { type: 'metric', title: 'Now', value: 'sales' }];
    const { all } = await open({ ...shop, views });
    // No card may vanish, and the sound one at the end must still show 210. The type is compared
    // along with them so that a failure names it.
    expect([type, all('.sim-card').length, all('.sim-card:last-child .sim-value')[0]?.textContent]).toEqual([type, views.length, '210']);
  }
});
