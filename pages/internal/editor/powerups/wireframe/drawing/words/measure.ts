import { graphemes } from '#common/utils/graphemes.ts';
import { wideLetter } from '#common/utils/line-ends.ts';

/** What a theme says about the widths of its words. */
export interface Measured {
  /** The family whose measured widths count, once they are known. */
  readonly metricFont?: string;
  readonly noMetrics?: boolean;
  /** Widens what is only estimated. */
  readonly charW?: number;
  /** The factor for the widget's text size. */
  readonly textScale?: number;
  /** In pixels, after each letter. */
  readonly tracking?: number;
  /** The distance from line to line, in sizes of the words; the usual one if left out. */
  readonly leading?: number;
  /** Words are drawn in capitals. */
  readonly upper?: boolean;
}

export interface Metrics {
  /** The widths by character code, in ems. */
  readonly w: Readonly<Record<number, number>>;
  /** The width of a letter that is not among them and cannot be measured. */
  readonly avg: number;
  /** The widths of others, each measured when it is first drawn. */
  readonly others: Map<string, number>;
  readonly measure: ((letter: string) => number) | undefined;
  /** How much wider bold words are. */
  readonly bold: number;
}

/** The measured families. Clips and imports measure the fonts of their pages too. */
export const METRICS = new Map<string, Metrics>();

const usualBold = 1.06;
const listeners = new Set<(family: string) => void>();

/** Hears of each family that was measured: what is drawn in it takes other room now. */
export function onMetrics(listener: (family: string) => void, signal?: AbortSignal): void {
  listeners.add(listener);
  signal?.addEventListener('abort', () => listeners.delete(listener));
}

export function setMetrics(
  family: string,
  widths: Readonly<Record<number, number>>,
  bold = usualBold,
  measure?: (letter: string) => number,
): void {
  const all = Object.values(widths);
  if (!family || all.length === 0) return;
  const small = Object.entries(widths).flatMap(([code, width]) => (Number(code) >= 97 && Number(code) <= 122 ? width : []));
  METRICS.set(family, { w: widths, avg: mean(small.length ? small : all), bold, others: new Map(), measure });
  tell(family);
}

function tell(family: string): void {
  for (const listener of [...listeners]) {
    try {
      listener(family);
    } catch (error) {
      reportError(error);
    }
  }
}

/** Measures further letters of a family anew: the font that has them may have come only now. */
export function forgetOthers(family: string): void {
  const { others } = METRICS.get(family) ?? {};
  if (!others?.size) return;
  others.clear();
  tell(family);
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** Small words in capitals are drawn with room between their letters. */
const smallCapitals = 13;
export const spacingOf = (size: number, { upper, tracking = 0 }: Measured, isCased: boolean): number =>
  (upper && isCased && size <= smallCapitals ? 0.6 : 0) + tracking;

export const usualLeading = 1.45;

/** The line pitch; labels that are centred by their lines count on it. */
export const lineH = (size: number, { textScale = 1, leading }: Measured = {}): number =>
  leading ? leading * size * textScale : Math.round(usualLeading * size * textScale);

/** A stretch of words in one weight. */
export interface Stretch {
  readonly t: string;
  readonly b?: boolean;
}

/** How far the words reach at each of their indexes. An emoji of several parts is one letter, which nothing cuts. */
export function reaches(stretches: readonly Stretch[], size: number, theme: Measured = {}, isCased = false): number[] {
  const metrics = theme.noMetrics ? undefined : METRICS.get(theme.metricFont ?? '');
  const scale = size * (theme.textScale ?? 1) * (metrics ? 1 : (theme.charW ?? 1));
  const spacing = spacingOf(size, theme, isCased);
  const isUpper = isCased && Boolean(theme.upper);
  const ends = [0];
  let end = 0;
  for (const { t, b } of stretches) {
    const factor = b ? scale * (metrics?.bold ?? usualBold) : scale;
    for (const letter of lettersOf(t)) {
      const drawn = isUpper ? letter.toUpperCase() : letter;
      end += emsOf(drawn, metrics) * factor + spacing;
      if (drawn.length > letter.length) end += emsOf(drawn.slice(letter.length), metrics) * factor;
      for (let unit = 0; unit < letter.length; unit++) ends.push(end);
    }
  }
  return ends;
}

export function textWidth(words: string, size: number, theme?: Measured, isCased?: boolean, isBold = false): number {
  return reaches([{ t: words, b: isBold }], size, theme, isCased)[words.length] as number;
}

/** The words, or as many as fit with "…" behind them. */
export function fitText(words: string, size: number, maxW?: number, theme?: Measured, isCased?: boolean): string {
  return fittedWords(words, size, maxW, theme, isCased).text;
}

/** The words that fit, with the room that they take. */
export function fittedWords(words: string, size: number, maxW = Infinity, theme?: Measured, isCased?: boolean, isBold?: boolean) {
  const ends = reaches([{ t: words, b: isBold }], size, theme, isCased);
  const whole = ends[words.length] as number;
  if (whole <= maxW || !words.trim()) return { text: words, w: whole };
  const dots = textWidth('…', size, theme, isCased, isBold);
  const kept = words.slice(0, lastWithin(ends, maxW - dots));
  return { text: `${kept.trim()}…`, w: (ends[kept.trimEnd().length] as number) + dots };
}

/** The index of the last letter's end that lies within the room; that of the first letter when none does. */
export function lastWithin(ends: readonly number[], room: number): number {
  const first = ends.lastIndexOf(ends[1] ?? 0);
  const beyond = ends.findIndex((end) => end > room);
  return beyond === -1 ? ends.length - 1 : Math.max(first, beyond - 1);
}

const plain = /^[\u0020-\u02ff\u0370-\u0482\u048a-\u052f\u2010-\u2027\u3001-\u3029\u3030-\u3098\u309b-\u9fff\uac00-\ud7a3\uff00-\uffef]*$/;
const lettersOf = (words: string): readonly string[] => (plain.test(words) ? words.split('') : graphemes(words));

const known = new Map<string, number>();

/** The width of the first letter. */
function emsOf(letter: string, metrics: Metrics | undefined): number {
  const measured = metrics?.w[letter.charCodeAt(0)];
  if (measured !== undefined) return measured;
  let ems = known.get(letter);
  if (ems === undefined) {
    ems = wideLetter.test(letter) ? 1 : estimate(letter);
    known.set(letter, ems);
  }
  return metrics && ems < 1 ? otherWidth(letter, metrics) : ems;
}

function otherWidth(letter: string, { others, measure, avg }: Metrics): number {
  let width = others.get(letter);
  if (width === undefined) {
    width = measure?.(letter) ?? avg;
    others.set(letter, width);
  }
  return width;
}

function estimate(letter: string): number {
  if (letter === ' ') return 0.27;
  if (/^[iljtfr.,;:'!|]/.test(letter)) return 0.3;
  if (/^[mwMW]/.test(letter)) return 0.82;
  if (/^[A-Z]/.test(letter)) return 0.64;
  return /^[0-9]/.test(letter) ? 0.54 : 0.5;
}
