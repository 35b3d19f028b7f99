import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';

export interface SmallPicture {
  content: Buffer;
  /** The width of the original, as it shows. */
  width: number;
  height: number;
}

export const smallType = 'image/webp';

/** A picture as cards and lists need it, from a file or from its bytes. A long one keeps its top. */
export const makeSmallPicture = (user: { readonly username: string }, source: string | Buffer): Promise<SmallPicture> =>
  withPicture(user, () => draw(source));

async function draw(source: string | Buffer): Promise<SmallPicture> {
  try {
    const picture = sharp(source, { autoOrient: true, failOn: 'error' });
    const { width, height } = (await picture.metadata()).autoOrient;
    const content = await picture.resize(640, 400, { position: 'top', withoutEnlargement: true }).webp().toBuffer();
    return { content, width, height };
  } catch {
    throw new Refusal('This picture cannot be read.');
  }
}
