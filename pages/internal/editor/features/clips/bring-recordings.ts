import type { Clip } from '../../../../../contract/clips.ts';
import { roomFor } from '../../generating/place-freely.ts';
import { bringEach } from './bring-each.ts';
import type { Wanted } from './targets.ts';

/** Recordings go into the library, and from there onto the page. */
export function bringRecordings({ editor, page, clips, source }: Wanted): Promise<Clip[]> {
  return bringEach(clips, async (clip) => {
    const library = await editor.use('imageController');
    const content = await source.getFile(clip.parts.video ?? '');
    const file = new File([content], 'clip.webm', { type: 'video/webm' });
    const stored = await library?.addFiles([file], ['video'])[0];
    if (!stored) return false;
    const { x, y } = (await roomFor(editor, page))(clip.w || 480, clip.h || 300);
    const placed = await library?.placeEntry(stored.image, { x, y }, stored);
    if (placed) editor.aiToolsController?.noteImportedComp(placed);
    return Boolean(placed);
  });
}
