import type { Clip } from '#contract/clips.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { bringEach } from './bring-each.ts';
import { bringNote } from './bring-note.ts';
import { ClipPictures } from './ClipPictures.ts';
import { readClippedPaint } from './read-clips.ts';
import type { ClipsForPage } from './targets.ts';

/** Brings in pages as components, which can be edited by themselves: all on the open page, or every further one on a page of its own. */
export function bringScreens(
  { editor, page: first, clips, source, images, sketchy, pictures }: ClipsForPage,
  isSeparate = false,
): Promise<Clip[]> {
  let page = first;
  let isFirst = true;
  return bringEach(clips, async (clip) => {
    const captured = await readClippedPaint(clip, source);
    const paintObjects = images ? await withStored(pictures, captured) : captured;
    const tools = await loadAITools(editor);
    if (isSeparate && !isFirst) page = (await (await editor.use('pageController'))?.addNamedPage(clip.label)) ?? page;
    isFirst = false;
    const made = await tools.showResults(
      { aitype: 'importfromextension', paintObjects, isSketchy: sketchy, data: { includeImages: images } },
      page,
    );
    if (made.length > 0) await bringNote({ editor, page }, clip);
    return made.length > 0;
  });
}

/**
 * The objects with the addresses that their pictures have in the library. A picture that could not be stored keeps its own, also if the
 * page had not loaded it yet.
 */
async function withStored(pictures: ClipPictures, objects: readonly PaintObject[]): Promise<PaintObject[]> {
  const stored = await pictures.copy(objects.flatMap(({ src }) => (ClipPictures.isForeign(src) ? src : [])));
  return objects.map((object) => {
    const { src = '', container } = object;
    if (!ClipPictures.isForeign(src)) return object;
    const image = stored.get(src);
    const { width, height } = image?.width ? image : container.bounds;
    return { ...object, src: image?.id ?? src, container: { naturalSize: { width, height }, ...container } };
  });
}
