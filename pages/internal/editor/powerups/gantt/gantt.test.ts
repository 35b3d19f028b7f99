import '#styles/index.css';
import { render } from 'lit';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { dayNumber, storedDay } from '#contract/powerups/days.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { type GanttChart, type GanttSettings, type Task, type TaskGroup, taskDatesOf, taskSpan } from '#contract/powerups/gantt.ts';
import { findCard } from '#contract/powerups/lists.ts';
import { SheetStage } from '#editor/canvas/sheets/SheetStage.ts';
import { pageSheet } from '#editor/canvas/sheets/sheets.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { showDay } from '../planning/days.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';
import { Scale } from './Scale.ts';

const today = dayNumber(new Date());
const task = (id: string, start = 0, end = 4): Task => ({
  id,
  title: `Task ${id}`,
  ...taskDatesOf({ start: today + start, end: today + end }),
});
const sample = (settings: GanttSettings = {}): GanttChart => ({
  columns: [
    { id: 'plan', title: 'Plan', cards: [task('a'), task('b', 2, 9)] },
    { id: 'ship', title: 'Ship', cards: [task('c')] },
  ],
  settings,
});

async function open(chart = sample(), role: 'Owner' | 'Reviewer' = 'Owner') {
  const stored = storedPowerUp('QZ_GanttChart_ID', 'ganttData', encodeDocument(chart), { w: 900, h: 440 });
  const { powerUp: gantt, all, ...opened } = await openPowerUp<QZ_GanttChart_ID>(stored, role);
  if (role === 'Owner') gantt.openEditor();
  const find = (id: string) => findCard(gantt.document as GanttChart, id)?.card;
  /** Counted from today. */
  const days = (id: string) => Object.values(taskSpan(find(id) as Task) ?? {}).map((day) => day - today);
  const ids = (selector: string) => all(selector).map(({ dataset }) => dataset.id);
  const order = () => gantt.document?.columns.map(({ title, cards }) => [title, ...cards.map(({ id }) => id)].join(' '));
  /** Presses, moves to the right, and answers what lets go. */
  const hold = (selector: string, dx: number) => {
    const [element] = all(selector);
    const { left } = gantt.ground.getBoundingClientRect();
    const point = (type: string, x: number) => element?.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: left + x }));
    point('pointerdown', 500);
    point('pointermove', 500 + dx);
    return () => point('pointerup', 500 + dx);
  };
  return { ...opened, gantt, all, find, days, ids, order, hold };
}

test.each([
  ['day', 32],
  ['week', 14],
  ['month', 4],
] as const)('in the %s view a bar is moved and stretched by whole days, each as one step', async (viewMode, dayWidth) => {
  const { editor, all, find, days, hold } = await open(sample({ viewMode }));
  expect([all('.gantt-bar')[0]?.offsetWidth, all('[data-weekend]').length > 0]).toEqual([5 * dayWidth, viewMode === 'day']);
  const pulls = [
    ['', 3.2, [3, 7]],
    ['> [data-grip=end]', 2, [3, 9]],
    ['> [data-grip=start]', 20, [9, 9]],
  ] as const;
  for (const [grip, by, span] of pulls) {
    hold(`.gantt-bar[data-id=a] ${grip}`, by * dayWidth)();
    await expect.poll(() => days('a')).toEqual(span);
  }
  expect([find('a')?.dueDate, editor.page?.undo.length, document.querySelector('dialog')]).toEqual([storedDay(today + 9), 3, null]);
  QZ_ChangeManager.execUndo();
  await expect.poll(() => all('.gantt-bar')[0]?.offsetWidth).toBe(7 * dayWidth);
});

test('the name of each month has room, however few of its days are on the scale', () => {
  const days = dayNumber(new Date('2027-01-02T00:00'));
  const heads = (mode: string, start = days) => {
    const holder = document.createElement('div');
    render(new Scale(mode, [{ start, end: start + 60 }], start).drawHeader(0, 900), holder);
    return [...holder.querySelectorAll('.gantt-upper b')].slice(0, 2).map(({ textContent }) => textContent);
  };
  expect([heads('day'), heads('week'), heads('week', days + 1)]).toEqual([
    ['Dec', 'January 2027'],
    ['Dec', 'January 2027'],
    ['Dec', 'January 2027'],
  ]);
});

