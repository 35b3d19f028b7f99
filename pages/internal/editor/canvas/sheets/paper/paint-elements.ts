/*
 * Walks the elements below a root once, while the painter is constructed, and lists what each puts
 * on paper, measured from a given corner. Level, opacity, clip, text lines and the end for an
 * ellipsis are handed down from parent to child. Boxes and words become operators at once; what is
 * too intricate for that goes to a second list as well, with an entry whose operators are filled
 * in later. The fonts and the set of shares belong to the caller and gather what the operators
 * refer to by name, so they are complete only after the walk.
 */
import { type ColorReader, colorReader, markerOf, rangeIn, textsIn } from '#common/measure-elements.ts';
import type { PaintedBox } from '#contract/paint-object.ts';
import { bordersOf, boxPath, dotPath, framePath, radiusOf, shadowLines } from './boxes.ts';
import { short, type TracedFonts } from './TracedFonts.ts';

/** Something on a page: the colour in which it is painted, and how. */
export interface Painted {
  readonly top: number;
  readonly bottom: number;
  /** What lies higher is painted later. */
  readonly level: number;
  /**
   * Sets the transparency and the fill colour. It is empty for an entry that paints nothing and
   * just keeps a stretch together.
   */
  readonly ink: string;
  /** Those of a picture come once it is taken. */
  operators: string;
  /** No page ends within it. */
  readonly isWhole: boolean;
}

/** What is no box with words, and is taken as a picture. */
export interface Pictured {
  readonly element: HTMLElement;
  readonly bounds: PaintedBox;
  /** The path of what is seen of it, where that is not all. */
  readonly cut: string | undefined;
  /**
   * The same object as in the list of what is painted, so that operators set here appear at the
   * right place in the order.
   */
  readonly painted: Painted;
}

interface Around {
  readonly level: number;
  readonly opacity: number;
  /**
   * Measured from the corner, like the boxes. On the way down it can get narrower, but not wider.
   */
  readonly clip: Edges;
  /** Lines under and through the words. */
  readonly lines: readonly { readonly isThrough: boolean; readonly color: number }[];
  /** Where words end with an ellipsis. */
  readonly end?: number | undefined;
}

interface Edges {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/**
 * The numbers are finite because they can end up in a path: where one direction is cut, the clip
 * still needs sides for the other.
 */
const everywhere = { left: -1e6, top: -1e9, right: 1e6, bottom: 1e9 };

/** Describes what lies in an element as a PDF paints it, from a corner of the window. */
export class ElementPainter {
  readonly painted: Painted[] = [];
  readonly pictured: Pictured[] = [];
  private readonly colorOf: ColorReader;

  constructor(
    root: Element,
    private readonly corner: Pick<DOMRect, 'left' | 'top'>,
    private readonly fonts: TracedFonts,
    /** Hears how much shines through each colour. */
    private readonly shares: Set<number>,
  ) {
    const css = getComputedStyle(root);
    this.colorOf = colorReader(document, css.filter);
    // The root itself is not painted, but what it cuts off is cut off here too.
    const clip = innerClip(css, this.boxOf(root.getBoundingClientRect()), everywhere);
    for (const child of root.children) this.paint(child as HTMLElement, { level: 0, opacity: 1, clip, lines: [] });
  }

  private paint(element: HTMLElement, around: Around): void {
    const css = getComputedStyle(element);
    if (css.display === 'none' || css.visibility !== 'visible') return;
    // Levels add up: 2 within 3 gives 5. A z-index of `auto` is no number and adds 0.
    const level = around.level + (css.position !== 'static' ? Number(css.zIndex) || 0 : 0);
    const opacity = around.opacity * Number(css.opacity);
    const bounds = this.boxOf(element.getBoundingClientRect());
    // Such an element gets an entry without ink that no page may end in. A heading 30 high in
    // letters of 20 reaches 70 down, which takes in the beginning of what follows.
    const isWhole = css.breakInside === 'avoid' || css.breakAfter === 'avoid';
    // A heading stays with what it is the heading of.
    if (isWhole)
      this.add({ ...bounds, height: bounds.height + (css.breakAfter === 'avoid' ? 2 * Number.parseFloat(css.fontSize) : 0) }, level);
    if (isPicture(element, css)) {
      // Black at full strength, so that the ink carries nothing but the opacity: at 0.5 it is
      // `/A128 gs 0 0 0 rg`.
      const painted = this.add(bounds, level, this.inkOf(0xff, opacity), '', true);
      // The children are not visited in either case, since a picture already shows them.
      if (bounds.width === 0 || bounds.height === 0 || !isWithin(bounds, around.clip)) return;
      const frame = this.roundFrame(element.parentElement as Element);
      const cut = frame ?? (isInside(bounds, around.clip) ? undefined : boxPath(boxBetween(around.clip)));
      this.pictured.push({ element, bounds, cut, painted });
      return;
    }
    // Overflow cuts the content but not the element's own border, so the boxes below get the clip
    // without it.
    const clip = innerClip(css, bounds, cutOut(css, bounds, around.clip));
    if (css.display !== 'contents') {
      // Inline text that wraps has one box for each line, where its bounds would also cover the
      // gaps.
      const boxes = css.display === 'inline' ? Array.from(element.getClientRects(), (box) => this.boxOf(box)) : [bounds];
      for (const box of boxes) this.paintBox(element, css, box, { ...around, level, opacity, clip: cutOut(css, bounds, around.clip) });
    }
    const decoration = css.textDecorationLine;
    const isLined = decoration !== 'none';
    // The computed style of a child does not tell the lines of its parents, so they are handed
    // down with the colour of the element that set them.
    const line = { isThrough: decoration.includes('through'), color: isLined ? this.colorOf(css.textDecorationColor) : 0 };
    const isCut = css.textOverflow === 'ellipsis' && element.scrollWidth > element.clientWidth;
    // The right edge of the content: a box at 10 that is 200 wide, with a padding of 8 and a
    // border of 1, ends its words at 201.
    const end = isCut
      ? bounds.left + bounds.width - Number.parseFloat(css.paddingRight) - Number.parseFloat(css.borderRightWidth)
      : around.end;
    const inside = { level, opacity, clip, lines: isLined ? [...around.lines, line] : around.lines, end };
    this.paintWords(element, css, inside);
    for (const child of element.children) this.paint(child as HTMLElement, inside);
  }

