/*
 * Checks that days survive being stored and read in different time zones, and how days and ages
 * are shown. The zone is overridden in the browser itself, so a test has to set it before it
 * stores or reads a day.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { readDay, storedDay } from '#contract/powerups/days.ts';
import { type GanttChart, ganttChanges } from '#contract/powerups/gantt.ts';
import { formatDay, formatTimeAgo, showDay } from './days.ts';

const liveIn = (timezoneId: string) => cdp().send('Emulation.setTimezoneOverride', { timezoneId });
// An empty id lifts the override, so that no zone leaks into the next test.
afterEach(() => liveIn(''));

test('a stored day is the same one for a reader in any other zone, also where the clocks change at midnight', async () => {
  const zones = ['Pacific/Honolulu', 'America/Santiago', 'UTC', 'Asia/Kathmandu', 'Pacific/Chatham'];
  // In Santiago the clocks skip from 00:00 to 01:00 on 2026-09-06, so that day has no midnight.
  const days = ['2027-01-05', '2026-09-06', '2027-04-04'];
  for (const writer of zones) {
    await liveIn(writer);
    const stored = days.map((day) => storedDay(readDay(day) ?? 0));
    for (const reader of zones) {
      await liveIn(reader);
      // Both zones are part of the comparison so that a failure names the pair.
      expect([writer, reader, stored.map((each) => showDay(readDay(each)))]).toEqual([writer, reader, days]);
    }
  }
});

// Midnight here is 10:00 UTC of the day before at UTC+14, but 11:00 UTC of the same day at UTC-11.
test.each(['Pacific/Kiritimati', 'Pacific/Pago_Pago'])('at the date line, in %s, one’s own days read back', async (zone) => {
  await liveIn(zone);
  expect(showDay(readDay(storedDay(readDay('2027-03-05') ?? 0)))).toBe('2027-03-05');
});

test.each([
  ['2027-03-05T23:59:59.000Z', '2027-03-05'],
  ['2027-03-05T22:00', '2027-03-05'],
  ['2027-13-05', ''],
  ['soon', ''],
  [null, ''],
])('the day of %s', (stored, day) => expect(showDay(readDay(stored))).toBe(day));

test('a task’s day is stored as the local midnight, the due date follows the end, and the other day stays', async () => {
  await liveIn('Europe/Berlin');
  const withEnd = (day: string) => {
    const task = { id: 'a', startDate: '2027-03-05', endDate: '2027-03-09' };
    const chart: GanttChart = { columns: [{ id: 'all', cards: [task] }], settings: {} };
    ganttChanges.settaskday(chart, { taskId: 'a', name: 'endDate', day });
    return task;
  };
  // Berlin is an hour ahead of UTC in early March, so midnight of the 11th is 23:00 UTC on the
  // 10th.
  const [earlier, later] = ['2027-03-01T23:00:00.000Z', '2027-03-10T23:00:00.000Z'];
  expect(withEnd('2027-03-11')).toEqual({ id: 'a', startDate: '2027-03-05', endDate: later, dueDate: later });
  expect(withEnd('2027-03-02')).toEqual({ id: 'a', startDate: '2027-03-05', endDate: earlier, dueDate: earlier });
});

// Units round down: 36 hours are 1 day. From 168 hours, a full week, the date is shown instead.
test.each([
  [-5, 'Just now'],
  [59, 'Just now'],
  [60, '1 minute ago'],
  [7200, '2 hours ago'],
  [36 * 3600, '1 day ago'],
  [167 * 3600, '6 days ago'],
  [168 * 3600, 'Mar 5, 26'],
])('what was written %i seconds ago', (seconds, age) => {
  const written = new Date(2026, 2, 5, 12);
  const clock = vi.spyOn(Date, 'now').mockReturnValue(written.getTime() + seconds * 1000);
  onTestFinished(() => clock.mockRestore());
  expect(formatTimeAgo(written.toISOString(), 'MMM d, yy')).toBe(age);
});

test('a day is the same west of Greenwich', async () => {
  await liveIn('America/Los_Angeles');
  // The last value proves the zone is in force: a bare date parses as midnight UTC, which is 16:00
  // on the 4th there.
  expect([formatDay('2026-03-05', 'MMM d, yy'), formatDay('soon', 'd'), new Date('2026-03-05').getDate()]).toEqual(['Mar 5, 26', '', 4]);
});
