/*
 * Checks how design file records cast nested versions, write their options back to JSON text and
 * show the age of a message.
 */
import { expect, test } from 'vitest';
import { QZ_DesignFile, QZ_DesignFileCommentMessage, QZ_DesignFileVersion } from './design-files.ts';

test('a design file has records of its versions, or what the source has in their place', () => {
  const file = new QZ_DesignFile().cast({ createDate: '2024-03-05T12:00:00', versions: [{ id: 'v', sort: 1 }] });
  // A date and time without an offset is read as local time, and month 2 is March.
  expect(file.createDate).toEqual(new Date(2024, 2, 5, 12));
  expect(file.versions).toEqual([expect.any(QZ_DesignFileVersion)]);
  expect(file.versions[0]?.id).toBe('v');
  // `cast` passes on a missing list as undefined, so the empty starting list is gone afterwards.
  expect(new QZ_DesignFile().cast({ id: 'f' }).versions).toBeUndefined();
});

test('options change only when they are assigned', () => {
  const file = new QZ_DesignFile();
  // The getter parses a new object on each read, so this change lands on a throwaway copy.
  Object.assign(file.optionsJSON, { color: 'red' });
  expect(file.options).toBeNull();
  file.optionsJSON = { color: 'red' };
  expect([file.options, file.optionsJSON]).toEqual(['{"color":"red"}', { color: 'red' }]);
});

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000);

// 29 days is below the limit of 30 and reads as an age; unreadable text gives an empty string.
test.each([
  { createDate: daysAgo(29), shown: /^29 days ago$/ },
  { createDate: daysAgo(31), shown: /^\d{1,2} [A-Z][a-z]{2} \d\d$/ },
  { createDate: 'soon', shown: /^$/ },
])('a message of $createDate is shown as $shown', ({ createDate, shown }) => {
  expect(new QZ_DesignFileCommentMessage().cast({ createDate }).displayDateTime).toMatch(shown);
});
