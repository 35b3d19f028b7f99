/*
 * Swaps the picture addresses in a node tree for picture data, changing the nodes in place. The
 * addresses are fetched together, brought into a format that Figma reads and written back to the
 * nodes that asked for them.
 */
import { loadPicture } from '#common/media/picture-address.ts';
import { type FetchedPicture, fetchPictures } from '#editor/powerups/base/fetch-pictures.ts';
import type { FigmaNode } from './nodes.ts';
import { figmaImages } from './wireframe.ts';

/** Puts the pictures of nodes into them. Answers how many have not come. */
export async function embedImages(root: FigmaNode): Promise<number> {
  const images = figmaImages(root);
  const pictures = await fetchPictures(
    images.map(({ url }) => url),
    'figma',
  );
  const written = new Map(await Promise.all([...pictures].map(async ([url, picture]) => [url, await readable(picture)] as const)));
  for (const { url, node } of images) {
    // The address goes even when no data came, so the exported node keeps no link.
    delete node.imageUrl;
    const data = written.get(url);
    if (data) node.imageData = data;
  }
  // Counts addresses, not nodes: one failed picture used twice counts once.
  return new Set(images.flatMap(({ url }) => (written.get(url) ? [] : url))).size;
}

/** Figma reads few kinds of pictures. */
async function readable({ src }: FetchedPicture): Promise<string | undefined> {
  if (/^data:image\/(png|jpeg|gif)[;,]/.test(src)) return src;
  const picture = await loadPicture(src, null);
  // A drawing has no pixels of its own.
  const scale = src.startsWith('data:image/svg') ? 2 : 1;
  // Other formats are redrawn as PNG, an SVG of 100 by 50 at 200 by 100 to stay sharp.
  const canvas = Object.assign(document.createElement('canvas'), {
    width: picture.naturalWidth * scale,
    height: picture.naturalHeight * scale,
  });
  if (canvas.width === 0 || canvas.height === 0) return undefined;
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/png');
}
