import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { GanttChart } from '#contract/powerups/gantt.ts';
import type { Timeline } from '#contract/powerups/timeline.ts';
import { boxOf } from './harness/box-of.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';

/** The time at which the test begins: it may last until after midnight. */
const today = Date.now();
const day = (fromToday: number) => `${new Date(today + fromToday * 86_400_000).toISOString().slice(0, 10)}T00:00:00.000Z`;
const task = (title: string, start: number, end: number, ...names: string[]) => ({
  id: title,
  title,
  startDate: day(start),
  endDate: day(end),
  priority: 'medium',
  assignees: names.map((name) => ({ name })),
});
const chart: GanttChart = {
  columns: [
    {
      id: 'a',
      title: 'Research',
      color: '#1c7ce2',
      cards: [task('Interviews', -9, -1, 'Grace Okafor'), task('Findings', 0, 2, 'Li Wei', 'Sam Roy')],
    },
    { id: 'b', title: 'Design', color: '#e08a1e', cards: [task('Checkout flow', 3, 16), task('Prototype', 12, 24, 'Li Wei')] },
  ],
  settings: { boardTitle: 'Checkout' },
};
const history: Timeline = {
  events: [
    { id: 'a', title: 'First shop', date: '2019', description: 'Two people and a garage.' },
    { id: 'b', title: 'Mobile app', date: '2023-06' },
  ],
  settings: { boardTitle: 'Our story' },
};
const stored = (type: string, name: string, document: object) => `<component type="${type}" eid="k" cid="k" x="20" y="60" w="1000" h="480">
  <settings><property name="${name}" type="String">${encodeDocument(document)}</property></settings></component>`;

const inside = (window: Page) => window.locator('.powerup');
const button = (window: Page, name: string) => window.getByRole('button', { name, exact: true }).first();

async function enter(window: Page): Promise<void> {
  await window.setViewportSize({ width: 1640, height: 860 });
  await inside(window).waitFor();
  await window.locator('#k').dblclick();
}

test('two people, 20 hours apart, plan in one Gantt chart and see the same days', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [stored('QZ_GanttChart_ID', 'ganttData', chart)]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  for (const [window, timezoneId] of [
    [one, 'Pacific/Auckland'],
    [two, 'America/Los_Angeles'],
  ] as const) {
    await (await window.context().newCDPSession(window)).send('Emulation.setTimezoneOverride', { timezoneId });
    await enter(window);
  }
  await photograph(one, 'gantt');
  const daysOf = (window: Page) => inside(window).locator('.gantt-task[data-id="Checkout flow"] > .gantt-cell').allTextContents();
  const named = (fromToday: number) =>
    new Date(day(fromToday)).toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' });
  const bar = inside(one).locator('.gantt-bar[data-id="Checkout flow"]');
  await pull(one, bar, (2 * (await boxOf(bar)).width) / 14, 0);
  for (const window of [one, two]) await expect.poll(() => daysOf(window)).toEqual([named(5), named(18), '']);
  await expect.poll(() => one.getByRole('dialog').count()).toBe(0);

  const row = inside(one).locator('.gantt-task[data-id=Prototype] > h3');
  await pull(one, row, 0, -4.4 * (await boxOf(row.locator('..'))).height);
  await expect.poll(() => inside(two).getByRole('region', { name: 'Research' }).locator('h3').allTextContents()).toContain('Prototype');

  await inside(one).getByRole('button', { name: 'Colour of Design' }).click();
  await one.getByRole('dialog', { name: 'Group colour' }).waitFor();
  await photograph(one, 'gantt-colour');
  await one.keyboard.press('Escape');
  await inside(one).getByRole('button', { name: 'Day', exact: true }).click();
  await inside(one).getByRole('button', { name: 'Assign' }).first().click();
  await photograph(one, 'gantt-day');
  await one.keyboard.press('Escape');
  await inside(one).getByRole('button', { name: 'Month', exact: true }).click();
  await bar.click();
  await one.getByText(`Start: ${named(5)}`).waitFor();
  await photograph(one, 'gantt-dialog');
  await one.keyboard.press('Escape');

  await one.getByRole('complementary').getByRole('button', { name: 'Export', exact: true }).click();
  await one.getByRole('menuitem', { name: 'CSV' }).click();
  const exported = () => readFile(join(app.profileFolder, 'downloads', 'gantt_export.csv'), 'utf8');
  await expect.poll(exported).toContain(`Checkout flow,Design,${day(5).slice(0, 10)},${day(18).slice(0, 10)},medium,`);
});

test('a new event of a timeline gets a cover from the library, which the viewer shows', async () => {
  const app = await shareApplication();
  const { editor } = await openProject(app, [stored('QZ_Timeline_ID', 'timelineData', history)]);
  await enter(editor);
  await inside(editor).getByRole('button', { name: 'Add event' }).click();
  await editor.getByRole('textbox', { name: 'Title' }).fill('New checkout');
  await editor.getByRole('group', { name: 'Cover' }).getByRole('button', { name: 'Image' }).click();
  const [chooser] = await Promise.all([editor.waitForEvent('filechooser'), button(editor, 'Upload').click()]);
  const buffer = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#7fb7a4' } })
    .png()
    .toBuffer();
  await chooser.setFiles({ name: 'green.png', mimeType: 'image/png', buffer });
  await button(editor, 'View cover').waitFor();
  await photograph(editor, 'timeline-dialog');
  await button(editor, 'Done').click();
  await expect.poll(() => inside(editor).locator('h3').allTextContents()).toEqual(['First shop', 'Mobile app', 'New checkout']);
  await photograph(editor, 'timeline');
  await inside(editor).getByRole('button', { name: 'View cover' }).click();
  await editor.getByRole('dialog', { name: 'Picture viewer' }).getByText('New checkout').waitFor();
  await editor.keyboard.press('Escape');
  for (const name of ['Vertical', 'Transparent']) await button(editor, name).click();
  await editor.locator('.timeline:not([data-theme])').waitFor();
  await inside(editor).getByRole('searchbox').fill('garage');
  await photograph(editor, 'timeline-vertical');
  await button(editor, 'Dark').click();
  await inside(editor).getByText('First shop').click();
  await button(editor, 'Edit').waitFor();
  await photograph(editor, 'timeline-view');
});

async function pull({ mouse }: Page, from: Locator, dx: number, dy: number): Promise<void> {
  const { x, y, width, height } = await boxOf(from);
  await mouse.move(x + width / 2, y + height / 2);
  await mouse.down();
  await mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 10 });
  await mouse.up();
}
