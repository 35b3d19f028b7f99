import { runsFromRight } from '#common/utils/from-right.ts';
import { clamp } from '#contract/clamp.ts';
import { iconNamed } from '../icons.ts';
import type { WireframeTheme } from '../looks/themes.ts';
import { isUrl } from '../values.ts';
import { fittedWords, lineH, spacingOf, textWidth } from '../words/measure.ts';
import { richFit, richWrap } from '../words/wrapping.ts';
import type { Anchor, Note, NoteBox, NotePoint, OutlinePaint, PartPath, ShapePaint } from './notes.ts';

type Paint = Partial<ShapePaint>;

export interface RectOptions extends Paint {
  r?: number;
  /** Never drawn by hand. */
  plain?: boolean;
  /** The box floats, as glass does, and has a shadow. */
  shadow?: true;
}

export interface TypeOptions {
  size?: number;
  weight?: number;
  color?: string;
  italic?: boolean;
  underline?: boolean;
  /** Words begin where their script does, unless they are to be at the left. */
  anchor?: Anchor | 'left';
  opacity?: number;
  /** Keeps the case also in themes that write in capitals. */
  keepCase?: boolean;
  /** The prop that holds the words. Only needed where another one may hold the same, and is drawn later. */
  prop?: string | PartPath;
}

export interface ImageOptions {
  src?: string;
  r?: number;
  round?: boolean;
  /** The picture fills the top of a card: an empty one then has a stronger colour than the card, and no outline. */
  isInside?: boolean;
  crop?: readonly number[];
  opacity?: number;
}

/**
 * What a widget draws with, in pixels from its top left corner. It only notes what was drawn; boxes without a size are left out.
 * Where no paint is given, nothing is filled and outlines are the theme's.
 */
export class WidgetPen {
  readonly notes: Note[] = [];

  constructor(
    readonly w: number,
    readonly h: number,
    readonly theme: WireframeTheme,
    /** How many widgets a container shows. */
    readonly kids = 0,
  ) {}

  readonly rect = (
    x: number,
    y: number,
    w: number,
    h: number,
    { r = this.theme.radius, plain, shadow, ...paint }: RectOptions = {},
  ): void => {
    if (!(w > 0 && h > 0)) return;
    this.notes.push({ k: 'rect', x, y, w, h, r: clamp(r, 0, Math.min(w, h) / 2), plain, shadow, ...this.filled(paint) });
  };

  readonly line = (x1: number, y1: number, x2: number, y2: number, paint: Partial<OutlinePaint> = {}): void => {
    this.notes.push({ k: 'line', x1, y1, x2, y2, ...this.outline(paint) });
  };

  readonly circle = (cx: number, cy: number, r: number, paint?: Paint): void => this.ellipse(cx, cy, r, r, paint);

  readonly ellipse = (cx: number, cy: number, rx: number, ry: number, paint: Paint = {}): void => {
    if (rx > 0 && ry > 0) this.notes.push({ k: 'ellipse', x: cx - rx, y: cy - ry, w: 2 * rx, h: 2 * ry, ...this.filled(paint) });
  };

  /** Comes back to its start, unless it is `open`. */
  readonly poly = (points: readonly NotePoint[], { open, ...paint }: Paint & { open?: boolean } = {}): void => {
    if (points.length > 1) this.notes.push({ k: 'poly', points, open, ...this.filled(paint) });
  };

  /** Path data, which no look changes. */
  readonly path = (d: string, { x = 0, y = 0, scale = 1, ...paint }: Paint & { x?: number; y?: number; scale?: number } = {}): void => {
    this.notes.push({ k: 'path', d, x, y, scale, ...this.filled(paint) });
  };

  /** One line around this height, cut to `maxW` or else to the widget's box. Within `maxW`, words that run from the right begin there. */
  readonly text = (x: number, y: number, words: string, options: TypeOptions & { maxW?: number } = {}): void => {
    if (!words) return;
    const { size = 14, maxW, keepCase } = options;
    const anchor = maxW === undefined ? options.anchor : beginningOf(words, options);
    const type = this.type(words, { ...options, anchor }, size);
    const room = maxW ?? this.roomAt(x, type.anchor);
    const { text, w } = fittedWords(this.cased(words, options), size, room, this.theme, !keepCase, isBold(type));
    this.notes.push({ ...type, x: anchor === options.anchor ? x : x + room, y, text, w, maxW });
  };

  /** A paragraph from the top of a box, with marks for bold, italic and underlined words. As many lines show as fit. */
  readonly lines = (x: number, y: number, w: number, h: number, words: string, options: TypeOptions & { maxLines?: number } = {}): void => {
    const { size = 13, maxLines = Infinity, keepCase } = options;
    const type = this.type(words, { ...options, anchor: beginningOf(words, options) }, size);
    const lines = richWrap(this.cased(words, options), size, w, this.theme, !keepCase, isBold(type));
    const pitch = lineH(size, this.theme);
    const shown = lines.slice(0, Math.min(maxLines, linesIn(h, pitch)));
    const last = shown.at(-1);
    if (!last) return;
    if (lines.length > shown.length) {
      shown[shown.length - 1] = richFit([...last, { t: ' ' }], size, w, this.theme, !keepCase, isBold(type));
    }
    const text = shown.map((line) => line.map(({ t }) => t).join('')).join(' ');
    const box = { x, y, w, h: Math.max(pitch, shown.length * pitch) };
    this.notes.push({ ...type, ...box, multi: true, rich: true, lineH: pitch, lines: shown, text });
  };

