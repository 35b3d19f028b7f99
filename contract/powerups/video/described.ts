import type { ElementOf } from '../design/elements.ts';
import { rounded } from '../design/fields.ts';
import { type DesignPage, docColors, fillColor, luminanceOf } from '../design.ts';

/** How the words and the picture of a scene are arranged. */
export const sceneLayouts = ['picture', 'points', 'number', 'quote'] as const;

/** One scene by its words, which the window that shows it arranges. */
export interface DescribedScene {
  readonly layout: (typeof sceneLayouts)[number] | 'title' | 'end';
  readonly heading: string;
  readonly lines: readonly string[];
  readonly say: string;
  /** What a picture for it shows. */
  readonly photo?: string | undefined;
  /** The picture itself, or an illustration in its place. */
  readonly picture?: ScenePicture | undefined;
  /** What a QR code on it says. */
  readonly code?: string | undefined;
  /** Stands in place of a picture. */
  readonly map?: Pick<ElementOf<'map'>, 'focus' | 'regions'> | undefined;
}

/** A picture of a scene: one of the project's library by its id, or an address. */
export interface ScenePicture {
  readonly imageID?: string;
  readonly src?: string;
  readonly nw?: number;
  readonly nh?: number;
  readonly isDrawing?: boolean;
}

/** Colours, fonts and logo of a described video. */
export interface VideoLook {
  readonly ground: string;
  readonly accent: string;
  readonly headingFont?: string;
  readonly bodyFont?: string;
  readonly logo?: { readonly src: string; readonly nw: number; readonly nh: number };
}

/** The look of an existing scene: its ground, its accent and the font of its headings. */
export function lookOfScene(page: DesignPage): VideoLook {
  const ground = fillColor(page.bg) ?? '#ffffff';
  const isSeen = (color: string) =>
    Math.abs(luminanceOf(color) - luminanceOf(ground)) > 0.15 && !/^#(?:(.)\1{5}|111418|111111)$/.test(color);
  const text = page.els.find((element) => element.type === 'text');
  return { ground, accent: docColors(page).find(isSeen) ?? '#1c7ce2', ...(text?.type === 'text' && { headingFont: text.font }) };
}

/** The seconds that a scene plays: as long as it takes to say and to read. */
export function timeFor({ say, heading, lines }: Pick<DescribedScene, 'say' | 'heading' | 'lines'>): number {
  return rounded(Math.max(3, [heading, ...lines].join(' ').length / 15 + 1.5, secondsToSay(say)), 1);
}

/** About how long somebody takes who speaks calmly, with a breath before and after. */
export const secondsToSay = (words: string): number => rounded(words.trim().length / 14 + 0.9, 1);
