/*
 * Runs the calendar in a real browser and checks both what it draws and what its document holds.
 * Each test starts with `open`, which stores a calendar as a power-up, opens its editor and
 * returns helpers to press buttons and read events. Most checks poll, because drawing and storing
 * follow an action with a delay. The length of the page's undo list shows how many steps the
 * actions have cost.
 */
import '#styles/index.css';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { storeUnfinished } from '#common/unfinished.ts';
import type { CalendarEvent, CalendarSettings } from '#contract/powerups/calendar.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { SheetStage } from '#editor/canvas/sheets/SheetStage.ts';
import { pageSheet } from '#editor/canvas/sheets/sheets.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { pullBy } from '#editor/testing/pull-by.ts';
import { QZ_Calendar_IDSettings } from './panels.ts';
import type { QZ_Calendar_ID } from './QZ_Calendar_ID.ts';

/**
 * A time without an offset is read as local and stored as UTC, so the expectations hold in every
 * time zone.
 */
const at = (text: string) => new Date(`2026-03-${text}`).toISOString();
const event = (id: string, start: string, end: string, more?: Partial<CalendarEvent>) => ({
  id,
  title: id,
  start: at(start),
  end: at(end),
  ...more,
});
/**
 * One timed event and one over whole days, whose end counts: the trip shows on the 10th, 11th and
 * 12th.
 */
const sample = [event('Review', '04T10:30', '04T12:00'), event('Trip', '10T00:00', '12T00:00', { allDay: true })];

async function open(events: CalendarEvent[] = sample, more: CalendarSettings = {}, role?: 'Reviewer') {
  // Starting from the first event opens the samples in March 2026, whatever today is.
  const calendarData = { events, settings: { startFrom: 'firstEvent', ...more } };
  const component = storedPowerUp('QZ_Calendar_ID', 'calendarData', encodeDocument(calendarData), { w: 880, h: 600 });
  const opened = await openPowerUp<QZ_Calendar_ID>(component, role);
  const { powerUp: calendar, inside, all } = opened;
  calendar.openEditor();
  const press = (name: string) => inside.getByRole('button', { name, exact: true }).click();
  // A negative index counts from the end, so -1 is the event added last.
  const stored = (index: number) => calendar.document?.events.at(index);
  // An event over several days is drawn in each of their cells. `slice(8)` leaves the day:
  // 2026-03-10 gives 10.
  const daysOf = (id: string) => all(`[data-date]:has([data-id="${id}"])`).map(({ dataset }) => dataset.date?.slice(8));
  return { ...opened, calendar, press, stored, daysOf };
}

/**
 * Without `exact` the name would also match the "New event" dialog, since names match by part and
 * without regard to case.
 */
const dialog = page.getByRole('dialog', { name: 'Event', exact: true });
const quickAdd = page.getByRole('dialog', { name: 'New event' });
const pressInDialog = (name: string) => dialog.getByRole('button', { name, exact: true }).first().click();

// March 1, 2026 is a Sunday. Weeks from Sunday begin the grid there; weeks from Monday begin it
// six days earlier. Either way it has six weeks, 42 days.
test.each([
  [0, '2026-03-01'],
  [1, '2026-02-23'],
])('with weeks from day %i the month begins on %s', async (weekStartsOn, first) => {
  const { all, daysOf } = await open(sample, { weekStartsOn });
  expect([all('.calendar-day').length, all('.calendar-day')[0]?.dataset.date, daysOf('Trip')]).toEqual([42, first, ['10', '11', '12']]);
});

