import { fileOf } from '#common/media/data-file.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

/** Pictures and drawings that come within a page join the project's library, each once. The page does without those that cannot. */
export async function keepPictures(editor: EditorController, objects: readonly PaintObject[]): Promise<PaintObject[]> {
  const stored = new Map<string, Promise<string | undefined>>();
  const store = async (file: File) => (await (await editor.use('imageController'))?.addFiles([file], ['image'])[0])?.image.id;
  const kept = objects.map(async ({ svg, ...object }): Promise<PaintObject[]> => {
    const { src = '' } = object;
    const own = svg ?? (src.startsWith('data:') ? src : undefined);
    if (own === undefined) return [object];
    if (!stored.has(own)) stored.set(own, store(svg ? new File([svg], 'Drawing.svg', { type: 'image/svg+xml' }) : fileOf(src)));
    const id = await stored.get(own)?.catch(() => undefined);
    return id ? [{ ...object, src: id }] : [];
  });
  return (await Promise.all(kept)).flat();
}
