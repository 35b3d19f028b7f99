import { z } from 'zod';
import type { PictureLayer, SplitPicture } from '#contract/ai/layers.ts';
import { id } from '#contract/shapes.ts';
import { needsProject } from '../../ai/model/problems.ts';
import { Pictures } from '../../ai/pictures/Pictures.ts';
import type { AnyAsking } from '../../ai/Requests.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { checkShape } from '../../base/rights.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import { hasSameProportions, readOwnPicture } from './backgrounds.ts';
import { drawing, type PixelSize, storePicture } from './pictures.ts';

const request = z.object({ fileid: id, layers: z.number().int().min(2).catch(4) });

const keep = (part: string) => `Keep only ${part} of this picture, exactly as and where it is. Everything else is transparent.`;

/** What a picture can be taken apart into, the most important first. `depth` says what lies in front of what. */
const parts = [
  { name: 'Subject', depth: 2, words: keep('the main subject') },
  {
    name: 'Background',
    depth: 0,
    words: 'Remove all people, animals, things and letters from this picture, and fill their places with the background behind them.',
  },
  { name: 'Letters', depth: 3, words: keep('the letters, logos and ornaments which lie over it') },
  { name: 'Things', depth: 1, words: keep('the things around the main subject, without the subject, the letters and the background') },
] as const;

interface Part extends Omit<PictureLayer, 'imageID'> {
  readonly depth: number;
  readonly content: Uint8Array;
}

/** Splits a picture of the project into its parts, which come into the library when all are there. */
export async function takePictureApart(asking: AnyAsking): Promise<SplitPicture> {
  if (asking.desk) throw new Refusal(needsProject);
  const { caller, projectId, data, signal } = asking;
  const project = caller.project(projectId, 'Editor', drawing);
  const { fileid, layers: most } = checkShape(request, data);
  const pictures = new Pictures();
  pictures.require();
  const { picture, name: whole } = await readOwnPicture(caller, project, fileid);
  let { width, height }: PixelSize = await sharp(picture).metadata();
  const found: Part[] = [];
  for (const [index, { name, depth, words }] of parts.slice(0, most).entries()) {
    const { content } = await pictures.draw({ words, pictures: [picture], model: data.imagemodeltype, signal });
    signal.throwIfAborted();
    await withPicture(caller.user, async () => {
      const size: PixelSize = await sharp(content).metadata();
      // A model that has sizes of its own gives all parts the same.
      if (index === 0 && !hasSameProportions(size, { width, height })) height = Math.round((width * size.height) / size.width);
      const layer = await sharp(content).resize(width, height, { fit: 'fill' }).ensureAlpha().png().toBuffer();
      const { isOpaque, channels } = await sharp(layer).stats();
      const isEmpty = (channels[3]?.max ?? 0) < 16;
      if (depth === 0) found.push({ name, depth, content: layer, x: 0, y: 0, width, height });
      // A model that cannot cut out the subject cuts out nothing else.
      else if (index === 0 && (isOpaque || isEmpty)) throw new Refusal('The model for pictures cannot take one apart.');
      else if (!isOpaque && !isEmpty) found.push({ name, depth, ...(await cropped(layer)) });
    });
  }
  const layers: PictureLayer[] = [];
  for (const { content, depth: _, ...part } of found.toSorted((one, other) => one.depth - other.depth)) {
    const { imageID } = await storePicture(caller, projectId, `${whole} ${part.name.toLowerCase()}`, content, 'image/png');
    layers.push({ ...part, imageID });
  }
  return { width, height, layers };
}

/** The layer without the empty room around it, so that one can take hold of it. */
async function cropped(layer: Uint8Array): Promise<Omit<Part, 'name' | 'depth'>> {
  const { data: content, info } = await sharp(layer)
    .trim({ background: '#0000', threshold: 1 })
    .png()
    .toBuffer({ resolveWithObject: true });
  const { width, height, trimOffsetLeft = 0, trimOffsetTop = 0 } = info;
  return { content, x: -trimOffsetLeft || 0, y: -trimOffsetTop || 0, width, height };
}
