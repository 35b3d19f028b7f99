/*
 * Has a picture split into layers by the service, writes these into a design or video document,
 * and puts a component with that document beside the picture. The call is long, so the page is
 * remembered from before it, while the position and size are read after it. A shared set of ids
 * keeps a second run for the same picture from starting.
 */
import { lastingAddress } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { SplitPicture } from '#contract/ai/layers.ts';
import { cleanDoc, designForm } from '#contract/powerups/design.ts';
import type { QZ_ImageComp } from '../../components/pictures/QZ_ImageComp.ts';
import { TITLEBAR } from '../../powerups/base/TitleBar.ts';
import type { RoomController } from '../../room/RoomController.ts';
import { addBeside } from './add-beside.ts';

/**
 * The `eid` of each picture being split. An id leaves the set in `finally`, so the user can try
 * again after a failure.
 */
const splitting = new Set<string>();
/** In board units: room for the tools of what is made. */
const narrowest = 320;

/** Splits a picture into its parts, only once at a time for each. The user can work meanwhile. */
export async function splitPicture(room: RoomController, picture: QZ_ImageComp, kind: 'design' | 'video'): Promise<void> {
  const { editor } = room;
  const { eid, imageID, onPage: before } = picture;
  if (splitting.has(eid)) return;
  splitting.add(eid);
  display_ActionIndicator('Splitting the picture into layers. This takes about two minutes.', 6000);
  try {
    const split = await room.glowing(eid, () => room.imageLayersCall({ fileid: imageID, layers: 4 }));
    // Read only now, as the user may have moved or resized the picture during the wait.
    const { x, y, width, height } = picture;
    const values = { ...documentOf(split, kind), esize: sizeFor(split, width) };
    const type = kind === 'video' ? 'QZ_VideoMaker_ID' : 'QZ_Design_ID';
    if (await addBeside(editor, type, values, { component: picture, before, box: { x, y, width, height } })) return;
    if (!editor.EDITOR) display_ActionIndicator('You can only look at this project now. The layers are in its library.', 6000);
  } catch (error) {
    const { message } = error as Error;
    console.error('Split into layers failed', message);
    display_ActionIndicator(textOf(message), 6000);
  } finally {
    splitting.delete(eid);
  }
}

/** The service says in a sentence what the user can do about it. */
function textOf(message: string): string {
  if (message === 'timeout') return 'The picture was not split in time. Try again, or take a smaller one.';
  // A text with white space in it and a full stop at its end counts as a sentence for the user; a
  // bare code does not.
  return /\s.*\.$/.test(message) ? message : "Couldn't split this picture. Try again.";
}

function documentOf({ width: w, height: h, layers }: SplitPicture, kind: 'design' | 'video'): object {
  const els = layers.map(({ imageID, name, x, y, width, height }) => ({
    type: 'image',
    src: lastingAddress(imageID),
    name,
    x,
    y,
    w: width,
    h: height,
    nw: width,
    nh: height,
  }));
  // A single page of the picture's own size, so the layers keep their measured places without
  // scaling.
  const document = designForm.write(cleanDoc({ version: 1, page: 0, pages: [{ w, h, bg: '#ffffff', els }] }));
  return kind === 'video' ? { videoData: document } : { designData: document };
}

const sizeFor = ({ width, height }: SplitPicture, shown: number) => {
  // A picture shown 200 wide gets 320. If it was split at 800 × 600, the height is 240 plus the
  // title bar.
  const across = Math.max(narrowest, Math.round(shown));
  return { width: across, height: Math.round((across * height) / width) + TITLEBAR };
};
