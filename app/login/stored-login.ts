import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '../files/replace-file.ts';
import { settings } from '../settings.ts';

/** What the profile keeps of the last sign-in; the credential lies in the platform's keyring. */
export interface StoredLogin {
  uname?: string;
  /** The address of the team's service that the login belongs to; missing for the application's own. */
  service?: string;
  /** Whether an identity provider vouched for the user. */
  glogin?: 'true' | 'false';
  /** The user record without its credential, as JSON: it stands in while the service is out of reach. */
  userObj?: string;
  /** The credential, where there is no keyring and the user wants to stay signed in. */
  token?: string;
}

const file = join(settings.profileFolder, 'login.json');

/** Empty when there is none, or when somebody has damaged it: the user signs in again. */
export async function readStoredLogin(): Promise<StoredLogin> {
  try {
    const login = JSON.parse(await readFile(file, 'utf8'));
    const record = JSON.parse(login.userObj ?? '{}');
    return record && Object.values(login).every((value) => typeof value === 'string') ? login : {};
  } catch {
    return {};
  }
}

/** Writes the login to the disk. False when that fails: the user can still work. */
export async function writeStoredLogin(login: StoredLogin): Promise<boolean> {
  try {
    await replaceFile(file, (newFile) => writeFile(newFile, JSON.stringify(login), { mode: 0o600 }));
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** The file stays, as a sign that somebody has signed in here before. */
export async function removeStoredLogin(): Promise<void> {
  await writeStoredLogin({});
}

export const hasSignedInBefore = (): boolean => existsSync(file);
