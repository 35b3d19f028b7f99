/*
 * Checks what a notice fixes when it is made and what it looks up later.
 */
import { beforeEach, expect, test } from 'vitest';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { QZ_DashboardRTCItem, QZ_EditorRTCItem } from './notices.ts';

// Making a notice reads the signed-in user, and one from an editor also reads `qz_main`, so both
// must exist first.
beforeEach(() => {
  globalThis.qz_main = {};
  QZ_UserSession.setUser({ username: 'ann@example.com', firstName: 'Ann' });
});

test('a notice stays with its sender and starts without receivers', () => {
  const notice = new QZ_DashboardRTCItem();
  QZ_UserSession.setUser({ username: 'bob@example.com', firstName: 'Bob' });
  expect(notice).toMatchObject({ sender: 'ann@example.com', senderName: 'Ann', collaborators: [], notifyCollaborators: [] });
  // The alert list is taken from the source's `collaborators`, not from a field of its own name.
  expect(notice.cast({ collaborators: ['cy'] })).toMatchObject({ sender: 'ann@example.com', notifyCollaborators: ['cy'] });
});

test('a notice of an editor goes to those who hear of the open project, in its workspace', () => {
  const projectObj = { spaceId: 'w1' };
  Object.assign(qz_main, { editorController: { projectObj }, powerupController: { getRTCCollaboratorList: () => ['cy'] } });
  // `space` is derived: assigning "other" does nothing, and the later change to "w2" shows because
  // each read looks at the open project again.
  const notice = Object.assign(new QZ_EditorRTCItem(), { space: 'other' });
  projectObj.spaceId = 'w2';
  expect([notice.collaborators, notice.space]).toEqual([['cy'], 'w2']);
});
