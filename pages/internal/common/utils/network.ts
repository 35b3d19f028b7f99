import { QZ_Global } from '../QZ_Global.ts';

/** The longest break in the connection, in milliseconds, that a window bridges silently and waits out in its meeting. */
export const shortBreak = 30_000;

/** A service on this machine works without a network, and one elsewhere may be down with one. */
export async function doesServiceAnswer(): Promise<boolean> {
  try {
    await fetch(QZ_Global.serverURL(), { mode: 'no-cors', cache: 'no-store' });
    return true;
  } catch {
    return false;
  }
}
