/*
 * Opens the design editor in a browser and checks what pasted text turns into and where a newly
 * begun text ends up. The tests store a design of one 800 by 400 page, open it and drive it with
 * made-up paste events or with keys and clicks, then read the page's elements back. Charts and
 * tables that are refilled change within the paste itself, so they can be checked at once, while a
 * new table waits for its fonts and has to be polled for.
 */
import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { type DesignElement, designForm } from '#contract/powerups/design.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { whenFonts } from './drawing/text/fonts.ts';
import { boxOfElement } from './free-point.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

async function openDesign(...els: object[]) {
  const opened = await showDesign(...els);
  opened.powerUp.presence.enter();
  // The stage comes some time after entering. Without this wait, the optional calls on it in the
  // tests would be skipped without an error.
  await expect.poll(() => opened.powerUp.stage).toBeTruthy();
  return opened;
}

/**
 * Opens the design without entering it, for tests that press keys right after entering. The
 * elements come from a function, so that each call reads the current page and can be polled.
 */
async function showDesign(...els: object[]) {
  const data = designForm.write({ pages: [{ id: 'p', w: 800, h: 400, bg: '#ffffff', els }] } as never);
  const { powerUp, inside } = await openPowerUp<QZ_Design_ID>(storedPowerUp('QZ_Design_ID', 'designData', data, { w: 800, h: 428 }));
  return { powerUp, inside, elements: () => powerUp.page?.els as DesignElement[] };
}

test('each word of copied cells shows, however wide its letters are', async () => {
  const { powerUp, inside } = await openDesign();
  const long = 'Whatever people have said of it in the long and warm summer of last year';
  pasteText(powerUp, `Name\tWWW MMM\tWhy\nMaximilian Wagner-Mommsen\tWWWWW\t${long}\nAl\tIt\tSo`);
  await expect.poll(() => inside.element().querySelector('svg [data-id] text')).toBeTruthy();
  // Until these have come, the narrower ones of the window stand in for them.
  await whenFonts(
    [400, 700].map((weight) => ({ font: 'Inter', weight })),
    60_000,
  );
  for (let count = 0; count < 3; count++) await nextFrame();
  // A long cell may be drawn as several pieces, so they are joined with spaces before whole
  // phrases are looked for.
  const words = [...inside.element().querySelectorAll('svg [data-id] text')].map(({ textContent }) => textContent).join(' ');
  expect(words).not.toContain('…');
  for (const text of ['Name', 'WWW MMM', 'Maximilian Wagner-Mommsen', 'WWWWW', long]) expect(words).toContain(text);
});

test('copied cells go into the chart that is selected, and beside it they become a table', async () => {
  const data = [{ label: 'Spring', value: 1 }];
  const { powerUp, elements } = await openDesign({ id: 'chart', type: 'chart', kind: 'column', x: 40, y: 40, w: 300, h: 200, data });
  const paste = (ids: string[]) => {
    powerUp.stage?.selection.select(ids);
    pasteText(powerUp, 'Month\tOrders\tRevenue\nMay\t1,204\t€14,210.50\nJune\t1,310\t€15,882.00\n');
  };
  paste(['chart']);
  // The head gives the names of the series, its first cell is left out, and the figures become
  // numbers: €14,210.50 is held as 14210.5.
  expect(elements()).toMatchObject([
    {
      series: ['Orders', 'Revenue'],
      data: [
        { label: 'May', value: [1204, 14210.5] },
        { label: 'June', value: [1310, 15882] },
      ],
    },
  ]);
  // With nothing selected the cells become a second element. Comparing the third cell of each row
  // shows that a table keeps the figures as they were written.
  paste([]);
  await expect
    .poll(() => elements()[1])
    .toMatchObject({ type: 'table', rows: [{ 2: 'Revenue' }, { 2: '€14,210.50' }, { 2: '€15,882.00' }] });
});

test('copied cells leave the words in the middle of a page free', async () => {
  // Covers 200 to 600 across and 160 to 240 down, which includes the middle of the page at 400,
  // 200.
  const heading = { id: 'heading', type: 'text', text: 'What we have sold', size: 40, x: 200, y: 160, w: 400, h: 80 };
  const { powerUp, elements } = await openDesign(heading);
  pasteText(powerUp, 'Lisbon\t1,204\nPorto\t980');
  await expect.poll(() => elements()[1]?.type).toBe('table');
  const [words, table] = elements().map(boxOfElement) as [Box, Box];
  expect([table.y >= 0 && table.y + table.height <= 400, areOverlapping(words, table)]).toEqual([true, false]);
});

