import type { DesignPage } from '#contract/powerups/design.ts';
import type { Line } from '../writer.ts';
import { isOfColours } from './scene-lines.ts';

// Small models change more lines than they were asked to, the wrong one, or one of several. The user's own words tell what was meant.

/** Whoever says which scenes are to go means just these. */
const namesScenes = /\d|first|last|only|erste|letzte|nur |premi|derni|[úu]ltim/i;

/** The lines of the scenes that the video is to have, in their order. */
export function scenesMeant(lines: readonly Line[], before: readonly DesignPage[], wish: string): Line[] {
  const scenes = lines.filter((line) => !isOfColours(line));
  // Nobody takes the colours away: they stand behind the last scene, which was meant.
  if (before.length > 1 && scenes.length === lines.length && scenes.length === before.length) scenes.pop();
  const closing = closingOf(before);
  const gone = before.filter(({ id }) => !scenes.some(({ of }) => of === id));
  if (gone.length > 1 && !namesScenes.test(wish))
    for (const scene of goneInError(gone, before.length, closing)) putBack(scenes, scene, before);
  return closing ? withNewBefore(closing, scenes) : scenes;
}

/** The last scene of the videos that we make comes nearer. */
function closingOf(scenes: readonly DesignPage[]): DesignPage | undefined {
  const last = scenes.length > 1 ? scenes.at(-1) : undefined;
  return last?.trans?.fx === 'zoom' ? last : undefined;
}

/** A video that is only to be shorter still has its end, and more than half of its scenes. */
function goneInError(gone: readonly DesignPage[], total: number, closing: DesignPage | undefined): DesignPage[] {
  const isEndGone = closing !== undefined && gone.includes(closing);
  const missing = Math.floor(total / 2) + 1 - (total - gone.length);
  const others = gone.filter((scene) => scene !== closing);
  return [...(isEndGone ? [closing] : []), ...others].slice(0, Math.max(missing, isEndGone ? 1 : 0));
}

function putBack(scenes: Line[], scene: DesignPage, before: readonly DesignPage[]): void {
  const place = before.indexOf(scene);
  const next = scenes.findIndex(({ of }) => before.findIndex(({ id }) => id === of) > place);
  scenes.splice(next < 0 ? scenes.length : next, 0, { text: '', of: scene.id });
}

/** What was added behind the end comes before it. */
function withNewBefore(closing: DesignPage, scenes: readonly Line[]): Line[] {
  const at = scenes.findIndex(({ of }) => of === closing.id);
  const behind = scenes.slice(at + 1);
  return at < 0 || behind.some(({ of }) => of !== undefined)
    ? [...scenes]
    : [...scenes.slice(0, at), ...behind, ...scenes.slice(at, at + 1)];
}

/** "30% instead of 20%" was written in one of the places where that stands. Answers what does the same to any text. */
export function replacedFigure(scenes: readonly Line[], oldLines: ReadonlyMap<string, string>, wish: string): (text: string) => string {
  const figures = [...new Set(wish.match(/\d(?:[\d.,:]*\d)?%?/g))];
  const alone = (figure: string) => new RegExp(`(?<![\\d.,:])${figure.replaceAll('.', '\\.')}(?!\\d)`, 'g');
  const times = (figure: string, text = '') => text.match(alone(figure))?.length ?? 0;
  for (const { text, of } of scenes) {
    const before = oldLines.get(String(of));
    const from = figures.find((figure) => times(figure, text) < times(figure, before));
    const to = figures.find((figure) => times(figure, text) > times(figure, before));
    if (text && from && to) return (other) => other.replaceAll(alone(from), to);
  }
  return (text) => text;
}
