import { fileOf } from '#common/media/data-file.ts';
import { lastingAddress } from '#common/media/picture-address.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { PowerUpEditor } from '../../base/PowerUpEditor.ts';

/** Small drawings stay where they are. */
const longestKept = 60_000;
/** The library takes so many files at a time. */
const most = 20;

/** Pictures that came within a screen join the project's library, each once; the document keeps where they lie. */
export async function storePictures(editor: PowerUpEditor, nodes: readonly WireframeNode[]): Promise<void> {
  const isLarge = (src: unknown): src is string =>
    typeof src === 'string' && /^data:image\//.test(src) && !(src.startsWith('data:image/svg') && src.length <= longestKept);
  const sources = [...new Set(nodes.map(({ props }) => props?.src).filter(isLarge))];
  const library = sources.length > 0 ? await editor.use('imageController') : undefined;
  const stored = new Map<string, string>();
  for (let start = 0; library && start < sources.length; start += most) {
    const some = sources.slice(start, start + most);
    const files = some.map(fileOf);
    const answers = library.addFiles(files, ['image']);
    for (const [index, answer] of answers.entries()) {
      const image = (await answer.catch(() => undefined))?.image;
      if (image?.id) stored.set(some[index] as string, lastingAddress(image.id));
    }
  }
  for (const { props } of nodes) if (props && isLarge(props.src)) props.src = stored.get(props.src) ?? props.src;
}