test('a bar of a chart that stands on end at half its size follows the pointer down', async () => {
  const { editor, gantt, all, days } = await open(sample({ viewMode: 'day' }));
  editor.zoomTo(0.5);
  gantt.eangle = 90;
  await expect.poll(() => gantt.ground.getBoundingClientRect().width).toBe(gantt.height / 2);
  const point = (type: string, clientY: number) =>
    all('.gantt-bar')[0]?.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: 300, clientY }));
  for (const [type, clientY] of Object.entries({ pointerdown: 200, pointermove: 200 + 2 * 16, pointerup: 200 + 2 * 16 }))
    point(type, clientY);
  await expect.poll(() => days('a')).toEqual([2, 6]);
});

test('a drag outlasts a co-editor’s change that widens the scale, and Escape gives one up', async () => {
  const { gantt, days, ids, hold } = await open();
  const release = hold('.gantt-bar[data-id=a]', 28);
  const theirs = sample();
  theirs.columns[0]?.cards.unshift(task('early', -60, -50));
  gantt.ganttData = encodeDocument(theirs);
  await expect.poll(() => ids('.gantt-task')).toContain('early');
  release();
  await expect.poll(() => [days('a'), days('early')].flat()).toEqual([2, 6, -60, -50]);

  const late = hold('.gantt-bar[data-id=b]', 70);
  await userEvent.keyboard('{Escape}');
  late();
  gantt.change('setgroupcolor', { groupId: 'plan', color: '#112233' });
  await expect.poll(() => gantt.document?.columns[0]?.color).toBe('#112233');
  expect([days('b'), gantt.presence.isEntered]).toEqual([[2, 9], true]);
});

test('groups are added, named, ordered and deleted, and Enter goes on to the next task', async () => {
  const { gantt, inside, order } = await open();
  await inside.getByRole('button', { name: 'Add group' }).click();
  await userEvent.keyboard('Later{Enter}');
  await inside.getByRole('button', { name: 'Add task' }).last().click();
  await userEvent.keyboard(' Tidy up {Enter}Sweep{Enter}{Enter}');
  await inside.getByRole('button', { name: 'More for Later' }).click();
  await page.getByRole('menuitem', { name: 'Move up' }).click();
  await expect
    .poll(() => gantt.document?.columns[1]?.cards)
    .toMatchObject([
      {
        title: 'Tidy up',
        startDate: storedDay(today),
        endDate: storedDay(today + 7),
        dueDate: storedDay(today + 7),
        progress: 0,
        priority: 'medium',
      },
      { title: 'Sweep' },
    ]);
  await inside.getByRole('button', { name: 'More for Plan' }).click();
  await page.getByRole('menuitem', { name: 'Delete group' }).click();
  await page.getByRole('alertdialog', { name: 'Delete "Plan" and its 2 task(s)?' }).getByRole('button', { name: 'OK' }).click();
  await expect.poll(order).toEqual([expect.stringMatching(/^Later /), 'Ship c']);
});

test('with the mouse a task goes into another group and a bar to another day, and neither opens the dialog', async () => {
  const { gantt, all, days, order } = await open();
  const [first, , last] = all('.gantt-task') as [HTMLElement, HTMLElement, HTMLElement];
  const title = { x: 60, y: 6 };
  await userEvent.dragAndDrop(first, last, { sourcePosition: title, targetPosition: title });
  await expect.poll(order).toEqual(['Plan b', 'Ship a c']);
  const [bar] = all('.gantt-bar[data-id=a]') as [HTMLElement];
  await userEvent.dragAndDrop(bar, gantt.ground, { sourcePosition: { x: 20, y: 8 }, targetPosition: { x: 600, y: 300 } });
  await expect.poll(() => days('a')[0]).toBeGreaterThan(3);
  expect(document.querySelector('dialog')).toBeNull();
});

test('a group is coloured from its swatch, and from the toolbar while it is selected', async () => {
  const { gantt, inside } = await open();
  const type = async (hex: string) => {
    await page.getByRole('dialog', { name: 'Group colour' }).getByRole('textbox').first().fill(hex);
    await userEvent.keyboard('{Enter}{Escape}');
  };
  await inside.getByRole('button', { name: 'Colour of Ship' }).click();
  await type('AA0000');
  await inside.getByRole('heading', { name: 'Plan' }).click();
  await page.getByRole('toolbar').getByRole('button', { name: 'Group colour' }).click();
  await type('00AA00');
  await expect.poll(() => gantt.document?.columns.map(({ color }) => color)).toEqual(['#00aa00', '#aa0000']);
});

