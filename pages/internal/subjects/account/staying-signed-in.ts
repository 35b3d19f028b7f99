import { shell } from '#common/shell.ts';
import { notice } from '#common/widgets/notice.ts';

const note = 'loginEnds';

/** The login could not be kept: the page that the window shows next says so, once that calls `offerToStay()`. */
export const noteThatLoginEnds = (): void => sessionStorage.setItem(note, 'true');

/** Tells the user that the login ends with the application, and offers to stay signed in. */
export function offerToStay(): void {
  if (!sessionStorage.getItem(note)) return;
  // A page that gives way to another at once was not read.
  setTimeout(() => sessionStorage.removeItem(note), 1500);
  const stay = async () => {
    sessionStorage.removeItem(note);
    const isKept = await shell.keepLoginInFile();
    notice(isKept ? 'You stay signed in: your login is in a file that only you can read.' : 'The disk does not take it.', { time: 6000 });
  };
  const text = 'This computer has no keyring, so your login lasts until Quazel ends.';
  notice(text, { action: 'Stay signed in', run: () => void stay(), time: 20_000 });
}
