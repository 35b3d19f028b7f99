/*
 * Turns the notes of a pen into SVG markup, in their order, so later notes lie on top. One writer
 * handles a whole list and sends each note to the method for its kind. In a sketch theme it also
 * holds one hand, whose random stream runs on from note to note: inserting a note changes the
 * strokes of later ones. Paints, shadows and clips are asked from the given definitions, whose
 * answers go into the attributes. Pictures without an address and unknown icons are composed from
 * the simpler shapes.
 */
import { isFromRight } from '#common/utils/from-right.ts';
import { clamp } from '#contract/clamp.ts';
import { ICONS } from '../icons.ts';
import { gradientOf, solidOf } from '../looks/colors.ts';
import { glassShadow } from '../looks/shadows.ts';
import type { WireframeTheme } from '../looks/themes.ts';
import { textWidth } from '../words/measure.ts';
import type { StyledRun } from '../words/rich-text.ts';
import { type Definitions, escaped, r1 } from './definitions.ts';
import type {
  EllipseNote,
  IconNote,
  ImageNote,
  LineNote,
  Note,
  NoteBox,
  NotePoint,
  OutlinePaint,
  PathNote,
  PolyNote,
  RectNote,
  ShapePaint,
} from './notes.ts';
import { Hand } from './sketch.ts';

export interface NoteWriting {
  readonly theme: WireframeTheme;
  /** Tells the hand of a drawn look from that of the next widget. */
  readonly seed: string;
  readonly defs: Definitions;
  /** The present address of a picture. */
  readonly addressOf?: (stored: string) => string;
}

/** The notes as SVG. */
export function writeNotes(notes: readonly Note[], writing: NoteWriting): string {
  // One writer for the whole list, since a new one for each note would start the hand again from
  // the same seed and repeat its wobble.
  const writer = new Writer(writing);
  let svg = '';
  for (const note of notes) svg += writer.write(note);
  return svg;
}

/** The distance from the middle of a line down to the foot of its letters, in ems. Not every program knows `dominant-baseline`. */
const foot = 0.35;

/** What all words of a picture have in common. Letters keep their widths at every size and zoom. */
export const fontAttributes = ({ font }: WireframeTheme): string => `font-family="${escaped(font)}" style="font-optical-sizing: none"`;

/** The start of a picture that is a file of its own. */
export const svgTag = (w: number, h: number, theme: WireframeTheme): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}" ${fontAttributes(theme)}>`;

class Writer {
  private readonly hand: Hand | undefined;

  constructor(private readonly writing: NoteWriting) {
    if (writing.theme.sketch) this.hand = new Hand(writing.seed);
  }

  /**
   * Without a default case, the type checker can point out a new kind of note that is not handled
   * here.
   */
  write(note: Note): string {
    switch (note.k) {
      case 'rect':
        return this.rect(note);
      case 'line':
        return this.line(note);
      case 'ellipse':
        return this.ellipse(note);
      case 'poly':
        return this.poly(note);
      case 'path':
        return this.path(note);
      case 'text':
        return this.text(note);
      case 'image':
        return this.image(note);
      case 'icon':
        return this.icon(note);
    }
  }

  private rect(note: RectNote): string {
    const { x, y, w, h, r, plain, shadow } = note;
    const filter = shadow ? ` filter="${this.writing.defs.shadow(glassShadow, note)}"` : '';
    const element = (paint: string) => `<rect ${boxAttributes(note)}${r ? ` rx="${r1(r)}"` : ''}${paint}${filter}/>`;
    // Plain boxes stay exact even in a sketch theme. Otherwise the fill is an exact shape without
    // outline, and the hand's strokes go over it.
    if (!this.hand || plain) return element(this.filled(note));
    const corners: NotePoint[] = [
      [x, y],
      [x + w, y],
      [x + w, y + h],
      [x, y + h],
    ];
    // Corners under 2 pixels are too small to be worth curves, so the box is traced as four sides.
    const trace = (hand: Hand) => (r < 2 ? hand.poly(corners, true, note.sw) : hand.round(x, y, w, h, r, note.sw));
    return (note.fill === 'none' ? '' : element(this.fill(note))) + this.traced(note, trace);
  }