test('folding and searching keep each bar beside its row, and only folding changes the automatic size', async () => {
  const chart = sample();
  chart.columns[0]?.cards.push(task('d'), task('e'));
  const { gantt, inside, all, ids } = await open(chart);
  const middles = (selector: string) => all(selector).map((each) => each.getBoundingClientRect().top + each.offsetHeight / 2);
  gantt.autoSize = true;
  await expect.poll(() => gantt.height).toBe(80 + 10 * 36);
  await userEvent.keyboard('{Control>}f{/Control}K C');
  await expect.poll(() => [ids('.gantt-task'), ids('.gantt-bar'), ids('.gantt-group')]).toEqual([['c'], ['c'], ['plan', 'ship']]);
  expect([middles('.gantt-bar'), gantt.height]).toEqual([middles('.gantt-task'), 440]);
  await userEvent.keyboard('{Escape}');
  await inside.getByRole('button', { name: 'Tasks of Plan' }).click();
  await expect.poll(() => [ids('.gantt-task'), gantt.height, gantt.width]).toEqual([['c'], 300, 900]);
  expect([middles('.gantt-bar'), gantt.document]).toEqual([middles('.gantt-task'), chart]);
});

test('the title, the list’s width, a date, members, the order and deleting, in the list', async () => {
  const { gantt, inside, find, order, hold } = await open(sample({ boardTitle: 'Mine' }));
  await inside.getByText('Mine').dblClick();
  await userEvent.keyboard('  {Enter}');
  hold('.gantt-edge', 900)();
  await expect.poll(() => gantt.document?.settings).toEqual({ boardTitle: 'Gantt Chart', leftPanelWidth: 600 });
  await inside.getByRole('button', { name: /^End/ }).first().click();
  await userEvent.keyboard('{ArrowRight}{Enter}');
  await inside.getByRole('button', { name: 'Assign' }).first().click();
  await userEvent.keyboard('nobody');
  expect(document.querySelector('[role=checkbox]')).toBeNull();
  await page.getByRole('searchbox', { name: 'Search members...' }).fill(' ADA@');
  await page.getByRole('checkbox', { name: 'Ada Byron' }).click();
  await userEvent.keyboard('{Delete}{Escape}');
  await expect
    .poll(() => find('a'))
    .toMatchObject({ endDate: storedDay(today + 5), assignees: [{ id: 'ada@example.com', name: 'Ada Byron' }] });
  await inside.getByRole('heading', { name: 'Task b' }).click();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  await expect.poll(order).toEqual(['Plan a', 'Ship b c']);
  await userEvent.keyboard('{Delete}');
  await expect.poll(order).toEqual(['Plan a', 'Ship c']);
});

test('the dialog edits days, priority and comments, shows markup as text, and steps into the next group', async () => {
  const chart = sample();
  Object.assign(chart.columns[0]?.cards[1] ?? {}, { priority: 'medium', description: '<u>so</u> **bold**' });
  const { all, find, days } = await open(chart);
  all('.gantt-bar')[1]?.click();
  const dialog = page.getByRole('dialog', { name: 'Task' });
  await expect.element(dialog.getByText('<u>so</u> bold')).toBeVisible();
  await dialog.getByText(`Start: ${showDay(today + 2, 'MMM d, yy')}`).click();
  await userEvent.keyboard('{ArrowLeft}{Enter}');
  await dialog.getByRole('button', { name: 'Priority' }).click();
  await page.getByText('No priority').click();
  await dialog.getByRole('textbox', { name: 'Comment' }).fill('Soon');
  await userEvent.keyboard('{Enter}');
  await expect.element(dialog.getByText('Just now')).toBeVisible();
  expect([days('b'), find('b')]).toMatchObject([[1, 9], { priority: null, comments: [{ id: expect.stringMatching(/^comment_\d+$/) }] }]);
  await dialog.getByRole('button', { name: 'Next task' }).click();
  await expect.element(dialog.getByText('in Ship')).toBeVisible();
});

test('a Reviewer folds, changes the scale and reads tasks, and stores nothing', async () => {
  const { gantt, inside, all, hold } = await open(sample(), 'Reviewer');
  await inside.getByRole('button', { name: 'Day', exact: true }).click();
  await expect.poll(() => all('.gantt-bar')[0]?.offsetWidth).toBe(160);
  expect(all('.gantt-add, .gantt-task button, [data-grip], .gantt-edge')).toEqual([]);
  await inside.getByRole('heading', { name: 'Task a' }).click();
  await userEvent.keyboard('{Delete}');
  hold('.gantt-bar', 64)();
  all('.gantt-bar')[0]?.click();
  await expect.element(page.getByText('No description')).toBeVisible();
  expect(gantt.document).toEqual(sample());
});

