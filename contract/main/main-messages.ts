import type { PictureRequest } from './pictures.ts';
import type { PackState, UpdateState } from './updates.ts';

/** What the main process, or a page by `sendToWindow`, tells a window: name and content of each message. */
export interface MainMessages {
  /** The window is to close, or to show the page at this address instead, and the page that it shows guards it. */
  'close-requested': string | null;
  /** A download lies complete in the user's folder, or has failed. `address` is where its content came from. */
  'download-finished': { address: string } & ({ path: string } | { problem: string });
  /** Somebody has signed in, in whichever window: ask `signedInUser` who. */
  'signed-in': null;
  /** An editor window goes to what this hash of its address names: a page, a comment, its team chat. */
  'show-place': string;
  /** An editor window opens the power-up behind an item of a workspace. */
  'powerup-window-data': { referenceId: string };
  /** The service has new pictures of these pages. */
  'pictures-taken': PictureRequest;
  'qz-autoupdate-status': UpdateState;
  'qz-ota-status': PackState;
}
