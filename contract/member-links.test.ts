/*
 * Runs addresses through `readMemberLink` and compares what it reads, then writes each link found
 * with `toApplication` and reads that back.
 */
import { expect, test } from 'vitest';
import { readMemberLink, toApplication } from './member-links.ts';

const board = (id: string, hash = '') => ({ kind: 'board', id, hash });

// The expected hash is the rewritten one, not the one given: `#/focus/a%2Fb/page/q` comes back
// with the page first, `sidebar/off` is dropped, and of the modes only `play` stays. A `service`
// counts only with https.
test.each([
  ['http://localhost:8700/#/board/b1', board('b1')],
  [' https://quazel.example/#/space/a%20b ', { kind: 'space', id: 'a b', hash: '' }],
  ['http://localhost:8700/editor.jsp?projectid=p#/page/q/sidebar/off', board('p', '#/page/q')],
  ['http://localhost:8700/mindcove-editor.jsp?projectid=p', board('p')],
  ['https://quazel.example/wire/p#/page/q', board('p', '#/page/q')],
  ['https://quazel.example/board/p#/focus/a%2Fb/page/q', board('p', '#/page/q/focus/a%2Fb')],
  ['https://quazel.example/board/p?mode=play', board('p', '#/mode/play')],
  ['http://localhost:8700/mindcove-editor.jsp?projectid=p#/mode/play/focus/c', board('p', '#/mode/play/focus/c')],
  ['https://quazel.example/board/p?mode=edit', board('p')],
  ['quazel://board/B1#/page/q', board('B1', '#/page/q')],
  ['quazel://board/b1?service=https%3A%2F%2Fboards.example#/page/q', { ...board('b1', '#/page/q'), service: 'https://boards.example' }],
  ['quazel://board/b1?service=http%3A%2F%2Fboards.example', board('b1')],
  ['quazel://account/x', undefined],
  ['https://quazel.example/view/plan', undefined],
  ['look at https://quazel.example/#/board/b1', undefined],
  ['file:///board/b1', undefined],
  ['plan', undefined],
])('%s', (text, link) => {
  expect(readMemberLink(text)).toEqual(link);
  // Rows that expect undefined stop before this, since `toApplication` takes its argument apart.
  // The id `a b` must survive being encoded as `a%20b`.
  if (link) expect(readMemberLink(toApplication(link as never))).toEqual(link);
});
