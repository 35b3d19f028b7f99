/*
 * Checks how event dates are written, read, shown, sorted and captioned, early years and texts
 * that are no date included.
 */
import { expect, test } from 'vitest';
import { coverCaption, formatDate, readEventDate, sortByDate, writeEventDate } from './event-dates.ts';

// February 31 becomes the 28th, since 2023 is no leap year, and a day without a month is dropped.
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

test('events are in the order of their dates, whatever their precision and padding', () => {
  const dates = ['476-09', '1492', '2024', '2024-03', '2024-03-05T10:00', '', 'some day'];
  // Index 5 stands before 6, so the two without a readable date also show that equal ranks keep
  // their order.
  const shuffled = [5, 4, 1, 6, 3, 0, 2].map((index) => ({ date: dates[index] }));
  expect(sortByDate(shuffled).map(({ date }) => date)).toEqual(dates);
  expect([formatDate('2024-03-05T10:00'), formatDate('some day')]).toEqual(['March 5, 2024', 'some day']);
});

// Only a full day is put in the user's format; "2024-01" stays as stored.
test.each([
  [{ date: '2024-01-05', labelValue: ' Launch ' }, 'Jan 5, 2024 · Launch'],
  [{ date: '2024-01' }, '2024-01'],
  [{ labelValue: 'Launch' }, 'Launch'],
])('the caption of %j', (event, caption) => expect(coverCaption(event)).toBe(caption));