test('a long chart with a mistyped year draws what is near, and the rest when it is scrolled to', async () => {
  const cards = [{ id: 'odd', startDate: '1027-01-01' }, ...Array.from({ length: 300 }, (_, index) => task(String(index)))];
  const { gantt, all, ids } = await open({ columns: [{ id: 'all', cards }], settings: { viewMode: 'day' } });
  await expect.poll(() => all('.gantt-lower > [data-today]')).toHaveLength(1);
  expect(all('.gantt-day, .gantt-bar').length).toBeLessThan(150);
  all('.gantt-scroll')[0]?.scrollBy(0, 20_000);
  await expect.poll(() => ids('.gantt-bar')).toContain('299');
  gantt.autoSize = true;
  await expect.poll(() => gantt.width).toBe(30_000);
});

test('the AI’s answer replaces the groups and keeps the settings that it does not name', async () => {
  const { gantt, all } = await open(sample({ theme: 'dark', boardTitle: 'Mine' }));
  gantt.sendGenText({ data: { generatedtext: { columns: [{ title: 'New' }], settings: { leftPanelWidth: 250 } } } });
  await expect.poll(() => all('.gantt-list')[0]?.offsetWidth).toBe(250);
  expect([all('.gantt')[0]?.dataset.theme, gantt.getLayerLabel(), gantt.tempTitle]).toEqual(['dark', 'Mine', '']);
});

test('a chart as high as all its rows draws those that the window shows, and others when the canvas goes there', async () => {
  const { editor, gantt, ids } = await open({
    columns: [{ id: 'all', cards: Array.from({ length: 300 }, (_, index) => task(String(index))) }],
    settings: {},
  });
  gantt.autoSize = true;
  await expect.poll(() => gantt.height).toBe(80 + 303 * 36);
  const goToEnd = () => {
    // The page follows the size of what lies on it a little later.
    editor.showBox({ x: 0, y: gantt.height - 400, width: 900, height: 400 });
    return ids('.gantt-bar');
  };
  await expect.poll(goToEnd).toContain('299');
  expect(ids('.gantt-bar').length).toBeLessThan(150);
});

test('a bar that is held at the edge scrolls the scale, and goes along', async () => {
  const { all, days, hold } = await open({ columns: [{ id: 'all', cards: [task('a'), task('far', 200, 201)] }], settings: {} });
  const release = hold('.gantt-bar[data-id=a]', 399);
  await expect.poll(() => all('.gantt-scroll')[0]?.scrollLeft).toBeGreaterThan(20 * 14);
  release();
  await expect.poll(() => days('a')[0]).toBeGreaterThan(28 + 15);
});

test('a chart that was deleted comes back with the days that were in view', async () => {
  const { gantt, all } = await open({ columns: [{ id: 'all', cards: [task('a', 0, 200)] }], settings: {} });
  const scrolled = () => all('.gantt-scroll')[0]?.scrollLeft;
  all('.gantt-scroll')[0]?.scrollTo({ left: 900 });
  await expect.poll(() => gantt.view.place.left).toBe(900);
  QZ_ChangeManager.edit([gantt], () => gantt.onPage?.removeComponent(gantt.eid));
  expect(gantt.onPage).toBeNull();
  QZ_ChangeManager.execUndo();
  await expect.poll(scrolled).toBe(900);
});

test('a picture shows what the window does: the folded groups, and the days that the user has scrolled to', async () => {
  const { editor, gantt, all } = await open({
    ...sample(),
    columns: [{ ...sample().columns[0], cards: [task('a', 0, 200)] } as TaskGroup],
  });
  const scroller = all('.gantt-scroll')[0] as HTMLElement;
  scroller.scrollLeft = 900;
  gantt.view.toggle('plan');
  await expect.poll(() => all('.gantt-task').length).toBe(0);
  const stage = new SheetStage(editor, await pageSheet(editor, editor.page as QZ_Page));
  onTestFinished(() => stage.remove());
  await stage.show(document.body);
  expect(stage.element.querySelector('.gantt-task')).toBeNull();
  expect(stage.element.querySelector('.gantt-scroll')?.scrollLeft).toBe(900);
});
