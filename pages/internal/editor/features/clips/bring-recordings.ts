/*
 * Stores recordings in the library and then either places them on the page or makes each the start
 * of a new video. Both ways begin with storeRecording, so a recording is in the library before
 * anything is placed, and stays there if the placing fails. Clips are handled one after the other
 * through bringEach.
 */
import type { Clip } from '#contract/clips.ts';
import { addFilled } from '../../generating/add-component.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { roomFor } from '../../generating/place-freely.ts';
import type { QZ_VideoMaker_ID } from '../../powerups/video/QZ_VideoMaker_ID.ts';
import { readRecording } from '../../powerups/video/recordings/recording-of.ts';
import { readTrack, storeTrack } from '../../powerups/video/recordings/tracks.ts';
import { bringEach } from './bring-each.ts';
import type { ClipsForPage } from './targets.ts';

/** Recordings go into the library, and from there onto the page. */
export function bringRecordings(wanted: ClipsForPage): Promise<Clip[]> {
  const { editor, page, clips } = wanted;
  return bringEach(clips, async (clip) => {
    const stored = await storeRecording(wanted, clip);
    if (!stored) return false;
    // The place is asked for anew for each clip, so that it takes account of those before it. A
    // clip without a size counts as 480 by 300.
    const { x, y } = (await roomFor(editor, page))(clip.w || 480, clip.h || 300);
    const placed = await (await editor.use('imageController'))?.placeEntry(stored.image, { x, y }, stored);
    if (placed) editor.aiToolsController?.noteImportedComp(placed);
    return Boolean(placed);
  });
}

/** Brings in recordings, each as the first scene of a new video, to be worked on. */
export function bringVideos(wanted: ClipsForPage): Promise<Clip[]> {
  const { editor, page, clips } = wanted;
  return bringEach(clips, async (clip) => {
    const stored = await storeRecording(wanted, clip);
    const video = stored && ((await editor.newComponent('QZ_VideoMaker_ID')) as QZ_VideoMaker_ID | null);
    // Checked after the waiting above, during which the editor may have changed.
    if (!video || !editor.EDITOR) return false;
    const seed = await readRecording(stored, clip.label);
    // The component is filled from the seed as part of being added.
    await addFilled(await loadAITools(editor), page, video, () => video.seedFromClip(seed));
    return true;
  });
}

async function storeRecording({ editor, source }: ClipsForPage, { parts }: Clip) {
  const library = await editor.use('imageController');
  const content = await source.getFile(parts.video ?? '');
  // One file goes in, so the first entry is the one awaited. Without a library there is none, and
  // the callers answer false.
  const stored = await library?.addFiles([new File([content], 'clip.webm', { type: 'video/webm' })], ['video'])[0];
  // A recording without its track is still a video.
  const track = stored && parts.events ? readTrack(await source.getText(parts.events).catch(() => null)) : undefined;
  // The track is kept under the id of the stored recording, so it can only be written after the
  // upload.
  if (stored && track) await storeTrack(stored.image.id, track);
  return stored;
}
