import { expect, test } from 'vitest';
import { QZ_UserSession } from './QZ_UserSession.ts';

test('a sign-in fills the user that others already hold', () => {
  const user = QZ_UserSession.getUser();
  expect(QZ_UserSession.isSignedIn()).toBe(false);

  const answer = { username: 'ann@example.com', createDate: '2024-03-05T12:00:00', emailAlert: '{"flag":{"board":true}}' };
  QZ_UserSession.setUser(answer);
  expect(user).toMatchObject({ username: 'ann@example.com', createDateStr: '5 Mar 2024', emailAlert: { flag: { board: true } } });
  expect(answer.emailAlert).toEqual({ flag: { board: true } });
  expect(['Ann@Example.com', 'bob@example.com', '', null].map(QZ_UserSession.isUser)).toEqual([true, false, false, false]);
});
