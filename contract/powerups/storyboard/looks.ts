import type { KnownCast } from '../../ai/storyboard.ts';
import { findEntry, readStoryboard, type Storyboard, type StoryboardFrame, storyboardEntries } from '../storyboard.ts';
import { artStyles } from './fields.ts';

/** What the AI draws for a storyboard, each with the `aitype` that asks for it and the field of the answer that holds its address. */
export const storyboardPictures = {
  frame: { aitype: 'genframeimage', field: 'generatedframeimage' },
  character: { aitype: 'gencharacterimage', field: 'generatedcharacterimage' },
  scene: { aitype: 'gensceneimage', field: 'generatedsceneimage' },
} as const;

export type StoryboardPicture = keyof typeof storyboardPictures;

/** What a model that draws is told of everybody and every place in a frame, so that they look alike in all of them. */
export function castOf(board: Storyboard, { characterId, customSceneId }: StoryboardFrame): string {
  const entries = [findEntry(board, 'characters', characterId), findEntry(board, 'customScenes', customSceneId)];
  return entries.flatMap((entry) => (entry?.description ? `${entry.name}: ${entry.description}` : [])).join('\n');
}

export const isSameName = (one = '', other = ''): boolean => one.trim().toLowerCase() === other.trim().toLowerCase();

/** Everybody and every place that has a name. */
export const wholeCast = (board: Storyboard): KnownCast =>
  [...storyboardEntries(board, 'characters'), ...storyboardEntries(board, 'customScenes')].flatMap(({ name, description: looks = '' }) =>
    name ? { name, looks } : [],
  );

/** The brand guide in words; empty while nobody has written one. */
export function brandGuideInWords({ settings }: Storyboard): string {
  const { artStyle, styleNotes, ...colors } = settings.storyboardSettings.brandGuide;
  const first: object = readStoryboard({}).settings.storyboardSettings.brandGuide;
  const isChosen = Object.entries(colors).some(([name, color]) => color !== Reflect.get(first, name));
  const style = Object.hasOwn(artStyles, artStyle) && `Style: ${artStyles[artStyle]}`;
  return [style, styleNotes.trim(), isChosen && `Colors: ${Object.values(colors).join(', ')}`].filter(Boolean).join('. ');
}
