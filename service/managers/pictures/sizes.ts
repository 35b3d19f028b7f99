import { open } from 'node:fs/promises';
import { longestMiddle, longestPictureSide, middleSide, pictureRefusals, thumbnailSide } from '#contract/records/ImageRecord.ts';
import { type Picture, sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Files, ReceivedFile } from '../../store/Files.ts';

/** The folders of the smaller sizes, beneath that of the pictures. A picture without them is small enough itself. */
const folders = ['thumbnails', 'middle'] as const;

interface Made {
  type: string;
  content: Buffer;
}

interface ExaminedPicture {
  width?: number;
  height?: number;
  sizes: Partial<Record<(typeof folders)[number], Made>>;
}

/** Reads a picture to its end, or refuses it. One that moves gets no smaller sizes: they would stand still. */
export async function examinePicture({ location, type }: Pick<ReceivedFile, 'location' | 'type'>): Promise<ExaminedPicture> {
  const picture = sharp(location, { failOn: 'error', limitInputPixels: false, autoOrient: true });
  const told = await picture.metadata().catch(() => undefined);
  // A vector picture is its own thumbnail, and need not say how large it is.
  if (type === 'image/svg+xml') return { ...told?.autoOrient, sizes: {} };
  if (!told) throw new Refusal(pictureRefusals.damaged);
  const { format, pages = 1, autoOrient: size } = told;
  const longest = Math.max(size.width, size.height);
  if (longest > longestPictureSide) throw new Refusal(pictureRefusals.huge);
  try {
    const middle = longest > longestMiddle ? await drawMiddle(picture, format === 'jpeg') : undefined;
    const thumbnail = await fit(middle ? sharp(middle.content) : picture, thumbnailSide)
      .webp()
      .toBuffer();
    const isMoving = format === 'png' ? await hasFrames(location) : pages > 1 && (format === 'gif' || format === 'webp');
    return { ...size, sizes: isMoving ? {} : { middle, thumbnails: { type: 'image/webp', content: thumbnail } } };
  } catch {
    throw new Refusal(pictureRefusals.damaged);
  }
}

/** Answers what puts them in place of those that a picture had, at once: it is only done with all of them. */
export async function writeSizes(files: Files, sizes: ExaminedPicture['sizes']): Promise<(folder: string, id: string) => void> {
  const written = new Map<string, Omit<ReceivedFile, 'name'>>();
  for (const name of folders) {
    const { [name]: made } = sizes;
    if (made) written.set(name, await files.write(made.type, made.content));
  }
  return (folder, id) => {
    for (const name of folders) {
      const file = written.get(name);
      if (file) files.keep(`${folder}/${name}/${id}`, file);
      else files.delete(`${folder}/${name}/${id}`);
    }
  };
}

/** A photo is painted soonest as JPEG, in which the letters of a screenshot would blur. */
async function drawMiddle(picture: Picture, isPhoto: boolean): Promise<Made> {
  const small = fit(picture, middleSide);
  if (isPhoto) return { type: 'image/jpeg', content: await small.jpeg({ quality: 85 }).toBuffer() };
  return { type: 'image/webp', content: await small.webp({ quality: 90, smartSubsample: true }).toBuffer() };
}

const fit = (picture: Picture, side: number) => picture.resize(side, side, { fit: 'inside', withoutEnlargement: true });

/** A PNG that moves says so in a part of its own before its first pixels. */
async function hasFrames(location: string): Promise<boolean> {
  const file = await open(location);
  try {
    const head = Buffer.alloc(8);
    for (let at = 8; (await file.read(head, 0, 8, at)).bytesRead === 8; at += 12 + head.readUInt32BE()) {
      const name = head.toString('latin1', 4);
      if (name === 'acTL' || name === 'IDAT') return name === 'acTL';
    }
    return false;
  } finally {
    await file.close();
  }
}
