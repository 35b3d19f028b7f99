import { expect, test, vi } from 'vitest';
import { QZ_Authentication } from '#common/managers.ts';
import { shownNotice } from '#common/widgets/notice.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { canvasAtHand, nextFrame } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this target.
 */
const signedIn = vi.hoisted(() => new EventTarget());
vi.mock('#subjects/account/on-signed-in.ts', () => ({
  onSignedIn: (listener: () => void, signal: AbortSignal) => signedIn.addEventListener('signed-in', listener, { signal }),
}));

test('whoever signs in again is told that they were signed out until their window can also be loaded anew', async () => {
  const { editor } = await canvasAtHand();
  let answer = () => {};
  // Stays pending until `answer()` is called, which holds up the renewal that `awaitSignIn` waits
  // for.
  Object.assign(QZ_Authentication, { addSecureKeyHash: () => new Promise<void>((resolve) => (answer = resolve)) });
  // Without `projectloaded`, going on after the sign-in would reload the test's own page.
  const room = Object.assign(new RoomController(editor), { projectloaded: true });
  qz_main.rtc = room;
  const hasKey = () => new URLSearchParams(location.search).has('publicid');
  const isTold = () => document.body.textContent.includes('You were signed out');
  room.awaitSignIn();
  await expect.poll(isTold).toBe(true);
  signedIn.dispatchEvent(new Event('signed-in'));
  await nextFrame();
  expect([isTold(), hasKey()]).toEqual([true, false]);
  answer();
  await expect.poll(isTold).toBe(false);
  expect(hasKey()).toBe(true);
});

test('whoever may only look from now on can read so, also when an edit of theirs is refused for it at once', async () => {
  const { editor, page, add } = await canvasAtHand();
  const shape = await add('QZ_Rectangle2', { cid: 'shape', eid: 'shape' });
  const room = new RoomController(editor);
  qz_main.rtc = room;
  await room.followPage(page, { seq: 0, edits: [] });
  // Leaves one edit of the window's own waiting, which `refuse` takes below.
  QZ_ChangeManager.edit([shape], () => shape.moveBy(10, 0));
  room.followRole({ role: 'Reviewer' });
  // Follows with no wait between, so the refusal's reason could displace the notice about the
  // role.
  room.refuse(room.own.of(page.eid)[0] as Edit, 'Your role in this project does not allow this.');
  await room.showing;
  expect([room.own.size, shownNotice()]).toEqual([0, 'You can only look at this project now.']);
});
