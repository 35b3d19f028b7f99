/*
 * Runs the feed against an array, newest first, that grows between fetches as a server's log
 * would. Pages are cut by offset, so new entries shift the older ones into later pages. The tests
 * compare the feed with the whole array to show that nothing is doubled, lost or out of order.
 */
import { expect, test } from 'vitest';
import type { ActivityRecord } from '#contract/records/LogRecord.ts';
import { ActivityFeed } from './ActivityFeed.ts';

/**
 * A higher id is also a later date, so sorting by date gives the order of ids.
 */
const entry = (id: number, type = 'project') => ({ id: String(id), type, createDate: new Date(1e12 + id) }) as ActivityRecord;

test.each([0, 3, 45])('with %i entries arriving between its pages, the feed shows each entry once', async (arriving) => {
  const stored = Array.from({ length: 60 }, (_, index) => entry(-index));
  const feed = new ActivityFeed(
    async (limit, start) => stored.slice(start, start + limit),
    () => {},
  );
  await feed.listActivityFromServer();
  for (let id = 1; id <= arriving; id++) {
    stored.unshift(entry(id));
    feed.addActivitySync(entry(id));
  }
  // With 45 arrivals the page from 30 holds only known entries, so this one call goes on to the
  // page from 60.
  await feed.listActivityFromServer();
  expect(feed.activityCollection.length).toBeGreaterThan(30 + arriving);
  while (!feed.completed) await feed.listActivityFromServer();
  expect(feed.activityCollection.map(({ id }) => id)).toEqual(stored.map(({ id }) => id));
});

test.each([
  [3, 13],
  [45, 30],
])('%i entries that no notice told of are caught up with, in order and without a gap', async (missed, shown) => {
  const stored = Array.from({ length: 10 }, (_, index) => entry(-index));
  const feed = new ActivityFeed(
    async (limit, start) => stored.slice(start, start + limit),
    () => {},
  );
  await feed.listActivityFromServer();
  for (let id = 1; id <= missed; id++) stored.unshift(entry(id));
  // Only the newest is announced; with 3 missed, `catchUp` must sort 2 and 1 in behind it. With
  // 45, even the thirtieth row is new, so the list starts over with one page.
  feed.addActivitySync(entry(missed));
  await feed.catchUp();
  expect(feed.activityCollection).toHaveLength(shown);
  while (!feed.completed) await feed.listActivityFromServer();
  expect(feed.activityCollection.map(({ id }) => id)).toEqual(stored.map(({ id }) => id));
});

test('a page that failed is asked for again, and entries of other categories stay out', async () => {
  // One row is less than a page of 30, so the second answer also completes the feed.
  const answers = [null, [entry(1, 'space')]];
  const fetch = async () => answers.shift() ?? null;
  const feed = new ActivityFeed(fetch, () => {}, 'space');
  await feed.listActivityFromServer();
  expect(feed).toMatchObject({ hasFailed: true, completed: false });
  await feed.listActivityFromServer();
  feed.addActivitySync(entry(2, 'file'));
  expect(feed).toMatchObject({ hasFailed: false, completed: true, activityCollection: [{ id: '1' }] });
});