  /** The corners of a box that cuts off those of a picture in it. */
  private roundFrame(element: Element): string | undefined {
    const css = getComputedStyle(element);
    const box = this.boxOf(element.getBoundingClientRect());
    const radius = radiusOf(css, box);
    return radius > 0 && css.overflowX !== 'visible' ? boxPath(box, radius) : undefined;
  }

  private paintBox(element: HTMLElement, css: CSSStyleDeclaration, box: PaintedBox, { level, opacity, clip }: Around): void {
    const ground = this.colorOf(css.backgroundColor);
    const radius = radiusOf(css, box);
    const shown = cutTo(box, clip);
    if (!shown) return;
    const isWhole = isInside(box, clip);
    // A round box that is cut keeps its full outline under a clip. Rounding the part that is left
    // would put corners at the cut.
    const path = radius > 0 && !isWhole ? clipped(`${boxPath(box, radius)} f`, clip) : `${boxPath(shown, radius)} f`;
    // A colour of 0 is clear and adds no entry.
    if (ground) this.add(shown, level, this.inkOf(ground, opacity), path);
    for (const { color, path } of [...framePath(element, css, box, radius), ...shadowLines(css, box)]) {
      const ink = this.colorOf(color);
      if (ink) this.add(shown, level, this.inkOf(ink, opacity), isWhole ? path : clipped(path, clip));
    }
  }

  private paintWords(element: HTMLElement, css: CSSStyleDeclaration, { level, opacity, clip, lines, end }: Around): void {
    const texts = textsIn(element, css);
    const [marker] = css.display === 'list-item' ? markerOf(element, css, firstLine(element)) : [];
    const size = Number.parseFloat(css.fontSize);
    if (size === 0 || !(marker || texts.length > 0)) return;
    const ink = this.inkOf(this.colorOf(css.color), opacity);
    const font = { size, style: `${css.fontStyle} ${css.fontWeight}`, family: css.fontFamily };
    for (const { text, bounds: place } of marker?.textBounds ?? []) {
      // It is half a letter away from the words.
      const bounds = this.boxOf({ ...place, width: place.width + size / 2 });
      const { operators, foot } = this.fonts.write({ text: `${text} `, bounds, ...font, isAtEnd: true });
      // The foot that was just answered places the dot. For a number such as `3.` there is no dot,
      // and the traced letters stand.
      this.add(bounds, level, ink, dotPath(text, bounds.left + bounds.width, foot, size) ?? operators, true);
    }
    for (const { text, bounds: place } of texts.flatMap(({ textBounds }) => textBounds)) {
      const bounds = this.boxOf(place);
      if (!text || !isWithin(bounds, clip)) continue;
      const { operators, foot } = this.fonts.write({ text, bounds, ...font, end });
      // A line with an end has been shortened to its ellipsis already and needs no clip.
      const isCut = end === undefined && !isInside(bounds, clip);
      this.add(bounds, level, ink, isCut ? clipped(operators, clip) : operators, true);
      for (const { isThrough, color } of lines) {
        // With a foot at 100 and a size of 16, a line under the words begins at 101.92 and one
        // through them at 95.2, both 1 thick.
        const line = { ...bounds, top: foot + size * (isThrough ? -0.3 : 0.12), height: Math.max(1, size / 16) };
        this.add(line, level, this.inkOf(color, opacity), `${boxPath(line)} f`);
      }
    }
  }