test('each view names its period and steps through it, and the view is one undo step', async () => {
  // The first event puts the period on Wednesday, March 4. "Previous" in the week view goes seven
  // days back, to February 25, and that is the day which the day view then shows.
  const { editor, calendar, inside, all, press } = await open();
  const period = () => all('h2')[0]?.textContent;
  await press('Week');
  await press('Previous');
  await expect.poll(period).toBe('February 2026');
  await press('Day');
  await expect.poll(period).toBe('Wednesday, 25 February 2026');
  await press('Year');
  await press('Next');
  await expect.poll(period).toBe('2027');
  await press('April');
  // Four steps: Week, Day, Year, and the month that pressing April opens. Leafing adds none, since
  // dates are not stored.
  await expect.poll(() => [period(), calendar.calendarView, editor.page?.undo.length]).toEqual(['April 2027', 'month', 4]);
  // Undo brings back the year view but not the date, which stays in April 2027. So the title is
  // 2027, and "Previous" leads to 2026.
  QZ_ChangeManager.execUndo();
  await expect.poll(period).toBe('2027');
  await press('Previous');
  await expect.poll(period).toBe('2026');
  await press('March');
  await press('Agenda');
  await expect.element(inside.getByRole('button', { name: '10:30 – 12:00 Review' })).toBeVisible();
});

test('hours show an event over midnight in both days, and overlapping ones side by side', async () => {
  // An hour is 48 pixels high. Night starts at 22 × 48 = 1056 and has two hours, 96 pixels, on its
  // first day, then 23 hours, 1104 pixels, from the top of the next.
  const events = [event('Night', '02T22:00', '03T23:00'), event('Late', '04T22:30', '05T00:00'), event('Short', '04T23:00', '04T23:10')];
  const { all, press } = await open(events);
  await press('Week');
  const places = () =>
    all('.calendar-event').map(({ title, style }) => `${title} ${style.top} ${style.height} ${style.getPropertyValue('--lanes')}`);
  // Ten minutes would be 8 pixels, but Short gets 20. Late and Short overlap, so both count two
  // lanes.
  await expect.poll(places).toEqual(['Night 1056px 96px 1', 'Night 0px 1104px 1', 'Late 1080px 72px 2', 'Short 1104px 20px 2']);
});

test('a click on a day adds an event; a drag moves it by days or onto an hour, and five pixels are none', async () => {
  const { editor, inside, all, press, stored, daysOf } = await open();
  // A day pressed in the month gives an event from 9 to 10. Choosing another end day keeps the
  // hour, hence 10:00 on the 7th.
  await inside.getByRole('group', { name: 'March 6, 2026' }).click();
  await quickAdd.getByRole('button', { name: 'Green' }).click();
  await quickAdd.getByRole('button', { name: 'End: calendar' }).click();
  await quickAdd.getByRole('button', { name: 'Saturday, March 7, 2026' }).click();
  await userEvent.keyboard('{Escape}');
  // A title of spaces counts as none and is stored as "Untitled Event".
  await quickAdd.getByRole('textbox', { name: 'Title' }).fill(' ');
  await userEvent.keyboard('{Enter}');
  await expect
    .poll(() => stored(2))
    .toMatchObject({ title: 'Untitled Event', start: at('06T09:00'), end: at('07T10:00'), color: '#34a853' });

  // The first pull is too short to be a drag. The second crosses one column, about 880 / 7 = 125
  // pixels, and moves all of the trip although only its second piece is pulled.
  pullBy(all('[data-id=Trip]')[1], 5, -5);
  pullBy(all('[data-id=Trip]')[1], 125, 0);
  await expect.poll(() => daysOf('Trip')).toEqual(['11', '12', '13']);
  await press('Week');
  await expect.poll(() => all('.calendar-hours')).toHaveLength(1);
  // One day to the left and 96 pixels down. The event lands on the hour 13 and keeps its 30
  // minutes and its length of an hour and a half.
  pullBy(all('[data-id=Review]')[0], -118, 96);
  await expect.poll(() => stored(0)).toMatchObject({ start: at('03T13:30'), end: at('03T15:00') });
  // The new event, the two moves and the change of view make four; the short pull adds nothing.
  expect(editor.page?.undo).toHaveLength(4);
});

