/*
 * Turns what was captured of a page into new widgets that have no id yet. Plain areas, pictures
 * and labels have a builder each, and the builder for areas hands thin strips and single border
 * sides on to the one that draws lines. Colours are worked out against the ground behind the
 * element, so a widget gets a finished colour or gradient, or none where nothing would show. The
 * builders only read the elements they are given and hand back new objects.
 */
import { cutText } from '#contract/cut-text.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { alpha, hexOn } from './colors.ts';
import { type PageBox, type PageElement, shows } from './elements.ts';
import { type CapturedLabel, radiusOf } from './labels.ts';
import { lineWords } from './lines.ts';
import { type BorderSide, paintOf, type SideName, shadowsOf } from './styles.ts';

export type NewWidget = Omit<WireframeNode, 'id'>;

/** A widget that stands for something of the page. */
export interface CapturedPart {
  /** The place in the order from the back to the front. */
  readonly at: number;
  readonly node: NewWidget;
}

/** Thinner boxes are no boxes: widgets are drawn at least so large. */
const thinnest = 4;

/** An area with its fill and outline, as far as it lies on the page. */
export function boxNodes(el: PageElement, page: PageBox, ground: string | undefined): NewWidget[] {
  const [x, y] = [Math.max(0, el.x), Math.max(0, el.y)];
  // The left, top and right are cut at the page, the bottom is not. On a page 1000 wide, an
  // element at x -10 with width 50 becomes x 0 with width 40.
  const box = { x, y, w: Math.min(page.w, el.x + el.w) - x, h: el.y + el.h - y };
  const surface = shows(el, ground) ? paintOf(el.st, ground) : undefined;
  // A strip under 4 in either direction keeps only its fill, drawn as a line; its borders and
  // shadow are dropped.
  if (Math.min(box.w, box.h) < thinnest) return surface ? [lineNode(box, surface)] : [];
  const { border } = el;
  // Only with all four sides does the box get an outline of its own, and the top one then speaks
  // for the others in colour and width. One to three sides become separate lines.
  const side = border?.n === 4 ? border.Top : undefined;
  // A ring is left out here because sidesOf reads it as an outline.
  const shadow = shadowsOf(el.st).find(({ ring }) => !ring);
  const edges = border && !side ? edgesOf(box, border, ground) : [];
  if (!surface && !side && !shadow) return edges;
  const style = {
    ...(surface && { surface }),
    ...(side && { line: hexOn(side.c, ground), ...(side.w !== 1 && { lineW: side.w }) }),
    radius: Math.round(radiusOf(el)),
  };
  // A blur of 12 still gives a soft shadow, 13 a raised one. Without four sides the border is
  // switched off explicitly.
  const props = { ...(!side && { border: 'none' }), ...(shadow && { shadow: shadow.blur > 12 ? 'raised' : 'soft' }) };
  return [{ type: 'box', ...box, props, style }, ...edges];
}

/** The outline of single sides. */
function edgesOf({ x, y, w, h }: PageBox, border: { readonly [Name in SideName]?: BorderSide }, ground: string | undefined): NewWidget[] {
  const places: Readonly<Record<SideName, (width: number) => PageBox>> = {
    Top: (width) => ({ x, y, w, h: width }),
    Right: (width) => ({ x: x + w - width, y, w: width, h }),
    Bottom: (width) => ({ x, y: y + h - width, w, h: width }),
    Left: (width) => ({ x, y, w: width, h }),
  };
  return (Object.keys(places) as SideName[]).flatMap((name) => {
    const side = border[name];
    const color = side && hexOn(side.c, ground);
    // A side that is missing or yields no colour is skipped, so the list may be empty.
    return color ? [lineNode(places[name](side.w), color)] : [];
  });
}

/** A line is a small drawing, as no widget is so thin in a colour of its own. */
export function lineNode({ x, y, w, h }: PageBox, color: string): NewWidget {
  const [wide, high] = [Math.max(thinnest, w), Math.max(thinnest, h)];
  // An SVG fill attribute takes no CSS gradient, so the first six-digit colour within one is used,
  // and black if there is none.
  const fill = color.startsWith('#') ? color : (/#[\da-f]{6}/.exec(color)?.[0] ?? '#000000');
  const [left, top] = [(wide - w) / 2, (high - h) / 2];
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${wide}" height="${high}"><rect x="${left}" y="${top}" width="${w}" height="${h}" fill="${fill}"/></svg>`;
  // Encoding is needed because a bare # in the colour would end the data address there.
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  return { type: 'image', x: x - left, y: y - top, w: wide, h: high, name: 'Line', props: { src, corners: 'square' } };
}

const pictures = new Set(['img', 'picture', 'video', 'canvas', 'iframe', 'svg']);

/** A widget for a picture, or for its place where it has no address. */
export function pictureNode(el: PageElement): NewWidget | undefined {
  const { x, y, w, h, pic, type, source } = el;
  // With an address, 2 each way is enough. Without one, only the picture types count, and only
  // from 16 each way.
  if (Math.min(w, h) < 2 || (!pic && (!pictures.has(type) || Math.min(w, h) < 16))) return undefined;
  const radius = Math.round(radiusOf(el));
  // Nearly square and rounded by almost half: at 40 by 40 the radius must be at least 19.2, so 20
  // makes a circle and 19 stays a rounded square.
  const isRound = Math.abs(w - h) < 2 && radius >= 0.48 * w;
  const name = cutText(source.container.alt?.trim() ?? '', 120);
  return {
    type: 'image',
    x,
    y,
    w,
    h,
    ...(name && { name }),
    props: { src: pic, ...(isRound ? { corners: 'circle' } : radius === 0 && { corners: 'square' }) },
    ...(radius > 0 && !isRound && { style: { radius } }),
  };
}

/** A button or a chip in the colours of the page. */
export function labelNode(
  el: PageElement,
  { type, paragraph: [line] }: CapturedLabel,
  ground: string | undefined,
  font: string,
): NewWidget {
  const { x, y, w, h, border } = el;
  const surface = shows(el, ground) ? paintOf(el.st, ground) : undefined;
  const side = border?.n === 4 ? border.Top : undefined;
  const edge = side && alpha(side.c) > 0 ? hexOn(side.c, ground) : undefined;
  // The weight goes to the nearest hundred between 300 and 800: 650 becomes 700, 950 becomes 800.
  const words = { text: line.type.text, size: line.size, weight: Math.min(800, Math.max(300, Math.round(line.type.weight / 100) * 100)) };
  const own = { ...words, ...(line.type.font !== font && line.type.font && { font: line.type.font }) };
  const text = lineWords(line);
  // A chip has no variants, so its fill and line are set in each case; without an edge the line
  // takes the colour of the fill and does not stand out.
  if (type === 'chip')
    return {
      type,
      x,
      y,
      w,
      h,
      props: { text },
      style: { ...own, fill: surface ?? ground ?? '#ffffff', line: edge ?? surface ?? ground ?? '#ffffff' },
    };
  // A fill decides first, then an outline alone; with neither, only the words remain.
  const variant = surface ? 'primary' : edge ? 'secondary' : 'ghost';
  return {
    type,
    x,
    y,
    w,
    h,
    props: { text, variant, ...(variant === 'primary' && edge && { border: 'thin' }) },
    style: { ...own, ...(surface && { accent: surface }), ...(edge && { line: edge }), radius: Math.round(radiusOf(el)) },
  };
}
