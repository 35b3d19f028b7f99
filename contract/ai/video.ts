import { z } from 'zod';
import { sceneLayouts } from '../powerups/video.ts';
import { name } from './limits.ts';

/** A ground and what stands out on it. A small model finds the name that suits, and no good numbers. */
export const videoColours = {
  'night blue and amber': ['#14213d', '#fca311'],
  'forest green and lime': ['#12372a', '#a3e635'],
  'ocean blue and aqua': ['#0b3954', '#5eead4'],
  'plum and pink': ['#3b1147', '#f9a8d4'],
  'charcoal and coral': ['#1f2430', '#ff7a59'],
  'deep red and gold': ['#5c1021', '#ffd166'],
  'sunny yellow and orange': ['#ffe27a', '#c2410c'],
  'warm paper and red': ['#fff4e0', '#c2253c'],
  'mint green and teal': ['#dff7e8', '#0f766e'],
  'sky and blue': ['#dcefff', '#1c5fd0'],
  'rose and berry': ['#ffe4ec', '#be185d'],
} as const satisfies Readonly<Record<string, readonly [ground: string, accent: string]>>;

const say = z.string().min(1).max(240);
const line = z.string().max(80);
/** What an illustration would show, in an English word or two. */
const thing = z.string().max(30);
/** What a photo would show; empty for none. */
const photo = line;

/**
 * A video as a model writes it: where all of it stands and how it moves follows from the layouts. Told how it begins and ends, a small model
 * finds an end. Whoever says first what one hears finds the few words that one reads, and who names the language keeps to it.
 */
export const video = z.object({
  language: z.string().max(20),
  title: name,
  colours: z.enum(Object.keys(videoColours) as [keyof typeof videoColours]),
  /** What its music is like. */
  music: line,
  opening: z.object({ say, line, photo, thing }),
  scenes: z.array(z.object({ say, heading: name, layout: z.enum(sceneLayouts), lines: z.array(name).max(4), photo, thing })).max(8),
  end: z.object({ say, heading: name, line }),
});