test('copied cells fill a table that has the words of a sample, or their head; what else was pasted stays beside them', async () => {
  const { powerUp, elements } = await openDesign();
  await powerUp.addFromPalette('table');
  const rowsOf = () => elements().map((each) => Reflect.get(each, 'rows')?.flat().join(' ') ?? Reflect.get(each, 'text'));
  pasteText(powerUp, 'Name\tTown\nAda\tUlm');
  expect(rowsOf()).toEqual(['Name Town Ada Ulm']);
  // Has the head of the table that is there, so its rows are replaced. Bread and Rolls below match
  // neither a sample nor that head, and make a second table.
  pasteText(powerUp, 'Name\tTown\nAda\tBonn');
  expect(rowsOf()).toEqual(['Name Town Ada Bonn']);
  pasteText(powerUp, 'Bread\t12\nRolls\t34');
  await expect.poll(rowsOf).toEqual(['Name Town Ada Bonn', 'Bread 12 Rolls 34']);
  for (const text of ['Open at six', 'Closed on Mondays']) pasteText(powerUp, text);
  const boxes = elements().map(boxOfElement);
  expect(boxes).toHaveLength(4);
  expect(boxes.filter((box) => boxes.some((other) => other !== box && areOverlapping(box, other)))).toEqual([]);
});

const pasteText = (powerUp: QZ_Design_ID, text: string) => {
  powerUp.stage?.focus();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
};

test.each([
  { text: 'Lisbon\t1,204\nPorto\t980', unit: undefined },
  { text: 'Lisbon\t34%\nPorto\t66%', unit: '%' },
  { text: 'Search\t50\nFriends\t50', unit: '%' },
])('figures in the place of a sample in percent have the unit $unit', async ({ text, unit }) => {
  const { powerUp, elements } = await openDesign();
  await powerUp.addFromPalette('chart-bar');
  // Makes sure that the sample starts in percent; otherwise a missing unit at the end would prove
  // nothing.
  expect(elements()).toMatchObject([{ type: 'chart', unit: '%' }]);
  pasteText(powerUp, text);
  expect([Reflect.get(elements()[0] ?? {}, 'data')?.length, Reflect.get(elements()[0] ?? {}, 'unit')]).toEqual([2, unit]);
});

/**
 * Lies under the first press of the test below, at 100, 100, but ends before the second one at 600
 * across.
 */
const photo = { id: 'photo', type: 'image', x: 0, y: 0, w: 500, h: 300 };

test('a press on a text that was just begun leaves nothing of the words that it came with', async () => {
  const { powerUp, elements } = await showDesign();
  powerUp.presence.enter();
  await userEvent.keyboard('t');
  const field = await vi.waitUntil(() => document.querySelector('.stage-words:focus'));
  await userEvent.click(field);
  await userEvent.keyboard('Our year{Escape}');
  expect(elements()).toMatchObject([{ text: 'Our year' }]);
});

test.each([[], [photo]])('a text that was just begun is written where one presses next, over %j', async (...others) => {
  const { powerUp, inside, elements } = await showDesign(...others);
  // What is pressed waits for the stage.
  powerUp.presence.enter();
  await userEvent.keyboard('t');
  await userEvent.click(inside, { position: { x: 100, y: 100 } });
  await userEvent.keyboard('Our year');
  await userEvent.click(inside, { position: { x: 600, y: 350 } });
  // The last press leaves it there, and selects nothing.
  await expect.poll(() => [elements().length, powerUp.stage?.selection.ids]).toEqual([others.length + 1, []]);
  const title = elements().at(-1);
  expect(title).toMatchObject({ text: 'Our year', x: 100 });
  // The design is 428 high and its page 400. The press at 100 is expected 28 higher on the page,
  // at 72, and the text has its middle there, give or take rounding.
  expect(Math.abs((title?.y ?? 0) + (title?.h ?? 0) / 2 - 72)).toBeLessThan(3);
});
