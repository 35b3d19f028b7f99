import type { PaintedBox, PaintedElement, PaintObject } from '#contract/paint-object.ts';
import { alpha, channelsOf, hexOn } from './colors.ts';
import type { CapturedLine } from './lines.ts';
import { type CapturedFill, fillOf, opacityOf, type Sides, type Styles, sidesOf, styleNumber } from './styles.ts';

export interface PageBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** An element of a captured page. */
export interface PageElement extends PageBox {
  /** The position in the stack, from the back to the front. */
  readonly i: number;
  /** The tag name, or the kind of a control. */
  readonly type: string;
  readonly st: Styles;
  readonly fill: CapturedFill | undefined;
  readonly border: Sides | undefined;
  /** The address of its picture; empty for none. */
  readonly pic: string;
  readonly texts: NonNullable<PaintedElement['textNodes']>;
  /** The words that are its own. */
  lines: CapturedLine[];
  readonly source: PaintObject;
}

const boundsOf = ({ container }: PaintObject): PaintedBox | undefined => container?.bounds;

export const paintedBox = ({ left, top, width, height }: Partial<PaintedBox>): PageBox => ({
  x: styleNumber(left),
  y: styleNumber(top),
  w: styleNumber(width),
  h: styleNumber(height),
});

/** The elements of a captured page. `base` is the address of the page. */
export function paintedElements(objects: readonly PaintObject[], base?: string): PageElement[] {
  return objects.flatMap((source, i): PageElement[] => {
    const bounds = boundsOf(source);
    if (!bounds) return [];
    const { type = '', styles: st = {}, textNodes: texts = [] } = source.container;
    const border = sidesOf(st);
    return [
      {
        i,
        ...paintedBox(bounds),
        type: type.toLowerCase(),
        st,
        texts,
        fill: fillOf(st),
        border: border.n > 0 ? border : undefined,
        pic: paintedPicture(source, base),
        lines: [],
        source,
      },
    ];
  });
}

type Addresses = Pick<PaintObject, 'src' | 'originalSrc'>;

/** The address of what an element shows; empty for none that can be shown. Some captures keep the addresses with the element. */
export function paintedPicture({ container, src, originalSrc, svg }: PaintObject, base?: string): string {
  if (svg) return `data:image/svg+xml,${encodeURIComponent(svg)}`;
  const inside = container as Addresses;
  const behind = container.styles?.backgroundImage?.find(({ url }) => url)?.url;
  return pictureUrl({ src: src ?? inside.src, originalSrc: originalSrc ?? inside.originalSrc }, base) || pictureUrl({ src: behind }, base);
}

/** The address of an element's picture; empty for none. */
export function pictureUrl(
  { src = '', originalSrc = '' }: { [Key in keyof Addresses]: Addresses[Key] | undefined },
  base?: string,
): string {
  // Pages put an empty drawing in the place of a picture that is still to come.
  if (/^data:image\/(?!svg)/i.test(src)) return src;
  for (const address of [originalSrc.trim(), src.trim()]) {
    if (/^https?:/i.test(address)) return address;
    if (!address || !base || /^(data|blob|javascript):/i.test(address)) continue;
    const whole = URL.parse(address, base);
    if (whole && /^https?:$/.test(whole.protocol)) return whole.href;
  }
  return '';
}

export function pageWidth(objects: readonly PaintObject[]): number {
  const whole = objects.find(({ container }) => container?.pageWidth)?.container.pageWidth;
  if (whole) return Math.round(whole);
  let [root, right, margin] = [0, 0, Infinity];
  for (const object of objects) {
    const bounds = boundsOf(object);
    if (!bounds) continue;
    const [left, width] = [styleNumber(bounds.left), styleNumber(bounds.width)];
    if (Math.abs(left) <= 1) root = Math.max(root, width);
    right = Math.max(right, left + width);
    if (width > 0) margin = Math.min(margin, Math.max(0, left));
  }
  if (root >= 320) return Math.round(root);
  // Nothing spans the page: what there is stands in its middle.
  return Math.round(margin < right / 4 ? right + margin : right) || 1440;
}

