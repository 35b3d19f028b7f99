/*
 * Drives the properties panel in a browser as a user would, and compares what ends up in the
 * stored design. Most tests go through `openSelected`, which opens a design made of `els`, selects
 * some of its elements and shows the panel; they then fill in controls and read the elements back.
 * Several check that one gesture is one undo step, or that a change by somebody else during typing
 * survives. The tests of `readDataRows`, `writeRows` and `shadowPreset` call these directly,
 * without a panel.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { cleanEl, type DesignElement, designForm, type ElementOf } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_Design_ID } from '../QZ_Design_ID.ts';
import { readDataRows, writeRows } from './data.ts';
import { shadowPreset } from './effects.ts';

const panel = page.getByRole('region', { name: 'Properties' });
const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
/**
 * The elements differ in what they leave out, and the tests rely on that: `title` has a font and
 * `price` none, `chart` has no colours and `trend` has one, and `photo` has neither a mask nor a
 * border. The code is pale on purpose, so that it starts with too little contrast.
 */
const els = [
  { id: 'card', type: 'shape', x: 40, y: 40, w: 400, h: 300, fill: '#fde68a', g: 'offer' },
  { id: 'title', type: 'text', text: 'Cake', x: 60, y: 60, w: 300, size: 60, font: 'Lora', g: 'offer' },
  { id: 'price', type: 'text', text: '3 €', x: 60, y: 160, w: 300, size: 40, g: 'offer' },
  { id: 'photo', type: 'image', src: dot, nw: 1, nh: 1, x: 500, y: 40, w: 200, h: 200, adj: { b: 10 } },
  { id: 'line', type: 'line', from: 'card', to: 'photo' },
  {
    id: 'chart',
    type: 'chart',
    x: 40,
    y: 600,
    w: 300,
    h: 200,
    data: [
      { label: 'Spring', value: 1 },
      { label: 'Summer', value: 2 },
    ],
  },
  {
    id: 'trend',
    type: 'chart',
    kind: 'area',
    colors: ['#1c7ce2'],
    x: 400,
    y: 600,
    w: 300,
    h: 200,
    data: [{ label: 'May', value: [1, 2] }],
  },
  {
    id: 'prices',
    type: 'table',
    x: 40,
    y: 850,
    w: 300,
    h: 100,
    rows: [
      ['Tea', '3'],
      ['Cake', '4'],
    ],
  },
  { id: 'code', type: 'qr', data: 'https://quazel.example', x: 500, y: 400, w: 100, h: 100, color: '#bbbbbb' },
];

/**
 * The stage appears some time after `enter`, hence the poll before anything is selected. Without
 * ids nothing is selected, and the panel then offers what belongs to the design as a whole, such
 * as its cast.
 */
async function openSelected(...ids: string[]) {
  await page.viewport(1280, 900);
  const data = designForm.write({ pages: [{ id: 'p', w: 1080, h: 1080, bg: '#ffffff', els }] } as never);
  const { powerUp } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', data, { w: 600, h: 628 }));
  powerUp.presence.enter();
  await expect.poll(() => powerUp.stage).toBeTruthy();
  powerUp.stage?.selection.select(ids);
  powerUp.stage?.showProperties();
  await expect.element(panel).toBeVisible();
  // Looks the element up anew at each call, so that an expectation after a change or an undo reads
  // the present page and not an object from before.
  const element = (id: string) => powerUp.page?.els.find((each) => each.id === id) as DesignElement;
  return { powerUp, element, fields: (name: string) => ['card', 'title', 'price'].map((id) => Reflect.get(element(id), name)) };
}

test('of a card with its words each section changes its own kind, and only the card gets a shadow', async () => {
  const { fields } = await openSelected('card', 'title', 'price');
  await expect.element(panel.getByRole('heading', { name: 'Group' })).toBeVisible();
  await panel.getByRole('button', { name: 'Font: Mixed' }).click();
  await userEvent.keyboard('No Such Font{Enter}');
  // The values come in the order card, title, price. A card has no letters, so the font passes it
  // by.
  expect(fields('font')).toEqual([undefined, 'No Such Font', 'No Such Font']);
  await panel.getByRole('combobox', { name: 'Shadow' }).selectOptions('Soft');
  expect(fields('shadow')).toEqual([{ x: 0, y: 8, blur: 24, color: '#000000', op: 0.22 }, undefined, undefined]);
  await panel.getByRole('spinbutton', { name: 'Opacity %' }).fill('50');
  await userEvent.keyboard('{Enter}');
  // The field shows percent while the element stores a share: 50 becomes 0.5, here for shapes and
  // texts alike.
  expect(fields('op')).toEqual([0.5, 0.5, 0.5]);
});

