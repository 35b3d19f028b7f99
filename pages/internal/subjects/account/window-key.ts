import { QZ_Authentication } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { AIStart } from '#contract/ai/start.ts';

/**
 * A one-time key, with which the next window or hosted page proves that this sign-in has opened it. With a `start` that window begins with it;
 * rejects with the reason where a model has to answer, and none could.
 */
export async function mintKey(start?: AIStart): Promise<string> {
  const [user, publicId, privateId] = [QZ_UserSession.getUser(), guidGenerator(), guidGenerator()];
  if (start) await QZ_Authentication.addSecureKeyHashAIStart(user, publicId, privateId, start);
  else await QZ_Authentication.addSecureKeyHash(user, publicId, privateId);
  return publicId;
}

/**
 * Spends the key in this window's address, which has a new one by then: the window can be loaded again at any moment. Answers what the window
 * begins with, and rejects a key that does not hold. Call `renewWindowKey` once that has begun: until then, the new key leads to it too.
 */
export async function checkWindowKey(): Promise<string> {
  const given = new URLSearchParams(location.search).get('publicid') ?? '';
  await renewWindowKey(given);
  return QZ_Authentication.checkSecureKeyHash(QZ_UserSession.getUser(), given);
}

/** Leaves a new key in this window's address: one holds only as long as the sign-in that it was made with. */
export async function renewWindowKey(before?: string): Promise<void> {
  const next = guidGenerator();
  await QZ_Authentication.addSecureKeyHash(QZ_UserSession.getUser(), next, guidGenerator(), before);
  const address = new URL(location.href);
  address.searchParams.set('publicid', next);
  history.replaceState(history.state, '', address);
}
