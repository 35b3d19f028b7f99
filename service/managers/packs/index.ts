/*
 * Joins the packs and the store into one manager: it merges their tables, hands on their calls,
 * and adds the HTTP paths for their pictures and files. Both uploading and deleting take their
 * file path from picturePath, which checks the caller's rights first. The paths that serve files
 * look up the pack or item before they build a path in its folder. Only the pictures of starting
 * templates are open to anybody; the other paths need a signed-in caller.
 */
import { z } from 'zod';
import { id, text } from '#contract/shapes.ts';
import { storePictureNames } from '#contract/store.ts';
import type { Caller } from '../../base/Caller.ts';
import { anybody, formPath, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { sendFile, sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { readStartingPicture } from './content/index.ts';
import { Packs, packFolder, packIconPath, packTables } from './Packs.ts';
import { packCalls } from './pack-calls.ts';
import { type ItemRow, isStaff, itemFolder, Store, storeTables } from './Store.ts';
import { onlyStaff, storeCalls } from './store-calls.ts';

/**
 * In bytes: 10 × 1,048,576 = 10,485,760. It is handed to uploadPath as the limit for the upload.
 */
const largestPicture = 10 * 2 ** 20;

/** The symbols of projects, the packs of teams, and the store. */
export default {
  tables: { ...storeTables, ...packTables },
  calls: { QZ_PackManager: packCalls, QZ_WireframeStoreManager: storeCalls },

  paths: {
    /** The icon goes under the id of a pack, the other pictures under that of a store item. The form's user name proves nothing. */
    'POST /uipackimageupload': uploadPath(
      { id, imagecategory: z.enum(storePictureNames) },
      signedIn((caller, { id, imagecategory, file }) => {
        // This comes first because it throws for callers who may not change the picture. The file
        // is kept only after this and the check of its type, so a refused upload stores nothing.
        const path = picturePath(caller, id, imagecategory);
        if (!file.type.startsWith('image/')) throw new Refusal('This file is no picture.');
        caller.service.files.keep(path, file, caller.user);
        return 'success';
      }),
      largestPicture,
    ),

    /** Takes away a picture that was uploaded so. */
    'POST /uipackimagedelete': formPath(
      { id, imagecategory: z.enum(storePictureNames) },
      signedIn((caller, { id, imagecategory }) => caller.service.files.delete(picturePath(caller, id, imagecategory))),
    ),

    'GET /files/app/lattico/uipack/:id/preview/thumb/:file': formPath(
      { id },
      signedIn(async (caller, { id, reply }) => {
        // A pack without a company may be a starting one, whose picture is looked up by id and
        // sent as public. If there is none, or the pack belongs to a company, its icon file is
        // sent instead. Of the address only the id is read, so any file name at its end gives the
        // same picture.
        const pack = caller.service.use(Packs).read(caller, id);
        const drawn = pack.company ? undefined : await readStartingPicture(id);
        return drawn ? sendPublic(reply, 'image/webp', drawn) : sendFile(reply, caller.service.files.find(packIconPath(pack.id)));
      }),
    ),

    'GET /files/app/lattico/store/packs/:id/*': formPath(
      { id, '*': text },
      signedIn((caller, { id, '*': path, reply }) =>
        sendFile(reply, caller.service.files.find(`${packFolder(caller.service.use(Packs).read(caller, id).id)}/${path}`)),
      ),
    ),

    'GET /files/app/lattico/store/items/:id/*': formPath(
      { id, '*': text },
      signedIn((caller, { id, '*': path, reply }) => {
        // An item that does not exist and one that the caller may not see both end in undefined
        // for sendFile, so the answer does not tell them apart. Members of the team that owns the
        // item's pack see it even where maySee says no.
        const item = caller.service.use(Store).find('id', id);
        const isShown = item && (caller.service.use(Store).maySee(caller.user, item) || isOfTeam(caller, item));
        return sendFile(reply, isShown ? caller.service.files.find(`${itemFolder(id)}/${path}`) : undefined);
      }),
    ),

    'GET /files/app/lattico/store/starting/:id': formPath(
      { id },
      anybody(async (_service, { id, reply }) => sendPublic(reply, 'image/webp', await readStartingPicture(id))),
    ),
  },

  // Saved components are copied in any case, filters only if neither id is that of a pack.
  // Otherwise the copy could take over a pack's filters, or add to them.
  copyProject(service, from, to) {
    service.database.copyRows('savedComponents', from.id, to.id);
    const packs = service.use(Packs);
    // The id of a project is its maker's choice, and may be that of a pack.
    if (!packs.find(from.id) && !packs.find(to.id)) packs.copyFilters(from.id, to.id);
  },
} satisfies Manager;

/** Refuses who may not change this picture. */
function picturePath(caller: Caller, id: string, kind: (typeof storePictureNames)[number]): string {
  // An icon is settled by changeTeamPack alone. For the other kinds the item has to exist, even
  // for staff, and a missing one is refused with the same message as a forbidden one. The maker
  // and the team of its pack may change all of these but 'featured', which is left to staff.
  const { service, user } = caller;
  if (kind === 'icon') return packIconPath(service.use(Packs).changeTeamPack(caller, id).id);
  const item = service.use(Store).find('id', id);
  const isMakers = item && kind !== 'featured' && (service.use(Store).isOwn(user, item) || isOfTeam(caller, item));
  if (!item || !(isMakers || isStaff(user))) throw new Refusal(onlyStaff);
  return `${itemFolder(id)}/${kind}`;
}

/**
 * An item without a pack, or whose pack can't be found, belongs to no team, so the answer is false
 * and the membership is not looked up.
 */
function isOfTeam({ service, user }: Caller, { packId }: ItemRow): boolean {
  const packs = service.use(Packs);
  const pack = packId ? packs.find(packId) : undefined;
  return pack !== undefined && service.use(TeamMembers).isInTeam(user, pack.company);
}
