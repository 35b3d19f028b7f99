import { QZ_Authentication } from '../../common/managers.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { guidGenerator } from '../../common/utils/ids.ts';

/** A one-time key, with which the next window or hosted page proves that this sign-in has opened it. */
export async function mintKey(): Promise<string> {
  const publicId = guidGenerator();
  await QZ_Authentication.addSecureKeyHash(QZ_UserSession.getUser(), publicId, guidGenerator());
  return publicId;
}

/** Spends the key in this window's address, and leaves a new one there so that it can be loaded again. Rejects a key that does not hold. */
export async function checkWindowKey(): Promise<string> {
  const given = new URLSearchParams(location.search).get('publicid') ?? '';
  const [prompt, next] = await Promise.all([QZ_Authentication.checkSecureKeyHash(QZ_UserSession.getUser(), given), mintKey()]);
  const address = new URL(location.href);
  address.searchParams.set('publicid', next);
  history.replaceState(history.state, '', address);
  return prompt;
}