/** The colour behind all; nothing for white. */
export function pageGround(objects: readonly PaintObject[], backdrop?: Pick<PageElement, 'fill'>): string | undefined {
  const given = objects.find(({ container }) => container?.pageBackgroundColor !== undefined)?.container.pageBackgroundColor;
  const page = typeof given === 'string' ? readCSSColor(given) : given;
  let ground = page !== undefined && alpha(page) > 26 ? hexOn(page) : undefined;
  for (const { container } of objects) {
    if (/^(body|html)$/i.test(container?.type ?? '')) ground = hexOn(container.styles?.backgroundColor, ground) ?? ground;
  }
  ground = hexOn(backdrop?.fill?.c, ground) ?? ground;
  return ground === '#ffffff' ? undefined : ground;
}

function readCSSColor(text: string): number | undefined {
  const [, ...parts] = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)(?:[\s,/]+([\d.]+))?\s*\)$/i.exec(text.trim()) ?? [];
  const [red, green, blue, opacity = 1] = parts.filter((part) => part !== undefined).map(Number);
  if (red === undefined || green === undefined || blue === undefined) return undefined;
  return ((red << 24) | (green << 16) | (blue << 8) | Math.round(opacity * 255)) >>> 0;
}

export const isSeen = ({ st }: PageElement): boolean => opacityOf(st) > 0.02;

export const boxArea = ({ w, h }: PageBox): number => w * h;

/** The area that two boxes share. */
export function overlap(one: PageBox, other: PageBox): number {
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return across > 0 && down > 0 ? across * down : 0;
}

export const holdsBox = (outer: PageBox, { x, y, w, h }: PageBox, slack = 2): boolean =>
  outer.x <= x + slack && outer.y <= y + slack && outer.x + outer.w >= x + w - slack && outer.y + outer.h >= y + h - slack;

/** Whether an element is an area on which other things lie. */
export function backdrop(el: PageElement, els: readonly PageElement[]): boolean {
  const area = boxArea(el);
  let [lines, covered] = [0, 0];
  for (const other of els) {
    if (other.i <= el.i || !(other.lines.length > 0 || other.fill || other.border || other.pic)) continue;
    const shared = overlap(el, other);
    if (shared === 0 || shared < boxArea(other) / 2) continue;
    lines += other.lines.length;
    covered += shared;
    if (lines >= 3 || covered >= 0.15 * area) return true;
  }
  return false;
}

/** Whether one can tell a fill from what lies under it. */
export function shows({ fill }: Pick<PageElement, 'fill'>, base?: string): boolean {
  if (!fill) return false;
  const [color, ground] = [channelsOf(hexOn(fill.c, fill.gradient ? undefined : base)), channelsOf(base ?? '#ffffff')];
  return !color || !ground || color.some((part, index) => Math.abs(part - (ground[index] as number)) >= 6);
}

/** Tells the colour on which an element lies. */
export function groundReader(els: readonly PageElement[], page: string | undefined): (el: PageElement) => string | undefined {
  const opaque = els.filter(({ fill, w, h }) => fill && w > 0 && h > 0).toSorted((one, other) => boxArea(one) - boxArea(other));
  const known = new Map<number, string | undefined>();
  const under = (el: PageElement): string | undefined => {
    if (known.has(el.i)) return known.get(el.i);
    const [x, y, area] = [el.x + el.w / 2, el.y + el.h / 2, boxArea(el)];
    const next = opaque.find(
      (other) =>
        other.i < el.i && boxArea(other) > area && x >= other.x && x <= other.x + other.w && y >= other.y && y <= other.y + other.h,
    );
    const color = next?.fill && (hexOn(next.fill.c, next.fill.gradient ? page : under(next)) ?? page);
    known.set(el.i, next ? color : page);
    return known.get(el.i);
  };
  return under;
}