test('whoever asks for the properties gets them in the place of the themes', async () => {
  const { powerUp } = await openSelected('photo');
  const themes = page.getByRole('region', { name: 'Themes' });
  await page.getByRole('button', { name: 'Themes', exact: true }).click();
  await expect.element(themes.getByRole('button', { name: 'Polaroid' })).toBeVisible();
  expect(panel.query()).toBeNull();
  powerUp.stage?.open('chart');
  await expect.element(panel).toBeVisible();
  expect(themes.query()).toBeNull();
});

test('whoever comes back in the pictures has any name, and a description of their own while others add somebody', async () => {
  const { powerUp } = await openSelected();
  const cast = () => powerUp.page?.look?.cast;
  for (const name of ['Mo', 'Грета', 'Mo']) {
    await panel.getByRole('textbox', { name: 'Who comes back in them' }).fill(name);
    await userEvent.keyboard('{Enter}');
  }
  // The id comes from the name: "Mo" gives `mo`, a name in Cyrillic letters falls back to
  // `figure`, and the second "Mo" gets a number so that ids stay unique.
  expect(cast()?.map(({ id, description }) => [id, description])).toEqual([
    ['mo', 'Mo'],
    ['figure', 'Грета'],
    ['mo-2', 'Mo'],
  ]);
  await panel.getByRole('textbox', { name: 'Mo', exact: true }).fill('A small dog');
  // The new words for Mo are typed but not stored yet. Zoe is put in front, which moves Mo from
  // index 0 to 1; a field that wrote by its old index would overwrite her description.
  powerUp.change('setLook', { look: { cast: [{ id: 'zoe', description: 'A girl' }, ...(cast() ?? [])] } });
  await expect.element(panel.getByRole('textbox', { name: 'Zoe' })).toHaveValue('A girl');
  await userEvent.keyboard('{Tab}');
  expect(cast()?.map(({ description }) => description)).toEqual(['A girl', 'A small dog', 'Грета', 'Mo']);
});

test('a slider shows its values at once, and stores the last one as one step', async () => {
  const { powerUp, element } = await openSelected('photo');
  const before = powerUp.designData;
  const contrast = panel.getByRole('slider', { name: 'Contrast' }).element() as HTMLInputElement;
  contrast.focus();
  for (const value of ['20', '40']) {
    contrast.value = value;
    contrast.dispatchEvent(new Event('input', { bubbles: true }));
  }
  // The `input` events reach the drawing at once, while the stored design is still the one from
  // before.
  await expect.poll(() => powerUp.canvas.svg.querySelector('filter')?.outerHTML).toContain('slope="1.540"');
  expect(powerUp.designData).toBe(before);
  // `change` is what ends the gesture. The two values 20 and 40 leave one step with the last of
  // them, so a single undo restores the design; the brightness of 10 stays beside the new
  // contrast.
  contrast.dispatchEvent(new Event('change', { bubbles: true }));
  expect(element('photo')).toMatchObject({ adj: { b: 10, c: 40 } });
  QZ_ChangeManager.execUndo();
  expect(powerUp.designData).toBe(before);
});

test('a connector that is detached stays where it is, and one undo joins it again', async () => {
  const { element } = await openSelected('line');
  await panel.getByRole('button', { name: 'Detach' }).click();
  // The card ends at 40 + 400 = 440 and the photo begins at 500, which leaves a gap of 60. A
  // precision of -2 accepts a length less than 50 away from that, as the line also slants.
  expect(element('line')).toMatchObject({ w: expect.closeTo(60, -2) });
  expect(element('line')).not.toHaveProperty('from');
  QZ_ChangeManager.execUndo();
  expect(element('line')).toMatchObject({ from: 'card', to: 'photo' });
});

test('a border begins with a colour and a weight that suit it, in one step', async () => {
  const { element } = await openSelected('photo');
  await panel.getByRole('button', { name: 'Solid' }).click();
  expect(element('photo')).toMatchObject({ stroke: '#ffffff', sw: 4 });
  QZ_ChangeManager.execUndo();
  expect(element('photo')).not.toHaveProperty('stroke');
});

test('a code that phones may not read says so, and an empty text leaves it as it is', async () => {
  const { element } = await openSelected('code');
  await expect.element(panel.getByText('Low contrast: phones may not scan it.')).toBeVisible();
  // Going on to the next field is what takes the focus from this one, and the blank text is then
  // dropped in favour of the stored link.
  await panel.getByRole('textbox', { name: 'Link or text' }).fill(' ');
  // The colour is typed without its hash sign, which is added when it is stored.
  await panel.getByRole('textbox', { name: 'Colour' }).fill('111111');
  await userEvent.keyboard('{Enter}');
  expect(element('code')).toMatchObject({ data: 'https://quazel.example', color: '#111111' });
  await expect.poll(() => panel.getByText('Low contrast: phones may not scan it.').query()).toBeNull();
});

