/*
 * Makes voices, music, clips and pictures on request and returns their id with their length or
 * size. makeMedia checks the rights first and then picks the maker by kind, and the maker parses
 * the raw data into a wish before any model is asked. Sound and film then pass through keep, which
 * looks at the bytes themselves before they reach the library, while pictures leave both the
 * drawing and the keeping to drawPicture.
 */
import { randomUUID } from 'node:crypto';
import { type MadeMedia, type MediaKind, mediaWishes } from '#contract/ai/media.ts';
import { Media } from '../../ai/media/Media.ts';
import { readSpeech, serverVoice, timeWords } from '../../ai/media/speech.ts';
import { ModelRefusal, needsProject } from '../../ai/model/problems.ts';
import type { AnyAsking, WindowAsking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { drawing, drawPicture, keepMade, readPictureForModel } from './pictures.ts';

type Maker<Kind extends MediaKind> = (asking: WindowAsking) => Promise<MadeMedia[Kind]>;

/**
 * The mapped type demands a maker for every kind, each with the result of its own kind, so a new
 * kind does not compile until it has one here.
 */
const makers: { readonly [Kind in MediaKind]: Maker<Kind> } = {
  async genvoice(asking) {
    const wish = mediaWishes.genvoice.parse(asking.data);
    // Two people may have the same lines read.
    return asking.together(wish, async () => {
      const { prompt: words, voice } = wish;
      const answer = await new Media().make('voice', { words, voice: serverVoice(voice), signal: asking.signal });
      // An answer that cannot be read as speech becomes a refusal before anything is kept.
      const { content, words: said } = usable(() => readSpeech(answer));
      const { id, dur } = await keep(asking, words, content, 'audio');
      // Without timed words in the answer, the times are worked out from the text and the measured
      // length, which is why keeping comes first.
      return { id, dur, words: said ?? timeWords(words, dur) };
    });
  },

  async genmusic(asking) {
    const { prompt: words, seconds } = mediaWishes.genmusic.parse(asking.data);
    const content = await new Media().make('sound', { words, seconds, model: asking.data.audiomodeltype, signal: asking.signal });
    const { id, dur } = await keep(asking, words, content, 'audio');
    return { id, dur };
  },

  async genclip(asking) {
    const { prompt: words, w, h, imageurl } = mediaWishes.genclip.parse(asking.data);
    const media = new Media();
    // Asked before the picture is read, so that a missing model for videos is told without that
    // work.
    media.require('video');
    const picture = imageurl ? await readPictureForModel(asking, imageurl) : undefined;
    const content = await media.make('video', {
      words,
      picture,
      size: sizeLike(w, h),
      model: asking.data.videomodeltype,
      signal: asking.signal,
    });
    return keep(asking, words, content, 'video');
  },

  async genpicture(asking) {
    const { prompt, imageurl, w, h } = mediaWishes.genpicture.parse(asking.data);
    // Sides that differ by up to 15 percent count as square: 1100 by 1000 is square, 1200 by 1000
    // is wide.
    const form = w > h * 1.15 ? 'A wide picture.' : h > w * 1.15 ? 'An upright picture.' : 'A square picture.';
    const data = { ...asking.data, userPrompt: prompt, imageurl, instructions: imageurl ? undefined : form };
    // A changed picture that keeps its form comes back without a size, and then the size asked for
    // stands in.
    const { imageID: id, width = w, height = h } = await drawPicture({ ...asking, data });
    return { id: String(id), width: Number(width), height: Number(height) };
  },
};

export const mediaKinds = Object.keys(makers) as MediaKind[];

/** Makes it, and answers once it lies in the library of the project. */
export async function makeMedia(kind: MediaKind, asking: AnyAsking): Promise<MadeMedia[MediaKind]> {
  if (asking.desk) throw new Refusal(needsProject);
  asking.caller.project(asking.projectId, 'Editor', drawing);
  return makers[kind](asking);
}

/** Models for videos are made for about as many points as a small screen has, in steps of 16. */
function sizeLike(w: number, h: number): { width: number; height: number } {
  // The scale keeps the proportions while the area becomes that of 848 by 480. So 1920 by 1080 is
  // scaled by about 0.443 to 848 by 480, and 1000 by 1000 becomes 640 by 640.
  const scale = Math.sqrt((848 * 480) / (w * h));
  const side = (length: number) => Math.max(16, Math.round((length * scale) / 16) * 16);
  return { width: side(w), height: side(h) };
}

async function keep({ caller, projectId, signal }: WindowAsking, words: string, content: Uint8Array, medium: 'audio' | 'video') {
  const [{ fileTypeFromBuffer }, measured] = await Promise.all([import('file-type'), measure(content).catch(() => undefined)]);
  const { ext: ending = '', mime: type = '' } = (await fileTypeFromBuffer(content)) ?? {};
  // Bytes that cannot be measured, or whose own content shows another medium than the one asked
  // for, are refused here and never stored.
  if (!measured || !type.startsWith(`${medium}/`)) throw new ModelRefusal('unusable');
  // A request cancelled while the model worked leaves nothing in the library.
  signal.throwIfAborted();
  const id = `${randomUUID()}.${ending}`;
  await keepMade(caller, projectId, { id, words, content, type, ending });
  return { id, ...measured };
}

/** How long it plays, and the size of a film. */
async function measure(content: Uint8Array): Promise<{ dur: number; width: number; height: number }> {
  const { ALL_FORMATS, BufferSource, Input } = await import('mediabunny');
  const input = new Input({ source: new BufferSource(content), formats: ALL_FORMATS });
  try {
    const [dur, film] = await Promise.all([input.computeDuration(), input.getPrimaryVideoTrack()]);
    // Sound has no film track, so its width and height are 0.
    const [width = 0, height = 0] = film ? await Promise.all([film.getDisplayWidth(), film.getDisplayHeight()]) : [];
    return { dur: Math.round(dur * 100) / 100, width, height };
  } finally {
    input.dispose();
  }
}

/**
 * The reading has to be synchronous, since a rejected promise would pass this catch unseen.
 */
function usable<Result>(read: () => Result): Result {
  try {
    return read();
  } catch {
    throw new ModelRefusal('unusable');
  }
}
