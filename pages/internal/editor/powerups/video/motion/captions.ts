import { isFromRight } from '#common/utils/from-right.ts';
import { cleanEl, type DesignDocument, type DesignElement, type DesignRect } from '#contract/powerups/design.ts';
import { joinMarkup, type Markup, none, tag, wordsMarkup } from '../../design/drawing/markup.ts';
import { drawnFontFamily } from '../../design/drawing/text/fonts.ts';
import { measure } from '../../design/drawing/text/measure.ts';
import { scenes } from './scenes.ts';

export interface CaptionLine {
  /** The index of its scene. */
  readonly page: number;
  readonly words: readonly string[];
  /** The last one that has been begun, or -1. */
  readonly said: number;
}

type Spoken = readonly [start: number, end: number, word: string];

const mostWords = 6;

/** The line that is being read aloud. */
export function captionAt(document: Pick<DesignDocument, 'pages' | 'video'>, time: number): CaptionLine | undefined {
  if (document.video?.captions !== true) return undefined;
  for (const { i, t0, dur } of scenes(document)) {
    const { src, at = 0, words = [] } = document.pages[i]?.vo ?? {};
    const [first, last] = [words[0], words.at(-1)];
    if (!src || !first || !last) continue;
    const t = time - t0 - Math.min(at, dur);
    if (t < first[0] - 0.05 || t > last[1] + 0.5) continue;
    const lines = linesOf(words);
    const line = lines.findLast(([start], index) => index === 0 || t >= (start?.[0] ?? 0));
    if (line) return { page: i, words: line.map(([, , word]) => word), said: line.findLastIndex(([start]) => start <= t) };
  }
  return undefined;
}

/** Short ones, which end with their sentences. */
function linesOf(words: readonly Spoken[]): Spoken[][] {
  const lines: Spoken[][] = [[]];
  for (const spoken of words) {
    const line = lines.at(-1) as Spoken[];
    line.push(spoken);
    const [, , word] = spoken;
    if (line.length === mostWords || /[.!?;:]$/.test(word) || (line.length >= 4 && word.endsWith(','))) lines.push([]);
  }
  return lines.filter(({ length }) => length > 0);
}

const faceOf = (style: string) => ({ font: 'Inter', weight: style === 'pop' ? 900 : 600 });

/** All that captions say, as a text in their letters: whoever fetches the fonts of a video needs these too. */
export function captionText({ pages, video }: Pick<DesignDocument, 'pages' | 'video'>): DesignElement[] {
  if (!video?.captions) return [];
  const text = pages.flatMap(({ vo }) => vo?.words?.map(([, , word]) => word) ?? []).join(' ');
  const element = text && cleanEl({ type: 'text', ...faceOf(video.capStyle ?? ''), text: text + text.toUpperCase() });
  return element ? [element] : [];
}

/** The box of captions, whatever their look. */
export const captionBox = (W: number, H: number): DesignRect => ({ x: 0, y: H * 0.58, w: W, h: H * 0.42 });

/** Draws a caption at the foot of the frame, in the look that the video says. A line that is too long for one row has several. */
export function drawCaption({ words, said }: CaptionLine, W: number, H: number, style = 'band'): Markup {
  const isBig = style === 'pop';
  const text = isBig ? words.map((word) => word.toUpperCase()) : words;
  const face = faceOf(style);
  const wanted = Math.min(W, H) * (isBig ? 0.08 : 0.052);
  const widthOf = (word: string) => measure(word, { ...face, size: wanted });
  const rows = breakLine(text.map(widthOf), widthOf(' '), W * 0.9, W < H ? 3 : 2);
  const scale = Math.min(1, (W * 0.9) / Math.max(...rows.map(({ width }) => width)));
  const size = wanted * scale;
  const [last, high] = [H * (isBig ? 0.82 : 0.9), size * 1.3];
  const startsRight = isFromRight(words[0] ?? '');
  const places = rows.flatMap(({ width, widths }, row) => {
    let x = (W - width * scale) / 2;
    return widths.map((each) => {
      const place = { x: startsRight ? W - x - each * scale : x, baseline: last - (rows.length - 1 - row) * high, across: each * scale };
      x += (each + widthOf(' ')) * scale;
      return place;
    });
  });
  const block = (x: number, baseline: number, across: number, pad: number, look: { fill: string; opacity?: number; height?: number }) =>
    tag('rect', { x: x - pad, y: baseline - size * 1.05, width: across + 2 * pad, height: size * 1.45, rx: size * 0.25, ...look });
  const band = () => {
    const [left, top] = [Math.min(...places.map(({ x }) => x)), last - (rows.length - 1) * high];
    return block(left, top, W - 2 * left, size * 0.5, { fill: '#0d1017', opacity: 0.78, height: last - top + size * 1.45 });
  };
  const spoken = style === 'highlight' ? places[said] : undefined;
  const look = {
    'font-family': drawnFontFamily(face.font),
    'font-size': size,
    'font-weight': face.weight,
    'text-rendering': 'geometricPrecision',
    ...(style !== 'band' && {
      stroke: '#0d1017',
      'stroke-width': size * (isBig ? 0.16 : 0.1),
      'stroke-linejoin': 'round',
      'paint-order': 'stroke',
    }),
  };
  return joinMarkup([
    style === 'band' ? band() : none,
    spoken ? block(spoken.x, spoken.baseline, spoken.across, size * 0.2, { fill: '#1c7ce2' }) : none,
    ...text.map((word, index) => {
      const { x, baseline: y } = places[index] ?? {};
      return tag('text', { x, y, fill: colorOf(style, index, said), ...look }, wordsMarkup(word));
    }),
  ]);
}

interface Row {
  readonly width: number;
  /** The widths of the words. */
  readonly widths: readonly number[];
}

/** Breaks a line into as few rows as there is room for, about as long as each other; never more than `most`. */
function breakLine(widths: readonly number[], space: number, room: number, most: number): Row[] {
  const rowOf = (words: readonly number[]): Row => ({ widths: words, width: words.reduce((sum, each) => sum + each + space, -space) });
  const widest = (rows: readonly Row[]) => Math.max(...rows.map(({ width }) => width));
  const inRows = (words: readonly number[], count: number): Row[] => {
    const breaks = count > 1 ? words.slice(1).map((_, index) => index + 1) : [];
    const ways = breaks.map((at) => [rowOf(words.slice(0, at)), ...inRows(words.slice(at), count - 1)]);
    return ways.reduce((best, next) => (widest(next) < widest(best) ? next : best), [rowOf(words)]);
  };
  const rows = Array.from({ length: most }, (_, index) => inRows(widths, index + 1));
  return rows.find((each) => widest(each) <= room) ?? (rows.at(-1) as Row[]);
}

/** What has not been said yet is paler in a band; the word of the moment is bright where words are big. */
const colorOf = (style: string, index: number, said: number): string =>
  style === 'pop' && index === said ? '#ffd60a' : style === 'band' && index > said ? '#b4bcc8' : '#ffffff';