  /** Words in a typewriter's face; their spaces and lines stay as they are. */
  readonly code = (x: number, y: number, w: number, h: number, words: string, options: TypeOptions = {}): void => {
    const { size = 12 } = options;
    const pitch = lineH(size, this.theme);
    const letters = Math.max(1, Math.floor(w / (codeW * size * (this.theme.textScale ?? 1))));
    const lines = words
      .split(/\r?\n/, linesIn(h, pitch))
      .map((line) => line.replaceAll('\t', '  '))
      .map((line) => (line.length > letters ? `${line.slice(0, letters - 1)}…` : line));
    const shown = lines.map((t) => [{ t }]);
    const box = { x, y, w, h: lines.length * pitch, font: codeFont, lineH: pitch };
    this.notes.push({ ...this.type(words, options, size), ...box, multi: true, rich: false, lines: shown, text: lines.join(' ') });
  };

  /** A picture that fills the box, or a crossed box for one that is still to come. */
  readonly image = (x: number, y: number, w: number, h: number, options: ImageOptions = {}): void => {
    const { src = '', r = this.theme.radius, round = false, isInside, crop, opacity } = options;
    if (!(w > 0 && h > 0)) return;
    const { soft: stroke } = this.theme;
    const fill = isInside ? this.theme.fill2 : this.theme.fill;
    const box = { x, y, w, h, r: clamp(r, 0, Math.min(w, h) / 2), round };
    this.notes.push({ k: 'image', ...box, src: isUrl(src) ? src.trim() : '', fill, stroke, isInside, crop, opacity });
  };

  readonly icon = (name: string, x: number, y: number, size: number, { color = this.theme.icon }: { color?: string } = {}): void => {
    if (size > 0) this.notes.push({ k: 'icon', name: iconNamed(name), x, y, w: size, h: size, color });
  };

  /** The room that words take, as `text` writes them. */
  readonly textWidth = (words: string, size: number, { keepCase, weight = 400 }: TypeOptions = {}): number =>
    textWidth(this.cased(words, { keepCase }), size, this.theme, !keepCase, isBold({ weight }));

  private roomAt(x: number, anchor: Anchor): number {
    const [before, after] = [x, this.w - x];
    return { start: after, middle: 2 * Math.min(before, after), end: before }[anchor];
  }

  private outline({ stroke = this.theme.line, sw = this.theme.lineW, dash, opacity }: Partial<OutlinePaint>): OutlinePaint {
    return { stroke, sw, dash, opacity };
  }

  private filled({ fill = 'none', ...outline }: Paint): ShapePaint {
    return { fill, ...this.outline(outline) };
  }

  private cased(words: string, { keepCase }: TypeOptions): string {
    return this.theme.upper && !keepCase ? words.toUpperCase() : words;
  }

  /** The main words of a widget may have a style of their own. */
  private type(words: string, options: TypeOptions, size: number) {
    const { anchor = 'start', underline = false, keepCase, opacity, prop } = options;
    let { color = this.theme.text, weight = 400, italic = false } = options;
    const { textScale = 1, upper = false, pSize, pColor, pWeight, pItalic } = this.theme;
    // Notes have their sizes to one decimal.
    if (pSize !== undefined && Math.abs(size - pSize) < 0.051) {
      color = pColor ?? color;
      weight = pWeight ?? weight;
      italic ||= pItalic === true;
    }
    return {
      k: 'text' as const,
      words,
      path: typeof prop === 'string' ? { k: prop } : prop,
      size: Math.round(size * textScale * 10) / 10,
      weight,
      color,
      italic,
      underline,
      anchor: anchor === 'left' ? ('start' as const) : anchor,
      opacity,
      upper: upper && !keepCase,
      spacing: spacingOf(size, this.theme, !keepCase),
    };
  }
}

export const codeFont = "'JetBrains Mono', ui-monospace, Menlo, Consolas, monospace";
/** The width of its letters, in ems. */
export const codeW = 0.6;

const beginningOf = (words: string, { anchor }: TypeOptions) => ((anchor ?? 'start') === 'start' && runsFromRight(words) ? 'end' : anchor);

const isBold = ({ weight }: { weight: number }) => weight >= 600;

/** How many lines a height holds: the last one counts when most of it shows. */
export const linesIn = (h: number, pitch: number) => Math.max(1, Math.floor((h + 0.3 * pitch) / pitch));

/** The whole box of a pen. */
export const penBox = ({ w, h }: WidgetPen): NoteBox => ({ x: 0, y: 0, w, h });