test('a crowded day lists the rest in a popup, or grows with automatic size', async () => {
  // Nine talks, from 0:00 to 8:00, are more than a day's cell can show at this height.
  const events = Array.from({ length: 9 }, (_, hour) => event(`Talk ${hour}`, `04T0${hour}:00`, `04T0${hour}:30`));
  const { calendar, inside, all, daysOf } = await open(events);
  // The pattern leaves the number open, as it depends on how many lines fit.
  await inside.getByRole('button', { name: /^\+\d more$/ }).click();
  const last = page.getByRole('dialog', { name: 'Wednesday, March 4' }).getByRole('button', { name: 'Talk 8' });
  await userEvent.dragAndDrop(last, inside.getByRole('group', { name: 'March 19, 2026' }));
  await expect.poll(() => daysOf('Talk 8')).toEqual(['19']);
  await inside.getByRole('button', { name: 'Talk 8' }).click();
  await expect.element(dialog.getByRole('heading', { name: 'Talk 8' })).toBeVisible();
  // With automatic size the limit is gone: all nine events are drawn and the calendar grows beyond
  // its 600 pixels.
  calendar.autoSize = true;
  await expect.poll(() => [all('.calendar-event').length, calendar.height > 700]).toEqual([9, true]);
});

test('the dialog steps, and saves only what was changed', async () => {
  const { calendar, inside, stored } = await open();
  // The trip has a button in each of its three days, so the first is taken.
  await inside.getByRole('button', { name: 'Trip' }).first().click();
  await expect.element(dialog.getByText('Mar 10, 26 – Mar 12, 26')).toBeVisible();
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(dialog.getByText('No location')).toBeVisible();
  await expect.element(dialog.getByRole('heading', { name: 'Review' })).toBeVisible();
  await pressInDialog('Edit');
  // A co-editor writes a location while the dialog is open. The user does not touch that field, so
  // saving must leave it as it is.
  calendar.calendarData = encodeDocument({ events: [{ ...sample[0], location: 'Theirs' }, sample[1]] });
  await pressInDialog('Add member');
  await pressInDialog('Ada Byron');
  await pressInDialog('Add member');
  await expect.element(dialog.getByText('No more members to add')).toBeVisible();
  await dialog.getByRole('textbox', { name: 'Title' }).fill('');
  await pressInDialog('Start: calendar');
  await pressInDialog('Thursday, March 5, 2026');
  await page.getByRole('dialog', { name: 'Choose a date' }).getByRole('button', { name: 'Close' }).click();
  await pressInDialog('Purple');
  await pressInDialog('Save');
  const attendees = [{ name: 'Ada Byron', email: 'ada@example.com', profileImage: expect.any(String) }];
  // The new start, March 5 at 10:30, lies after the old end, March 4 at 12:00. The end therefore
  // moves to one hour after the start.
  const expected = { title: 'Untitled Event', location: 'Theirs', color: '#8e24aa', start: at('05T10:30'), end: at('05T11:30'), attendees };
  await expect.poll(() => stored(0)).toMatchObject(expected);

  await inside.getByRole('button', { name: 'Trip' }).first().click();
  await pressInDialog('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => [calendar.document?.events.length, document.querySelector('dialog')]).toEqual([1, null]);
  // The event that had the focus is gone.
  await expect.poll(() => calendar.ground.matches(':focus')).toBe(true);
});

test('a new event is written to its end whatever view a co-editor chooses meanwhile', async () => {
  const { calendar, inside, all, stored } = await open();
  await inside.getByRole('group', { name: 'March 20, 2026' }).click();
  await userEvent.keyboard('Lun');
  // The co-editor's view is stored at once, but the calendar holds its month while the popup is
  // open.
  calendar.calendarView = 'year';
  // Gives a redraw time to happen. If it replaced the month, the rest of the title would be lost.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await userEvent.keyboard('ch{Enter}');
  // Once the event is written, the hold ends and the year appears.
  await expect.poll(() => [stored(2)?.title, all('.calendar-year').length]).toEqual(['Lunch', 1]);
});

test('"More options" stores nothing until the dialog saves', async () => {
  const { editor, inside, stored } = await open();
  // The typed title is the name of the button that ends the round. The third event being "Save"
  // shows that "Cancel" left nothing behind, and the single undo step confirms it.
  for (const button of ['Cancel', 'Save']) {
    await inside.getByRole('group', { name: 'March 20, 2026' }).click();
    await userEvent.keyboard(button);
    await quickAdd.getByRole('button', { name: 'More options' }).click();
    await pressInDialog(button);
  }
  await expect.poll(() => stored(2)).toMatchObject({ title: 'Save', start: at('20T09:00'), reminders: [], recurrence: null });
  expect(editor.page?.undo).toHaveLength(1);
});

test('what was written about an event is lost by "Cancel" alone', async () => {
  const { inside, stored } = await open();
  await inside.getByRole('button', { name: 'Review' }).click();
  await pressInDialog('Edit');
  await userEvent.keyboard('{End} of the shop');
  // "Cancel" ends the writing but leaves the dialog open, so "Edit" can be pressed again. Escape,
  // below, stores what was written.
  await pressInDialog('Cancel');
  await pressInDialog('Edit');
  await userEvent.keyboard('{End} and plans{Escape}');
  await expect.poll(() => stored(0)?.title).toBe('Review and plans');
});

test('whoever writes about an event goes on after a save', async () => {
  const { inside, stored } = await open();
  await inside.getByRole('button', { name: 'Review' }).click();
  await pressInDialog('Edit');
  // The space at the end matters. The stored title is trimmed, yet the field must keep the space,
  // or the words typed next would join "plans".
  await userEvent.keyboard('{End} of plans ');
  await storeUnfinished();
  expect(stored(0)?.title).toBe('Review of plans');
  await userEvent.keyboard('and prices{Escape}');
  await expect.poll(() => stored(0)?.title).toBe('Review of plans and prices');
});

test('an end before the start costs nothing else that was written, whoever leaves the event or the window', async () => {
  const { inside, stored } = await open();
  await inside.getByRole('button', { name: 'Review' }).click();
  const write = async (text: string) => {
    await pressInDialog('Edit');
    await userEvent.keyboard(`{End}${text}`);
    await pressInDialog('End: calendar');
    // March 3 lies before the start on March 4, which brings up the alert.
    await pressInDialog('Tuesday, March 3, 2026');
    await page.getByRole('dialog', { name: 'Choose a date' }).getByRole('button', { name: 'Close' }).click();
    await expect.element(dialog.getByRole('alert')).toHaveTextContent('The end is before the start.');
  };
  await write(' of plans');
  await userEvent.keyboard('{Escape}');
  // The refused end is replaced by one hour after the start, 11:30, and the new title is kept.
  const ended = { start: at('04T10:30'), end: at('04T11:30') };
  await expect.poll(() => stored(0)).toMatchObject({ title: 'Review of plans', ...ended });
  await inside.getByRole('button', { name: 'Review of plans' }).click();
  await write(' and prices');
  await storeUnfinished();
  expect(stored(0)).toMatchObject({ title: 'Review of plans and prices', ...ended });
});

test('a new event that has a title is added, however the user leaves it', async () => {
  const { inside, stored } = await open();
  // Three ways to leave: Escape in the popup, a save from outside, and Escape in the full dialog.
  const leave = [
    () => userEvent.keyboard('{Escape}'),
    () => storeUnfinished(),
    async () => {
      await quickAdd.getByRole('button', { name: 'More options' }).click();
      await expect.element(dialog).toBeVisible();
      await userEvent.keyboard('{Escape}');
    },
  ];
  for (const [index, go] of leave.entries()) {
    await inside.getByRole('group', { name: `March ${17 + index}, 2026` }).click();
    await userEvent.keyboard(`Call ${index}`);
    await go();
    await expect.poll(() => stored(-1)?.title).toBe(`Call ${index}`);
    await expect.element(quickAdd).not.toBeInTheDocument();
  }
  // Two samples and three calls fill the indexes 0 to 4. A sixth event would mean that one was
  // added twice.
  expect(stored(5)).toBeUndefined();
});

test('a picture shows the days that the user has leafed to', async () => {
  const { editor, press } = await open();
  // Leafing is not stored. A picture drawn from the document alone would begin at the first event
  // and say March.
  await press('Next');
  const stage = new SheetStage(editor, await pageSheet(editor, editor.page as QZ_Page));
  onTestFinished(() => stage.remove());
  await stage.show(document.body);
  expect(stage.element.querySelector('.calendar h2')?.textContent).toBe('April 2026');
});

test('a failed feed’s address and the theme reach the document with the next change, and outlast the AI’s answer', async () => {
  const { editor, calendar, all } = await open();
  calendar.calendarTheme = 'dark';
  // No events means that the feed failed. Neither this nor setting the theme changes the document
  // until the deletion below, which is the only undo step.
  calendar.importEvents('https://example.com/a.ics', []);
  calendar.change('deleteevent', { eventId: 'Trip' });
  await expect.poll(() => calendar.document).toMatchObject({ icalUrl: 'https://example.com/a.ics', settings: { theme: 'dark' } });
  await expect.poll(() => getComputedStyle(all('.calendar')[0] as Element).backgroundColor).toBe('rgb(30, 30, 30)');
  expect(editor.page?.undo).toHaveLength(1);
  // The event without a date is not drawn. The answer has no settings, so the calendar still
  // starts from its first event, in 2030.
  calendar.sendGenText({ data: { generatedtext: { events: [{ title: 'Launch', start: '2030-01-05' }, { title: 'Some day' }] } } });
  await expect.poll(() => all('.calendar-event').map(({ title }) => title)).toEqual(['Launch']);
  expect(calendar.document).toMatchObject({ icalUrl: 'https://example.com/a.ics', settings: { startFrom: 'firstEvent' } });
  // With `today` the calendar goes to the next event that has not ended: it passes over 2020 and
  // shows February 2031.
  const events = [{ start: '2020-01-05' }, { start: '2031-02-05' }];
  calendar.sendGenText({ data: { generatedtext: { events, settings: { startFrom: 'today' } } } });
  await expect.poll(() => all('h2')[0]?.textContent).toBe('February 2031');
});

test('a Reviewer looks through views and events, and changes nothing', async () => {
  const { calendar, inside, all, press } = await open(sample, {}, 'Reviewer');
  const { calendarData } = calendar;
  // For a Reviewer neither a click on a day nor a drag may do anything.
  await inside.getByRole('group', { name: 'March 6, 2026' }).click();
  await expect.element(quickAdd).not.toBeInTheDocument();
  pullBy(all('[data-id=Review]')[0], 125, 0);
  await press('Week');
  await inside.getByRole('button', { name: 'Review' }).click();
  await expect.poll(() => document.querySelector('.qz-dialog-footer')?.textContent?.trim()).toBe('Close');
  // The week was shown to this user alone: the stored view is still the month, and the data is
  // unchanged.
  expect([calendar.calendarData, calendar.calendarView]).toEqual([calendarData, 'month']);
});

test('a theme takes the place of picked colours, in one step', async () => {
  // A picked background counts before the theme, so choosing a theme has to remove it, or yellow
  // would stay.
  const { calendar, all } = await open(sample, { bgColor: '#ffff00' });
  const background = () => getComputedStyle(all('.calendar')[0] as Element).backgroundColor;
  await page.getByRole('toolbar').getByRole('button', { name: 'Theme' }).click();
  await page.getByRole('menu').getByText('Dark').click();
  await expect.poll(background).toBe('rgb(30, 30, 30)');
  QZ_ChangeManager.execUndo();
  // A single undo brings back both the colour and the theme.
  await expect.poll(() => [background(), calendar.calendarTheme]).toEqual(['rgb(255, 255, 0)', 'default']);
});

test('the panel sets the first day of the week and the hours for everybody', async () => {
  const { calendar, editor } = await open([], { weekStartsOn: 0, timeFormat: '12h' });
  // The test puts the panel on the page itself, fixed at the right edge above the calendar, and
  // removes it again.
  const panel = new QZ_Calendar_IDSettings(editor);
  panel.element.style.cssText = 'position: fixed; inset: 0 0 0 auto; z-index: 9; display: block; overflow: auto; width: 260px';
  document.body.append(panel.element);
  panel.show([calendar]);
  await page.getByLabelText('Week begins').selectOptions('Monday');
  await page.getByLabelText('Hours').selectOptions('0 to 23');
  panel.element.remove();
  // The chosen day is stored as the number 1, not as the text of the option.
  expect(calendar.document?.settings).toMatchObject({ weekStartsOn: 1, timeFormat: '24h' });
});
