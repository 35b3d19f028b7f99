/*
 * Keeps the cover and the icon of a workspace, and serves the built-in covers as JPEG. Cover art
 * is one string of parts joined by `coverSeparator`; for an upload these are `custom`, the id of
 * the picture and its measured size, and `uploadOf` takes the id out again. Changes of the cover
 * go through `setCover`, which clears the folder of uploads when the id changes. An upload
 * therefore sets the cover first and stores its files afterwards.
 */
import { coverSeparator, largestCover, largestIcon, plainCover } from '#contract/covers.ts';
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { pictureRefusals } from '#contract/records/ImageRecord.ts';
import { id, spaceId, text } from '#contract/shapes.ts';
import { answer, anybody, formPath, inSpace, type Manager, uploadPath } from '../../base/manager.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { once } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type ReceivedFile, spaceFolder } from '../../store/Files.ts';
import { drawings } from './drawings.ts';
import { photoPaths } from './photos.ts';

const thumbnailWidth = 320;

/** The covers and icons of workspaces. */
export default {
  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      updateAtelionArt: inSpace('Admin', ({ service }, space, { coverArt }) => {
        // Another member may have replaced the picture that this one has just moved.
        if (uploadOf(coverArt) && uploadOf(coverArt) !== uploadOf(space.coverArt)) throw new Refusal('This cover is no longer there.');
        setCover(service, space, coverArt);
      }),
      deleteAtelionCover: inSpace('Admin', ({ service }, space, { coverId }) => {
        // Does nothing for a picture that has been replaced meanwhile, so a late request cannot
        // remove the newer cover.
        if (coverId === uploadOf(space.coverArt)) setCover(service, space, plainCover);
      }),
      deleteAtelionIcon: inSpace('Admin', ({ service }, space) => {
        service.files.deleteFolder(`${spaceFolder(space)}/icon`);
        service.spaces.decorate({ ...space, icon: false });
      }),
    }),
  },

  paths: {
    ...photoPaths,

    // The size that the form names is not believed: the picture is measured.
    'POST /spacecoverupload': uploadPath(
      { id: spaceId, imgid: id },
      inSpace('Admin', async (caller, { id }, { imgid, file }) => {
        // A picture that cannot be read throws here, before anything of the workspace has changed.
        // With a width alone, the small one keeps its proportions.
        const { width, height, small } = await readPicture(caller.user, file, { width: thumbnailWidth });
        const { service, user } = caller;
        // Reading takes time, in which the workspace may have changed.
        const space = caller.space(id, 'Admin');
        // Has to come before the files are stored: with a new id `setCover` deletes the whole
        // cover folder, and would take the new picture along. A picture `a1` of 1600 by 900 gives
        // the parts `custom`, `a1` and `1600,900`.
        setCover(service, space, ['custom', imgid, `${width},${height}`].join(coverSeparator));
        service.files.keep(`${spaceFolder(space)}/cover/${imgid}`, file, user);
        await service.files.save(`${spaceFolder(space)}/cover/thumb/${imgid}`, 'image/webp', small);
        return 'success';
      }),
      largestCover,
    ),

    'POST /spaceiconupload': uploadPath(
      { id: spaceId },
      inSpace('Admin', async (caller, { id }, { file }) => {
        // With both sides given, sharp fills the square and crops what stands out.
        const { small } = await readPicture(caller.user, file, { width: 176, height: 176 });
        // The workspace is fetched anew after each wait, here and below, because `decorate` gets
        // the whole record and an old one would carry old values.
        await caller.service.files.save(`${spaceFolder(caller.space(id, 'Admin'))}/icon/${id}`, 'image/webp', small);
        caller.service.spaces.decorate({ ...caller.space(id, 'Admin'), icon: true });
        return 'success';
      }),
      largestIcon,
    ),

    'GET /files/app/lattico/coverarts/:folder/:file': formPath(
      { folder: text, file: text },
      anybody(async (_service, { folder, file, reply }) => {
        const name = file.replace(/\.jpg$/, '');
        // Any folder other than `thumbs` gives the full width. An unknown name has nothing to
        // draw, and `sendPublic` gets undefined.
        const draw = drawings.has(name) ? (folder === 'thumbs' ? drawThumbnail : drawCover) : undefined;
        return sendPublic(reply, 'image/jpeg', await draw?.(name));
      }),
    ),
  },
} satisfies Manager;

/**
 * The id of an uploaded picture, or undefined for any other kind of cover.
 */
function uploadOf(coverArt: string): string | undefined {
  const [kind, picture] = coverArt.split(coverSeparator);
  return kind === 'custom' ? picture : undefined;
}

/** An upload that is no longer the cover goes. */
function setCover({ spaces, files }: Service, space: AtelionRecord, coverArt: string): void {
  // Compares ids, not the whole strings: the same upload with other details keeps its files, and a
  // change from one cover without an upload to another deletes nothing.
  if (uploadOf(space.coverArt) !== uploadOf(coverArt)) files.deleteFolder(`${spaceFolder(space)}/cover`);
  spaces.decorate({ ...space, coverArt });
}

async function readPicture(user: UserRow, { location, type }: ReceivedFile, size: { width: number; height?: number }) {
  // SVG is not among these types, so a vector picture is refused.
  if (!/^image\/(png|apng|jpeg|gif|webp)$/.test(type)) throw new Refusal('Only images are allowed!');
  const picture = sharp(location, { failOn: 'error', autoOrient: true });
  try {
    // The size after turning the picture as its orientation tag says, which is how it is seen. A
    // photo stored as 4000 by 3000 but taken upright counts as 3000 by 4000.
    const { autoOrient } = await picture.metadata();
    // The await belongs inside the try: a picture may have a sound header and fail only when its
    // pixels are read, and that too must become the refusal below.
    return { ...autoOrient, small: await withPicture(user, () => picture.resize(size).webp({ quality: 90 }).toBuffer()) };
  } catch {
    throw new Refusal(pictureRefusals.damaged);
  }
}

/**
 * With only a width given, the height follows: 320 makes about 144 of the 898.
 */
const drawnAt = (width: number) =>
  once(async (name) => {
    const { default: draw } = await import('sharp');
    const drawing = Buffer.from(drawings.get(name));
    // Full colour resolution keeps the edges between the flat colours sharp.
    return draw(drawing).resize(width).jpeg({ quality: 92, chromaSubsampling: '4:4:4' }).toBuffer();
  });
const drawCover = drawnAt(2000);
const drawThumbnail = drawnAt(thumbnailWidth);
