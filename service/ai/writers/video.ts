import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { preset, VIDEO_PRESETS } from '#contract/powerups/design/presets.ts';
import { type DescribedScene, sceneLayouts, type VideoLook } from '#contract/powerups/video.ts';
import { mapOf, shownMap } from '../forms/design.ts';
import { type Brand, logoOn } from '../layouts/brand.ts';
import { emojiFor } from '../pictures/emoji-for.ts';
import { aboutScenes, changeVideo, linesOfVideo } from '../video/change-video.ts';
import { filledIn, writer } from '../writer.ts';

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
  /** The text of a QR code at the end. */
  code: z.string().optional(),
});

/** A video as a model writes it: where all of it stands and how it moves follows from the layouts. */
const video = z.object({
  title: z.string(),
  /** The format, if the user names one. */
  format: z.enum(VIDEO_PRESETS.map(({ key }) => key) as [string, ...string[]]).optional(),
  /** The ground, and what stands out on it. */
  ground: hex,
  accent: hex,
  /** What its music is like; empty for none. */
  music: z.string(),
  scenes: z.array(scene).min(1),
});

/** A new video is described, and the window arranges it. In a present one each scene is a line, and all but its words stays untouched. */
export default writer({
  asked: ['QZ_VideoMaker_ID'],
  answers: video,
  reply({ title, format, ground, accent, music, scenes: described }, { data, brand }) {
    const { w, h } = preset(format) ?? Object(data.page);
    const isSilent = data.enableSound === false;
    const scenes = described.map(({ map, ...scene }) => ({ ...scene, ...(map && { map: mapOf(map) }) }));
    const made = { title, w, h, look: lookOf({ ground, accent }, brand), scenes, ...(music && !isSilent && { music }) };
    return { generateddesign: JSON.stringify(made), ...(isSilent && { isSilent }) };
  },
  async finish({ generateddesign, ...reply }) {
    const made = JSON.parse(String(generateddesign));
    await illustrate(made.scenes ?? []);
    return { ...reply, generateddesign: JSON.stringify(made) };
  },
  changes: { as: 'lines', read: linesOfVideo, hint: () => aboutScenes, write: changeVideo },
});

/** A model names the colours, and a brand has the fonts and the logo. */
function lookOf(written: Pick<VideoLook, 'ground' | 'accent'>, brand: Brand | undefined): VideoLook {
  if (!brand) return written;
  const { headingFont, bodyFont } = brand;
  // The logo stands on the accent colour, at the end.
  const logo = logoOn(brand, written.accent);
  return {
    ...written,
    ...filledIn({ headingFont, bodyFont, logo: logo && { src: logo.url, nw: logo.w || 300, nh: logo.h || 100 } }),
  };
}

/** Gives each scene its emoji as a picture. */
async function illustrate(scenes: readonly (DescribedScene & { emoji?: string })[]): Promise<void> {
  for (const scene of scenes) {
    const src = scene.emoji && (await emojiFor(scene.emoji));
    delete scene.emoji;
    if (src) Object.assign(scene, { picture: { src, isDrawing: true } });
  }
}