  private line(note: LineNote): string {
    const { x1, y1, x2, y2, sw, stroke, dash, opacity } = note;
    // A gradient needs a box to run across, which a straight line has not.
    if (gradientOf(stroke) && !dash && (x1 === x2 || y1 === y2)) {
      // The line becomes a thin filled box. From (10, 20) to (110, 20) with a width of 2 it is a
      // box at (9, 19) of 102 by 2 with a radius of 1, which keeps the round ends.
      const area = { x: Math.min(x1, x2) - sw / 2, y: Math.min(y1, y2) - sw / 2, w: Math.abs(x2 - x1) + sw, h: Math.abs(y2 - y1) + sw };
      return this.rect({ k: 'rect', ...area, r: sw / 2, fill: stroke, stroke: 'none', sw: 0, opacity });
    }
    const ends: NotePoint[] = [
      [x1, y1],
      [x2, y2],
    ];
    if (this.hand) return this.traced(note, (hand) => hand.poly(ends, false, sw));
    // What is left here is dashed, slanted or has no gradient; a gradient is replaced by one solid
    // colour.
    return `<line x1="${r1(x1)}" y1="${r1(y1)}" x2="${r1(x2)}" y2="${r1(y2)}"${this.outline({ ...note, stroke: solidOf(stroke) })}/>`;
  }

  private ellipse(note: EllipseNote): string {
    const [rx, ry] = [note.w / 2, note.h / 2];
    const [cx, cy] = [note.x + rx, note.y + ry];
    const place = `cx="${r1(cx)}" cy="${r1(cy)}"`;
    const element = (paint: string) =>
      rx === ry ? `<circle ${place} r="${r1(rx)}"${paint}/>` : `<ellipse ${place} rx="${r1(rx)}" ry="${r1(ry)}"${paint}/>`;
    // Below a radius of 5 the wobble would spoil the shape, so small dots stay exact.
    if (!this.hand || Math.min(rx, ry) < 5) return element(this.filled(note));
    return (note.fill === 'none' ? '' : element(this.fill(note))) + this.traced(note, (hand) => hand.ring(cx, cy, rx, ry, note.sw));
  }

  private poly(note: PolyNote): string {
    const d = `M${note.points.map(([x, y]) => `${r1(x)} ${r1(y)}`).join('L')}${note.open ? '' : 'Z'}`;
    if (!this.hand) return `<path d="${d}"${this.filled(note)}/>`;
    const fill = note.fill === 'none' ? '' : `<path d="${d}"${this.fill(note)}/>`;
    return fill + this.traced(note, (hand) => hand.poly(note.points, !note.open, note.sw));
  }

  private path(note: PathNote): string {
    const { d, x, y, scale } = note;
    // SVG applies the scale first and then the move, so `x` and `y` are pixels of the widget and
    // are not scaled. The stroke width is scaled along with the path.
    const moves = `${x || y ? `translate(${r1(x)} ${r1(y)})` : ''}${scale === 1 ? '' : `scale(${r3(scale)})`}`;
    return `<path d="${escaped(d)}"${moves && ` transform="${moves}"`}${this.filled({ ...note, stroke: solidOf(note.stroke) })}/>`;
  }

  private text(note: Extract<Note, { k: 'text' }>): string {
    const { x, y, size } = note;
    // A single line has its anchor point in `x` and its middle in `y`. A paragraph has the top
    // left corner of its box there, so the anchor point is worked out from the width.
    if (!note.multi) return this.blocksOrWords(note, x, y, note.text, () => escaped(note.text));
    const at = note.anchor === 'middle' ? x + note.w / 2 : note.anchor === 'end' ? x + note.w : x;
    return note.lines
      .map((line, index) => {
        const words = line.map(({ t }) => t).join('');
        // Lines are placed by their index, so an empty one writes nothing but still takes up its
        // height.
        const middle = y + note.lineH * (index + 0.5);
        return words ? this.blocksOrWords({ ...note, size }, at, middle, words, () => line.map(piece).join('')) : '';
      })
      .join('');
  }

  /**
   * `words` is the bare text, needed for the bars, the direction and the blanks; `write` gives the
   * escaped markup and is only called when real letters are written.
   */
  private blocksOrWords(type: Extract<Note, { k: 'text' }>, x: number, y: number, words: string, write: () => string): string {
    const { size, weight, color, anchor, italic, underline, spacing, opacity, font } = type;
    if (this.writing.theme.blocks) return this.blocks(type, x, y, words);
    const look = [
      weight !== 400 && ` font-weight="${weight}"`,
      anchor !== 'start' && ` text-anchor="${anchor}"`,
      italic && ' font-style="italic"',
      underline && ' text-decoration="underline"',
      spacing !== 0 && ` letter-spacing="${r3(spacing)}"`,
      font && ` font-family="${escaped(font)}"`,
      opacityOf(opacity),
      // Words of a script that is written from the right stand in that order.
      isFromRight(words) && ' style="unicode-bidi: plaintext"',
      // Blanks that a browser would drop.
      /^\s|\s\s|\s$/.test(words) && ' xml:space="preserve"',
    ];
    const paint = this.writing.defs.paint(color);
    // The baseline lies below the given middle: at a size of 14 it is 4.9 pixels further down.
    return `<text x="${r1(x)}" y="${r1(y + foot * size)}" font-size="${size}" fill="${paint}"${look.filter(Boolean).join('')}>${write()}</text>`;
  }

