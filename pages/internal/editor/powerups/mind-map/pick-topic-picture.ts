import { addressNow, lastingAddress, loadPicture } from '#common/media/picture-address.ts';
import { assetPath } from '#contract/artwork.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

const [longestSide, iconSize] = [100, 40];

/** The size that a picture has on a topic: its own, if that is not too large. */
export async function getImageDimensions(address: string): Promise<{ width: number; height: number }> {
  const { naturalWidth: width, naturalHeight: height } = await loadPicture(address).catch(() => ({ naturalWidth: 0, naturalHeight: 0 }));
  if (!width || !height) return { width: longestSide, height: longestSide };
  const share = Math.min(1, longestSide / width, longestSide / height);
  return { width: Math.round(width * share), height: Math.round(height * share) };
}

/** Lets the user pick a picture for a topic. Icons are offered beside the anchor, images in a dialog. */
export async function pickTopicPicture(map: QZ_MindMap_ID, id: string, kind: 'icon' | 'image', anchor: HTMLElement): Promise<void> {
  if (kind === 'image') {
    const picture = await (await map.editor.use('imageController'))?.pick();
    if (!picture) return;
    const url = lastingAddress(picture.id);
    map.change('setimage', { id, image: { url, ...(await getImageDimensions(addressNow(url))) } });
    return;
  }
  const take = (url: string) => {
    map.lastIconPack = url.split('/').at(-2) ?? '';
    map.change('setimage', { id, image: { url, width: iconSize, height: iconSize, fit: 'contain' } });
  };
  (await map.editor.use('artworkController'))?.pick(anchor, 'icons', take, assetPath('icons', map.lastIconPack || 'default', ''));
}
