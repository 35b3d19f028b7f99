import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { VIDEO_PRESETS } from '#contract/powerups/design/presets.ts';
import { sceneLayouts } from '#contract/powerups/video.ts';
import { shownMap } from './design.ts';

const scene = z.object({
  layout: z.enum(['title', ...sceneLayouts, 'end']),
  /** What one reads in large letters. */
  heading: name,
  lines: z.array(z.string()),
  /** What the narrator says. */
  say: z.string(),
  /** What a photo for it shows. */
  photo: z.string().optional(),
  /** The English name of an emoji that stands there until there is a photo. */
  emoji: z.string().optional(),
  map: shownMap.optional(),
  /** At the end: what a QR code says. */
  code: z.string().optional(),
});

/** A video as a model writes it: where all of it stands and how it moves follows from the layouts. */
export const video = z.object({
  title: z.string(),
  /** Where the user names one. */
  format: z.enum(VIDEO_PRESETS.map(({ key }) => key) as [string, ...string[]]).optional(),
  /** The ground, and what stands out on it. */
  ground: hex,
  accent: hex,
  /** What its music is like; empty for none. */
  music: z.string(),
  scenes: z.array(scene).min(1),
});
