/*
 * Joins the starting templates of the three frames into one list, names their categories and loads
 * the picture that belongs to a slug. The content modules take their record type from here with a
 * type import, which vanishes at run time, so the modules do not load each other in a circle.
 */
import type { TemplateFrame } from '#contract/frame-templates.ts';
import { designs } from './designs.ts';
import { videos } from './videos.ts';
import { wireframes } from './wireframes.ts';

export interface StartingFrameTemplate {
  readonly frame: TemplateFrame;
  /** Stays for good: its picture has this name. */
  readonly slug: string;
  readonly name: string;
  readonly category: string;
  readonly group: string;
  readonly tags: string;
  /**
   * Only the size is common to all frames; the rest differs: els for designs, doc for videos,
   * nodes for wireframes.
   */
  readonly page: { readonly w: number; readonly h: number; readonly [field: string]: unknown };
}

export const startingCategories: readonly { readonly frame: TemplateFrame; readonly id: string; readonly name: string }[] = [
  { frame: 'design', id: 'posts', name: 'Posts and stories' },
  { frame: 'design', id: 'slides', name: 'Slides' },
  { frame: 'design', id: 'posters', name: 'Posters' },
  { frame: 'wireframe', id: 'mobile', name: 'Mobile apps' },
  { frame: 'wireframe', id: 'web', name: 'Web pages' },
  { frame: 'videomaker', id: 'stories', name: 'Posts and stories' },
  { frame: 'videomaker', id: 'news', name: 'News and results' },
];

export const startingFrameTemplates: readonly StartingFrameTemplate[] = [...designs, ...wireframes, ...videos];

/**
 * Gives a map from path to loading function, so a picture is loaded when it is asked for and not
 * at the start. With ?inline each one arrives as a data URL.
 */
const pictures = import.meta.glob<string>('./pictures/*.webp', { query: '?inline', import: 'default' });

export async function readFrameTemplatePicture(slug: string): Promise<Buffer | undefined> {
  // The key must equal the glob path letter for letter. A slug without a picture has no loader,
  // and the result is undefined instead of an error.
  const address = await pictures[`./pictures/${slug}.webp`]?.();
  // Drops the head of the data URL, up to and including the first comma, and decodes the base64
  // text behind it.
  return address === undefined ? undefined : Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
}