test('the rows of two who write them at once are both there, and a locked chart takes none', async () => {
  const { powerUp, element } = await openSelected('chart');
  const rows = panel.getByRole('textbox', { name: 'Data' });
  await rows.click();
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}Autumn, 3 kg');
  // Somebody else changes Spring from 1 to 10 while the typed row for Autumn is still unsaved.
  // Both have to survive when the Tab key leaves the field, and "3 kg" is read as 3.
  powerUp.change('applyProp', {
    ids: ['chart'],
    key: 'data',
    value: [
      { label: 'Spring', value: 10 },
      { label: 'Summer', value: 2 },
    ],
  });
  await userEvent.keyboard('{Tab}');
  const values = () => (element('chart') as ElementOf<'chart'>).data.map(({ label, value }) => `${label} ${value}`);
  expect(values()).toEqual(['Spring 10', 'Summer 2', 'Autumn 3']);
  await panel.getByRole('button', { name: 'Lock' }).click();
  await expect.element(panel.getByText('Unlock it to change it.')).toBeVisible();
  // A locked element keeps its controls on show, but an inert ancestor takes them out of reach of
  // pointer and keys.
  expect(rows.element().closest('[inert]')).not.toBeNull();
  await panel.getByRole('button', { name: 'Unlock' }).click();
  await expect.poll(() => rows.element().closest('[inert]')).toBeNull();
});

test('cells outlast being written, whatever stands in them', () => {
  // Each row holds something that a plain joining with commas would lose or change: a comma with
  // quotation marks, a leading equals or minus sign, blank cells, and a line break within a cell.
  const rows = [
    ['Name', 'Team, or "group"'],
    ['=Ada', '-5'],
    ['', ''],
    ['Two\nlines', 'x'],
  ];
  expect(readDataRows(writeRows(rows))).toEqual(rows);
  expect(writeRows([['Spring', '34']])).toBe('Spring, 34');
  // The comma before a space parts the cells here; the one between digits belongs to the number,
  // so "1,200" stays whole.
  expect(readDataRows('Spring, 1,200\nSummer, 2,350.50')).toEqual([
    ['Spring', '1,200'],
    ['Summer', '2,350.50'],
  ]);
  // With semicolons between the cells a comma can be the decimal sign.
  expect(readDataRows('Spring;5,5\nSummer;6,5')).toEqual([
    ['Spring', '5,5'],
    ['Summer', '6,5'],
  ]);
  // Tabs take precedence over the comma in "Summer, sunny", and the line break at the end adds no
  // blank row.
  expect(readDataRows('Spring\t34\nSummer, sunny\t58\n')).toEqual([
    ['Spring', '34'],
    ['Summer, sunny', '58'],
  ]);
});

// The soft shadow shrinks with the page: an offset of 8 and a blur of 24 on the large one become 2
// and 6 on the small one.
test.each([
  ['soft', { w: 1080, h: 1080 }, { x: 0, y: 8, blur: 24 }],
  ['soft', { w: 200, h: 300 }, { x: 0, y: 2, blur: 6 }],
  ['glow', { w: 1080, h: 1080 }, { blur: 28, color: '#ffd400' }],
  ['none', { w: 1080, h: 1080 }, undefined],
])('the shadow "%s" on a page of %o is %o', (kind, size, shadow) => {
  const preset = shadowPreset(kind, cleanEl({ type: 'shape', fill: 'none' }) as DesignElement, size);
  if (shadow) expect(preset).toMatchObject(shadow);
  else expect(preset).toBeUndefined();
});

test('each series has a colour of its own, and a further colour goes to charts that have fewer', async () => {
  const { element } = await openSelected('chart', 'trend');
  await panel.getByRole('textbox', { name: 'Colour 2', exact: true }).fill('#123456');
  await userEvent.keyboard('{Enter}');
  // The first chart stores no colours at the start, so just its second entry is compared. The
  // other one has a single colour, which must stay in front of the new one.
  expect(element('chart')).toHaveProperty('colors.1', '#123456');
  expect(element('trend')).toHaveProperty('colors', ['#1c7ce2', '#123456']);
});

test('the columns of a table are as wide as they are told', async () => {
  const { element } = await openSelected('prices');
  await panel.getByRole('textbox', { name: 'Column widths' }).fill('3, 1');
  await userEvent.keyboard('{Enter}');
  expect(element('prices')).toMatchObject({ widths: [3, 1] });
});

test('a radius for several is one for pictures too', async () => {
  // A picture without a mask counts as having corners, so the radius is offered for the card and
  // the photo together.
  const { element } = await openSelected('card', 'photo');
  await panel.getByRole('spinbutton', { name: 'Corner radius' }).fill('24');
  await userEvent.keyboard('{Enter}');
  expect(['card', 'photo'].map((id) => Reflect.get(element(id), 'radius'))).toEqual([24, 24]);
});
