/*
 * Connects the clip box to the outside: its tables, the calls of signed-in users, the paths a
 * browser extension posts to, and the regular clearing up. Calls know their user from the session,
 * while the posted paths take a key and turn it into the owner through ownerOf before anything
 * else happens. The extension must send at least one part before it adds the clip, since a clip
 * without stored parts is refused. Content is read back either packed as base64 through
 * getChromeData or as a plain file through the GET path.
 */
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { deflate } from 'node:zlib';
import { z } from 'zod';
import { type BoxState, clipParts, clipPaths, writeClipKey } from '#contract/clips.ts';
import { QZ_ClipManager } from '#contract/managers/QZ_ClipManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { count, id, text } from '#contract/shapes.ts';
import { answer, anybody, formPath, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { sendFile } from '../../base/send-file.ts';
import { userColumn } from '../../store/Database.ts';
import { ClipBox } from './ClipBox.ts';

/**
 * Only the length is checked here; a key that belongs to no browser passes and is refused with 401
 * in ownerOf.
 */
const key = z.string().max(100);
/** In bytes: somewhat more than the largest file that a project takes. */
const largestPart = 64 * 2 ** 20;
/** A small picture, or none. */
const thumb = z
  .string()
  .max(40_000)
  .regex(/^(data:image\/(jpeg|png|webp);base64,[\w+/=]+)?$/)
  .meta({ examples: [''] });
/**
 * What passes is stored as JSON and spread into the answer of listClips, so a new field here
 * reaches the pages as well. The uid also names the folder of the parts and is the first half of
 * ids such as fern/paint, which are split at the slash.
 */
const clip = z.object({
  uid: id,
  kind: z.enum(['clip:page', 'clip:image', 'clip:video']),
  thumb,
  label: text,
  host: text,
  url: z.string().max(8000),
  prompt: text,
  durationMs: count,
  w: count,
  h: count,
});

/** What users take from web pages, by an extension of their own browser. It proves whose it is by a key that only gives. */
export default {
  tables: {
    clips: `
      CREATE TABLE clips (uid TEXT PRIMARY KEY, username ${userColumn}, clip TEXT NOT NULL, createDate INTEGER NOT NULL);
      CREATE INDEX clipsOfUser ON clips (username);
      CREATE TABLE clipBrowsers (id INTEGER PRIMARY KEY, username ${userColumn}, hash TEXT NOT NULL UNIQUE, version TEXT NOT NULL DEFAULT '',
        createDate INTEGER NOT NULL, lastUse INTEGER);
      CREATE TABLE clipBoards (username ${userColumn} PRIMARY KEY, board TEXT NOT NULL) WITHOUT ROWID;`,
  },

  calls: {
    QZ_ClipManager: answer(QZ_ClipManager, {
      detect: signedIn(({ service, user }) => service.use(ClipBox).detect(user)),
      listClips: signedIn(({ service, user }) => service.use(ClipBox).list(user)),
      holdClips: signedIn(({ service, user }, { window, uids }) => service.use(ClipBox).hold(user, window, uids)),
      removeClips: signedIn(({ service, user }, { uids }) => service.use(ClipBox).remove(user, uids)),
      setLastBoard: signedIn(({ service, user }, { address, title, page }) =>
        service.use(ClipBox).rememberBoard(user, { address, title, page }),
      ),
      connectBrowser: signedIn(({ service, user }) => writeClipKey(service.url, service.use(ClipBox).connect(user))),
      listBrowsers: signedIn(({ service, user }) => service.use(ClipBox).browsers(user)),
      disconnectBrowser: signedIn(({ service, user }, { browser }) => service.use(ClipBox).disconnect(user, browser)),
    }),
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      getChromeData: signedIn(async ({ service, user }, { clip }) => {
        // Somebody else's clip, one not yet added and a missing part all give null alike. The
        // whole part is held in memory while it is packed.
        const file = service.use(ClipBox).read(user, clip);
        return file ? (await compress(await buffer(file.read()))).toString('base64') : null;
      }),
    }),
  },

  paths: {
    [`POST /${clipPaths.state}` as const]: formPath(
      { key, version: text.default('') },
      anybody((service, { key, version }): BoxState => {
        const box = service.use(ClipBox);
        // This also notes the time of use and the version. An empty version, the default, leaves
        // the stored one as it was.
        const owner = box.ownerOf(key, version);
        return { count: box.count(owner), board: box.lastBoard(owner) };
      }),
    ),
    [`POST /${clipPaths.part}` as const]: uploadPath(
      { key, uid: id, part: z.enum(clipParts) },
      anybody(
        (service, { key, uid, part, file }) => {
          const box = service.use(ClipBox);
          // A part of 64 MiB may pass the path's own limit and still be refused here: 32 of that
          // size fill the 2 GiB a user may have waiting.
          box.keepPart(box.ownerOf(key), uid, part, file);
          return 'success';
        },
        (service, { key }) => service.use(ClipBox).ownerOf(key),
      ),
      largestPart,
    ),
    [`POST /${clipPaths.add}` as const]: formPath(
      { key, clip },
      anybody((service, { key, clip }): BoxState => {
        const box = service.use(ClipBox);
        const owner = box.ownerOf(key);
        // Adding the same clip twice keeps the first row, so the count answered below does not
        // grow by the repeat.
        box.add(owner, clip);
        return { count: box.count(owner), board: box.lastBoard(owner) };
      }),
    ),
    [`POST /${clipPaths.open}` as const]: formPath(
      { key, clip: id.optional() },
      anybody((service, { key, clip }) => {
        const box = service.use(ClipBox);
        // With the clip fern, the board's address gets #clipbox&videomaker=fern at its end. When
        // no board was remembered, no window is told, and the answer is the same.
        box.openBoard(box.ownerOf(key), clip);
        return 'success';
      }),
    ),
    // A recording is no text.
    'GET /clips/:uid/:part': formPath(
      { uid: id, part: z.enum(clipParts) },
      signedIn(({ service, user }, { uid, part, reply }) => sendFile(reply, service.use(ClipBox).read(user, `${uid}/${part}`))),
    ),
  },

  // Parts whose clip was never added go once they are over an hour old, so an upload has that long
  // to reach clips/add.
  tidy: (service) => service.use(ClipBox).tidy(),
} satisfies Manager;

/**
 * Being a const below its use is fine, as the handler runs only after the module has loaded. The
 * type arguments pick the form of deflate that takes no options.
 */
const compress = promisify<Buffer, Buffer>(deflate);
