import { z } from 'zod';
import { VOICES } from '../powerups/design/scenes.ts';

const words = z.string().trim().min(1).max(4000);
const side = z.number().min(1).max(10_000);

/** What a window can have made for a video or a design, by its `aitype`. The answer comes once the file lies in the library of the project. */
export const mediaWishes = {
  /** A line read aloud. */
  genvoice: z.object({ prompt: words, voice: z.enum(VOICES).default(VOICES[0]) }),
  /** Music, or any other sound, so many seconds long if the model can do that. */
  genmusic: z.object({ prompt: words, seconds: z.number().min(1).max(600).default(30) }),
  /** A short film about as wide and high, which may begin with the picture at `imageurl`. */
  genclip: z.object({ prompt: words, w: side.default(1920), h: side.default(1080), imageurl: z.string().optional() }),
  /** A picture of these proportions, if the model can do that, or another one of that at `imageurl`. */
  genpicture: z.object({ prompt: words, w: side.default(1024), h: side.default(1024), imageurl: z.string().optional() }),
};

export type MediaKind = keyof typeof mediaWishes;
export type MediaWish<Kind extends MediaKind> = z.input<(typeof mediaWishes)[Kind]>;

/** A word of a recording, with the seconds at which it begins and ends. */
export type SpokenWord = [start: number, end: number, word: string];

/** What has been made: each file by its id in the library, with how long it plays in seconds, or its size. */
export interface MadeMedia {
  genvoice: { id: string; dur: number; words: SpokenWord[] };
  genmusic: { id: string; dur: number };
  genclip: { id: string; dur: number; width: number; height: number };
  genpicture: { id: string; width: number; height: number };
}