  /** A bar for each word. */
  private blocks({ size, color, anchor, upper, weight }: Extract<Note, { k: 'text' }>, x: number, y: number, words: string): string {
    const { theme, defs } = this.writing;
    // The note's size already includes the theme's text scale, while `textWidth` is given the size
    // before it, as the pen does. Without the division the scale would count twice.
    const widthOf = (part: string) => textWidth(part, size / (theme.textScale ?? 1), theme, upper, weight >= 600);
    const start = anchor === 'start' ? x : x - widthOf(words) / (anchor === 'middle' ? 2 : 1);
    const h = 0.6 * size;
    return Array.from(words.matchAll(/\S+/g), ({ 0: word, index }) => {
      // The text before a word is measured with its blanks, so the gaps between bars are as wide
      // as those between the words. At a size of 10, a bar is 6 high and begins 3 above the
      // middle.
      const place = boxAttributes({ x: start + widthOf(words.slice(0, index)), y: y - h / 2, w: widthOf(word), h });
      return `<rect ${place} rx="${r1(h / 3)}" fill="${defs.paint(color)}" opacity="0.3"/>`;
    }).join('');
  }

  private image(note: ImageNote): string {
    const { x, y, w, h, r, round, fill, stroke } = note;
    const { defs, addressOf = String } = this.writing;
    const opacity = note.opacity === undefined || note.opacity >= 1 ? '' : opacityOf(note.opacity);
    const address = note.src && addressOf(note.src);
    // An empty source, or an empty answer from `addressOf`, leads to the crossed box below.
    if (address) {
      const shown = shownIn(note);
      const corners = round ? shown.w / 2 : r;
      // `cropFrame` returns the very same object when nothing is cropped, and the comparison below
      // relies on that. A copy would give every picture a clip.
      const whole = cropFrame(shown, note.crop);
      const clip =
        corners || whole !== shown
          ? ` clip-path="${defs.clip(`<rect ${boxAttributes(shown)}${corners ? ` rx="${r1(corners)}"` : ''}/>`, 'wfPic')}"`
          : '';
      // The clip is on the group and has the shape of the visible part, while the image inside may
      // be larger. `slice` fills the frame and cuts off what does not fit its proportions.
      return `<g${clip}${opacity}><image ${boxAttributes(whole)} preserveAspectRatio="xMidYMid slice" xlink:href="${escaped(address)}"/></g>`;
    }
    const outline = { stroke: note.isInside ? 'none' : this.writing.theme.line, sw: this.writing.theme.lineW };
    const thin = { stroke, sw: 1 };
    let svg: string;
    if (round) {
      svg = this.ellipse({ k: 'ellipse', ...shownIn(note), fill, ...outline });
      for (const [from, to] of [
        [0.2, 0.8],
        [0.8, 0.2],
      ] as const) {
        svg += this.line({ k: 'line', x1: x + from * w, y1: y + 0.2 * h, x2: x + to * w, y2: y + 0.8 * h, ...thin });
      }
    } else {
      svg = this.rect({ k: 'rect', x, y, w, h, r, fill, ...outline });
      const length = Math.hypot(w, h);
      const corner = (r * (w + h)) / length;
      // The distance along the diagonal from the box's corner to its rounded edge, so that the
      // cross starts on the outline. For 100 by 100 with a radius of 10, `corner` is 14.14 and the
      // inset 14.14 - 10 = 4.14, about 2.9 each way. The hand gets 2 more, because its line ends
      // stray.
      const inset = corner - Math.sqrt(Math.max(0, corner ** 2 - r ** 2)) + (this.hand ? 2 : 0);
      const [inX, inY] = [(inset * w) / length, (inset * h) / length];
      svg += this.line({ k: 'line', x1: x + inX, y1: y + inY, x2: x + w - inX, y2: y + h - inY, ...thin });
      svg += this.line({ k: 'line', x1: x + w - inX, y1: y + inY, x2: x + inX, y2: y + h - inY, ...thin });
    }
    // The opacity is set on the group, so the box and its cross fade as one and do not show
    // through each other.
    return opacity ? `<g${opacity}>${svg}</g>` : svg;
  }

