/*
 * Follows mentions from the choice of tokens, through finding and offering them in a text, to the
 * keys of a real field in the browser. All tests share one member list, in which the signed-in
 * user is the first.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { MessageField } from './MessageField.ts';
import { findMentions, mentionMembers, offerFor } from './mentions.ts';

QZ_UserSession.getUser().username = 'me@x.org';
/**
 * `GRACE` repeats an address in other case and is dropped; both `Bo Li` share first and whole
 * name, so their mailboxes serve.
 */
const names = {
  me: 'Ida Me',
  grace: 'Grace Hopper',
  ann1: 'Ann Lee',
  ann2: "ann O'Neil",
  bo: 'Bo Li',
  bo2: 'Bo Li',
  plain: '',
  GRACE: 'Twice',
};
const members = mentionMembers(Object.entries(names).map(([id, uname]) => ({ userid: `${id}@x.org`, uname, online: true })));

test('every member has a token of their own', () => {
  expect(members.map(({ token }) => token)).toEqual(['Ida', 'Grace', 'AnnLee', 'annONeil', 'bo', 'bo2', 'plain']);
});

test.each([
  ['Ask @grace.', ['grace']],
  ['@bo2: and\n@AnnLee-', ['ann1', 'bo2']],
  ['me@Grace, @Graceful, @Ida, @Ann', []],
])('"%s" mentions %s', (text, found) => expect(findMentions(text, members)).toEqual(found.map((id) => `${id}@x.org`)));

// A bare "@" offers six of the seven, as users are not offered themselves.
test.each([
  ['Hi @', 6],
  ['@opp', 1],
  ['@ann2', 1],
  ['a@', undefined],
  ['@gr ', undefined],
  ['@ida', undefined],
])('"%s" is offered %s members', (text, count) => expect(offerFor(text, members)?.items.length).toBe(count));

test('the keys of the offer pick and close it, and only then send', async () => {
  const sent: string[] = [];
  const box: MessageField = new MessageField({ id: 'box', candidates: () => members, send: () => sent.push(box.text) });
  document.body.replaceChildren(box.element);
  box.focus();
  // ArrowUp wraps from the first of two to the last: (0 - 1 + 2) % 2 = 1.
  await userEvent.keyboard('@ann{ArrowUp}{Enter}@g{Tab}{Shift>}{Enter}{/Shift}@b{Escape}{Enter}');
  expect(sent).toEqual(['@annONeil @Grace \n@b']);
});
