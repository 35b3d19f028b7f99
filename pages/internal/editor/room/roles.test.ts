import { expect, test, vi } from 'vitest';
import { QZ_Authentication } from '#common/managers.ts';
import { canvasAtHand, nextFrame } from '../testing/canvas-at-hand.ts';
import { RoomController } from './RoomController.ts';

const signedIn = vi.hoisted(() => new EventTarget());
vi.mock('#subjects/account/on-signed-in.ts', () => ({
  onSignedIn: (listener: () => void, signal: AbortSignal) => signedIn.addEventListener('signed-in', listener, { signal }),
}));

test('whoever signs in again is told that they were signed out until their window can also be loaded anew', async () => {
  const { editor } = await canvasAtHand();
  let answer = () => {};
  Object.assign(QZ_Authentication, { addSecureKeyHash: () => new Promise<void>((resolve) => (answer = resolve)) });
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
