import { setTimeout as wait } from 'node:timers/promises';
import type { AsyncEntry } from '@napi-rs/keyring';
import { settings } from '../settings.ts';

/** Undefined when the platform's keyring has none, or when there is no keyring. */
export function readCredential(username: string): Promise<string | undefined> {
  return use(username, async (entry) => (await entry.getPassword()) ?? undefined);
}

/** Stores a credential in the keyring. False when this machine has none, or when the user keeps it locked. */
export async function storeCredential(username: string, credential: string): Promise<boolean> {
  const isStored = await use(username, async (entry) => {
    await entry.setPassword(credential);
    return true;
  });
  return isStored ?? false;
}

export async function removeCredential(username: string): Promise<void> {
  await use(username, (entry) => entry.deletePassword());
}

/** The library waits two seconds for an answer. While a computer starts, a keyring may take longer; one that hangs is not waited for again. */
let mostTries = 5;

/** A keyring that fails is no keyring: the user signs in again. */
async function use<Result>(username: string, work: (entry: AsyncEntry) => Promise<Result>): Promise<Result | undefined> {
  for (let tries = 1; ; tries++) {
    try {
      const { AsyncEntry } = await import('@napi-rs/keyring');
      // The kernel's keyring would forget the credential when the machine restarts.
      return await work(new AsyncEntry(`Quazel ${settings.profileFolder}`, username, { linux: { store: 'secret-service' } }));
    } catch (error) {
      if (!String(error).includes('Did not receive a reply')) return undefined;
      if (tries >= mostTries) {
        mostTries = 1;
        return undefined;
      }
      // Nothing else has run while the library waited.
      await wait(100);
    }
  }
}
