import { z } from 'zod';
import { flag, longText, text } from '../shapes.ts';

const anyObject = z.custom<object>((value) => typeof value === 'object' && value !== null);
const nothing = z.object({});
const comment = z.object({
  pageid: text.nullish(),
  msg: longText.nullish(),
  username: text.nullish(),
  creatorName: text.nullish(),
  feedback: anyObject,
});
const board = z.object({ boardid: text });

/** What everybody in a room may tell the others, by its `cmd`. The service passes it on and keeps nothing. */
export const reviewerAnnouncements = {
  addComment: comment,
  editComment: comment,
  delComment: comment,
  resolveComment: comment,
};

/** What only those may tell the others who edit, by its `cmd`. */
export const editorAnnouncements = {
  addcustomfont: z.object({ customFontObj: anyObject, forceLoadCustomFont: flag.optional() }),
  deletecustomfont: z.object({ fontfamily: text }),
  docSaved: nothing,
  addImage: nothing,
  refreshImageListing: nothing,
  delImage: z.object({ imageID: text }),
  renameImage: z.object({ imageID: text, imageName: text }),
  /** `symbolid` is an addition: the symbol whose master has changed. */
  uipackUpdate: z.object({ packid: text, symbolid: text.optional() }),
  addboard: board.extend({ name: text, clientid: text, projectId: text, sortDate: z.unknown() }),
  editboard: board.extend({ name: text }),
  deleteboard: board,
  sortboard: board,
  sortworkflowItem: board,
  moveworkflowItem: board.extend({ srcBoardID: text, dstBoardID: text }),
  /** What the sender is dragging or resizing; nothing once it is released. */
  heldComponents: z.object({ cids: z.array(text).max(1000) }),
  /** A power-up has changed what it keeps for the project; `data` is its own affair. */
  refreshPowerup: z.object({ powerupId: text, data: z.unknown() }),
  /** A power-up has something to tell. */
  powerupNotification: z.object({ powerupId: text, powerupName: text, messageStr: text, data: z.unknown() }),
  /** The project has other power-ups, or in another order. */
  installedPowerups: nothing,
  /** The service has new pictures of these pages. */
  pagePictures: z.object({ pages: z.array(text) }),
};

/** A signal from one component to the same component in other windows: those of one user, or with "*" all. */
export const artifactSignal = z.object({ to: text, cid: text, eid: text, data: z.unknown().optional() });