  private icon({ name, x, y, w, color }: IconNote): string {
    const stroke = solidOf(color);
    // Icon paths are drawn on a grid of 24 by 24, whose centre (12, 12) is also the point they are
    // turned around below.
    const k = w / 24;
    const d = ICONS[name];
    if (!d) {
      const side = Math.max(1, w - 2);
      return this.ellipse({ k: 'ellipse', x: x + 1, y: y + 1, w: side, h: side, fill: 'none', stroke, sw: 1.5 });
    }
    // The width is divided by the scale that later multiplies it, so lines stay 1.8 pixels thick
    // from a size of 12 up. Smaller icons get thinner ones: at 6 it is 3.6 * 0.25 = 0.9.
    const look = `fill="none" stroke="${escaped(stroke)}" stroke-width="${(1.8 / Math.max(k, 0.5)).toFixed(2)}" stroke-linecap="round" stroke-linejoin="round"`;
    const place = `translate(${r1(x)} ${r1(y)})scale(${r3(k)})`;
    if (!this.hand) return `<path d="${d}" transform="${place}" ${look}/>`;
    // The hand writes the icon twice, each time turned by up to 2.5 degrees either way; the second
    // is also moved a little and fainter.
    const [first, second] = [this.hand.jit(2.5), this.hand.jit(2.5)];
    const away = `translate(${r1(this.hand.jit(0.7))} ${r1(this.hand.jit(0.7))})rotate(${r1(second)} 12 12)`;
    return `<g transform="${place}" ${look}><path d="${d}" transform="rotate(${r1(first)} 12 12)"/><path d="${d}" transform="${away}" opacity="0.55"/></g>`;
  }

  /** Two passes of the hand, the second one fainter. */
  private traced(note: OutlinePaint, trace: (hand: Hand) => string): string {
    if (!this.hand || note.stroke === 'none' || !note.sw) return '';
    // The note's opacity is left out, as the second path sets its own and XML allows an attribute
    // only once.
    const look = this.outline({ ...note, opacity: undefined });
    // `trace` is called anew for each path, because each call takes new random numbers; a stored
    // result would put both strokes on the same spot.
    return `<path d="${trace(this.hand)}" fill="none"${look}/><path d="${trace(this.hand)}" fill="none"${look} opacity="0.55"/>`;
  }

  private filled(note: ShapePaint): string {
    // With an outline, the opacity comes from `outline`, so going through `fill` as well would
    // write it twice.
    return note.stroke === 'none' ? this.fill(note) : ` fill="${this.writing.defs.paint(note.fill)}"${this.outline(note)}`;
  }

  private fill({ fill, opacity }: ShapePaint): string {
    return ` fill="${this.writing.defs.paint(fill)}"${opacityOf(opacity)}`;
  }

  private outline({ stroke, sw, dash, opacity }: OutlinePaint): string {
    const dashes = dash ? ` stroke-dasharray="${escaped(dash)}"` : '';
    return ` stroke="${this.writing.defs.paint(stroke)}" stroke-width="${sw}"${dashes} stroke-linecap="round" stroke-linejoin="round"${opacityOf(opacity)}`;
  }
}

/**
 * Scales need more decimals than positions: 0.75 rounded to 0.8 would make an 18 pixel icon 19.2
 * wide.
 */
const r3 = (value: number) => Math.round(value * 1000) / 1000;
/**
 * An opacity of 0 is written; only a missing one leaves the attribute out.
 */
const opacityOf = (opacity: number | undefined) => (opacity === undefined ? '' : ` opacity="${opacity}"`);

export const boxAttributes = ({ x, y, w, h }: NoteBox): string => `x="${r1(x)}" y="${r1(y)}" width="${r1(w)}" height="${r1(h)}"`;

/** A round picture fills a square in the middle of its box. */
export function shownIn({ x, y, w, h, round }: ImageNote): NoteBox {
  // In a box of 200 by 100 the square has sides of 100 and starts 50 from the left.
  const side = Math.min(w, h);
  return round ? { x: x + (w - side) / 2, y: y + (h - side) / 2, w: side, h: side } : { x, y, w, h };
}

/** The box of the whole picture, of which `shown` has a part. */
export function cropFrame(shown: NoteBox, crop: readonly number[] = []): NoteBox {
  // The shares are cut from the left, top, right and bottom of the whole picture, and missing ones
  // count as 0.
  const [left = 0, top = 0, right = 0, bottom = 0] = crop.map((share) => clamp(share, 0, 0.98));
  if (!left && !top && !right && !bottom) return shown;
  // With 0.2 cut from the left, a visible width of 80 means a whole width of 80 / 0.8 = 100,
  // starting 20 further left. The lower limit of 0.02 prevents a zero or negative divisor when
  // opposite shares add up to 1 or more.
  const w = shown.w / Math.max(0.02, 1 - left - right);
  const h = shown.h / Math.max(0.02, 1 - top - bottom);
  return { x: shown.x - left * w, y: shown.y - top * h, w, h };
}

/**
 * A run without a style of its own needs no element and takes its look from the text around it.
 */
function piece({ t, b, i, u }: StyledRun): string {
  if (!b && !i && !u) return escaped(t);
  const look = `${b ? ' font-weight="700"' : ''}${i ? ' font-style="italic"' : ''}${u ? ' text-decoration="underline"' : ''}`;
  return `<tspan${look}>${escaped(t)}</tspan>`;
}
