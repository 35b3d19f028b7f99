/*
 * Makes a still picture and, where possible, a short film of a video, both through `makeFile`. The
 * picture is required, and its failure gives an error; the film is extra, and without it the
 * picture is returned alone. A cancel is neither of these and rejects.
 */
import type { DesignDocument } from '#contract/powerups/design.ts';
import type { TemplateMedia } from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import { total } from '../motion/scenes.ts';
import { outSize, pickConfig, type VideoFileFormat } from './encoding.ts';
import { makeFile } from './make-file.ts';

/** In seconds: a longer video shows its picture alone. */
const longest = 60;
const fps = 30;
/** The shorter side of a preview in pixels, and its largest file in bytes. */
const [qualities, largest] = [[480, 360, 240], 8e6];

/** The picture and the moving preview of a template, in base64. */
export async function templateMedia(
  document: DesignDocument | undefined,
  progress: (share: number) => void,
  signal: AbortSignal,
): Promise<TemplateMedia> {
  if (!document?.pages.length) return { error: 'This video is empty.' };
  const make = async (format: VideoFileFormat, quality: number, begin: number, end: number) => {
    // Fits the progress of one file into its part of the whole: halfway through a film that runs
    // from 0.1 to 1 is 0.55.
    const tell = (_status: string, share = 0) => progress(begin + share * (end - begin));
    const { file } = await makeFile({ document, title: '', format, quality, fps, loops: false, signal, tell });
    return file;
  };
  let picture: string;
  try {
    picture = await base64(await make('png', 1080, 0, 0.1));
  } catch (error) {
    signal.throwIfAborted();
    console.warn(error);
    return { error: "The video's picture could not be made. Try again." };
  }
  try {
    // Tries the sizes from large to small until a file is at most 8 million bytes. A video that is
    // too long gets an empty list and so no try.
    for (const [index, quality] of total(document) <= longest ? qualities.entries() : []) {
      const { w, h } = outSize(document, 'mp4', quality);
      if (!(await pickConfig('mp4', w, h, fps))) break;
      const file = await make('mp4', quality, index === 0 ? 0.1 : 0.5, 1);
      if (file.size <= largest) return { picture, preview: await base64(file) };
    }
  } catch (error) {
    signal.throwIfAborted();
    console.warn('Template preview left out', error);
  }
  return { picture };
}

const base64 = async (file: Blob) => new Uint8Array(await file.arrayBuffer()).toBase64();
