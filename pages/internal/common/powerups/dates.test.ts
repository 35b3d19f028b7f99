/*
 * Checks how task days, event dates and ages are stored, read back and shown. The browser's time
 * zone and the clock are replaced where a result depends on them, and each replacement is undone
 * when its test ends.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { formatTimeAgo, readDay, showDay, storedDay } from './days.ts';
import { coverCaption, formatDate, readEventDate, sortByDate, writeEventDate } from './event-dates.ts';
import { pickedDayFields } from './task-days.ts';

const liveIn = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId });
afterEach(() => liveIn(''));

test('a stored day is the same one for a reader in any other zone, also where the clocks change at midnight', async () => {
  const zones = ['Pacific/Honolulu', 'America/Santiago', 'UTC', 'Asia/Kathmandu', 'Pacific/Chatham'];
  // In Santiago the clocks go forward at midnight on 2026-09-06, so that day has no 00:00, and
  // back at midnight on 2027-04-04.
  const days = ['2027-01-05', '2026-09-06', '2027-04-04'];
  for (const writer of zones) {
    await liveIn(writer);
    const stored = days.map((day) => storedDay(readDay(day) ?? 0));
    for (const reader of zones) {
      await liveIn(reader);
      // Writer and reader are compared too, so that a failure names the pair of zones.
      expect([writer, reader, stored.map((each) => showDay(readDay(each)))]).toEqual([writer, reader, days]);
    }
  }
});

// These zones are 25 hours apart, more than a day, so each one reads back only what it has stored
// itself.
test.each(['Pacific/Kiritimati', 'Pacific/Pago_Pago'])('at the date line, in %s, one’s own days read back', async (zone) => {
  await liveIn(zone);
  expect(showDay(readDay(storedDay(readDay('2027-03-05') ?? 0)))).toBe('2027-03-05');
});

// The day is the one written in the text, whatever time follows it; a month 13 or plain words give
// no day.
test.each([
  ['2027-03-05T23:59:59.000Z', '2027-03-05'],
  ['2027-03-05T22:00', '2027-03-05'],
  ['2027-13-05', ''],
  ['soon', ''],
  [null, ''],
])('the day of %s', (stored, day) => expect(showDay(readDay(stored))).toBe(day));

test('a task’s day is stored as the local midnight, the due date follows the end, and an end before the start swaps', async () => {
  // Berlin is an hour ahead of UTC in early March, so midnight of the 11th is stored as 23:00 on
  // the 10th.
  await liveIn('Europe/Berlin');
  const task = { id: 'a', startDate: '2027-03-05', endDate: '2027-03-09' };
  expect(pickedDayFields(task, 'endDate', '2027-03-11')).toEqual({
    endDate: '2027-03-10T23:00:00.000Z',
    dueDate: '2027-03-10T23:00:00.000Z',
  });
  // The picked 2 March lies before the start on 5 March, so it becomes the start and the 5th
  // becomes the end. Only these two fields are compared.
  expect(pickedDayFields(task, 'endDate', '2027-03-02')).toMatchObject({
    startDate: '2027-03-01T23:00:00.000Z',
    endDate: '2027-03-04T23:00:00.000Z',
  });
});

// A month or day of 0 means unknown, and without a month the day is dropped as well. 31 February
// 2023 is cut to the 28th, which is why only the year is compared with the input.
test.each([
  [2024, 2, 29, '2024-02-29', 'February 29, 2024'],
  [2023, 2, 31, '2023-02-28', 'February 28, 2023'],
  [2024, 3, 0, '2024-03', 'March 2024'],
  [2024, 0, 12, '2024', '2024'],
  [476, 9, 4, '0476-09-04', 'September 4, 476'],
  [79, 0, 0, '0079', '79'],
  [-44, 3, 15, '-0044-03-15', 'March 15, -44'],
])('the event date %i, %i, %i reads back', (year, month, day, stored, shown) => {
  expect([writeEventDate({ year, month, day }), formatDate(stored), readEventDate(stored)?.year]).toEqual([stored, shown, year]);
});

// As plain text "1492" would come before "476-09". A less precise date precedes the finer ones
// within it, and entries without a readable date come last.
test('events are in the order of their dates, whatever their precision and padding', () => {
  const dates = ['476-09', '1492', '2024', '2024-03', '2024-03-05T10:00', '', 'some day'];
  const shuffled = [5, 4, 1, 6, 3, 0, 2].map((index) => ({ date: dates[index] }));
  expect(sortByDate(shuffled).map(({ date }) => date)).toEqual(dates);
  expect([formatDate('2024-03-05T10:00'), formatDate('some day')]).toEqual(['March 5, 2024', 'some day']);
});

// Only a full date is reformatted; "2024-01" stays as stored.
test.each([
  [{ date: '2024-01-05', labelValue: ' Launch ' }, 'Jan 5, 2024 · Launch'],
  [{ date: '2024-01' }, '2024-01'],
  [{ labelValue: 'Launch' }, 'Launch'],
])('the caption of %j', (event, caption) => expect(coverCaption(event)).toBe(caption));

// Ages round down: 36 hours are 1 day and 167 hours are 6. From 168 hours, seven days, the date
// itself is shown. A time slightly in the future counts as just now.
test.each([
  [-5, 'Just now'],
  [59, 'Just now'],
  [60, '1 minute ago'],
  [7200, '2 hours ago'],
  [36 * 3600, '1 day ago'],
  [167 * 3600, '6 days ago'],
  [168 * 3600, 'Mar 5, 26'],
])('what was written %i seconds ago', (seconds, age) => {
  // Months count from 0, so 2 is March.
  const written = new Date(2026, 2, 5, 12);
  const clock = vi.spyOn(Date, 'now').mockReturnValue(written.getTime() + seconds * 1000);
  onTestFinished(() => clock.mockRestore());
  expect(formatTimeAgo(written.toISOString(), 'MMM d, yy')).toBe(age);
});
