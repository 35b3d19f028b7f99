/*
 * Checks the texts for how old something is, and what a comment derives from its fields: markup,
 * author's name, right to delete and picture address. The age functions are called directly with
 * dates counted back from now, while the comments are filled through `cast`. The viewer comes from
 * `qz_main` and the session, which are reset before each test and then changed by the cases that
 * need another one.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { ageText, formatAgo } from './dates.ts';
import { QZ_Feedback } from './QZ_Feedback.ts';

beforeEach(() => {
  globalThis.qz_main = {};
  QZ_UserSession.setUser({ username: 'ann@example.com' });
});

const day = 86_400;

// Units are cut, not rounded: 90 seconds are 1 minute and 59 days 1 month. A negative age is a
// date in the future, as from a clock that runs ahead, and counts as new.
test.each([
  { seconds: -60, age: 'few seconds ago' },
  { seconds: 45, age: 'few seconds ago' },
  { seconds: 90, age: '1 minute ago' },
  { seconds: 120, age: '2 minutes ago' },
  { seconds: 3 * 3600, age: '3 hours ago' },
  { seconds: 59 * day, age: '1 month ago' },
  { seconds: 400 * day, age: '1 year ago' },
])('a comment of $seconds seconds was written $age', ({ seconds, age }) => {
  expect(ageText(new Date(Date.now() - seconds * 1000))).toBe(age);
});

test('lists say in short how old something is', () => {
  // The ages lie at the edges of the units: 59 seconds are still "Just now", 60 are "1m ago".
  // Those just under an edge keep a second's margin, as time passes before `formatAgo` is called.
  const ages = [-60, 59, 60, 59 * 60, 3600, day - 1, day, 7 * day - 1];
  const texts = ages.map((seconds) => formatAgo(new Date(Date.now() - seconds * 1000)));
  expect(texts).toEqual(['Just now', 'Just now', '1m ago', '59m ago', '1h ago', '23h ago', '1d ago', '6d ago']);
  expect(formatAgo(new Date(2024, 2, 5))).toBe('5 Mar 2024');
});

test.each([
  { message: 'one\r\ntwo\nthree', shown: 'one<br>two<br>three' },
  {
    message: 'see https://example.com/a',
    shown: 'see <a href="https://example.com/a" target="_blank" rel="noopener noreferrer">https://example.com/a</a>',
  },
  { message: 'Use a <Button> here, not a <Link>', shown: 'Use a &lt;Button&gt; here, not a &lt;Link&gt;' },
  { message: '<img src=x onerror=alert(1)> &amp;', shown: '&lt;img src=x onerror=alert(1)&gt; &amp;amp;' },
  {
    message: '<a href="example.com/a?b&c">',
    shown: '&lt;a href="<a href="http://example.com/a?b&amp;c" target="_blank" rel="noopener noreferrer">example.com/a?b&amp;c</a>"&gt;',
  },
])('the message $message is shown as safe markup', ({ message, shown }) => {
  expect(new QZ_Feedback().cast({ message }).messageStr).toBe(shown);
});

test.each([
  { creator: 'ANN@example.com', name: 'Me', canDelete: true },
  { creator: 'bob@example.com', name: 'Bob', canDelete: false },
  { creator: 'bob@example.com', window: { PERMISSION: 'Admin' }, name: 'Bob', canDelete: true },
  { creator: 'ann@example.com', window: { PERMISSION: 'Owner', PUBLIC: true }, name: 'Me', canDelete: false },
  { creator: 'bob@example.com', window: { PERMISSION: 'Owner' }, username: '', name: 'Bob', canDelete: false },
] as const)('a comment by $creator for $username in $window', ({ creator, name, canDelete, ...viewer }) => {
  Object.assign(qz_main, 'window' in viewer ? viewer.window : {});
  // The test is for the key, because the empty username that signs the user out is falsy and would
  // otherwise be skipped.
  if ('username' in viewer) QZ_UserSession.setUser({ username: viewer.username });
  const comment = new QZ_Feedback().cast({ creator, creatorName: 'Bob' });
  expect([comment.creatorNameStr, comment.canDelete]).toEqual([name, canDelete]);
});

test('a suggested design is attached as a picture of the open project', () => {
  Object.assign(qz_main, { editorController: { projectObj: { id: 'p', company: 'c' } } });
  // The comment names no project or company: both come from the open editor. "suggest" is no file
  // extension and turns into png.
  const comment = new QZ_Feedback().cast({ id: 'f', pageid: 'e', attached: 'suggest' });
  expect(comment.thumbnailURL).toMatch(/app\/lattico\/company\/c\/projects\/p\/pages\/e\/feedback\/thumbnail\/f\.png$/);
});
