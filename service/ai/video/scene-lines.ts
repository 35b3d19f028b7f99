import { isRecord } from '#contract/plain-data.ts';
import type { DesignPage } from '#contract/powerups/design.ts';
import { readVideo } from '#contract/powerups/video.ts';
import { isText, type Text } from '../page-texts.ts';
import type { Line, Lines } from '../writer.ts';
import { colourName } from './colours.ts';

// A model changes a video by its lines. Each scene has one, "Cake / From 3 pm | Come and have a piece!": what one reads, and what the
// narrator says. The last line names the colours.

const [betweenTexts, beforeSaid] = [' / ', ' | '];
export const beforeColours = 'Colours: ';

export interface SceneWords {
  readonly texts: readonly string[];
  readonly say: string;
}

export function linesOf(present: unknown): Lines {
  const { pages } = readVideo(present);
  const [first] = pages;
  const scenes = pages.map((scene, index): Line => ({ text: lineOf(scene, index), of: scene.id }));
  const colours: Line[] = first ? [{ text: beforeColours + colourName(first), of: 'colours' }] : [];
  return { title: isRecord(present) ? String(present.title ?? '') : '', lines: [...scenes, ...colours] };
}

export function lineOf(scene: DesignPage, index: number): string {
  const read = textsOf(scene).map(plainText).join(betweenTexts) || `Scene ${index + 1}`;
  return scene.vo?.text ? read + beforeSaid + scene.vo.text.replaceAll(/\s+/g, ' ') : read;
}

export function readLine(line: string): SceneWords {
  const [read = '', ...said] = line.split(beforeSaid);
  const texts = read.split(betweenTexts).map((text) => text.trim());
  return { texts: texts.filter(Boolean), say: said.join(' ').trim() };
}

/** What the narrator says of texts that a model has written one after the other. */
export const asSentences = (texts: string): string => texts.replaceAll(betweenTexts, '. ');

export const isOfColours = ({ text, of }: Line): boolean => of === 'colours' || text.startsWith(beforeColours);

/** The texts of a scene that say something: the largest first, and then as they are read. */
export function textsOf({ els }: DesignPage): Text[] {
  const texts = els.filter(isText).filter(({ text }) => /[\p{L}\d]/u.test(text));
  const largest = Math.max(...texts.map(({ size }) => size));
  const heading = texts.find(({ size }) => size === largest);
  return [...(heading ? [heading] : []), ...texts.filter((text) => text !== heading).sort((one, other) => one.y - other.y)];
}

/** Without the marks of bold and coloured words. */
export const plainText = ({ text }: Text): string =>
  text
    .replaceAll(/\*\*|==/g, '')
    .replaceAll(/\s+/g, ' ')
    .trim();