  /**
   * Without operators an entry is whole unless told otherwise; a painted box is not, so a page may
   * end within a tall background.
   */
  private add({ top, height }: PaintedBox, level: number, ink = '', operators = '', isWhole = operators === ''): Painted {
    const painted = { top, bottom: top + height, level, ink, operators, isWhole };
    this.painted.push(painted);
    return painted;
  }

  private inkOf(color: number, opacity: number): string {
    // The colour holds red, green, blue and alpha in 8 bits each: 0xff000080 at an opacity of 0.5
    // gives `/A64 gs 1 0 0 rg`, and 64 is noted among the shares.
    const [red, green, blue] = [24, 16, 8].map((shift) => short(((color >>> shift) & 255) / 255));
    const alpha = Math.round((color & 255) * opacity);
    this.shares.add(alpha);
    return `/A${alpha} gs ${red} ${green} ${blue} rg`;
  }

  private boxOf({ left, top, width, height }: PaintedBox): PaintedBox {
    // A plain object, because spreading a DOMRect would leave out its sides, which are getters of
    // its prototype.
    return { left: left - this.corner.left, top: top - this.corner.top, width, height };
  }
}

/** Where the first words in it stand, also those in a paragraph of a list. */
function firstLine(element: Element): PaintedBox | undefined {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  // Stops at the first text that is not blank. If there is none, the walker stays where it last
  // was, and the answer may be undefined.
  while (texts.nextNode() && !texts.currentNode.nodeValue?.trim());
  const range = rangeIn(document);
  range.selectNodeContents(texts.currentNode);
  return range.getClientRects()[0];
}

/**
 * A transform that merely shifts does not count, since the measured bounds already contain the
 * shift.
 */
const isPicture = (element: Element, css: CSSStyleDeclaration): boolean =>
  element.matches('svg, img, canvas, video, audio, iframe, input, textarea, select') ||
  css.filter !== 'none' ||
  css.writingMode !== 'horizontal-tb' ||
  // What is larger, as the ground of a whole text, is only left out.
  (css.backgroundImage !== 'none' && element.clientHeight < 200) ||
  !/^none$|^matrix\(1, 0, 0, 1,/.test(css.transform);

/** What a shape of straight edges leaves, which may also be more than the box. */
function cutOut({ clipPath }: CSSStyleDeclaration, { left, top, width, height }: PaintedBox, clip: Edges): Edges {
  const [, inset] = /^inset\(([^)]*?)\)$/.exec(clipPath) ?? [];
  if (inset === undefined) return clip;
  // Missing lengths are filled in as in CSS. `inset(0px -8px)` on a box from 100 to 150 gives 92
  // to 158, so shadows beside it can show.
  const [above = 0, right = above, below = above, before = right] = inset.split(' ').map((length) => Number.parseFloat(length));
  return narrowed(clip, { left: left + before, top: top + above, right: left + width - right, bottom: top + height - below });
}

function innerClip(css: CSSStyleDeclaration, { left, top, width, height }: PaintedBox, clip: Edges): Edges {
  if (css.display === 'inline' || (css.overflowX === 'visible' && css.overflowY === 'visible')) return clip;
  // Content is cut at the inner edge of the border, so the padding still shows it.
  const [above, after, below, before] = bordersOf(css);
  const across = css.overflowX === 'visible' ? {} : { left: left + before, right: left + width - after };
  const down = css.overflowY === 'visible' ? {} : { top: top + above, bottom: top + height - below };
  return narrowed(clip, { ...everywhere, ...across, ...down });
}

/**
 * The closing `Q` ends the clip, which would otherwise cut what is painted next.
 */
const clipped = (operators: string, clip: Edges) => `q ${boxPath(boxBetween(clip))} W n ${operators} Q`;

/**
 * Areas that lie apart give a right edge before the left one, which `cutTo` answers with
 * undefined.
 */
const narrowed = (one: Edges, other: Edges): Edges => ({
  left: Math.max(one.left, other.left),
  top: Math.max(one.top, other.top),
  right: Math.min(one.right, other.right),
  bottom: Math.min(one.bottom, other.bottom),
});

const edgesOf = ({ left, top, width, height }: PaintedBox): Edges => ({ left, top, right: left + width, bottom: top + height });
const boxBetween = ({ left, top, right, bottom }: Edges): PaintedBox => ({ left, top, width: right - left, height: bottom - top });

function cutTo(box: PaintedBox, clip: Edges): PaintedBox | undefined {
  const shown = boxBetween(narrowed(edgesOf(box), clip));
  return shown.width > 0 && shown.height > 0 ? shown : undefined;
}

const isWithin = (box: PaintedBox, clip: Edges): boolean => cutTo(box, clip) !== undefined;

function isInside(box: PaintedBox, clip: Edges): boolean {
  // A line that reaches 2 below the clip still counts as inside and is written without one; at 4
  // it is clipped.
  const { left, top, right, bottom } = edgesOf(box);
  // Letters may reach a little over the edge of their line.
  return left >= clip.left - 1 && top >= clip.top - 3 && right <= clip.right + 1 && bottom <= clip.bottom + 3;
}
