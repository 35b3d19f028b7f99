import { z } from 'zod';
import type { Clip } from '../clips.ts';
import { type Calls, call, count, id, text, user } from '../shapes.ts';

/** The box of clips of each user, which a browser extension fills. */
export const QZ_ClipManager = {
  /** The extension counts as installed once a browser has a key. `v` is the version that was last heard of. */
  detect: call({ user }).answers<{ installed: boolean; v: string; count: number }>(),
  /** The newest first. */
  listClips: call({ user }).answers<Clip[]>(),
  /**
   * A window brings these clips onto its page, and no others. Answers those that it may take: they are in the box, and no other window has
   * said so before. It says it again each minute, for as long as it works.
   */
  holdClips: call({ user }, { window: id }, { uids: z.array(id).max(1000) }).answers<string[]>(),
  removeClips: call({ user }, { uids: z.array(id).max(1000) }).answers(),
  /** The extension names it as the place where clips go next. */
  setLastBoard: call({ user }, { address: text }, { title: text }, { page: text }).answers(),
  /** Lets one more browser give clips to the user. The key is told only this once. */
  connectBrowser: call({ user }).answers<string>(),
  listBrowsers: call({ user }).answers<{ id: number; createDate: Date; lastUse: Date | null }[]>(),
  disconnectBrowser: call({ user }, { browser: count }).answers(),
};
export type QZ_ClipManager = Calls<typeof QZ_ClipManager>;
